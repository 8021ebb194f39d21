import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { channelRig } from '../testing/channel-rig.ts';
import { type CarouselServices, registerCarouselExport } from './carousel-export.ts';

const [CUT_OUT, BROKEN, STOPPED_AT, FULL] = [50, 60, 70, 80];
const REQUEST = { payload: { renderQuality: 'hd' }, aspect: '1:1', seconds: [1], title: '...' };

function carouselRig(changes: Partial<CarouselServices> = {}) {
  const rig = channelRig();
  const cache = channelRig().dir;
  registerCarouselExport(rig.frame, {
    async renderFrame(payload, { atSourceSecond = 0 }) {
      if (atSourceSecond === BROKEN) throw new Error();
      if (atSourceSecond === FULL) throw new Error('No space left on device');
      if (atSourceSecond === STOPPED_AT) await rig.ask('carousel:cancel');
      const framePath = join(cache, String(atSourceSecond));
      writeFileSync(framePath, `${atSourceSecond} ${JSON.stringify(payload)}`);
      return { framePath, sourceSecond: atSourceSecond === CUT_OUT ? 0 : atSourceSecond };
    },
    resolveFolder: async () => rig.dir,
    freeBytes: async () => 2 ** 40,
    remember: async () => {},
    now: () => new Date(2026, 0, 2, 3, 4).getTime(),
    log: () => {},
    ...changes,
  });
  return { ...rig, save: (more: object = {}) => rig.ask('carousel:save', { ...REQUEST, ...more }) };
}

test('stills are numbered without gaps in a new folder, one carousel at a time', async () => {
  const { dir, save, pushed } = carouselRig();
  const [answer, second] = await Promise.all([save({ seconds: [12.5, CUT_OUT, 3] }), save()]);
  const folder = join(dir, 'carousel-photos-20260102-0304');
  expect(answer).toEqual({ ok: true, count: 2, total: 3, skipped: 1, first: join(folder, '01.png') });
  expect(second).toEqual({ ok: false, reason: 'busy', count: 0 });
  expect(readFileSync(join(folder, '02.png'), 'utf8')).toBe('3 {"aspect":"1:1"}');
  expect(pushed).toEqual([1, 2, 3].map((done) => ({ done, total: 3 })));

  await save({ title: '가'.repeat(90) });
  const { first } = await save({ title: '가'.repeat(90) });
  expect(basename(dirname(first as string))).toBe(`${'가'.repeat(73)}-photos-20260102-0304-2`);
});

test.each([
  [[1, 2, BROKEN, 3], 'failed', 2],
  [[1, STOPPED_AT, 3], 'cancelled', 2],
  [[CUT_OUT], 'failed', 0],
  [[1, FULL], 'disk', 1],
])('the scenes %j end as %s and leave only whole stills', async (seconds, reason, count) => {
  const { dir, save } = carouselRig();
  expect(await save({ seconds })).toMatchObject({ ok: false, reason, count });
  expect(readdirSync(dir, { recursive: true })).toHaveLength(count && count + 1);
});

test('a folder that vanishes between two stills is named as the cause', async () => {
  const { save } = carouselRig({ remember: async (path) => rmSync(dirname(path), { recursive: true }) });
  expect(await save({ seconds: [1, 2] })).toMatchObject({ reason: 'failed', cause: 'folder-gone' });
});

test.each<[string, object, Partial<CarouselServices>?]>([
  ['invalid', { folder: '/etc' }],
  ['invalid', { aspect: '9:16' }],
  ['invalid', { seconds: [1, 1] }],
  ['invalid', { seconds: [-1] }],
  ['invalid', { seconds: [...Array(11).keys()] }],
  ['invalid', { payload: { text: '가'.repeat(180_000) } }],
  ['folder', {}, { resolveFolder: async () => null }],
  ['disk', { seconds: [1, 2, 3] }, { freeBytes: async () => 88 * 2 ** 20 - 1 }],
])('a request is refused as %s before anything is written (%#)', async (reason, request, changes) => {
  const { dir, save } = carouselRig(changes);
  expect([await save(request), readdirSync(dir)]).toEqual([{ ok: false, reason, count: 0 }, []]);
});
