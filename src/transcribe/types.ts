import type { FailCode } from '#shared/fail-codes.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import type { WhisperTimings } from './whisper/whisper-runner.ts';

/** A part of the source to transcribe, in whole seconds. */
export interface TranscribeSection {
  from: number;
  to: number;
}

// ── What the page sees ──────────────────────────────────────────────────────────────────────────────────

/** Language keys that a transcription accepts. With "auto", whisper detects the language. */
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
  /** Whether the machine has enough memory for the model. */
  deviceSupported: boolean;
  sizeBytes: number;
  /** Bytes that an interrupted download has left, from which it can continue. */
  partBytes?: number;
}

export interface ChunkSentence {
  start: number;
  text: string;
}

/** The server's progress by chunk. Times are seconds of the transcribed sound. */
export interface ChunkView {
  of: number;
  /** Start and length of each chunk. */
  spans: [number, number][];
  /** A letter for each chunk: "w" waiting, "r" running, "d" done. */
  state: string;
  /** Number of sentences in each chunk. */
  lines: number[];
  /** Loudness of each chunk as digits. */
  peaks: string[] | null;
  /** The chunk that was finished last. It is sent only once. */
  fresh?: { index: number; sentences: ChunkSentence[] };
  /** All sentences so far, by chunk. Sent only to a page that requests the state. */
  texts?: Record<number, ChunkSentence[]>;
}

export interface TranscribeJob {
  phase: 'audio' | 'transcribing' | 'parsing' | 'refilling' | 'aligning';
  /** Percent, from 0 to 100. */
  progress: number;
  /** Path of the source as the user knows it. */
  videoPath: string;
  /** Absent while existing words are aligned. */
  startedAt?: number;
  /** Absent for a transcription on this machine. */
  provider?: 'gemini';
  /** The latest recognised words. */
  preview?: string;
  /** Number of the skipped part that is being transcribed again, counted from 1. */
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
  /** Whether speech can go to the server. Only included when the page requests the state. */
  cloud?: TranscribeCapabilities | null;
}

// ── Results of a run ──────────────────────────────────────────────────────────────────────────────────────

/** Duration of each step. Steps that didn't run are absent. */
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
  /** Absent when the transcript came from the disk. */
  timings?: TranscribeTimings;
  /** The transcript before dictionary corrections, for the background pass. The page never receives it. */
  dictBase?: { transcript: Transcript; language: string };
  /** Set when the sound was transcribed while the video was still downloading. */
  early?: true;
}

export interface TranscribeFailure {
  ok: false;
  reason: string;
  detail?: string;
  /** Why it failed, for the page. Most failures get their code from reason and detail. */
  code?: FailCode;
}

export type TranscribeResult = TranscribeDone | TranscribeFailure;

// ── Transcription on the server ───────────────────────────────────────────────────────────────────────────

export type ChunkEvent =
  | { kind: 'plan'; spans: readonly (readonly [number, number])[]; peaks: readonly string[] | null }
  | { kind: 'run'; index: number }
  | { kind: 'done'; index: number; sentences: readonly ChunkSentence[] };

export interface ServerRequest {
  videoPath: string;
  prompt: string;
  title?: string;
  language: string;
  /** Set when the user chose no language, so that the server doesn't assume Korean. */
  spoken?: 'auto';
  signal: AbortSignal;
  /** An empty folder. The caller removes it. */
  tempDir: string;
  /** Transcribes one chunk on this machine when the server has no answer for it. */
  fallback?: (chunkPath: string) => Promise<{ start: number; end: number; text: string }[]>;
  onChunk: (event: ChunkEvent) => void;
  /** Receives the share of finished chunks in percent, starting with 0 once the chunks are planned. */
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

/** The transcription client of our server. Its errors carry a `reason`. */
export interface ServerTranscriber {
  /** Returns null when the server can't transcribe now. The answer is cached, so frequent calls are fine. */
  capabilities(): Promise<TranscribeCapabilities | null>;
  /** Whether the last question about them got no answer, not even a refusal. The server may transcribe all the same. */
  isCutOff?(): boolean;
  transcribe(request: ServerRequest): Promise<ServerResult>;
}

// ── Measuring word times again ────────────────────────────────────────────────────────────────────────────

/** A word of an earlier transcription. */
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
  /** Number of words that were found again, and the total. */
  matched: number;
  total: number;
  /** Number of words found only after their part was transcribed once more. */
  repaired: number;
  /** Ranges of word indexes, both ends included. */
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
  /** Number of words that whisper repeated in an endless loop. */
  loopWords?: number;
}

export type RetimeAnswer = RetimeDone | RetimeFailure;
export type RetimeAheadAnswer = { ok: true; words: RetimedWord[]; windows: number } | RetimeFailure;

export interface RetimeWindow {
  start: number;
  end: number;
}
