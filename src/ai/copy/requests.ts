import type { OkAnswer } from '#shared/answer.ts';
import type { CopyRequest } from '#shared/copy-types.ts';

/**
 * `result` is the server's answer, unchecked. The caller reads it according to the kind of text. `earlier` are those
 * that were lost on their way, before the user changed his clip. The latest comes last.
 */
export type CopyAnswer = OkAnswer<{ result: object; earlier?: object[] }>;

export interface CopyRequests {
  'qx:shorts:copy:supported': () => boolean;
  'qx:shorts:copy:prefill-supported': () => boolean;
  'qx:shorts:copy:generate': (request: CopyRequest) => CopyAnswer;
}
