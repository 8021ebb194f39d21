import { expect, test } from 'vitest';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import { testFolder } from '../../../../test/fixtures/ai-client.ts';
import { type ChurchClient, createChurchClient } from './church-client.ts';

const ID = '3F2B8C1E-5A47-4D09-9C61-0B7E2D4A8F13';
const id = ID.toLowerCase();
const url = 'https://store.test/a';
const NO = { ok: false };
const no = (reason: string, more = {}) => ({ ok: false, reason, ...more });

/** Serves a string unchanged and anything else as JSON. */
function serving(status: number, body: unknown, token: string | null = 'token') {
  const sent: unknown[] = [];
  const fetchImpl: typeof fetch = async (_, init) => {
    sent.push(JSON.parse(String(init?.body ?? null)));
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  };
  const server = createOwnServer({
    baseUrl: 'https://own.test',
    getAccessToken: async () => token,
    fetchImpl,
  });
  return { client: createChurchClient(server), sent };
}

const row = { id: 'a', name: '교회', role: 'member', mark: null };
const profile = { churchName: '교회', denomination: '', denominationId: null, position: '', churches: [row] };
const sermon = { id: ID, title: '', scripture: '', date: null };
const film = { title: '대림절', aspect: '16:9', durationS: 9, sizeBytes: 1 };
const item = { ...film, id, season: 'advent', slot: 'intro', thumbUrl: url, previewUrl: url };
const link = { ...film, url, sha256: 'a'.repeat(64) };
const target = (...numbers: number[]) => ({
  uploadId: 'u',
  partBytes: 5,
  parts: numbers.map((partNumber) => ({ partNumber, url })),
});
const uploads = { main: target(1, 2), preview: { url }, thumb: { url } };
const song = { requestId: id, audio: 'AA==', lines: ['주님', 7] };

const CALLS = {
  profile: (client) => client.profile(),
  sermons: (client) => client.sermons(),
  sermon: (client) => client.sermon(ID),
  list: (client) => client.libraryList(),
  download: (client) => client.libraryDownload({ id, kind: 'named' }),
  upload: (client) => client.libraryUploadUrl({ main: { sizeBytes: 9 } }),
  publish: (client) => client.libraryPublish({ itemId: id, action: 'show' }),
  sync: (client) => client.lyricSync(song),
  fit: (client) => client.lyricSync({ ...song, mode: 'fit', hints: ['찬양', 1] }),
  thumb: (client) => client.thumbAi({ step: 'info' }),
} satisfies Record<string, (client: ChurchClient) => Promise<unknown>>;

test.each<[keyof typeof CALLS, number, unknown, unknown]>([
  ['profile', 200, { ...profile, secret: 1 }, { ok: true, profile }],
  ['profile', 200, { ...profile, churches: [{ ...row, mark: { kind: 'symbol', value: 'dove' } }] }, NO],
  ['profile', 200, { ...profile, churches: Array(101).fill(row) }, NO],
  ['profile', 200, '<html>', NO],
  ['profile', 401, '<html>', no('church_account')],
  ['profile', 403, { error: 'church_account' }, no('church_account')],
  ['profile', 403, profile, NO],
  ['sermons', 200, { sermons: [sermon] }, { ok: true, sermons: [sermon] }],
  ['sermons', 200, { sermons: [sermon, { ...sermon, id: 'x' }] }, NO],
  ['sermon', 404, {}, no('not_found')],
  [
    'list',
    200,
    {
      admin: true,
      items: [
        { ...item, id: ID, downloads: -1 },
        { ...item, thumbUrl: 'http://a' },
      ],
    },
    { ok: true, admin: true, items: [item] },
  ],
  ['list', 503, { error: 'library_unavailable' }, no('unavailable')],
  ['download', 200, link, { ok: true, ...link }],
  ['download', 200, { ...link, sha256: 'A'.repeat(64) }, NO],
  ['download', 400, {}, no('not_found')],
  ['upload', 200, { itemId: ID, uploads }, { ok: true, itemId: id, uploads }],
  ['upload', 200, { itemId: ID, uploads: { ...uploads, original: target(1, 3) } }, NO],
  ['sync', 200, {}, no('failed')],
  ['sync', 422, {}, no('failed')],
  ['sync', 302, {}, no('unreachable')],
  ['sync', 503, { error: 'off' }, no('off')],
  ['fit', 422, {}, no('no_words')],
  ['fit', 200, '', { ok: true, words: null, starts: null, split: null, title: null, focus: null }],
  [
    'thumb',
    200,
    { image: 'A'.repeat(2 << 20) },
    { ok: true, status: 200, body: { image: expect.any(String) } },
  ],
  ['thumb', 200, '<html>', no('failed', { status: 200 })],
  ['thumb', 401, {}, no('login', { status: 401 })],
  ['thumb', 500, { error: 'too_busy' }, no('failed', { status: 500, code: 'too_busy' })],
  ['thumb', 500, { error: 'e500' }, no('failed', { status: 500 })],
])('%s answered with %i (case %#)', async (name, status, body, expected) => {
  expect(await CALLS[name](serving(status, body).client)).toEqual(expected);
});

