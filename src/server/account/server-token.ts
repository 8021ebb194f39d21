import { createCoalescer } from '#kit/coalescer.ts';
import { asRecord } from '#shared/record.ts';
import type { Variables } from '#shared/variables.ts';
import { jsonOf } from '../http-call.ts';
import type { AuthStore } from './auth-store.ts';

export interface AuthSession {
  accessToken: string;
  refreshToken: string;
  expiresAtMs: number;
  email: string | null;
}

/** The user's id in an access token. The signature isn't checked here, because the server does that. */
export function subjectOf(accessToken: string): string | null {
  const subject = asRecord(jsonOf(Buffer.from(accessToken.split('.')[1] ?? '', 'base64url')))?.sub;
  return typeof subject === 'string' && subject ? subject : null;
}

const isLoopbackUrl = (url: string) =>
  URL.canParse(url) && ['127.0.0.1', 'localhost'].includes(new URL(url).hostname);

/**
 * Whether a token may be sent to an address: over an encrypted connection, or to this computer. It checks the parsed
 * host name, not the beginning of the text.
 */
export const isSecureUrl = (url: string) =>
  (isLoopbackUrl(url) ? /^https?:/i : /^https:/i).test(url) && URL.canParse(url);

export interface DevTokenSources {
  isPackaged: boolean;
  serverBaseUrl: string;
  env?: Variables;
}

/** Replaces a sign-in during development. The token is only sent to a server on this computer. */
export function createDevToken({ isPackaged, serverBaseUrl, env = {} }: DevTokenSources) {
  let dropped = isPackaged || !isLoopbackUrl(serverBaseUrl);
  return {
    devAccessToken: () => (dropped ? '' : (env.QX_DEV_ACCESS_TOKEN?.trim() ?? '')),
    /** Removes the token for the rest of the run, because a deleted account must no longer appear signed in. */
    dropDevToken: () => {
      dropped = true;
    },
  };
}

/**
 * Returns a function for the session's access token, which is renewed shortly before it expires, and when the server has
 * `refused` it: after the computer's clock was set back, an expired token looks valid here. If the renewal is refused,
 * the user is signed out. If it got no answer, he stays signed in, and the old token is returned.
 */
export function createSessionToken(
  vault: Pick<AuthStore, 'load' | 'save' | 'clear' | 'needsRefresh'>,
  renew: (refreshToken: string) => Promise<AuthSession | 'refused' | null>,
) {
  // Combines calls, because the service accepts each renewal token only once. A second call would sign the user out.
  let refusedToken: string | undefined;
  const current = createCoalescer(async (): Promise<string | null> => {
    const session = vault.load();
    if (!session) return null;
    if (!vault.needsRefresh(session) && session.accessToken !== refusedToken) return session.accessToken;
    const fresh = await renew(session.refreshToken);
    const held = vault.load();
    // The user signed out or in again during the renewal, so the new state counts.
    if (held?.refreshToken !== session.refreshToken) return held?.accessToken ?? null;
    if (!fresh) return session.accessToken;
    if (fresh === 'refused') {
      vault.clear();
      return null;
    }
    vault.save({ ...fresh, email: fresh.email ?? session.email });
    return fresh.accessToken;
  });
  const userNow = () => subjectOf(vault.load()?.accessToken ?? '');
  return async (refused = refusedToken) => {
    refusedToken = refused;
    const user = userNow();
    const token = await current();
    // Whoever has signed in during the renewal must not pay for what somebody else has ordered.
    return userNow() === user ? token : null;
  };
}
