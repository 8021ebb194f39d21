// The calendar's actions on a job, one at a time. The guard is taken immediately on the press, before any waiting.
import { movedTime, scheduleText } from '#channel/publish/rules/calendar-days.ts';
import { refusalReasonOf } from '#channel/publish/rules/job-reasons.ts';
import { REASON_LABELS, REPEAT_REFUSALS } from '#channel/publish/rules/ko-jobs.ts';
import type { PostTexts, PublishAnswer, SocialJob } from '#shared/social.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { cancelPost, keepJob, refreshPosts, sendGuard } from '#ui/features/posts/post-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { CALENDAR_COPY, JOB_EDIT } from './ko-schedule.ts';

export const calendarWork = createStore({
  working: null as { jobId: string; isSending: boolean } | null,
  outcome: null as Outcome | null,
});

const failure = (text: string): Outcome => ({ text, failed: true });

/** Returns whether the action succeeded. */
async function alone({ id }: SocialJob, work: () => Promise<Outcome>, isSending = false): Promise<boolean> {
  if (calendarWork.get().working || (isSending && sendGuard.get().isTaken)) return false;
  if (isSending) sendGuard.set({ isTaken: true });
  calendarWork.set({ working: { jobId: id, isSending }, outcome: null });
  const outcome = await work();
  await refreshPosts();
  calendarWork.set({ working: null, outcome });
  if (isSending) sendGuard.set({ isTaken: false });
  return !outcome.failed;
}

export async function dropOnDay(job: SocialJob, key: string): Promise<boolean> {
  const { scheduledAt, refusal } = movedTime(job, key, Date.now());
  if (refusal === 'same-day') return false;
  return alone(job, async () => {
    if (refusal) return failure(CALENDAR_COPY.refusals[refusal]);
    const answer = await qxDesktop!.shorts.social
      .jobs({ rescheduleId: job.id, scheduledAt })
      .catch(() => null);
    return answer?.ok
      ? { text: CALENDAR_COPY.moved(scheduleText(scheduledAt)) }
      : failure(CALENDAR_COPY.notMoved);
  });
}

export const editJob = (job: SocialJob, texts: PostTexts) =>
  alone(job, async () => {
    const answer = await qxDesktop!.shorts.social.jobs({ editId: job.id, ...texts }).catch(() => null);
    if (answer?.ok) return { text: JOB_EDIT.saved };
    return failure(answer?.status === 409 ? JOB_EDIT.late : JOB_EDIT.failed);
  });

export const cancelJob = (job: SocialJob) => alone(job, () => cancelPost(job));

async function sendAgain(jobId: string): Promise<Outcome> {
  const answer = await qxDesktop!.shorts.social
    .retry({ jobId })
    .catch((): PublishAnswer => ({ ok: false, uncertain: true }));
  if (answer.ok) {
    keepJob(answer.job);
    return { text: CALENDAR_COPY.sent };
  }
  if (answer.uncertain) return failure(REASON_LABELS.maybe);
  if (answer.reason !== 'terms' && answer.reason !== 'consent')
    return failure(
      REPEAT_REFUSALS[answer.code ?? answer.reason ?? ''] ?? REASON_LABELS[refusalReasonOf(answer)],
    );
  const refusal = await answerRefusal(answer.reason);
  return refusal.next === 'stop' ? failure(refusal.text) : sendAgain(jobId);
}

export const repeatJob = (job: SocialJob) => alone(job, () => sendAgain(job.id), true);
