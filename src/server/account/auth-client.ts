import { createHash, randomBytes } from 'node:crypto';
import { asRecord } from '#shared/record.ts';
import { isOwnKey } from '../consent/consent-meta.ts';
import { httpCall } from '../http-call.ts';
import { type AuthSession, isSecureUrl } from './server-token.ts';

const TIMEOUT_MS = 30_000;
const DEFAULT_TOKEN_SECONDS = 3600;

/** The verifier leaves the core only in the exchange of the code. */
export function createPkcePair(): { verifier: string; challenge: string } {
  const verifier = randomBytes(64).toString('base64url');
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}

function sessionFromTokens(answer: unknown, nowMs: number): AuthSession | null {
  const { access_token: accessToken, refresh_token: refreshToken, expires_in, user } = asRecord(answer) ?? {};
  if (typeof accessToken !== 'string' || typeof refreshToken !== 'string') return null;
  const seconds = Number(expires_in ?? Number.NaN);
  const email = asRecord(user)?.email;
  return {
    accessToken,
    refreshToken,
    expiresAtMs: nowMs + (Number.isFinite(seconds) ? seconds : DEFAULT_TOKEN_SECONDS) * 1000,
    email: typeof email === 'string' ? email : null,
  };
}

interface AuthClientOptions {
  baseUrl: string;
  /** Names the application to the service; it is no user's secret. */
  publishableKey: string;
  fetchImpl?: typeof fetch;
  now?: () => number;
}

export type AuthClient = ReturnType<typeof createAuthClient>;

/** The only code that talks to the authentication service. It keeps nothing, logs nothing and never fails. */
export function createAuthClient({
  baseUrl,
  publishableKey,
  fetchImpl = fetch,
  now = Date.now,
}: AuthClientOptions) {
  const base = `${baseUrl.replace(/\/$/, '')}/auth/v1`;
  const isSecure = isSecureUrl(baseUrl);

  /** Null for any failure. */
  async function request(
    method: string,
    path: string,
    json?: object,
    bearer = publishableKey,
  ): Promise<unknown> {
    // No token crosses a network in the clear.
    if (!isSecure) return null;
    const headers = {
      'content-type': 'application/json',
      apikey: publishableKey,
      Authorization: `Bearer ${bearer}`,
    };
    const init = { method, headers, body: json && JSON.stringify(json) };
    const answer = await httpCall(fetchImpl, base + path, init, { timeoutMs: TIMEOUT_MS });
    return answer.kind === 'ok' ? (answer.body ?? null) : null;
  }

  async function askForTokens(grant: string, json: object): Promise<AuthSession | null> {
    return sessionFromTokens(await request('POST', `/token?grant_type=${grant}`, json), now());
  }

  return {
    isConfigured: () => isSecure && publishableKey.trim() !== '',

    authorizeUrl(provider: string, challenge: string, redirectTo: string): string {
      const query = {
        provider,
        redirect_to: redirectTo,
        code_challenge: challenge,
        code_challenge_method: 's256',
      };
      return `${base}/authorize?${new URLSearchParams(query)}`;
    },

    /** An address that the service doesn't know gets a new account. */
    async sendMagicLink(email: string, challenge: string, redirectTo: string): Promise<boolean> {
      const answer = await request('POST', `/otp?redirect_to=${encodeURIComponent(redirectTo)}`, {
        email,
        code_challenge: challenge,
        code_challenge_method: 's256',
        create_user: true,
        gotrue_meta_security: {},
        redirect_to: redirectTo,
      });
      return answer !== null;
    },

    exchangeCode: (code: string, verifier: string) =>
      askForTokens('pkce', { auth_code: code, code_verifier: verifier }),
    refresh: (refreshToken: string) => askForTokens('refresh_token', { refresh_token: refreshToken }),

    /** Without "local" every device of the account is signed out. The service's answer changes nothing. */
    async signOut(accessToken: string, scope?: 'local'): Promise<boolean> {
      if (!accessToken) return false;
      await request('POST', scope === 'local' ? '/logout?scope=local' : '/logout', {}, accessToken);
      return true;
    },

    getUser: async (accessToken: string) => asRecord(await request('GET', '/user', undefined, accessToken)),

    /** Other services share the account, so only our own keys are ever sent. */
    async updateUser(accessToken: string, data: object): Promise<Record<string, unknown> | null> {
      const keys = Object.keys(data);
      if (keys.length === 0 || !keys.every(isOwnKey)) return null;
      return asRecord(await request('PUT', '/user', { data }, accessToken));
    },
  };
}
