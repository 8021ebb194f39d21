import { createCoalescer } from '#kit/coalescer.ts';

export interface AuthSession {
  accessToken: string;
  refreshToken: string;
  expiresAtMs: number;
  email: string | null;
}

/** What holds the sign-in, sealed. */
export interface SessionVault {
  load(): Promise<AuthSession | null> | AuthSession | null;
  save(session: AuthSession): unknown;
  clear(): unknown;
  /** True shortly before the access token ends. */
  needsRefresh(session: AuthSession): boolean;
}

export interface DevTokenSources {
  isPackaged: boolean;
  serverBaseUrl: string;
  env?: Readonly<Record<string, string | undefined>>;
}

/** Stands in for a sign-in while developing, and only ever reaches a server on this machine. */
export function createDevToken({ isPackaged, serverBaseUrl, env = process.env }: DevTokenSources) {
  const host = URL.canParse(serverBaseUrl) ? new URL(serverBaseUrl).hostname : '';
  let dropped = isPackaged || !['127.0.0.1', 'localhost'].includes(host);
  return {
    devAccessToken: () => (dropped ? '' : (env.QX_DEV_ACCESS_TOKEN?.trim() ?? '')),
    /** A deleted account must not look signed in for the rest of the run. */
    dropDevToken: () => {
      dropped = true;
    },
  };
}

export interface ServerTokenSources {
  /** Looked up at each call: the vault is built late. */
  vault: () => SessionVault | null;
  /** Null for any failure. */
  renew(refreshToken: string): Promise<AuthSession | null>;
  devAccessToken?: () => string;
}

/** Answers the bearer token for the application's own server, which every client asks for before a request. */
export function createServerToken({ vault, renew, devAccessToken = () => '' }: ServerTokenSources) {
  // The service takes a renewal token once: two calls just before the end would sign the user out.
  const refreshAccessToken = createCoalescer(async (): Promise<string | null> => {
    const store = vault();
    const session = await store?.load();
    if (!store || !session) return null;
    if (!store.needsRefresh(session)) return session.accessToken;
    const fresh = await renew(session.refreshToken);
    const held = await store.load();
    // The user signed out or in again while the renewal was on its way: what they did last holds.
    if (held?.refreshToken !== session.refreshToken) return held?.accessToken ?? null;
    if (!fresh) {
      await store.clear();
      return null;
    }
    await store.save({ ...fresh, email: fresh.email ?? session.email });
    return fresh.accessToken;
  });

  return async (): Promise<string | null> => {
    const token = await refreshAccessToken().catch(() => null);
    return token || devAccessToken() || null;
  };
}
