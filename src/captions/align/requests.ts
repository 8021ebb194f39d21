import type { DownloadAnswer, ModelProgress, ModelState } from '#kit/models/model-store.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import type { AlignedSentence } from '#shared/project/captions/retime-plan.ts';
import type { SourceSpan, WordRange } from '#shared/project/project-types.ts';
import type { PrecisionWord } from './align-types.ts';

export interface AlignModelState extends ModelState {
  status: 'ready' | 'missing';
  version: string;
}

export interface AlignState {
  deviceSupported: boolean;
  /** What the computer lacks for alignment. */
  lacks?: 'memory' | 'runtime';
  manifest: { version: string; displaySize: string; sizeBytes: number };
  model: AlignModelState;
  download: ModelProgress | null;
  aligning: boolean;
  /** Progress in seconds of sound. */
  alignProgress: { done: number; total: number } | null;
  lastError: string | null;
}

export interface WindowReport extends AlignedSentence {
  sentences: number;
  words: number;
  ok: boolean;
  fromCache: boolean;
  elapsedMs: number;
  peakRssMb: number | null;
  /** How often the window was interrupted by a render. */
  preempted?: number;
  reason?: string;
  detail?: string;
}

type Aligned<Fields> = { ok: true; words: PrecisionWord[]; elapsedMs: number } & Fields;

export type AlignAnswer =
  | Aligned<{ fromCache: boolean; ranges: SourceSpan[]; peakRssMb?: number | null }>
  /** `covered` lists the words that need no further run. It includes sentences that are too long for the model. */
  | Aligned<{ covered: WordRange[]; windows: WindowReport[]; skipped: number }>
  | (FailedAnswer & {
      detail?: string;
      elapsedMs?: number;
      longestSeconds?: number;
      windows?: WindowReport[];
    });

export type AlignDownloadAnswer = DownloadAnswer | (FailedAnswer & { detail?: string });

export interface AlignRequests {
  'qx:shorts:precision-align:get-state': () => AlignState | null;
  'qx:shorts:precision-align:download': () => AlignDownloadAnswer;
  'qx:shorts:precision-align:cancel-download': () => boolean;
  'qx:shorts:precision-align:delete-model': () => boolean;
  'qx:shorts:precision-align:align': (payload: {
    videoPath: string;
    mediaDuration?: number;
    words: { text: string; start: number; wordIndex?: number; captionId?: string }[];
    /** Ignored when there are `sentences`. */
    ranges?: SourceSpan[];
    sentences?: readonly AlignedSentence[];
    /** Lets renders interrupt the run. Works only with `sentences`. */
    background?: boolean;
  }) => AlignAnswer;
  'qx:shorts:precision-align:cancel': () => boolean;
}

export interface AlignPushes {
  'qx:shorts:precision-align:state': AlignState;
}
