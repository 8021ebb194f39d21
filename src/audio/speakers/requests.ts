import type { OkAnswer } from '#shared/answer.ts';
import type { SpeakerRow } from '#shared/project/project-types.ts';
import type { Range, TimedWord } from './ranges.ts';

export interface SpeakerAsk {
  projectId: string;
  videoPath: string;
  ranges: readonly Range[];
}

export interface SpeakerLabelResult {
  speakers: SpeakerRow[];
  model: string;
  version: string;
  chunks: number;
  cachedChunks: number;
  /** All requested ranges, including those too short to be sent. */
  ranges: Range[];
}

export interface VoiceChunk extends Range {
  /** A vector of length 1. */
  print: number[];
}

/**
 * Contains rows when two voices were found. If the voices are too similar, it contains the chunks and their cosine.
 * Otherwise it is empty.
 */
export interface VoiceClusterAnswer {
  speakers: SpeakerRow[] | null;
  chunks?: VoiceChunk[];
  sim?: number;
}

export interface SpeakerRequests {
  'qx:shorts:speakers:available': () => OkAnswer<{ model: string }>;
  'qx:shorts:speakers:label': (payload: SpeakerAsk) => OkAnswer<SpeakerLabelResult>;
  'qx:shorts:speakers:cancel': (payload: { projectId: string }) => OkAnswer;
  'qx:shorts:talk:local': (
    payload: SpeakerAsk & { words: readonly TimedWord[] },
  ) => OkAnswer<VoiceClusterAnswer>;
  'qx:shorts:talk:cancel': (payload: { projectId: string }) => OkAnswer;
  'qx:shorts:talk:available': () => OkAnswer;
}

export interface SpeakerPushes {
  'qx:shorts:speakers:progress': { projectId: string; done: number; count: number };
}
