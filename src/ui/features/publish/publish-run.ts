// Sends posts one after another. Only a button press starts this, and nothing is ever sent again automatically.
import { isAhead } from '#channel/publish/rules/calendar-days.ts';
import { REPEAT_REFUSALS } from '#channel/publish/rules/ko-jobs.ts';
import {
  hasSucceeded,
  mergeJobs,
  type PublishResult,
  publishResultOf,
  resultLabel,
  resultReason,
} from '#channel/publish/rules/publish-results.ts';
import { countedMarks } from '#channel/publish/rules/publish-seen.ts';
import { oldNumbersOf } from '#exports/library/old-numbers.ts';
import type { LibraryItem, SeenMark } from '#exports/library/requests.ts';
import { type PublishAnswer, SCHEDULE_LEAD_MS } from '#shared/social.ts';
import { hasSignInEnded } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { noticeResults } from '#ui/features/posts/post-notices.ts';
import { keepJob, posts, refreshPosts, sendGuard } from '#ui/features/posts/post-store.ts';
import { PUBLISH } from './ko-publish.ts';
import { changeSet, publishing, wasSent } from './publish-store.ts';

type Send = Parameters<typeof publishResultOf>[0];

/** Maximum number of files that the core checks per request. */
const SEEN_FILES = 50;

/** When a call breaks off, the post may have been sent anyway. */
const lost = (): PublishAnswer => ({ ok: false, uncertain: true });

let markReads = 0;

async function readMarks(rows: readonly LibraryItem[]) {
  const { social, library } = qxDesktop!.shorts;
  await refreshPosts();
  // A job that failed earlier may have run again since, as may one whose retry got no response.
  const { isOffline, jobs, ledger } = posts.get();
  const sure = isOffline ? [] : jobs.filter(({ id }) => !ledger.unsure.includes(id));
  const films = await library.list().catch(() => null);
  const marks: Record<string, SeenMark[]> = {};
  const oldNumbers: Record<string, string[]> = {};
  let areMarksBroken = false;
  for (let from = 0; from < rows.length; from += SEEN_FILES) {
    const some = rows.slice(from, from + SEEN_FILES);
    const seen = await social.seen({ filePaths: some.map(({ path }) => path) }).catch(() => null);
    areMarksBroken ||= !seen?.ok;
    for (const row of some) {
      const { id, group, path, version } = row;
      // A new export of a clip is another file, but the same video to viewers.
      const versions = films?.ok ? films.items.filter((film) => film.group === group && film.id !== id) : [];
      const own = (seen?.ok && seen.marks[path]) || [];
      marks[path] = countedMarks([...versions.flatMap((film) => film.marks), ...own], sure);
      const earlier = versions.filter((film) => film.version < version);
      oldNumbers[path] = oldNumbersOf(row, earlier);
    }
  }
  return { marks, areMarksBroken, oldNumbers };
}

const mayBePosted = (result: PublishResult) => hasSucceeded(result) || resultReason(result) === 'maybe';

/** Leaves out what certainly isn't posted, or was cancelled since. It may be sent again. */
const postedOf = (results: readonly PublishResult[]) =>
  mergeJobs(results, posts.get().jobs).filter(mayBePosted);

/** Reloads the marks of earlier posts. An account with a new mark is deselected, and the user must confirm again. */
export async function refreshSeen(): Promise<void> {
  const asked = publishing.get().set;
  if (!asked) return;
  const number = ++markReads;
  publishing.set({ isReadingMarks: true });
  const { marks, areMarksBroken, oldNumbers } = await readMarks(asked.items.map(({ row }) => row));
  if (number !== markReads) return;
  const { set } = publishing.get();
  if (set?.id === asked.id) {
    const sent = postedOf(set.sent);
    const known = Object.values(set.marks ?? {}).flat();
    const news = Object.entries(marks)
      .flatMap(([path, own]) => own.filter(({ accountId }) => !wasSent({ sent }, path, accountId)))
      .filter((mark) => !known.some(({ at, accountId }) => at === mark.at && accountId === mark.accountId));
    const chosen = set.chosen?.filter((id) => !news.some(({ accountId }) => accountId === id)) ?? null;
    changeSet({
      marks,
      sent,
      areMarksBroken,
      oldNumbers,
      chosen,
      form: news.length > 0 ? { ...set.form, agreed: false } : set.form,
    });
  }
  publishing.set({ isReadingMarks: false });
}

