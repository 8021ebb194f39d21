import type { OkAnswer } from '#shared/answer.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import type { SermonRange } from './sermon-range.ts';

export interface SermonRangeAnswer {
  found: boolean;
  range: SermonRange | null;
  /** The part to transcribe, or null for the whole video. */
  section: TranscribeSection | null;
  /** True when the range simply ends with the video, so that the user should check its end. */
  checkEnd: boolean;
  /** True when more than two hours would be transcribed. */
  overCap: boolean;
  durationSeconds: number | null;
}

export type ConversionKind = 'audio' | 'remux' | 'transcode';

export interface ConversionStep {
  kind: ConversionKind;
  /** From 0 to 1, or null when the step begins. */
  ratio: number | null;
}

/** `done` is sent once, however the conversion ends. */
export type IntakeProgress = ConversionStep | { done: true };

export interface SermonRequests {
  /** Without a link, only the length is checked. */
  'church:sermon-range': (payload: {
    url?: string | null;
    durationSeconds?: number | null;
  }) => OkAnswer<SermonRangeAnswer>;
  'church:intake-cancel': () => { ok: boolean };
  /** Possible reasons: not-ours, busy, failed. */
  'church:share-copy': (payload: { filePath: string }) => OkAnswer<{ path: string; bytes: number }>;
}

export interface SermonPushes {
  'church:intake-progress': IntakeProgress;
}
