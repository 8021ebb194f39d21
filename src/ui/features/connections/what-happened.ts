// Reports what happened to posts and connections while the application was closed or offline.

import { refreshAuth } from '#ui/account/auth-store.ts';
import { posts, refreshPosts } from '#ui/features/posts/post-store.ts';
import { refreshAccounts, socialAccounts } from './social-accounts.ts';

/** Milliseconds to wait after the network has returned, because requests may still fail at first. */
const SETTLE_MS = 2000;
/** Limits how often returning to the window reads the posts again. */
const REREAD_MS = 60_000;
const DAY_MS = 86_400_000;

async function read(): Promise<boolean> {
  await refreshAuth();
  await Promise.all([refreshPosts(), refreshAccounts()]);
  return !posts.get().isOffline && !socialAccounts.get().isOffline;
}

/** Reads the news now and, while the application stays open, once a day when the user returns. Sooner if that failed. */
export async function tellWhatHappened(): Promise<void> {
  let readAt = 0;
  let isRead = false;
  const look = async () => {
    readAt = Date.now();
    isRead = await read();
  };
  await look();
  window.addEventListener('online', () => isRead || setTimeout(look, SETTLE_MS));
  window.addEventListener('focus', () => Date.now() - readAt >= (isRead ? DAY_MS : REREAD_MS) && look());
}
