import type { RequestFrame } from '#bridge/request-frame.ts';
import { loginConsentOf } from '../consent/consent-meta.ts';
import type { LoginProvider } from '../requests.ts';
import type { Account } from './account.ts';
import type { AccountClient } from './account-client.ts';
import type { LoginRunner } from './login-runner.ts';
import type { UsageLog } from './usage-log.ts';

const PROVIDERS: readonly LoginProvider[] = ['google', 'kakao', 'email'];
const MAX_EMAIL = 254;
const EMAIL = /^[^@\s]+@[^@\s]+\.[^@\s]+$/;

interface AccountServices {
  account: Account;
  accountClient: AccountClient;
  loginRunner: LoginRunner;
  usageLog: UsageLog;
  onSignedIn(): void;
  onSignedOut(): void;
}

export function registerAccountChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { account, accountClient, loginRunner, usageLog, onSignedIn, onSignedOut }: AccountServices,
): void {
  const { authClient, authStore, consentRecords, publicAuthState } = account;

  async function signOut(scope?: 'local'): Promise<void> {
    // Stops a sign-in that is still waiting, for example because of a mistyped address or a closed browser. It would
    // block the next one for minutes.
    loginRunner.cancel();
    const session = authStore.load();
    // The local session is deleted first, so that the user is signed out even if the service doesn't answer or the
    // application quits.
    authStore.clear();
    consentRecords.reset();
    onSignedOut();
    if (session) await authClient.signOut(session.accessToken, scope);
  }

  handle('qx:shorts:auth:get-state', publicAuthState);

  handle('qx:shorts:auth:login', async (_, payload) => {
    const provider = PROVIDERS.find((each) => each === payload?.provider);
    const email = typeof payload?.email === 'string' ? payload.email.trim().slice(0, MAX_EMAIL) : '';
    if (!provider || (provider === 'email' && !EMAIL.test(email))) return { ok: false };
    const answer = await loginRunner.runLogin(provider, email);
    if (answer.ok) {
      // Removes all stored confirmations of an earlier account.
      consentRecords.reset();
      const consent = loginConsentOf(payload);
      if (consent) await consentRecords.confirm(consent);
    }
    if (authStore.load()) onSignedIn();
    return answer.ok ? { ok: true, state: publicAuthState() } : answer;
  });

  handle('qx:shorts:auth:logout', async (_, payload) => {
    await signOut(payload?.scope === 'local' ? 'local' : undefined);
    return authStore.publicState();
  });

  handle('qx:shorts:account:get', accountClient.getAccount);

  handle('qx:shorts:account:delete', async (_, payload) => {
    if (payload?.probe === true) return { ok: true, supported: await accountClient.deleteSupported() };
    if (payload?.confirm !== 'delete') return { ok: false };
    const answer = await accountClient.deleteAccount();
    if (!answer.ok) return answer;
    account.dropDevToken();
    // Signs out only on this device, because other services use the same account.
    await signOut('local');
    return { ...answer, state: publicAuthState() };
  });

  handle('qx:shorts:usage-log:list', (_, payload) => usageLog.list(payload?.month));
}
