import { join } from 'node:path';
import type { Os } from '#platform/types.ts';
import { createAuthMeta } from '../consent/auth-meta.ts';
import { deviceAgreed } from '../consent/consent-meta.ts';
import type { PublicAuthState } from '../requests.ts';
import { readSmallRecord, writeSmallFile } from '../small-files.ts';
import { createAuthClient } from './auth-client.ts';
import { createAuthStore } from './auth-store.ts';
import { createDevToken, createSessionToken, type DevTokenSources, subjectOf } from './server-token.ts';

const DEV_USER = { email: '로컬 개발', id: 'dev-local' };

interface AccountOptions extends DevTokenSources {
  userDataDir: string;
  authUrl: string;
  publishableKey: string;
  secrets: Os['secrets'];
  onSealError(line: string): void;
}

export type Account = ReturnType<typeof createAccount>;

/** Knows who is signed in, and what they have confirmed. Nothing is read or requested before it is needed. */
export function createAccount(options: AccountOptions) {
  const { userDataDir, authUrl, publishableKey, secrets, onSealError } = options;
  const authClient = createAuthClient({ baseUrl: authUrl, publishableKey });
  const authStore = createAuthStore({ file: join(userDataDir, 'auth-session.bin'), secrets, onSealError });
  const { devAccessToken, dropDevToken } = createDevToken(options);
  const refreshAccessToken = createSessionToken(authStore, authClient.refresh);

  const deviceFile = join(userDataDir, 'consent-device.json');
  // Confirmations need a real session. With only the development token, the user counts as a guest.
  const consentRecords = createAuthMeta({
    authClient,
    getAccessToken: () => refreshAccessToken(),
    hasSession: () => authStore.load() !== null,
    rememberOnDevice: (termsV) => writeSmallFile(deviceFile, JSON.stringify({ termsV }), `${deviceFile}.tmp`),
  });

  return {
    authClient,
    authStore,
    consentRecords,
    dropDevToken,
    hasDevToken: () => devAccessToken() !== '',

    /** The token for requests to the server. */
    currentAccessToken: async (refused?: string) =>
      (await refreshAccessToken(refused)) || devAccessToken() || null,

    /** The id with which the user's own records are marked. */
    sessionUserId(): string | null {
      const session = authStore.load();
      if (session) return subjectOf(session.accessToken);
      return devAccessToken() ? DEV_USER.id : null;
    },

    publicAuthState(): PublicAuthState {
      const state = authStore.publicState();
      return {
        ...(!state.signedIn && devAccessToken() ? { signedIn: true, email: DEV_USER.email } : state),
        loginConfigured: authClient.isConfigured(),
        recommendConfigured: options.serverBaseUrl !== '',
        termsAgreedHere: deviceAgreed(readSmallRecord(deviceFile).termsV),
      };
    },
  };
}
