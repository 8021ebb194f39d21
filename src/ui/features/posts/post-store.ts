// The server's jobs and the core's ledger as last read, shared by all screens that show posts.
import { useEffect } from 'react';
import type { LedgerView } from '#channel/publish/requests.ts';
import { byJobTime } from '#channel/publish/rules/calendar-days.ts';
import { jobTone } from '#channel/publish/rules/job-reasons.ts';
import type { SocialJob } from '#shared/social.ts';
import { auth, onUserChange } from '#ui/account/auth-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { CANCEL } from './ko-posts.ts';
import { noticePosts } from './post-notices.ts';

const POLL_MS = { busy: 2500, resting: 60_000 };
const NO_LEDGER: LedgerView = { entries: [], unsure: [] };
const UNREAD = {
  loaded: false,
  /** The earliest comes first. */
  jobs: [] as readonly SocialJob[],
  /** The jobs couldn't be read again; the previous ones are kept. */
  isOffline: false,
  ledger: NO_LEDGER,
  broken: false,
};

export const posts = createStore(UNREAD);
/** Taken by the publish page or the calendar while it sends, because neither knows what the other is about to post. */
export const sendGuard = createStore({ isTaken: false });
export const useSendGuard = () => useStore(sendGuard, ({ isTaken }) => isTaken);

let reads = 0;
let reading: Promise<void> = Promise.resolve();

let watcher: ReturnType<typeof setInterval> | undefined;

/**
 * Checks again when a post is due, because the inbox reports the outcome even when no such screen is open. The clock is read
 * again and again, since timers stand still while the computer sleeps and can't run for weeks.
 */
function lookAgainWhenDue(jobs: readonly SocialJob[], now: number): void {
  clearInterval(watcher);
  const open = jobs.filter((job) => ['busy', 'wait'].includes(jobTone({ job }, now)));
  if (open.length === 0) return;
  const timeOf = (time: string | null | undefined) => Date.parse(time ?? '') || 0;
  const dueAt = Math.min(...open.map((job) => Math.max(timeOf(job.scheduledAt), timeOf(job.nextRunAt))));
  watcher = setInterval(() => {
    if (Date.now() < dueAt) return;
    clearInterval(watcher);
    void refreshPosts();
  }, POLL_MS.resting);
}

let user: string | null | undefined;
onUserChange(({ email }) => {
  if (user !== undefined && user !== email) {
    reads += 1;
    clearInterval(watcher);
    posts.set(UNREAD);
  }
  user = email;
});

async function read(number: number): Promise<void> {
  const { social } = qxDesktop!.shorts;
  const listed = await social.jobs().catch(() => null);
  // The list tells the ledger what has become of posts whose answer was lost.
  const ledger = await social.ledger().catch(() => null);
  if (number !== reads) return;
  const jobs = listed?.ok ? listed.jobs?.toSorted(byJobTime) : undefined;
  posts.set({
    loaded: true,
    jobs: jobs ?? posts.get().jobs,
    isOffline: !jobs,
    ledger: ledger?.ok ? ledger : NO_LEDGER,
    broken: !ledger?.ok,
  });
  noticePosts(jobs ?? [], posts.get().ledger, Date.now());
  lookAgainWhenDue(posts.get().jobs, Date.now());
}

/** Resolves after a read that began no earlier than this call. */
export async function refreshPosts(): Promise<void> {
  reading = read(++reads);
  for (let awaited: unknown; awaited !== reading; ) {
    awaited = reading;
    await awaited;
  }
}

/** Stores a job from the server's response. If the next read fails, its old state would otherwise be offered again. */
export const keepJob = (job: SocialJob) =>
  posts.set({ jobs: posts.get().jobs.map((old) => (old.id === job.id ? job : old)) });

/** Cancels a post before its time. */
export async function cancelPost(job: SocialJob): Promise<Outcome> {
  const answer = await qxDesktop!.shorts.social.jobs({ cancelId: job.id }).catch(() => null);
  if (!answer?.ok) return { text: answer?.status === 409 ? CANCEL.tooLate : CANCEL.failed, failed: true };
  const canceled = { ...job, status: 'canceled' } as const;
  keepJob(canceled);
  noticePosts([canceled], posts.get().ledger, Date.now());
  return { text: CANCEL.done };
}

/** Reads the posts when a screen opens, and repeatedly while a job is being processed. */
export function usePosts() {
  const state = useStore(posts, (all) => all);
  const email = useStore(auth, (known) => known.state?.email);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other jobs
  useEffect(() => void refreshPosts(), [email]);
  useEffect(() => {
    const isBusy = state.jobs.some((job) => jobTone({ job }, Date.now()) === 'busy');
    const timer = setTimeout(refreshPosts, isBusy ? POLL_MS.busy : POLL_MS.resting);
    return () => clearTimeout(timer);
  }, [state]);
  return state;
}
