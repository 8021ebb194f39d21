import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createObjectStore } from '#server/object-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import { createShareClient } from './share-client.ts';

const LINK = {
  id: 'a'.repeat(16),
  url: 'https://review.test/a',
  state: 'live',
  createdAt: '2026-01-01T00:00:00Z',
  expiresAt: '2026-01-08T00:00:00Z',
};
const GRANT = { token: { clientToken: 'grant' }, pathname: `share/user/${'0'.repeat(36)}.mp4` };
const BYTES = 4 * 1024 * 1024;

type Body = Record<string, unknown>;

/** `answer` can replace the server's usual response. */
function setUp(answer: (body: Body) => Response | undefined = () => undefined, maxBytes = BYTES) {
  const folder = mkdtempSync(join(tmpdir(), 'share-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  const filePath = join(folder, 'film.mp4');
  writeFileSync(filePath, Buffer.alloc(BYTES));
  const sent: Body[] = [];
  const fetchImpl: typeof fetch = async (url, init) => {
    if (String(url).endsWith('/health')) return Response.json({ share: { days: [30, 7, 2], maxBytes } });
    if (init?.method === 'PUT') {
      for await (const _piece of init.body as unknown as AsyncIterable<unknown>)
        init.signal?.throwIfAborted();
      return Response.json({ url: 'stored' });
    }
    const body = JSON.parse(String(init?.body ?? '{}'));
    sent.push(body);
    return answer(body) ?? Response.json({ ...GRANT, share: LINK });
  };
  const server = createOwnServer({
    baseUrl: 'https://own.test',
    getAccessToken: async () => 'token',
    fetchImpl,
  });
  const client = createShareClient({
    server,
    put: createObjectStore({ hostSuffix: 'store.test', fetchImpl }).put,
  });
  const create = (fields: object = {}) =>
    client.create({ filePath, title: '영상', days: 7, onProgress() {}, ...fields });
  return { client, create, sent, ops: () => sent.map(({ op }) => op) };
}

test.each([
  [{ days: 1 }, BYTES, 'bad_request'],
  [{ password: 'abc' }, BYTES, 'bad_request'],
  [{ password: 'a'.repeat(33) }, BYTES, 'bad_request'],
  [{ filePath: '' }, BYTES, 'not_found'],
  [{}, BYTES - 1, 'too_big'],
])('%o under a cap of %i is refused as %s before anything is sent', async (fields, maxBytes, reason) => {
  const { create, sent } = setUp(undefined, maxBytes);
  expect(await create(fields)).toEqual({ ok: false, reason });
  expect(sent).toEqual([]);
});

test('only a create without any answer is sent again, and as the same request', async () => {
  const lost = setUp(({ op }) => {
    if (op === 'create' && lost.sent.length === 2) throw new Error('reset');
    return undefined;
  });
  expect(await lost.create()).toMatchObject({ ok: true, share: LINK });
  expect(lost.sent[2]).toEqual(lost.sent[1]);

  const refused = setUp(({ op }) => (op === 'create' ? Response.json({}, { status: 500 }) : undefined));
  expect(await refused.create()).toEqual({ ok: false, reason: 'upstream' });
  expect(refused.ops()).toEqual(['intent', 'create']);
});

test('a cancel in mid-upload makes no link, and a late one stops the link that was made', async () => {
  const early = setUp();
  const percents: number[] = [];
  const onProgress = (percent: number) => percents.push(percent) === 2 && early.client.cancel();
  const first = early.create({ onProgress });
  expect(await early.create()).toEqual({ ok: false, reason: 'busy' });
  expect(await first).toEqual({ ok: false, reason: 'cancelled' });
  expect([percents, early.ops(), early.client.busy()]).toEqual([[25, 50], ['intent'], false]);

  const late = setUp(({ op }) => void (op === 'create' && late.client.cancel()));
  expect(await late.create()).toEqual({ ok: false, reason: 'cancelled' });
  expect(late.ops()).toEqual(['intent', 'create', 'stop']);
});

test("what the server tells is checked: the grant's path, and every listed link", async () => {
  const shares = [
    LINK,
    { ...LINK, url: 'javascript:1' },
    { ...LINK, id: 'short' },
    { ...LINK, state: 'new' },
  ];
  const pathname = GRANT.pathname.replace('user', '..');
  const { client, create } = setUp(() => Response.json({ ...GRANT, pathname, shares, share: LINK }));
  expect(await create()).toEqual({ ok: false, reason: 'upstream' });
  expect(await client.list()).toMatchObject({ shares: [LINK] });
});

test('a change sends only known fields, and null takes the password away', async () => {
  const { client, sent } = setUp();
  expect(await client.update(LINK.id, { password: '' })).toEqual({ ok: false, reason: 'bad_request' });
  await client.update(LINK.id, { password: null, allowComments: false, allowDownload: 'yes', restore: 1 });
  expect(sent).toEqual([{ op: 'update', id: LINK.id, allowComments: false, password: null }]);
});
