/*
 * Checks when session tokens are renewed, what happens to the stored session afterwards, and where
 * the development token may be used. A small vault in memory replaces the real store and reads and
 * writes the shared variable "held", which is reset before each test. Several tests change "held"
 * while a renewal is under way, to imitate a sign-out or another user's sign-in.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createAuthClient } from './auth-client.ts';
import { type AuthSession, createDevToken, createSessionToken } from './server-token.ts';

/**
 * In these tests expiresAtMs works as a switch: the vault takes 0 as due for renewal and 1 as
 * still valid. Only the old session has an e-mail address, which shows whether a renewal carries
 * it over.
 */
const session = (name: string, expiresAtMs = 0): AuthSession => ({
  accessToken: `access ${name}`,
  refreshToken: `refresh ${name}`,
  expiresAtMs,
  email: name === 'old' ? 'a@b.c' : null,
});

let held: AuthSession | null;
const vault = {
  load: () => held,
  save: (next: AuthSession) => {
    held = next;
    return true;
  },
  clear: () => {
    held = null;
  },
  needsRefresh: () => held?.expiresAtMs === 0,
};
beforeEach(() => {
  held = session('old');
});

test('calls just before the end share one renewal', async () => {
  const renew = vi.fn(async () => session('new', 1));
  const currentAccessToken = createSessionToken(vault, renew);
  expect(await Promise.all([currentAccessToken(), currentAccessToken()])).toEqual([
    'access new',
    'access new',
  ]);
  expect(await currentAccessToken()).toBe('access new');
  expect(renew).toHaveBeenCalledTimes(1);
  // The renewal itself returned no address, so this one was taken from the old session.
  expect(held).toEqual({ ...session('new', 1), email: 'a@b.c' });
});

test('a token that the server refuses is renewed, although this computer takes it for valid', async () => {
  held = session('old', 1);
  const currentAccessToken = createSessionToken(vault, async () => session('new', 1));
  expect(await currentAccessToken()).toBe('access old');
  // Naming the refused token forces a renewal, although the vault doesn't consider one due.
  expect(await currentAccessToken('access old')).toBe('access new');
});

// Only a refusal in JSON ends the session. The 403 with an HTML page has a refusing status too,
// but doesn't come from the service.
test.each([
  ['a refusal', { status: 400, json: { error: 'invalid_grant' } }, false],
  ['a lost answer', 'drop', true],
  ['a busy service', { status: 429, json: {} }, true],
  ['the page of a Wi-Fi', { status: 403, body: '<html>' }, true],
] as const)('after %s to a renewal the user is signed in: %s %s', async (_, reply, isSignedIn) => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  standIn.fail('/auth/v1/token', reply);
  const { refresh } = createAuthClient({ baseUrl: standIn.baseUrl, publishableKey: 'key' });
  // With 0 the renewal is due anyway; with 1 only the refused token causes it. Both must end the
  // same way.
  for (const expiresAtMs of [0, 1]) {
    held = session('old', expiresAtMs);
    const token = await createSessionToken(vault, refresh)('access old');
    expect([token, held !== null]).toEqual([isSignedIn ? 'access old' : null, isSignedIn]);
  }
});

test.each([
  ['a sign-out', null, null],
  ['a new sign-in', session('other', 1), 'access other'],
])('%s during the renewal holds', async (_, meanwhile, token) => {
  // Neither outcome may touch what was stored meanwhile: a new session must not undo the sign-out,
  // and a refusal must not sign out the next user.
  for (const fresh of [session('new', 1), 'refused'] as const) {
    held = session('old');
    const renew = async () => {
      held = meanwhile;
      return fresh;
    };
    expect(await createSessionToken(vault, renew)()).toBe(token);
    expect(held).toEqual(meanwhile);
  }
});

test('what a user has ordered is never sent with the token of the next one, who needn’t wait', async () => {
  const of = (user: string) => {
    // The user's id is the "sub" claim in the middle part of the token, so the parts around the
    // dots can stay empty.
    const claims = Buffer.from(JSON.stringify({ sub: user })).toString('base64url');
    return { ...session(user, user === 'a' ? 0 : 1), accessToken: `.${claims}.` };
  };
  held = of('a');
  // Lets the test decide when the renewal ends. The first call has to start the renewal at once,
  // because nothing is awaited before "renewed" is called.
  let renewed = (_: AuthSession) => {};
  const currentAccessToken = createSessionToken(vault, () => new Promise((done) => (renewed = done)));
  const first = currentAccessToken();
  held = of('b');
  const second = currentAccessToken();
  renewed({ ...of('a'), refreshToken: 'refresh new' });
  // The first call gets null instead of the token of b, who has signed in since.
  expect(await Promise.all([first, second])).toEqual([null, of('b').accessToken]);
  expect(held).toEqual(of('b'));
});

test('a development token never reaches a real server', () => {
  const env = { QX_DEV_ACCESS_TOKEN: ' dev ' };
  const tokenFor = (serverBaseUrl: string, isPackaged = false) =>
    createDevToken({ isPackaged, serverBaseUrl, env }).devAccessToken();
  expect(tokenFor('http://localhost:3000')).toBe('dev');
  // The first address only begins with "localhost", so comparing the start of the host name
  // wouldn't be enough.
  for (const url of ['https://localhost.example.com', 'https://example.com', ''])
    expect(tokenFor(url)).toBe('');
  expect(tokenFor('http://127.0.0.1', true)).toBe('');
  const token = createDevToken({ isPackaged: false, serverBaseUrl: 'http://127.0.0.1', env });
  token.dropDevToken();
  expect(token.devAccessToken()).toBe('');
});
