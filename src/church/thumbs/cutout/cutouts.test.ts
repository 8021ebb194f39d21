import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { createManifestResolver } from '#kit/models/dev-models.ts';
import { buildWorker } from '#kit/models/testing/build-worker.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import type { CutoutProgress } from '../requests.ts';
import { PORTRAIT_BOX, portrait, warmthModel } from '../testing/stand-ins.ts';
import { good, thumbFolder } from '../testing/thumb-folder.ts';
import { CUTOUT_MODEL } from './cutout-models.ts';
import type { CutoutServices } from './cutouts.ts';

const folder = mkdtempSync(join(tmpdir(), 'cutout-'));
const workerPath = await buildWorker('src/church/thumbs/cutout/thumb-cutout-worker.ts', folder);
const host = await startModelHost({ [CUTOUT_MODEL.id]: warmthModel() }, folder);
const resolveManifest = createManifestResolver(host.file);
const quietly = () => {};

/** Starts a picture, reports its process id, and never answers. */
const stuckWorker = join(folder, 'stuck.cjs');
const pidFile = join(folder, 'stuck.pid');
writeFileSync(
  stuckWorker,
  `const { writeFileSync } = require('node:fs');
  process.on('message', ({ outPath }) => {
    if (!outPath) return;
    writeFileSync(outPath.replace(/([\\w-]+\\.cut)\\.png$/, '.$1.1.tmp.png'), '');
    writeFileSync(${JSON.stringify(pidFile)}, process.pid + '.');
  });`,
);

beforeEach(() => {
  Object.assign(host, { fault: null, requests: [] });
});
afterAll(() => {
  host.close();
  rmSync(folder, { recursive: true });
});

async function withPhoto(own: Partial<CutoutServices> = {}, hasPerson = true) {
  const made = thumbFolder({ resolveManifest }, { workerPath, totalMemoryBytes: 2 ** 33, ...own });
  const { id } = await good(made.files.photo({ bytes: await portrait(hasPerson), kind: 'photo' }));
  return { ...made, id };
}

test('the worker lifts the person out of a photo, once', async () => {
  const { files, id, photosDir } = await withPhoto();
  const told: CutoutProgress[] = [];
  const answer = await good(files.cutout({ id }, (progress) => told.push(progress)));
  for (const [side, pixels] of Object.entries(PORTRAIT_BOX)) {
    expect(Math.abs(answer.box[side as 'x'] - pixels)).toBeLessThan(4);
  }
  const { data, info } = await sharp(join(photosDir, `${answer.id}.png`))
    .raw()
    .toBuffer({ resolveWithObject: true });
  const pixel = (x: number, y: number) => [...data.subarray((y * 800 + x) * 4, (y * 800 + x + 1) * 4)];
  expect([info.width, info.height, pixel(300, 500)]).toEqual([800, 600, [0x5a, 0x3a, 0x2c, 255]]);
  // Checks the wall, and the logo on it that the model mistook for a person.
  expect([pixel(700, 300)[3], pixel(60, 55)[3]]).toEqual([0, 0]);
  expect(told.slice(-3).map(Object.values)).toEqual([
    ['model', 1],
    ['cutout', 0],
    ['cutout', 1],
  ]);
  expect(await files.cutout({ id }, () => expect.unreachable())).toEqual(answer);
  expect(await files.model({ action: 'status' })).toMatchObject({ state: 'ready' });
});

test('a photo without a person gives no picture', async () => {
  const { files, id, photosDir } = await withPhoto({}, false);
  expect(await files.cutout({ id }, quietly)).toEqual({ ok: false, reason: 'empty' });
  expect(readdirSync(photosDir).sort()).toEqual([`${id}.cut.json`, `${id}.png`]);
});

test('a small machine downloads nothing, a bad download is named, and an older cutout stands in', async () => {
  const small = await withPhoto({ totalMemoryBytes: 2 ** 32 });
  expect(await small.files.cutout({ id: small.id }, quietly)).toMatchObject({ reason: 'memory' });
  expect(host.requests).toEqual([]);

  const { files, id, photosDir } = await withPhoto();
  host.fault = 'wrong';
  expect(await files.cutout({ id }, quietly)).toEqual({
    ok: false,
    reason: 'model',
    modelReason: 'hash-mismatch',
  });
  writeFileSync(join(photosDir, `${id}.cut.json`), JSON.stringify({ v: 1, box: PORTRAIT_BOX }));
  writeFileSync(join(photosDir, `${id}.cut.png`), '');
  expect(await files.cutout({ id }, quietly)).toEqual({ ok: true, id: `${id}.cut`, box: PORTRAIT_BOX });
  expect(host.requests).toHaveLength(2);
});

test('a running cutout holds its photo and its turn; stopped or overdue, it leaves no worker and no half file', async () => {
  const { files, id, photosDir } = await withPhoto({ workerPath: stuckWorker });
  const running = files.cutout({ id }, quietly);
  const pid = await vi.waitFor(() => Number(/^(\d+)\.$/.exec(readFileSync(pidFile, 'utf8'))![1]), 90_000);
  expect(await files.cutout({ id }, quietly)).toMatchObject({ reason: 'busy' });
  expect(await files.forget([id])).toBe(0);
  files.cancel();
  expect(await running).toEqual({ ok: false, reason: 'failed' });
  expect(() => process.kill(pid, 0)).toThrow('ESRCH');
  expect(readdirSync(photosDir)).toEqual([`${id}.png`]);

  const late = await withPhoto({ workerPath: stuckWorker, cutoutTimeoutMs: 1 });
  expect(await late.files.cutout({ id: late.id }, quietly)).toEqual({ ok: false, reason: 'failed' });
});
