/*
 * Declares the payloads and answers of the mask channels, so that both sides are checked against
 * the same types. They exist only while compiling, so the handlers still have to check what
 * arrives.
 */
import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { MaskRange } from './mask-recipe.ts';
import type { PersonMaskMeta } from './person-mask.ts';

interface OfSource {
  projectId: string;
  videoPath: string;
}

export type MaskCut = MaskRange & { id: string };

/** `ready` is keyed by the cut's id. `detail` describes the last cut that failed. */
export type MakeAnswer = { detail?: string } & (
  | { ok: true; ready: Record<string, boolean>; cancelled: boolean; elapsedMs: number }
  | FailedAnswer
);

/**
 * `ratio` runs from 0 to 1 over all cuts together, not over the one at `index`, and has three
 * decimals.
 */
export interface MaskPushes {
  'qx:shorts:person-mask:progress': { projectId: string; index: number; count: number; ratio: number };
}

export interface MaskRequests {
  'qx:shorts:person-mask:make': (payload: OfSource & { segments: MaskCut[] }) => MakeAnswer;
  'qx:shorts:person-mask:status': (
    payload: OfSource & { segments: MaskCut[] },
  ) => OkAnswer<{ ready: Record<string, boolean> }>;
  /** `bytes` contains the whole series of PNGs. */
  'qx:shorts:person-mask:read': (
    payload: OfSource & MaskRange,
  ) => OkAnswer<{ meta: PersonMaskMeta; bytes: Uint8Array }>;
  'qx:shorts:person-mask:cancel': (payload: { projectId: string }) => OkAnswer;
}
