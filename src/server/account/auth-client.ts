import { createHash, randomBytes } from 'node:crypto';
import { asRecord } from '#shared/record.ts';
import { isOwnKey } from '../consent/consent-meta.ts';
import { type HttpAnswer, httpCall } from '../http-call.ts';
import { type AuthSession, isSecureUrl } from './server-token.ts';

const TIMEOUT_MS = 30_000;
const DEFAULT_TOKEN_SECONDS = 3600;

/** Makes the two codes that protect a sign-in. The verifier leaves the core only when the sign-in is completed. */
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

/** Whether the service itself refuses. A busy service and the sign-in page of a Wi-Fi say nothing about the user. */
const isRefusal = (answer: HttpAnswer) =>
  answer.kind === 'refused' &&
  [400, 401, 403, 404, 422].includes(answer.status) &&
  asRecord(answer.body) !== null;

interface AuthClientOptions {
  baseUrl: string;
  /** Identifies the application to the service. It isn't secret. */
  publishableKey: string;
  fetchImpl?: typeof fetch;
  now?: () => number;
}

export type AuthClient = ReturnType<typeof createAuthClient>;

/** The only code that communicates with the authentication service. It stores and logs nothing, and never rejects. */
export function createAuthClient({
  baseUrl,
  publishableKey,
  fetchImpl = fetch,
  now = Date.now,
}: AuthClientOptions) {
  const base = `${baseUrl.replace(/\/$/, '')}/auth/v1`;
  const isSecure = isSecureUrl(baseUrl);

  async function call(
    method: string,
    path: string,
    json?: object,
    bearer = publishableKey,
  ): Promise<HttpAnswer> {
    // Tokens are never sent over an unencrypted connection to another computer.
    if (!isSecure) return { kind: 'never-sent' };
    const headers = {
      'content-type': 'application/json',
      apikey: publishableKey,
      Authorization: `Bearer ${bearer}`,
    };
    const init = { method, headers, body: json && JSON.stringify(json) };
    return httpCall(fetchImpl, base + path, init, { timeoutMs: TIMEOUT_MS });
  }

  /** Sends a request; null after any failure. */
  async function request(...asked: Parameters<typeof call>): Promise<unknown> {
    const answer = await call(...asked);
    return answer.kind === 'ok' ? (answer.body ?? null) : null;
  }

  const askForTokens = (grant: string, json: object) => call('POST', `/token?grant_type=${grant}`, json);
  const sessionIn = (answer: HttpAnswer) =>
    answer.kind === 'ok' ? sessionFromTokens(answer.body, now()) : null;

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

    /** Sends an e-mail with a link for signing in. An unknown address gets a new account. */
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

    exchangeCode: async (code: string, verifier: string) =>
      sessionIn(await askForTokens('pkce', { auth_code: code, code_verifier: verifier })),

    /** Null when no answer came, or one that says nothing about the session. */
    async refresh(refreshToken: string): Promise<AuthSession | 'refused' | null> {
      const answer = await askForTokens('refresh_token', { refresh_token: refreshToken });
      return isRefusal(answer) ? 'refused' : sessionIn(answer);
    },

    /** Signs out on all of the account's devices, or with "local" only on this one. The service's answer is ignored. */
    async signOut(accessToken: string, scope?: 'local'): Promise<boolean> {
      if (!accessToken) return false;
      await request('POST', scope === 'local' ? '/logout?scope=local' : '/logout', {}, accessToken);
      return true;
    },

    getUser: async (accessToken: string) => asRecord(await request('GET', '/user', undefined, accessToken)),

    /**
     * Stores data on the account. Other services use the same account, so only this application's own fields may be
     * sent.
     */
    async updateUser(accessToken: string, data: object): Promise<Record<string, unknown> | null> {
      const keys = Object.keys(data);
      if (keys.length === 0 || !keys.every(isOwnKey)) return null;
      return asRecord(await request('PUT', '/user', { data }, accessToken));
    },
  };
}