/** A retry whose scheduled time has passed is sent immediately. */
async function sendOne({ payload, job }: Send): Promise<PublishAnswer> {
  const { social } = qxDesktop!.shorts;
  if (job) {
    const answer = await social.retry({ jobId: job.id, filePath: payload.filePath }).catch(lost);
    if (answer.ok) keepJob(answer.job);
    if (answer.ok || answer.reason !== 'missing') return answer;
  }
  const scheduledAt = isAhead(payload.scheduledAt, Date.now()) ? payload.scheduledAt : undefined;
  return social.publish({ ...payload, scheduledAt }).catch(lost);
}

/** Returns a message for problems the user can solve at once, when certainly nothing was sent. */
async function refusalOf(answer: PublishAnswer): Promise<string | null> {
  if (answer.ok || answer.uncertain) return null;
  if (answer.reason === 'terms' || answer.reason === 'consent') return answer.reason;
  return (await hasSignInEnded()) ? 'auth' : null;
}

/**
 * Sends a post, asking for a sign-in or consent if needed. Returns a message when the user refused, and null when he
 * stopped it; then nothing was sent.
 */
async function sendWithConsent(send: Send): Promise<PublishResult | string | null> {
  const answer = await sendOne(send);
  if (!answer.ok && answer.reason === 'stopped') return null;
  const reason = await refusalOf(answer);
  if (!reason) return publishResultOf(send, answer);
  const refusal = await answerRefusal(reason);
  return refusal.next === 'stop' ? refusal.text : sendWithConsent(send);
}

/**
 * Sends all posts. Returns why it ended early, or null. Takes the guard before it waits for anything, so that a second
 * press can't send twice.
 */
async function sendAll(sends: readonly Send[], onResult: (result: PublishResult) => void) {
  sendGuard.set({ isTaken: true });
  publishing.set({ sending: { done: 0, all: sends.length, isStopping: false } });
  changeSet({ note: null });
  const results: PublishResult[] = [];
  for (const [done, send] of sends.entries()) {
    const { sending } = publishing.get();
    publishing.set({ sending: { ...sending!, done } });
    const result = sending!.isStopping ? null : await sendWithConsent(send);
    if (!result) {
      const failures = results.filter((each) => !mayBePosted(each));
      const reason = failures[0] && resultLabel(failures[0], Date.now());
      return PUBLISH.stopped(results.length - failures.length, failures.length, reason);
    }
    if (typeof result === 'string') return result;
    results.push(result);
    onResult(result);
  }
  return null;
}

function endSending(): void {
  publishing.set({ sending: null });
  sendGuard.set({ isTaken: false });
}

export async function publishNow(sends: readonly Send[]): Promise<void> {
  const { set, isReadingMarks } = publishing.get();
  if (!set || set.results || sendGuard.get().isTaken || isReadingMarks || sends.length === 0) return;
  const results = [...set.sent];
  const rest = sends.filter(({ payload }) => !wasSent(set, payload.filePath, payload.accountId));
  const note = await sendAll(rest, (result) => results.push(result));
  if (!note) noticeResults(results, Date.now());
  // Known here, because the ledger may have missed a post.
  changeSet({
    note,
    sent: postedOf(results),
    results: note ? null : results,
    form: { ...set.form, agreed: false },
  });
  endSending();
}

export function changeResult({ payload }: PublishResult, change: Partial<PublishResult>): void {
  const results = publishing.get().set?.results;
  changeSet({
    results: results?.map((other) => (other.payload === payload ? { ...other, ...change } : other)),
  });
}

export async function retryResults(sends: readonly PublishResult[]): Promise<void> {
  if (sendGuard.get().isTaken) return;
  let isServerUnknown = false;
  const note = await sendAll(sends, (result) => {
    isServerUnknown ||= result.serverUnknown === true;
    changeResult(result, result);
    if (!result.serverUnknown) noticeResults([result], Date.now());
  });
  changeSet({ note: isServerUnknown ? REPEAT_REFUSALS['server-unknown'] : note });
  endSending();
}

export const goesOutAtOnce = ({ payload }: PublishResult) =>
  !isAhead(payload.scheduledAt, Date.now(), SCHEDULE_LEAD_MS);

export function stopSending(): void {
  const { sending } = publishing.get();
  if (!sending) return;
  publishing.set({ sending: { ...sending, isStopping: true } });
  qxDesktop!.shorts.social.stop().catch(() => {});
}

// Reloads the marks whenever somebody has finished sending.
sendGuard.subscribe(() => void (sendGuard.get().isTaken || refreshSeen()));

posts.subscribe(() => {
  const { set, sending } = publishing.get();
  if (set?.results && !sending) changeSet({ results: mergeJobs(set.results, posts.get().jobs) });
});
