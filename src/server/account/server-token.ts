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

/** Whom an access token stands for. Its signature is the server's to check. */
export function subjectOf(accessToken: string): string | null {
  const subject = asRecord(jsonOf(Buffer.from(accessToken.split('.')[1] ?? '', 'base64url')))?.sub;
  return typeof subject === 'string' && subject ? subject : null;
}

const isLoopbackUrl = (url: string) =>
  URL.canParse(url) && ['127.0.0.1', 'localhost'].includes(new URL(url).hostname);

/** Whether a token may go there: encrypted, or without leaving this machine. The parsed host counts, not the first letters. */
export const isSecureUrl = (url: string) =>
  (isLoopbackUrl(url) ? /^https?:/i : /^https:/i).test(url) && URL.canParse(url);

export interface DevTokenSources {
  isPackaged: boolean;
  serverBaseUrl: string;
  env?: Variables;
}

/** Stands in for a sign-in while developing, and only ever reaches a server on this machine. */
export function createDevToken({ isPackaged, serverBaseUrl, env = {} }: DevTokenSources) {
  let dropped = isPackaged || !isLoopbackUrl(serverBaseUrl);
  return {
    devAccessToken: () => (dropped ? '' : (env.QX_DEV_ACCESS_TOKEN?.trim() ?? '')),
    /** A deleted account must not look signed in for the rest of the run. */
    dropDevToken: () => {
      dropped = true;
    },
  };
}

/** Answers the session's access token, renewed shortly before it ends. A renewal that fails signs the user out. */
export function createSessionToken(
  vault: Pick<AuthStore, 'load' | 'save' | 'clear' | 'needsRefresh'>,
  renew: (refreshToken: string) => Promise<AuthSession | null>,
) {
  // The service takes a renewal token once: two calls just before the end would sign the user out.
  return createCoalescer(async (): Promise<string | null> => {
    const session = vault.load();
    if (!session) return null;
    if (!vault.needsRefresh(session)) return session.accessToken;
    const fresh = await renew(session.refreshToken);
    const held = vault.load();
    // The user signed out or in again while the renewal was on its way: what they did last holds.
    if (held?.refreshToken !== session.refreshToken) return held?.accessToken ?? null;
    if (!fresh) {
      vault.clear();
      return null;
    }
    vault.save({ ...fresh, email: fresh.email ?? session.email });
    return fresh.accessToken;
  });
}
