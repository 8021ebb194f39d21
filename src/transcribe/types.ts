import type { FailCode } from '#shared/fail-codes.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import type { WhisperTimings } from './whisper/whisper-runner.ts';

/** A stretch of the source in whole seconds, for those who want no more of it. */
export interface TranscribeSection {
  from: number;
  to: number;
}

// ── What the page sees ──────────────────────────────────────────────────────────────────────────────────

/** The language keys that a transcription accepts; with "auto" whisper finds out. */
export const TRANSCRIBE_LANGUAGES = [
  'auto',
  'ko',
  'en',
  'ja',
  'zh',
  'es',
  'fr',
  'de',
  'vi',
  'id',
  'th',
] as const;
export type TranscribeLanguage = (typeof TRANSCRIBE_LANGUAGES)[number];

export interface TranscribeModelState {
  id: string;
  status: 'missing' | 'partial' | 'ready' | 'downloading';
  progress: { receivedBytes: number; totalBytes: number } | null;
  /** The machine has enough memory for it. */
  deviceSupported: boolean;
  sizeBytes: number;
  /** What an earlier download left to go on from. */
  partBytes?: number;
}

export interface ChunkSentence {
  start: number;
  text: string;
}

/** How far the server has come, chunk by chunk. Times are seconds of the sound that is transcribed. */
export interface ChunkView {
  of: number;
  /** Start and length of each. */
  spans: [number, number][];
  /** A letter for each chunk: "w" waiting, "r" running, "d" done. */
  state: string;
  /** Sentences heard in each. */
  lines: number[];
  /** The loudness of each, drawn in digits. */
  peaks: string[] | null;
  /** The chunk that was finished last; in one push only. */
  fresh?: { index: number; sentences: ChunkSentence[] };
  /** Everything heard so far, by chunk; only for a page that asks for the state. */
  texts?: Record<number, ChunkSentence[]>;
}

export interface TranscribeJob {
  phase: 'audio' | 'transcribing' | 'parsing' | 'refilling' | 'aligning';
  /** 0 to 100. */
  progress: number;
  /** The source as the user knows it. */
  videoPath: string;
  /** Absent while words are aligned. */
  startedAt?: number;
  /** Absent on this machine. */
  provider?: 'gemini';
  /** The last words heard. */
  preview?: string;
  /** Which skipped stretch is heard again, from 1. */
  refill?: { at: number; total: number };
  stage?: 'ahead' | 'repair';
  chunks?: ChunkView;
}

export interface TranscribeCapabilities {
  model: string;
  version: string;
  engine?: 'scribe';
}

export interface TranscribeState {
  model: TranscribeModelState;
  job: TranscribeJob | null;
  /** Only in the answer to a question: whether speech can go to the server. */
  cloud?: TranscribeCapabilities | null;
}

// ── What a run answers ──────────────────────────────────────────────────────────────────────────────────

/** How long each step took; a step that did not run is absent. */
export interface TranscribeTimings {
  wavMs?: number;
  audioSeconds?: number;
  whisperMs?: number;
  whisper?: WhisperTimings | null;
  parseMs?: number;
  refillWindows?: number;
  refillWords?: number;
  refillMs?: number;
  refillDropped?: number;
  dictFixed?: number;
  geminiMs?: number;
  chunks?: number;
  cachedChunks?: number;
  recoveredChunks?: number;
  levelsTimeout?: true;
}

export interface TranscribeDone {
  ok: true;
  transcript: Transcript;
  /** Absent when the answer waited on the disk. */
  timings?: TranscribeTimings;
  /** The transcript before the dictionary touched it, for the background pass; the page never gets it. */
  dictBase?: { transcript: Transcript; language: string };
  /** It had been heard while the video still downloaded. */
  early?: true;
}

export interface TranscribeFailure {
  ok: false;
  reason: string;
  detail?: string;
  /** Added for the page. */
  code?: FailCode;
}

export type TranscribeResult = TranscribeDone | TranscribeFailure;

// ── The server path ─────────────────────────────────────────────────────────────────────────────────────

export type ChunkEvent =
  | { kind: 'plan'; spans: readonly (readonly [number, number])[]; peaks: readonly string[] | null }
  | { kind: 'run'; index: number }
  | { kind: 'done'; index: number; sentences: readonly ChunkSentence[] };

export interface ServerRequest {
  videoPath: string;
  prompt: string;
  title?: string;
  language: string;
  /** The user left the language open: the server must not take Korean for granted. */
  spoken?: 'auto';
  signal: AbortSignal;
  /** Empty, and removed by the caller. */
  tempDir: string;
  /** Hears one chunk on this machine when the server doesn't answer for it. */
  fallback?: (chunkPath: string) => Promise<{ start: number; end: number; text: string }[]>;
  onChunk: (event: ChunkEvent) => void;
  /** The share of finished chunks in percent: 0 after the plan, then after each "done". */
  onProgress: (percent: number) => void;
}

interface ServerResult {
  transcript: Transcript;
  audioSeconds: number;
  chunks: number;
  cachedChunks: number;
  recoveredChunks: number;
  levelsTimeout?: true;
}

/** The client of the own server. Its failures carry a `reason`. */
export interface ServerTranscriber {
  /** Null when speech can't go there now. Cheap to ask again and again. */
  capabilities(): Promise<TranscribeCapabilities | null>;
  transcribe(request: ServerRequest): Promise<ServerResult>;
}

// ── Word times measured again ───────────────────────────────────────────────────────────────────────────

/** A word of an earlier hearing. */
export interface RetimeWord {
  index: number;
  text: string;
  start: number;
  end: number;
}

export type RetimedWord = Omit<RetimeWord, 'text'>;

export interface RetimeDone {
  ok: true;
  words: RetimedWord[];
  /** Words that were found again, of how many. */
  matched: number;
  total: number;
  /** Those found only when their stretch was heard once more. */
  repaired: number;
  /** Places in the list of words, both ends included. */
  patchedRanges: { from: number; to: number }[];
  windows: number;
  chunks?: number;
  cachedChunks?: number;
}

export interface RetimeFailure {
  ok: false;
  reason: string;
  detail?: string;
  matched?: number;
  total?: number;
  /** Words that whisper repeated without end. */
  loopWords?: number;
}

export type RetimeAnswer = RetimeDone | RetimeFailure;
export type RetimeAheadAnswer = { ok: true; words: RetimedWord[]; windows: number } | RetimeFailure;

export interface RetimeWindow {
  start: number;
  end: number;
}
