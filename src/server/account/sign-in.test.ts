/*
 * The tests run the account code against a local auth server and a temporary folder, without a
 * real browser. `begin` runs a sign-in until its address is captured, and `finish` fetches that
 * address as a browser would, so a test can act in between. Each call of `start` builds another
 * account over the same folder, which is how a restart is played. Results are read from the
 * outcome, the logged lines and the session file.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSecrets, fileKeyStore } from '#platform/system/secrets.ts';
import type { Os } from '#platform/types.ts';
import { PUBLISHABLE_KEY } from '../../../test/fixtures/stand-in/auth.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createAccount } from './account.ts';
import { createAuthClient } from './auth-client.ts';
import { createLoginRunner, type LoginRunnerOptions } from './login-runner.ts';

async function setUp(runner: Partial<LoginRunnerOptions> = {}) {
  const standIn = await startStandIn();
  const userDataDir = mkdtempSync(join(tmpdir(), 'sign-in-'));
  onTestFinished(() => {
    standIn.close();
    rmSync(userDataDir, { recursive: true });
  });
  const lines: string[] = [];
  const log = (line: string) => void lines.push(line);
  /** Starts the application with the stored files, as every new run does. */
  const start = (secrets: Partial<Os['secrets']> = {}, env = {}) =>
    createAccount({
      userDataDir,
      authUrl: `${standIn.baseUrl}/`,
      publishableKey: PUBLISHABLE_KEY,
      serverBaseUrl: standIn.baseUrl,
      isPackaged: false,
      env,
      secrets: { ...createSecrets(() => fileKeyStore(join(userDataDir, 'key'))), ...secrets },
      onSealError: log,
    });
  const account = start();
  const addresses: URL[] = [];
  // The overrides in `runner` are spread last, so a test can replace any option. `focusApp` throws
  // here, and a sign-in must succeed all the same.
  const { runLogin, cancel } = createLoginRunner({
    authClient: account.authClient,
    productName: '<앱>',
    openInBrowser: async (url) => addresses.push(new URL(url)),
    saveSession: account.authStore.save,
    focusApp: fail('no window'),
    log,
    ...runner,
  });
  /** Begins a sign-in, up to the point where the browser is open. */
  async function begin() {
    const outcome = runLogin('google');
    // `pop` takes the address out, so a second `begin` in the same test waits for its own and
    // doesn't get the old one.
    const address = await vi.waitUntil(() => addresses.pop(), 90_000);
    // This callback address already has a query that ends with the state, so the tests can append
    // `&code=` or `&error=` to it.
    const returnTo = address.searchParams.get('redirect_to')!;
    return { outcome, returnTo, finish: async () => (await fetch(address)).text() };
  }
  return {
    standIn,
    account,
    start,
    begin,
    runLogin,
    cancel,
    lines,
    file: join(userDataDir, 'auth-session.bin'),
  };
}

const fail = (message: string) => (): never => {
  throw new Error(message);
};
const sessionOf = (email: string) => ({ accessToken: 'a', refreshToken: 'r', expiresAtMs: 9e12, email });

test('a sign-in is sealed, outlives a restart, renews itself, and ends when a renewal is refused', async () => {
  const { standIn, start, begin, runLogin, file } = await setUp();
  // Tokens expire so soon that each one must be renewed immediately.
  standIn.accounts.settings.tokenSeconds = 60;
  const { outcome, returnTo, finish } = await begin();
  expect(await runLogin('kakao')).toEqual({ ok: false });
  // A browser asks for an icon by itself. That request must not use up the sign-in.
  expect((await fetch(new URL('/favicon.ico', returnTo))).status).toBe(404);
  expect(await finish()).toMatch(/로그인됐어요.*&lt;앱&gt; 앱으로/s);
  expect(await outcome).toEqual({ ok: true });
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file).includes('stand-in.test')).toBe(false);

  const user = standIn.accounts.of('google@stand-in.test');
  for (const account of [start(), start()]) {
    expect(standIn.accounts.ownerOf((await account.currentAccessToken())!)).toBe(user);
    expect(account.sessionUserId()).toBe(user.id);
  }
  // One exchange of the code and one renewal in each of the two runs make three. The second run
  // needs the renewal token that the first one stored, because each is accepted only once.
  expect(standIn.requests('/auth/v1/token')).toHaveLength(3);

  standIn.fail('/auth/v1/token', { status: 400, json: { error: 'invalid_grant' } });
  const developing = start({}, { QX_DEV_ACCESS_TOKEN: 'dev' });
  expect(await developing.currentAccessToken()).toBe('dev');
  expect(developing.publicAuthState()).toMatchObject({ signedIn: true, email: '로컬 개발' });
  expect(await developing.consentRecords.read()).toBeNull();
  // `publicAuthState` answers without waiting for a renewal, so this run is signed out only if the
  // stored session has already been removed.
  expect(start().publicAuthState()).toMatchObject({ signedIn: false, email: null });
});

// The code `access_denied` is logged as it is, but free text becomes `other`, because it may hold
// the user's address, as in the second row.
test.each<[string, (returnTo: string) => string, string]>([
  ["the provider's refusal", (url) => `${url}&error=x&error_code=access_denied`, 'provider access_denied'],
  ['a refusal that names the user', (url) => `${url}&error=a@b.kr`, 'provider other'],
  ['no code', (url) => `${url}&code=`, 'no-code'],
  ['a code that was never given out', (url) => `${url}&code=c`, 'exchange'],
])('%s ends the sign-in, and the next one can begin', async (_, callback, line) => {
  const { begin, lines, file } = await setUp();
  const { outcome, returnTo } = await begin();
  const page = await fetch(callback(returnTo));
  expect(page.headers.get('content-security-policy')).toContain("default-src 'none'");
  expect(await page.text()).toContain('로그인을 마치지 못했어요');
  expect([await outcome, lines, existsSync(file)]).toEqual([{ ok: false }, [line], false]);
  expect(await (await begin()).finish()).toContain('로그인됐어요');
});

