// Reports what happened to posts and connections while the application was closed or offline.

import { refreshAuth } from '#ui/account/auth-store.ts';
import { posts, refreshPosts } from '#ui/features/posts/post-store.ts';
import { refreshAccounts, socialAccounts } from './social-accounts.ts';

/** Milliseconds to wait after the network has returned, because requests may still fail at first. */
const SETTLE_MS = 2000;
/** Limits how often returning to the window reads the posts again. */
const REREAD_MS = 60_000;

async function read(): Promise<boolean> {
  await refreshAuth();
  await Promise.all([refreshPosts(), refreshAccounts()]);
  return !posts.get().isOffline && !socialAccounts.get().isOffline;
}

/** Reads the news now. If that fails, tries again when the network or the user returns. */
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