test('nothing leaves without a token, or with a bad id', async () => {
  const guest = serving(200, {}, null);
  const answers = await Promise.all([CALLS.list, CALLS.sync, CALLS.thumb].map((call) => call(guest.client)));
  expect(answers).toEqual([NO, no('unreachable'), no('login')]);
  const user = serving(200, {});
  expect(await user.client.sermon('a&b=c')).toEqual(NO);
  expect(await user.client.lyricSync({ ...song, requestId: 'x' })).toEqual(no('invalid'));
  expect([...guest.sent, ...user.sent]).toEqual([]);
});

test("a publish can't become another action, and a fit sends only texts", async () => {
  const { client, sent } = serving(200, {});
  await CALLS.publish(client);
  await CALLS.fit(client);
  expect(sent).toEqual([
    { itemId: id, action: 'publish' },
    { ...song, mode: 'fit', lines: ['주님'], hints: ['찬양'] },
  ]);
});

test('an order that the disk has no room for is told as a full disk, not as a lost connection', async () => {
  const server = { accessToken: async () => 'token', call: async () => ({ kind: 'no-space' }) as const };
  const client = createChurchClient(server as never);
  expect(await CALLS.thumb(client)).toEqual(no('space'));
});

const heard = (fields: object) => (client: ChurchClient) =>
  client.lyricSync({ ...song, mode: 'fit', ...fields });

test.each([
  [heard({ focus: { files: ['files/a'] } }), heard({ focus: { files: ['files/anew'] } }), 1],
  [heard({ focus: { files: ['files/a'] } }), heard({}), 2],
  [heard({}), heard({ lines: ['은혜로'] }), 2],
])(
  'a lost answer about a song comes for the same wish, whose pictures are uploaded anew (case %#)',
  async (lost, next, paid) => {
    const keys = new Set<unknown>();
    const fetchImpl: typeof fetch = async (_, { headers } = {}) => {
      const isFirst = keys.size === 0;
      keys.add(new Headers(headers).get('idempotency-key'));
      if (isFirst) throw new TypeError('lost');
      return new Response(JSON.stringify({ lines: [] }));
    };
    const own = createOwnServer({
      baseUrl: 'https://own.test',
      getAccessToken: async () => 'token',
      fetchImpl,
    });
    const ledger = createLedger({ store: createOrderStore(testFolder()), account: () => 'minsu' });
    const client = createChurchClient(withLedger(own, ledger));
    expect(await lost(client)).toMatchObject(NO);
    expect(await next(client)).toMatchObject({ ok: true });
    expect(keys.size).toBe(paid);
  },
);
