import type { ScratchReadAnswer, ScratchReadRequest } from '#shared/scratch/read-types.ts';

export interface ScratchReadRequests {
  /** `ScratchReadAnswers` lists the answer for each kind of request. */
  'qx:shorts:scratch:read': (payload: ScratchReadRequest) => ScratchReadAnswer;
}
