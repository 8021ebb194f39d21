// What became of posts and connections while the application was closed, or had no connection when it started.
import { posts, refreshPosts } from '#ui/features/posts/post-store.ts';
import { refreshAuth } from '#ui/features/sign-in/auth-store.ts';
import { refreshAccounts, socialAccounts } from './social-accounts.ts';

/** A connection that has just come back may not answer yet. */
const SETTLE_MS = 2000;
/** Users look at their windows again and again. */
const REREAD_MS = 60_000;

async function read(): Promise<boolean> {
  await refreshAuth();
  await Promise.all([refreshPosts(), refreshAccounts()]);
  return !posts.get().isOffline && !socialAccounts.get().isOffline;
}

/** Reads them now, and without an answer when the connection is back or the user returns to the window. */
export async function tellWhatHappened(): Promise<void> {
  const untilRead = new AbortController();
  const { signal } = untilRead;
  let readAt = 0;
  const look = async () => {
    readAt = Date.now();
    if (await read()) untilRead.abort();
  };
  await look();
  if (signal.aborted) return;
  window.addEventListener('online', () => setTimeout(look, SETTLE_MS), { signal });
  window.addEventListener('focus', () => Date.now() - readAt >= REREAD_MS && look(), { signal });
}
