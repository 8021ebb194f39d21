/*
 * Tests the path of a consent: the gate reads the records, asks the user if something is missing,
 * writes a yes to the account and then runs the handler. `setUp` joins real records, age watch,
 * gate and server client to a test server that logs requests and can be told to fail, while the
 * user's answer is a mock. The last two tests use the ask broker and the gate rules alone.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AskerEvent } from '#bridge/contract.ts';
import { createSegmentQueue } from '#kit/segment-queue.ts';
import { ADULT, AGREED } from '../../../test/fixtures/stand-in/accounts.ts';
import { PUBLISHABLE_KEY } from '../../../test/fixtures/stand-in/auth.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createAuthClient } from '../account/auth-client.ts';
import type { ServerAddress } from '../orders/server-paths.ts';
import { createOwnServer } from '../own-server.ts';
import { createAgeWatch } from './age-watch.ts';
import { createAskBroker } from './ask-broker.ts';
import { createAuthMeta } from './auth-meta.ts';
import { createConsentGate } from './consent-gate.ts';
import { addGateRules, type GateRule, gateRuleOf } from './gate-rules.ts';

/**
 * As text, '2025-01-01' sorts before `TERMS_VERSION`, so `needsTerms` is true although the other
 * two fields are in order. A new agreement must carry this `at` over into `qx_first_at`.
 */
const OLD_TERMS = { qx_terms: { v: '2025-01-01', at: '2025-02-02T00:00:00.000Z', age14: true } };
const TOO_YOUNG = { status: 403, json: { error: 'age' } };

/** Null metadata means a guest. */
async function setUp(metadata: object | null, yes = true) {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const { baseUrl, accounts } = standIn;
  // The spread gives each test its own object, so that a write can't change shared fixtures such
  // as `ADULT`. It also turns null into {}.
  const user = Object.assign(accounts.of('a@b.kr'), { metadata: { ...metadata } });
  // Only null makes a guest. An empty object is truthy, so {} signs in a user who has confirmed
  // nothing. Tests may replace the token later, since the functions below read it at each call.
  const session = { token: metadata && accounts.signIn(user).accessToken };
  const getAccessToken = async () => session.token;
  const records = createAuthMeta({
    authClient: createAuthClient({ baseUrl, publishableKey: PUBLISHABLE_KEY }),
    getAccessToken,
    hasSession: () => session.token !== null,
    rememberOnDevice: () => {},
  });
  const ask = vi.fn(async () => yes);
  // The gate and the server client must share this one watch: answers pass through its
  // `wrapFetch`, and the gate learns of a refusal from its `run`.
  const ageWatch = createAgeWatch((url) => url.startsWith(baseUrl));
  const server = createOwnServer({ baseUrl, getAccessToken, fetchImpl: ageWatch.wrapFetch(fetch) });
  const gate = createConsentGate({ records, ask, ageWatch });
  const request = (channel: string, payload?: object, handler: () => unknown = () => 'ran') =>
    gate.run(`qx:shorts:${channel}`, handler, {} as AskerEvent, [payload]);
  const call = (path: ServerAddress) => server.call({ path, bearer: 'none', timeoutMs: 15_000 });
  const writes = () => standIn.requests('PUT /auth/v1/user').length;
  return { standIn, user, session, records, ask, ageWatch, gate, request, call, writes };
}

// The columns are the title, the account's metadata, the channel, the payload, the outcome and the
// number of questions. Outdated terms end the request without a question, because `missing` looks
// at the terms first. The last row runs even without any confirmation: its rule has `needsReady`,
// and no ready check is set here.
test.each<[string, object | null, string, object, string, number]>([
  ['a guest', null, 'recommend', {}, 'ran', 0],
  ['an adult', ADULT, 'recommend', {}, 'ran', 0],
  ['old terms', { ...ADULT, ...OLD_TERMS }, 'recommend', {}, 'terms', 0],
  ['no age', AGREED, 'recommend', {}, 'age', 1],
  ['no notice', ADULT, 'social:publish', {}, 'consent', 1],
  ['a step that sends nothing', {}, 'ai:voice', { step: 'list' }, 'ran', 0],
  ['a step that does', AGREED, 'ai:voice', { step: 'create' }, 'age', 1],
  ['speech that would stay here anyway', {}, 'transcribe:start', {}, 'ran', 0],
])('%s, and a user who says no', async (_, metadata, channel, payload, outcome, questions) => {
  const { request, ask, writes } = await setUp(metadata, false);
  expect(await request(channel, payload)).toEqual(
    outcome === 'ran' ? outcome : { ok: false, reason: outcome, unsent: true },
  );
  expect([ask.mock.calls.length, writes()]).toEqual([questions, 0]);
});