test('a callback of somebody else changes nothing about the sign-in that is under way', async () => {
  const { begin, lines } = await setUp();
  const { outcome, returnTo, finish } = await begin();
  // The first address gets a 0 after its state, so the state is wrong. The second has no state at
  // all. Both lead to the failure page, but neither may end the waiting sign-in.
  for (const foreign of [`${returnTo}0&code=c`, returnTo.replace(/state=.*/, 'error=x')])
    expect(await (await fetch(foreign)).text()).toContain('로그인을 마치지 못했어요');
  expect(await finish()).toContain('로그인됐어요');
  expect([await outcome, lines]).toEqual([{ ok: true }, ['state', 'state']]);
});

test.each([
  ['a slow exchange leaves the browser with a pending page, and still signs in', false],
  ['an exchange that ends after a cancel is not kept', true],
])('%s', async (_, isCancelled) => {
  // Set once the exchange is running. Waiting for it makes sure that the cancel falls into the
  // exchange and not before it.
  let release: (() => void) | undefined;
  const exchangeCode = () =>
    new Promise<ReturnType<typeof sessionOf>>((done) => {
      release = () => done(sessionOf('a@b.kr'));
    });
  const client = createAuthClient({ baseUrl: 'https://auth.invalid', publishableKey: 'key' });
  // After 1 ms the browser gets the pending page while the exchange still runs. With 60 seconds
  // the page is held back, so it is the cancel that answers it.
  const holdMs = isCancelled ? 60_000 : 1;
  const { begin, cancel, file } = await setUp({ authClient: { ...client, exchangeCode }, holdMs });
  const { outcome, returnTo } = await begin();
  const page = fetch(`${returnTo}&code=c`);
  await vi.waitUntil(() => release, 90_000);
  if (isCancelled) cancel();
  expect(await (await page).text()).toContain(isCancelled ? '마치지 못했어요' : '확인하고 있어요');
  // The session arrives only now. After a cancel it must neither count as a success nor reach the
  // disk.
  release!();
  expect([await outcome, existsSync(file)]).toEqual([{ ok: !isCancelled }, !isCancelled]);
});

test('a sign-in that nobody finishes, or whose mail is refused, ends by itself', async () => {
  const { standIn, runLogin } = await setUp({ timeoutMs: 1 });
  expect(await runLogin('email', 'a@b.kr')).toEqual({ ok: false });
  expect(standIn.auth.mails).toHaveLength(1);
  // No short timeout is set here, so the refused mail itself must end this sign-in.
  const refusing = await setUp();
  refusing.standIn.fail('/auth/v1/otp', 429);
  expect(await refusing.runLogin('email', 'a@b.kr')).toEqual({ ok: false });
});

test.each([
  ['http://auth.example.com', 'key'],
  ['', 'key'],
  ['https://auth.example.com', ' '],
])('"%s" with the key "%s" is no service', async (baseUrl, publishableKey) => {
  const { runLogin } = await setUp({ authClient: createAuthClient({ baseUrl, publishableKey }) });
  expect(await runLogin('google')).toEqual({ ok: false, reason: 'not-configured' });
});

test.each<[string, Partial<Os['secrets']>]>([
  ['without a secret store', { available: () => false }],
  ['when sealing fails', { seal: fail('denied') }],
  ['when the disk refuses', {}],
])('%s a sign-in lasts for the run, and the user before does not come back', async (_, secrets) => {
  const { account, start, file } = await setUp();
  account.authStore.save(sessionOf('first@b.kr'));
  // A folder in the place of the temporary file makes the write fail. The row without replaced
  // secrets selects this case.
  if (Object.keys(secrets).length === 0) mkdirSync(`${file}.tmp`);
  const { authStore } = start(secrets);
  expect(authStore.save(sessionOf('second@b.kr'))).toBe(false);
  expect(authStore.publicState()).toEqual({ signedIn: true, email: 'second@b.kr' });
  // The failed save must also have removed the first user's file, or he would be signed in again
  // here.
  expect(start().authStore.publicState()).toEqual({ signedIn: false, email: null });
});

test('a sealed file that will not open is told apart, and nothing of it is logged', async () => {
  const { account, start, lines } = await setUp();
  const available = vi.fn();
  start({ available }).publicAuthState();
  expect(available).not.toHaveBeenCalled();

  account.authStore.save(sessionOf('a@b.kr'));
  const stateWith = (open: () => string) => start({ open }).authStore.publicState();
  const signedOut = { signedIn: false, email: null };
  expect(stateWith(fail(`no\n  ${'x'.repeat(300)}`))).toEqual({ ...signedOut, unreadable: true });
  expect(stateWith(() => 'secret token')).toEqual({ ...signedOut, unreadable: true });
  expect(stateWith(() => JSON.stringify({ ...sessionOf(''), accessToken: '' }))).toEqual(signedOut);
  // The message is put on one line and cut to 180 characters: `no `, then 177 of the 300 x. The
  // second line must not quote the text that failed to parse. The empty access token adds no third
  // line.
  expect(lines).toEqual([`decrypt: no ${'x'.repeat(177)}`, expect.not.stringContaining('secret')]);
  // The failed attempts must leave the file as it is, so that a run that can open it is still
  // signed in.
  expect(start().authStore.publicState().signedIn).toBe(true);
});
