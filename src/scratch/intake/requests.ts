import type { ScratchReadAnswer, ScratchReadRequest } from '#shared/scratch/read-types.ts';

export interface ScratchReadRequests {
  /** `ScratchReadAnswers` tells which answer belongs to which kind. */
  'qx:shorts:scratch:read': (payload: ScratchReadRequest) => ScratchReadAnswer;
}
