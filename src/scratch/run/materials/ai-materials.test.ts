import { randomBytes, randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { createAiPendingStore } from '#ai/made/pending-store.ts';
import { ProcessFailure, runProcess } from '#kit/process/run-process.ts';
import { clientAgainstStandIn, testFolder } from '../../../../test/fixtures/ai-client.ts';
import { aiImageFor } from './ai-image.ts';
import { derivedId } from './ai-job.ts';
import { aiVideoFor } from './ai-video.ts';
import { voiceAllFor, voiceFor, voicePartId } from './voices.ts';

const SCENE = { prompt: 'a cup', bundle: true };
const CLEAN = { text: false, extra: [], fits: true };

async function setUp() {
  const against = await clientAgainstStandIn();
  const call = { client: against.client, requestId: randomUUID(), dir: testFolder() };
  const { scratch } = against.standIn;
  return { ...against, call, scratch, options: () => scratch.ledger.map(({ option }) => option).join(' ') };
}

test('derived ids are those that the server and older records know', () => {
  const zero = '00000000-0000-0000-0000-000000000000';
  expect(derivedId(zero, 'check-1')).toBe('5750a77f-aaf4-4395-8c02-60e0824b7407');
  expect(voicePartId(zero, 2.7)).toBe('c6efba1b-515d-5eff-9355-62e795a09a5b');
});

test('a picture is acknowledged only when it is here, and found again when the server has dropped it', async () => {
  const { call, standIn, scratch, leftInTemp } = await setUp();
  await expect(aiImageFor({ ...call, requestId: 'x' }, SCENE)).rejects.toThrow();
  standIn.fail('GET /scratch-results/*', 'cut', 4);
  expect(await aiImageFor(call, SCENE)).toMatchObject({ ok: false, paidFetchFailed: true });
  expect([scratch.ledger[0]!.acked, readdirSync(call.dir)]).toEqual([false, []]);
  const received = await aiImageFor(call, SCENE);
  expect([received.ok, await aiImageFor(call, SCENE)]).toEqual([true, received]);
  expect([scratch.ledger, leftInTemp()]).toMatchObject([[{ sends: 3, acked: true }], []]);
});

test.each([
  [false, [{ text: true }, {}], { ok: true, redrawn: true }, 'image check image check'],
  [
    false,
    [{ text: true }, { extra: ['dog'] }],
    { ok: false, reason: 'check', why: 'extra' },
    'image check image check',
  ],
  [true, [{ text: true }], { ok: true }, 'image check'],
  [
    true,
    [{ fits: false }, { fits: false }, { productSame: 0.5 }],
    { ok: true, unfit: 'product' },
    'image check image check image check',
  ],
])(
  'a picture (start: %s) that is judged %j answers %j, and a repeat buys nothing',
  async (start, verdicts, answer, jobs) => {
    const { call, scratch, options } = await setUp();
    const left: object[] = [...verdicts];
    scratch.check = () => ({ ...CLEAN, ...left.shift() });
    const first = await aiImageFor(call, { ...SCENE, check: 'a cup', start });
    expect(first).toMatchObject(answer);
    expect([await aiImageFor(call, { ...SCENE, check: 'a cup', start }), options()]).toEqual([first, jobs]);
  },
);

test('a check without an answer lets a picture pass but starts no video, and a lost redraw is not given up', async () => {
  const { call, scratch } = await setUp();
  const wish = { ...SCENE, check: 'a cup' };
  scratch.cut('check', 'before', 3);
  expect(await aiImageFor(call, wish)).toMatchObject({ ok: true });
  expect(await aiImageFor(call, { ...wish, start: true })).toMatchObject({ ok: true, unfit: 'unchecked' });
  scratch.check = () => {
    scratch.cut('image', 'after');
    return { ...CLEAN, text: true };
  };
  expect(await aiImageFor(call, wish)).toMatchObject({ ok: false, reason: 'unavailable' });
});

test('a product photo above the upload limit goes as a smaller copy, in place of the reference picture', async () => {
  const { call, scratch, standIn } = await setUp();
  const photo = join(testFolder(), 'product.png');
  await sharp(randomBytes(1600 * 1600 * 3), { raw: { width: 1600, height: 1600, channels: 3 } })
    .png()
    .toFile(photo);
  const answer = await aiImageFor(call, { ...SCENE, refImages: [photo], refImage: photo });
  expect(scratch.ledger[0]!.request).toEqual({
    kind: 'scratch',
    option: 'image',
    prompt: 'a cup',
    refImages: answer.refUrls,
  });
  await aiImageFor(call, { ...SCENE, refImages: [photo], refUrls: answer.refUrls });
  expect(standIn.requests('PUT /ai-in/*').map(({ headers }) => headers['content-type'])).toEqual([
    'image/jpeg',
  ]);
  // The server deleted that photo when the picture was made.
  const next = await aiImageFor({ ...call, requestId: randomUUID() }, { ...SCENE, refImages: [photo] });
  expect(next.refUrls).not.toEqual(answer.refUrls);
});

test('a video outlives a stop and a dead server', async () => {
  const { call, standIn, options } = await setUp();
  const pending = createAiPendingStore(join(testFolder(), 'jobs.json'));
  const refImage = join(call.dir, 'start.png');
  await sharp({ create: { width: 9, height: 16, channels: 3, background: 'teal' } }).toFile(refImage);
  const wish = { prompt: 'it moves', seconds: 5, model: 'quick-1', refImage };
  expect(await aiVideoFor(call, pending, { ...wish, model: undefined })).toMatchObject({ reason: 'invalid' });

  const stop = new AbortController();
  standIn.fail('GET /api/ai-create', 'stall', 1);
  const stopped = aiVideoFor({ ...call, signal: stop.signal }, pending, wish);
  await vi.waitUntil(() => standIn.requests('GET /api/ai-create').length > 0, 90_000);
  stop.abort();
  const { jobId } = (await pending.list())[0]!;
  expect(await stopped).toMatchObject({ reason: 'canceled', jobId });
  standIn.fail('POST /api/ai-create', 'drop', 1);
  expect(await aiVideoFor(call, pending, wish)).toMatchObject({ reason: 'unavailable' });
  expect(await aiVideoFor(call, pending, wish)).toMatchObject({ ok: true, jobId, seconds: 5 });
  expect([await pending.list(), options()]).toEqual([[], 'video']);
});

test('a stop ends the poll of a voice', async () => {
  const { call, standIn } = await setUp();
  const stop = new AbortController();
  for (const method of ['POST', 'GET'])
    standIn.fail(`${method} /api/ai-create`, { json: { jobId: 'job', status: 'running' } });
  const voice = voiceFor({ ...call, signal: stop.signal }, { text: '안녕', scene: 0 });
  await vi.waitUntil(() => standIn.requests('GET /api/ai-create').length > 0, 90_000);
  stop.abort();
  expect(await voice).toEqual({ ok: false, reason: 'canceled', jobId: 'job' });
});

test('the film finds the voice that arrived when the application was being closed', async () => {
  const { call } = await setUp();
  const line = { text: '안녕', scene: 0 };
  const heard = await voiceFor(call, { ...line, heard: true });
  expect(await voiceFor(call, line)).toEqual({ ...heard, skipped: true });
});

test('what hinders this computer from cutting a reading is no failed cut, which would have every line bought again', async () => {
  const { call, scratch } = await setUp();
  const wish = { lines: ['첫 번째 문장이에요.', '두 번째,\n문장이에요.'] };
  const ffmpeg = vi.fn((args: string[]) => runProcess('ffmpeg', args));
  ffmpeg.mockRejectedValueOnce(new Error('No space left on device'));
  expect([await voiceAllFor(call, wish, ffmpeg), scratch.ledger[0]!.acked]).toMatchObject([
    { reason: 'space' },
    false,
  ]);
  ffmpeg.mockRejectedValueOnce(new ProcessFailure('ffmpeg timed out'));
  expect(await voiceAllFor(call, wish, ffmpeg)).toMatchObject({ ok: false, paidFetchFailed: true });
  const parts = ['voice-part-0.wav', 'voice-part-1.wav'];
  expect(await voiceAllFor(call, wish, ffmpeg)).toMatchObject({ ok: true, parts });
  expect(await voiceAllFor(call, wish, ffmpeg)).toMatchObject({ ok: true, parts, skipped: true });
  expect(scratch.ledger).toMatchObject([{ sends: 3, acked: true }]);
});