test("requests that overlap share one question and one write, and others' keys stay unseen", async () => {
  const { user, records, request, ask, writes } = await setUp({ ...AGREED, theirs: 1 });
  // Fills the cache, so that both requests reach `askOnce` without a network wait, and the second
  // finds the question of the first still open.
  await records.read();
  expect(await Promise.all([request('translate'), request('translate')])).toEqual(['ran', 'ran']);
  expect([ask.mock.calls.length, writes()]).toEqual([1, 1]);
  const ours = { ...AGREED, qx_age18_at: expect.any(String) };
  expect([user.metadata, await records.read()]).toEqual([{ ...ours, theirs: 1 }, ours]);
});

test('a time that was written once is never changed', async () => {
  const { user, records } = await setUp({ ...OLD_TERMS, qx_age18_at: 'then' });
  const answers = await Promise.all([1, 2].map(() => records.confirm({ terms: true, adult: true })));
  // The two writes run one after the other, and each reads the account again. The second therefore
  // finds the new terms already stored, its patch is empty, and it succeeds without a PUT.
  expect(answers).toMatchObject([{ wrote: true }, { ok: true, wrote: false }]);
  expect(user.metadata).toMatchObject({ qx_first_at: OLD_TERMS.qx_terms.at, qx_age18_at: 'then' });
});

// The two failures take different paths in `write`. Without GET there is no cache, and the gate
// falls back to `confirmedHere`; without PUT the cache is filled, and `viewOf` adds the local
// confirmations to it.
test.each(['GET', 'PUT'])('while %s fails, only what was confirmed in this run counts', async (method) => {
  const { standIn, user, records, gate, request, ask } = await setUp({});
  const mend = standIn.fail(`${method} /auth/v1/user`, 503);
  expect(await request('recommend')).toMatchObject({ ok: false, reason: 'terms' });
  expect(await records.confirm({ terms: true })).toMatchObject({ ok: false });
  expect(await gate.isConfirmed('adult')).toBe(false);
  // The yes counts although it can't be stored: it stays in `local`, so the second request runs
  // without another question.
  expect([await request('recommend'), await request('recommend')]).toEqual(['ran', 'ran']);
  expect([ask.mock.calls.length, await gate.isConfirmed('adult'), user.metadata]).toEqual([1, true, {}]);
  mend();
  // This read finds `local` still filled and calls `confirm({})`, which writes the terms and the
  // age together and adds `qx_first_at`.
  await records.read({ fresh: true });
  expect(Object.keys(user.metadata).sort()).toEqual(Object.keys(ADULT).sort());
});

test('work that starts by itself is not confirmed by an age alone, nor by an account that is unreadable', async () => {
  expect(await (await setUp({ ...ADULT, ...OLD_TERMS })).gate.isConfirmed('adult')).toBe(false);
  const { standIn, gate } = await setUp(ADULT);
  // Each read tries twice. The first one uses up two of the three failures and gives no
  // confirmation; the second fails once, and its retry succeeds.
  standIn.fail('/auth/v1/user', 503, 3);
  expect([await gate.isConfirmed('adult'), await gate.isConfirmed('adult')]).toEqual([false, true]);
});

