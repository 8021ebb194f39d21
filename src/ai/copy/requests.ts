import type { OkAnswer } from '#shared/answer.ts';
import type { CopyRequest } from '#shared/copy-types.ts';

/** `result` is the server's answer, unchecked. The caller reads it according to the kind of text. */
export type CopyAnswer = OkAnswer<{ result: object }>;

export interface CopyRequests {
  'qx:shorts:copy:supported': () => boolean;
  'qx:shorts:copy:prefill-supported': () => boolean;
  'qx:shorts:copy:generate': (request: CopyRequest) => CopyAnswer;
}
