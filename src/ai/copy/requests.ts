import type { OkAnswer } from '#shared/answer.ts';
import type { CopyRequest } from '#shared/copy-types.ts';

/**
 * `result` is the server's answer, unchecked. The caller reads it according to the kind of text. `earlier` is one that was
 * lost on its way, before the user changed his clip.
 */
export type CopyAnswer = OkAnswer<{ result: object; earlier?: object }>;

export interface CopyRequests {
  'qx:shorts:copy:supported': () => boolean;
  'qx:shorts:copy:prefill-supported': () => boolean;
  'qx:shorts:copy:generate': (request: CopyRequest) => CopyAnswer;
}