test("one user's confirmation never lands on the next one's account", async () => {
  const { standIn, session, records } = await setUp({});
  standIn.fail('/auth/v1/user', 503, 1);
  const confirmations = [records.confirm({ terms: true }), records.confirm({ adult: true })];
  await Promise.resolve();
  const next = standIn.accounts.of('next@b.kr');
  session.token = standIn.accounts.signIn(next).accessToken;
  // Both confirmations took hold of the old `Known` when they were called. The second gets its
  // turn only after this reset, sees that `known` is no longer `current`, and gives up before it
  // writes with the next user's token.
  records.reset();
  await Promise.all(confirmations);
  expect([await records.read(), next.metadata]).toEqual([{}, {}]);
});

test.each<[string, object, boolean, number, object]>([
  ['the account has it', ADULT, false, 2, { body: TOO_YOUNG.json }],
  ['the user confirms', AGREED, true, 2, { body: TOO_YOUNG.json }],
  ['the user says no', AGREED, false, 1, { ok: false, reason: 'age' }],
])('a refusal for age is repeated at most once: %s', async (_, onAccount, yes, runs, answer) => {
  const { standIn, user, records, request, call } = await setUp(ADULT, yes);
  // Must come before the metadata changes. The cached age lets the request pass the gate, so that
  // only the server's refusal leads to a fresh read of the account.
  await records.read();
  user.metadata = { ...onAccount };
  // Without a count the refusal stays in place, so the repeated request is refused as well. Two
  // runs then prove that there is no third.
  standIn.fail('/api/share', TOO_YOUNG);
  expect(await request('recommend', {}, () => call('/api/share'))).toMatchObject(answer);
  expect(standIn.requests('/api/share')).toHaveLength(runs);
});

test('a refusal marks the work that met it, also where that had to wait for its turn', async () => {
  const { standIn, ageWatch, call } = await setUp(ADULT);
  standIn.fail('/api/share', TOO_YOUNG);
  // This is a 403 as well, but its error isn't 'age', so it must not be marked.
  standIn.fail('/api/discover', { status: 403, json: { error: 'quota' } });
  const turn = createSegmentQueue();
  const runs = (['/api/discover', '/api/share', '/api/health'] as const).map((path) =>
    ageWatch.run(() => turn.run(() => call(path))),
  );
  expect((await Promise.all(runs)).map(({ ageRefused }) => ageRefused)).toEqual([false, true, false]);
});

test('only a plain yes is a yes: not a reload, a closed window or two minutes of silence', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const listeners: Record<string, () => void> = {};
  // Window and page share this function, and `listeners` keeps only the last listener for each
  // name.
  const on = (name: string, listener: () => void) => Object.assign(listeners, { [name]: listener });
  const event = { sender: { isDestroyed: () => false, send() {} }, window: { on, page: { on } } } as never;
  const { ask, answer } = createAskBroker();
  // The order matters: each ending belongs to the question with the same position, from ask-1 to
  // ask-5. The text 'yes' doesn't count, only true does.
  const endings = [
    () => answer({ id: 'ask-1', yes: true }),
    () => answer({ id: 'ask-2', yes: 'yes' }),
    () => listeners['load-started']!(),
    () => listeners.closed!(),
    () => vi.advanceTimersByTime(120_000),
  ];
  for (const [index, end] of endings.entries()) {
    const outcome = ask('adult', event);
    end();
    expect(await outcome).toBe(index === 0);
  }
  // A yes that comes after the time ran out finds no open question. The timer count shows that the
  // questions that ended early left no timer behind.
  expect([answer({ id: 'ask-5', yes: true }), vi.getTimerCount()]).toEqual([false, 0]);
});

test('an edition adds rules, but can neither loosen one nor leave out its test', () => {
  // The loosest rule possible, as its `when` never calls for consent. A new channel gets it, but
  // for 'recommend' it is ignored without an error, and `when` stays null.
  const never: GateRule = { kind: 'sns', when: () => false };
  addGateRules({ 'church:new': never, 'qx:shorts:recommend': never });
  expect([gateRuleOf('church:new'), gateRuleOf('qx:shorts:recommend')?.when]).toEqual([never, null]);
  // A missing `when` is undefined, neither null nor a function, so `isRule` rejects it. The cast
  // is there because the type already forbids this.
  expect(() => addGateRules({ 'church:other': { kind: 'adult' } as GateRule })).toThrow('rule shape');
});
