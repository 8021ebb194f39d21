import { expect, onTestFinished, test, vi } from 'vitest';
import { DEV_TOKEN } from '../../test/fixtures/stand-in/accounts.ts';
import type { Reply } from '../../test/fixtures/stand-in/family.ts';
import { startStandIn } from '../../test/fixtures/stand-in/stand-in.ts';
import { createOwnServer, type OwnServerOptions } from './own-server.ts';

const CALL = { path: '/api/account', bearer: 'required', timeoutMs: 15_000 } as const;

async function setUp(options: Partial<OwnServerOptions> = {}) {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const getAccessToken = async () => DEV_TOKEN;
  return { standIn, server: createOwnServer({ baseUrl: `${standIn.baseUrl}/`, getAccessToken, ...options }) };
}

test.each<[Reply, object]>([
  [{ json: { a: '가' } }, { kind: 'ok', status: 200, body: { a: '가' } }],
  [
    { status: 429, json: { error: 'quota' } },
    { kind: 'refused', status: 429, body: { error: 'quota' } },
  ],
  [
    { status: 502, body: '{' },
    { kind: 'refused', status: 502, body: undefined },
  ],
  // The page of a web filter says nothing about what the server has done.
  [{ status: 403, body: '<html>', headers: { 'content-type': 'text/html' } }, { kind: 'unanswered' }],
  [{ body: '<html>', headers: { 'content-type': 'text/html' } }, { kind: 'unanswered' }],
  [{ body: '<html>' }, { kind: 'malformed' }],
  ['too-much', { kind: 'too-big' }],
  ['cut', { kind: 'unanswered', timedOut: false }],
  ['drop', { kind: 'unanswered', timedOut: false }],
])('the reply %j is told apart', async (reply, answer) => {
  const { standIn, server } = await setUp();
  standIn.fail(CALL.path, reply);
  expect(await server.call(CALL)).toMatchObject(answer);
});

test('the time limit and the stop also hold for a body that never ends', async () => {
  const { standIn, server } = await setUp();
  standIn.fail(CALL.path, { body: '{', headers: { 'content-length': '9' } });
  const hand = new AbortController();
  const stopped = server.call({ ...CALL, signal: hand.signal });
  expect(await server.call({ ...CALL, timeoutMs: 300 })).toEqual({ kind: 'unanswered', timedOut: true });
  hand.abort();
  expect(await stopped).toEqual({ kind: 'stopped' });
});

test('what never left the machine says why', async () => {
  const { standIn, server } = await setUp({ getAccessToken: () => Promise.reject(new Error('no vault')) });
  expect(await server.call(CALL)).toEqual({ kind: 'no-token' });
  expect(await (await setUp({ baseUrl: '' })).server.call(CALL)).toEqual({ kind: 'no-server' });

  const ofOther = `a.${Buffer.from(JSON.stringify({ sub: 'jiyoung' })).toString('base64url')}.c`;
  const other = await setUp({ getAccessToken: async () => ofOther });
  expect(await other.server.call({ ...CALL, payer: 'minsu' })).toEqual({ kind: 'no-token' });
  expect(other.standIn.requests()).toEqual([]);

  const renewing = await setUp({ getAccessToken: () => new Promise(() => {}) });
  const hand = new AbortController();
  const stopped = renewing.server.call({ ...CALL, signal: hand.signal });
  hand.abort();
  expect(await stopped).toEqual({ kind: 'stopped' });

  expect(standIn.requests()).toEqual([]);
  standIn.close();
  expect(await server.call({ ...CALL, bearer: 'optional' })).toEqual({ kind: 'never-sent' });
});

test('the bearer goes only where it is wanted, the app headers everywhere', async () => {
  const { standIn, server } = await setUp();
  await server.call({ ...CALL, bearer: 'none', headers: { 'X-Pomka-Platform': 'forged' } });
  await server.call({ ...CALL, bearer: 'optional', json: { a: 1 } });
  const platform = { 'x-pomka-platform': expect.stringMatching(/^(mac|win)$/) };
  expect(standIn.requests()).toMatchObject([
    { method: 'GET', bearer: '', headers: platform },
    { method: 'POST', bearer: DEV_TOKEN, json: { a: 1 }, headers: platform },
  ]);
});

test('all clients share one health answer, each for as long as it trusts it', async () => {
  const now = vi.fn(() => 0);
  const { standIn, server } = await setUp({ now });
  const [long, short] = [300, 10].map((keepMs) => () => server.health({ keepMs, failKeepMs: keepMs / 5 }));
  const asked = () => standIn.requests('/api/health').length;
  await Promise.all([long!(), short!()]);
  expect(asked()).toBe(1);

  now.mockReturnValue(10);
  standIn.fail('/api/health', 503, 1);
  expect([await short!(), await short!()]).toEqual([null, null]);
  expect(await long!()).toMatchObject({ accountDelete: true, features: expect.any(Array) });
  expect(asked()).toBe(2);

  server.forgetHealth();
  await long!();
  expect(asked()).toBe(3);
});

test.each([
  ['http://localhost.example.com', false],
  ['http://localhost@example.com', false],
  ['http://example.com', false],
  ['http://localhost:3000', true],
  ['https://example.com', true],
])('the token goes to %s: %s', async (baseUrl, isSent) => {
  const fetchImpl = vi.fn(async () => Response.json({}));
  const { server } = await setUp({ baseUrl, fetchImpl });
  expect((await server.call(CALL)).kind).toBe(isSent ? 'ok' : 'no-server');
  expect(fetchImpl).toHaveBeenCalledTimes(Number(isSent));
});
