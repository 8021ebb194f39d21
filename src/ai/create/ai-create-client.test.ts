import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createObjectStore } from '#server/object-store.ts';
import { KEPT_MS } from '#server/orders/order-store.ts';
import { clientAgainstStandIn, inStore, testFolder } from '../../../test/fixtures/ai-client.ts';
import type { Reply } from '../../../test/fixtures/stand-in/family.ts';
import { createSentFiles } from './sent-files.ts';

const SOUND = { kind: 'sfx', option: '5s', prompt: '종' } as const;
const PNG = Buffer.from('\x89PNG\r\n\x1a\n and so on', 'latin1');

test.each<[Reply, object, 'kept' | 'new']>([
  ['drop', { reason: 'unavailable' }, 'kept'],
  [500, { reason: 'upstream' }, 'kept'],
  [{ body: '<html>' }, { reason: 'upstream' }, 'kept'],
  [
    { status: 502, body: '<html>', headers: { 'content-type': 'text/html' } },
    { reason: 'unavailable' },
    'kept',
  ],
  [{ json: { status: 'done' } }, { reason: 'upstream' }, 'kept'],
  [502, { reason: 'upstream' }, 'kept'],
  [{ status: 409, json: { error: 'repeat', running: true } }, { reason: 'upstream' }, 'kept'],
  [{ status: 409, json: { error: 'repeat' } }, { reason: 'upstream', refunded: true }, 'new'],
  [{ status: 502, json: { error: 'upstream' } }, { reason: 'upstream', refunded: true }, 'new'],
  [{ status: 502, json: { error: 'empty' } }, { reason: 'upstream', refunded: true }, 'new'],
  [{ status: 422, json: { error: 'blocked' } }, { reason: 'blocked', refunded: true }, 'new'],
  [{ status: 503, json: { error: 'busy' } }, { reason: 'busy' }, 'new'],
  [{ status: 429, json: { error: 'daily' } }, { reason: 'busy', limit: 'daily' }, 'new'],
  [{ json: { jobId: 'j', status: 'refunded' } }, { reason: 'upstream', jobId: 'j', refunded: true }, 'new'],
])('after %j the press fails with %j, and the next one has a %s id', async (reply, failure, id) => {
  const { standIn, client } = await clientAgainstStandIn();
  standIn.fail('/api/ai-create', reply, 1);
  standIn.fail('/api/ai-create', 400);
  const answers = await Promise.all([client.create(SOUND), client.create({ ...SOUND, unknown: 1 })]);
  expect(answers).toMatchObject([1, 2].map(() => ({ ok: false, ...failure })));
  await client.create(SOUND);
  await client.create(SOUND);
  const ids = standIn.requests('/api/ai-create').map(({ json }) => json.requestId);
  expect([ids.length, ids[0] === ids[1], ids[1] === ids[2]]).toEqual([3, id === 'kept', id === 'kept']);
});

test('comments that are still being written keep their id, and a spent id or an answer without any is replaced', async () => {
  const { standIn, client } = await clientAgainstStandIn();
  const press = () => client.create({ kind: 'comments', option: 'five', prompt: '바다', tone: 'pun' });
  standIn.fail('/api/copy', { json: {} }, 1);
  standIn.fail('/api/copy', { status: 409, json: { error: 'repeat', running: true } }, 1);
  standIn.fail('/api/copy', { status: 409, json: { error: 'repeat' } }, 1);
  expect(await press()).toEqual({ ok: false, reason: 'upstream' });
  expect(await press()).toEqual({ ok: false, reason: 'busy' });
  expect(await press()).toMatchObject({ ok: true, comments: { length: 3 } });
  const ids = standIn.requests('/api/copy').map(({ json }) => json.requestId);
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 1, 1, 3]);
});

test('a poll outlasts a broken connection, and ends with its job, a refusal or a stop', async () => {
  const { standIn, client } = await clientAgainstStandIn();
  standIn.aiCreate.jobs.set('j', Promise.resolve({ jobId: 'j', status: 'done' }));
  standIn.fail('/api/ai-create', 'drop', 1);
  standIn.fail('/api/ai-create', 503, 1);
  const onStatus = vi.fn();
  expect(await client.poll('j', { onStatus })).toEqual({ ok: true, jobId: 'j', status: 'done' });
  expect(onStatus.mock.calls).toEqual([['running'], ['running']]);
  expect(await client.poll('gone')).toEqual({ ok: false, reason: 'notfound' });
  standIn.fail('/api/ai-create', 'stall');
  const stopped = client.poll('j');
  expect([client.cancel('other'), client.cancel('j')]).toEqual([false, true]);
  expect(await stopped).toEqual({ ok: false, reason: 'canceled', jobId: 'j' });
  client.close();
  expect(await client.poll('j')).toMatchObject({ reason: 'canceled' });
});

