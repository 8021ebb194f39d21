import { expect, onTestFinished, test, vi } from 'vitest';
import type { PublicAuthState } from '#server/requests.ts';
import { auth, takeAuth } from './auth-store.ts';
import { endSheets, sheets } from './sheets.ts';
import { signedCall } from './signed-call.ts';

test('what a user has pressed goes on when he signs in again, and isn’t paid for by somebody else', async () => {
  const stateOf = (email: string | null) =>
    ({ loginConfigured: true, signedIn: email !== null, email }) as PublicAuthState;
  vi.stubGlobal('qxDesktop', { shorts: { auth: { getState: async () => auth.get().state } } });
  onTestFinished(() => {
    auth.set({ state: null });
    vi.unstubAllGlobals();
  });
  const asked: (string | null)[] = [];
  const call = async () => {
    const { signedIn, email } = auth.get().state!;
    asked.push(email);
    // He leaves while his sound is being prepared.
    if (asked.length % 2 === 1) takeAuth(stateOf(null));
    return signedIn && asked.length % 2 === 0
      ? { ok: true as const }
      : { ok: false as const, reason: 'auth' };
  };
  const pressAndReturnAs = async (email: string) => {
    asked.length = 0;
    takeAuth(stateOf('minsu'));
    const answer = signedCall(call);
    await vi.waitUntil(() => sheets.get().waiting.length > 0);
    takeAuth(stateOf(email));
    endSheets('sign-in', 'yes');
    return (await answer).ok;
  };
  expect([await pressAndReturnAs('minsu'), [...asked]]).toEqual([true, ['minsu', 'minsu']]);
  expect([await pressAndReturnAs('jiyoung'), [...asked]]).toEqual([false, ['minsu']]);
});
