// The connected accounts, and a connection that waits for the user's consent in the browser.
import { useEffect } from 'react';
import type { AccountList } from '#channel/publish/requests.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { asRecord } from '#shared/record.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialAccount } from '#shared/social.ts';
import { auth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { noticeConnections, pushOwnNotices, revokeNotice } from '#ui/features/posts/post-notices.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { CONNECTIONS } from './ko-connections.ts';

const POLL_MS = 2500;
const CONNECTED_AT = 'social-connected-at';
const FRESH = {
  /** Null until it has been read. */
  list: null as AccountList | null,
  isOffline: false,
  /** `known`: the platform's accounts before connecting. */
  pending: null as { platform: SocialPlatform; known: string[] } | null,
  working: null as string | null,
  outcome: null as Outcome | null,
  connected: null as SocialAccount | null,
};

export const socialAccounts = createStore(FRESH);
let reads = 0;
let isReading = false;

/** A renewed connection keeps its id but has a new expiry date. */
const versionOf = ({ id, expiresAt }: SocialAccount) => `${id} ${expiresAt}`;

/** When each platform was last connected here, in milliseconds. */
export const connectedAt = () => (asRecord(readKept(CONNECTED_AT)) ?? {}) as Record<string, number>;

export async function refreshAccounts(): Promise<void> {
  const number = ++reads;
  isReading = true;
  const answer = await qxDesktop!.shorts.social.accounts().catch(() => null);
  if (number !== reads) return;
  isReading = false;
  if (!answer?.ok) return socialAccounts.set({ isOffline: true });
  const accounts = answer.accounts.filter((account) => isSocialPlatform(account?.platform));
  socialAccounts.set({ list: { ...answer, accounts }, isOffline: false });
  noticeConnections(accounts, Date.now());

  const { pending } = socialAccounts.get();
  const connected = accounts.find(
    (account) => account.platform === pending?.platform && !pending.known.includes(versionOf(account)),
  );
  if (!connected) return;
  writeKept(CONNECTED_AT, { ...connectedAt(), [connected.platform]: Date.now() });
  const outcome = { text: CONNECTIONS.done(PLATFORM_NAMES[connected.platform]) };
  socialAccounts.set({ pending: null, connected, outcome });
}

/** Opens the browser for the user's consent. Returns null on success, or an error message. */
async function openConsent(platform: SocialPlatform, handle?: string): Promise<string | null> {
  const answer = await qxDesktop!.shorts.social.connect({ platform, handle }).catch(() => null);
  if (answer?.ok) return null;
  if (!answer?.reason) return CONNECTIONS.notConnected;
  const refusal = await answerRefusal(answer.reason);
  return refusal.next === 'stop' ? refusal.text : openConsent(platform, handle);
}

export async function connectPlatform(platform: SocialPlatform, handle?: string): Promise<void> {
  const { list, working } = socialAccounts.get();
  if (!list || working) return;
  socialAccounts.set({ working: platform, pending: null, outcome: null });
  const failure = await openConsent(platform, handle);
  if (failure) return socialAccounts.set({ working: null, outcome: { text: failure, failed: true } });
  socialAccounts.set({ working: null, pending: { platform, known: list.accounts.map(versionOf) } });
  await refreshAccounts();
}

export async function disconnectAccount(account: SocialAccount): Promise<void> {
  if (socialAccounts.get().working) return;
  socialAccounts.set({ working: account.id, pending: null, outcome: null });
  const answer = await qxDesktop!.shorts.social.disconnect({ accountId: account.id }).catch(() => null);
  if (answer?.ok && answer.revoked && answer.revoked !== 'revoked')
    pushOwnNotices([revokeNotice(account, Date.now())]);
  await refreshAccounts();
  const text = answer?.ok ? CONNECTIONS.gone(PLATFORM_NAMES[account.platform]) : CONNECTIONS.notDisconnected;
  socialAccounts.set({ working: null, outcome: { text, failed: !answer?.ok } });
}

export const stopWaiting = () => socialAccounts.set({ pending: null });

/** Reads the accounts while a screen shows them, and again when the user returns from the browser. */
export function useSocialAccounts() {
  const state = useStore(socialAccounts, (all) => all);
  const email = useStore(auth, (known) => known.state?.email);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other accounts
  useEffect(() => {
    const refresh = () => void (document.hidden || refreshAccounts());
    void refreshAccounts();
    window.addEventListener('focus', refresh);
    document.addEventListener('visibilitychange', refresh);
    const timer = setInterval(() => socialAccounts.get().pending && !isReading && refreshAccounts(), POLL_MS);
    return () => {
      window.removeEventListener('focus', refresh);
      document.removeEventListener('visibilitychange', refresh);
      clearInterval(timer);
      reads += 1;
      socialAccounts.set(FRESH);
    };
  }, [email]);
  return state;
}
