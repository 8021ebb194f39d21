import { isModelId } from '#ai/create/field-rules.ts';
import { NEVER_RECEIVED } from '#ai/create/result-files.ts';
import { isUnsure } from '#ai/create/until-settled.ts';
import type { AiPendingStore } from '#ai/made/pending-store.ts';
import { notSaved } from '#kit/not-saved.ts';
import { failed } from '#shared/answer.ts';
import type { MaterialFailure } from '../../channels/requests.ts';
import { type JobCall, receiveInto, requireRequestId, runJob, uploadRef } from './ai-job.ts';

export type ScenePending = Pick<AiPendingStore, 'add' | 'remove'>;

interface VideoWish {
  prompt: string;
  /** 4 or 8. With a model, 5 or 10. */
  seconds: number;
  model?: string;
  /** Path of the picture from which the video starts. It requires a model. */
  refImage?: string;
  note?: string;
}

export async function aiVideoFor(
  call: JobCall,
  pending: ScenePending,
  wish: VideoWish,
): Promise<{ ok: true; path: string; jobId: string; bytes: number; seconds: number } | MaterialFailure> {
  const { requestId } = call;
  requireRequestId(requestId);
  const model = isModelId(wish.model) ? wish.model : undefined;
  const [short, long] = model ? [5, 10] : [4, 8];
  const seconds = wish.seconds === long ? long : short;
  const option = `${seconds}s`;

  const start =
    wish.refImage === undefined ? null : model ? await uploadRef(call, wish.refImage) : failed('invalid');
  // When the upload didn't reach the server, an earlier call may still have started the job, so this isn't a final
  // failure.
  if (start && !start.ok)
    return { ...failed(isUnsure(start) ? start.reason : 'invalid'), requestId, unsent: true };

  const note = (start && wish.note) || undefined;
  const request = { kind: 'video' as const, option, prompt: wish.prompt, model, refImage: start?.url, note };
  const job = await runJob(call, request, (jobId) =>
    pending.add({ jobId, kind: 'video', option }).catch(notSaved('running AI video')),
  );
  const answer = job.ok ? await receiveInto(call, job, 'video') : job;
  const isOver = answer.ok || answer.refunded || NEVER_RECEIVED.includes(answer.reason);
  if (isOver && answer.jobId) await pending.remove(answer.jobId).catch(() => {});
  return answer.ok ? { ...answer, seconds } : { ...answer, requestId };
}
