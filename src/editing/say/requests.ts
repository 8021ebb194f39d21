import type { OkAnswer } from '#shared/answer.ts';
import type { SayReply, SayRequest } from '#shared/say-types.ts';

export interface SayRequests {
  'qx:shorts:say:supported': () => boolean;
  'qx:shorts:say:ask': (request: SayRequest) => OkAnswer<SayReply>;
  'qx:shorts:say:cancel': () => void;
}
