// Sends posts, strictly one after another. Only a press starts it, and nothing is ever sent again by itself.
import { isAhead } from '#channel/publish/rules/calendar-days.ts';
import { REPEAT_REFUSALS } from '#channel/publish/rules/ko-jobs.ts';
import {
  mayRepeat,
  mergeJobs,
  type PublishResult,
  publishResultOf,
} from '#channel/publish/rules/publish-results.ts';
import { countedMarks } from '#channel/publish/rules/publish-seen.ts';
import { type PublishAnswer, SCHEDULE_LEAD_MS } from '#shared/social.ts';
import { publishNotices, pushOwnNotices } from '#ui/features/posts/post-notices.ts';
import { posts, refreshPosts } from '#ui/features/posts/post-store.ts';
import { answerRefusal } from '#ui/features/sign-in/sheets.ts';
import { PUBLISH } from './ko-publish.ts';
import { changeSet, publishing } from './publish-store.ts';

type Send = Parameters<typeof publishResultOf>[0];

/** The core looks at so many files in one request. */
const SEEN_FILES = 50;

/** A call that broke off may have arrived. */
const lost = (): PublishAnswer => ({ ok: false, uncertain: true });

/** A mark that is new takes the tick from its account, and the confirmation with it. */
export async function refreshSeen(): Promise<void> {
  const asked = publishing.get().set;
  if (!asked) return;
  const filePaths = asked.items.map(({ row }) => row.path);
  const marks: Record<string, ReturnType<typeof countedMarks>> = {};
  let areMarksBroken = false;
  await refreshPosts();
  // A job that had failed at an earlier read may have run again since.
  const jobs = posts.get().isOffline ? [] : posts.get().jobs;
  for (let from = 0; from < filePaths.length; from += SEEN_FILES) {
    const seen = await qxDesktop!.shorts.social
      .seen({ filePaths: filePaths.slice(from, from + SEEN_FILES) })
      .catch(() => null);
    areMarksBroken ||= !seen?.ok;
    for (const [path, own] of Object.entries(seen?.ok ? seen.marks : {}))
      marks[path] = countedMarks(own, jobs);
  }
  const { set } = publishing.get();
  if (set?.id !== asked.id) return;
  const countFor = (all: typeof set.marks, id: string) =>
    Object.values(all ?? {})
      .flat()
      .filter(({ accountId }) => accountId === id).length;
  const chosen = set.chosen?.filter((id) => countFor(marks, id) <= countFor(set.marks, id)) ?? null;
  const form = chosen?.length === set.chosen?.length ? set.form : { ...set.form, agreed: false };
  changeSet({ marks, areMarksBroken, chosen, form });
}

/** A repeat whose time has passed goes out at once. */
async function sendOne({ payload, job }: Send): Promise<PublishAnswer> {
  const { social } = qxDesktop!.shorts;
  if (job) {
    const answer = await social.retry({ jobId: job.id, filePath: payload.filePath }).catch(lost);
    if (answer.ok || answer.reason !== 'missing') return answer;
  }
  const scheduledAt = isAhead(payload.scheduledAt, Date.now()) ? payload.scheduledAt : undefined;
  return social.publish({ ...payload, scheduledAt }).catch(lost);
}

/** Answers a sentence when the user didn't give the consent: nothing was sent then. */
async function sendWithConsent(send: Send): Promise<PublishResult | string> {
  const answer = await sendOne(send);
  if (answer.ok || (answer.reason !== 'terms' && answer.reason !== 'consent'))
    return publishResultOf(send, answer);
  const refusal = await answerRefusal(answer.reason);
  return refusal.next === 'stop' ? refusal.text : sendWithConsent(send);
}

/** Answers why it ended early, or null. Takes the guard before its first wait: two presses would both go out. */
async function sendAll(sends: readonly Send[], onResult: (result: PublishResult, place: number) => void) {
  publishing.set({ sending: { done: 0, all: sends.length, isStopping: false } });
  changeSet({ note: null });
  for (const [done, send] of sends.entries()) {
    const { sending } = publishing.get();
    if (sending!.isStopping) return PUBLISH.stopped;
    publishing.set({ sending: { ...sending!, done } });
    const result = await sendWithConsent(send);
    if (typeof result === 'string') return result;
    onResult(result, done);
  }
  return null;
}

export async function publishNow(sends: readonly Send[]): Promise<void> {
  const { set, sending } = publishing.get();
  if (!set || set.results || sending || sends.length === 0) return;
  const results: PublishResult[] = [];
  const note = await sendAll(sends, (result) => results.push(result));
  if (!note) pushOwnNotices(publishNotices(results, Date.now()));
  // Without the end screen only the marks tell what went out, and the ledger may have missed it.
  const sentTo = note ? results.map(({ payload }) => payload.accountId) : [];
  const chosen = set.chosen?.filter((id) => !sentTo.includes(id));
  changeSet({ note, chosen, results: note ? null : results, form: { ...set.form, agreed: false } });
  publishing.set({ sending: null });
  await refreshSeen();
}

export function changeResult({ payload }: PublishResult, change: Partial<PublishResult>): void {
  const results = publishing.get().set?.results;
  changeSet({
    results: results?.map((other) => (other.payload === payload ? { ...other, ...change } : other)),
  });
}

export async function retryResults(): Promise<void> {
  const { set, sending } = publishing.get();
  const sends = set?.results?.filter(mayRepeat) ?? [];
  if (sending || sends.length === 0) return;
  let isServerUnknown = false;
  const note = await sendAll(sends, (result) => {
    isServerUnknown ||= result.serverUnknown === true;
    changeResult(result, result);
    if (!result.serverUnknown) pushOwnNotices(publishNotices([result], Date.now()));
  });
  changeSet({ note: isServerUnknown ? REPEAT_REFUSALS['server-unknown'] : note });
  publishing.set({ sending: null });
  await refreshSeen();
}

export const goesOutAtOnce = ({ payload }: PublishResult) =>
  !isAhead(payload.scheduledAt, Date.now(), SCHEDULE_LEAD_MS);

export function stopSending(): void {
  const { sending } = publishing.get();
  if (sending) publishing.set({ sending: { ...sending, isStopping: true } });
}

posts.subscribe(() => {
  const { set, sending } = publishing.get();
  if (set?.results && !sending) changeSet({ results: mergeJobs(set.results, posts.get().jobs) });
});