test('a result comes whole, from the store and of its type, or leaves no file', async () => {
  const maxBytes = { image: 1000, video: 1000, audio: 1000 };
  const { standIn, client, leftInTemp } = await clientAgainstStandIn({ maxBytes });
  const url = inStore('results/a');
  standIn.aiCreate.files.set('/results/a', PNG).set('/results/b', PNG);
  const large = Buffer.concat([PNG, Buffer.alloc(1000)]);
  const replies: [Reply, string][] = [
    [{ body: large, headers: { 'content-length': String(large.length) } }, 'too-large'],
    ['too-much', 'too-large'],
    [404, 'notfound'],
  ];
  for (const [reply, reason] of replies) {
    standIn.fail('/results/a', reply, 1);
    expect(await client.fetchResult(url, 'image')).toEqual({ ok: false, reason });
  }
  // A broken connection, a web filter and the sign-in page of a Wi-Fi end some time, and the result is paid for.
  const page = { body: '<html>', headers: { 'content-type': 'text/html' } };
  const toPage = { status: 302, headers: { location: '/results/b' }, body: '' };
  for (const reply of ['cut', page, { ...page, status: 403 }, toPage] satisfies Reply[]) {
    standIn.fail('/results/a', reply, 2);
    expect(await client.fetchResult(url, 'image')).toMatchObject({ ok: true, bytes: PNG.length });
  }
  expect(await client.fetchResult(url, 'video')).toEqual({ ok: false, reason: 'unusable' });
  expect(await client.fetchResult('https://example.com/results/b', 'image')).toEqual({
    ok: false,
    reason: 'host',
  });
  expect([leftInTemp().length, standIn.requests('/results/b')]).toEqual([4, []]);

  const { path } = (await client.fetchResult(url, 'image')) as { path: string };
  // Simulates the start of another run, whose clean-up must keep this file.
  await client.sweep();
  expect([path.slice(-4), readFileSync(path)]).toEqual(['.png', PNG]);
  expect(standIn.requests('/results/*').filter(({ bearer }) => bearer)).toEqual([]);
});

test('an upload goes to the store under its permit, and nowhere else', async () => {
  const { standIn, client } = await clientAgainstStandIn();
  const picture = { kind: 'image', mime: 'image/png', bytes: PNG } as const;
  const { url } = (await client.upload(picture)) as { url: string };
  expect(standIn.aiCreate.files.get(new URL(url).pathname)).toEqual(PNG);
  expect(await client.upload({ ...picture, mime: 'image/gif' })).toEqual({ ok: false, reason: 'invalid' });
  standIn.fail('/api/ai-create', { json: { token: 't', pathname: 'ai-in/../x' } }, 1);
  const other = { ...picture, bytes: PNG.subarray(1) };
  expect(await client.upload(other)).toEqual({ ok: false, reason: 'upstream' });
  expect(standIn.requests('PUT /*')).toHaveLength(1);
});

test('a file keeps its address for the same use, until the server no longer has it', async () => {
  const clock = { ms: 1_000_000 };
  const sentFiles = createSentFiles(
    join(testFolder(), 'sent.json'),
    () => 'minsu',
    () => clock.ms,
  );
  const { standIn, client, restart } = await clientAgainstStandIn({ sentFiles });
  const picture = { kind: 'image', mime: 'image/png', bytes: PNG, use: 'portrait' } as const;
  const first = await client.upload(picture);
  expect(await restart().client.upload(picture)).toEqual(first);
  expect(await client.upload({ ...picture, use: 'thumbnail' })).not.toEqual(first);
  clock.ms += KEPT_MS;
  expect(await client.upload(picture)).not.toEqual(first);
  expect(standIn.requests('PUT /*')).toHaveLength(3);
});

test('a stream is uploaded with its progress and access, and can be stopped', async () => {
  const { standIn } = await clientAgainstStandIn();
  const put = createObjectStore({ hostSuffix: '.store.test', devUrl: standIn.baseUrl }).put!;
  const onProgress = vi.fn();
  const options = { token: 't', access: 'private', contentType: 'video/mp4', size: 4, onProgress } as const;
  async function* pieces() {
    yield* ['ab', 'cd'].map((text) => Buffer.from(text));
  }
  standIn.fail('PUT /*', { json: { url: 'u' } }, 1);
  expect(await put('v/1', pieces(), options)).toEqual({ url: 'u' });
  expect(onProgress.mock.calls).toEqual([[2], [4]]);
  expect(standIn.requests()).toMatchObject([
    { bytes: Buffer.from('abcd'), headers: { 'x-access': 'private' } },
  ]);
  standIn.fail('PUT /*', 'stall');
  const stop = new AbortController();
  const stopped = put('v/1', pieces(), {
    ...options,
    abortSignal: stop.signal,
    onProgress: () => stop.abort(),
  });
  await expect(stopped).rejects.toThrow();
});

test('voice and drama calls tell their own refusals', async () => {
  const { standIn, client } = await clientAgainstStandIn();
  standIn.fail('/api/ai-voice', { status: 409, json: { error: 'invalid' } });
  expect(await client.voice({ step: 'create' })).toEqual({ ok: false, reason: 'full' });
  standIn.fail('/api/ai-create', { status: 403, json: { error: 'day_limit' } });
  expect(await client.drama({ kind: 'drama' })).toEqual({
    ok: false,
    status: 403,
    reason: 'upstream',
    code: 'day_limit',
  });
});
