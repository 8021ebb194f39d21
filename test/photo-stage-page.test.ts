import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import { photo, planOf, scene, texts } from '#church/photo-stage/testing/plans.ts';
import { openStagePage } from '../scripts/church/stage-page.mjs';

const COLOURS = { 'red.png': '#f00', 'f-0001.png': '#0f0', 'f-0002.png': '#00f' };

it('draws any moment of a plan in any order, with elements for the scenes in view alone', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'photo-stage-'));
  onTestFinished(() => rm(dir, { recursive: true }));
  for (const [name, background] of Object.entries(COLOURS)) {
    await sharp({ create: { width: 64, height: 64, channels: 3, background } }).toFile(join(dir, name));
  }
  const stage = await openStagePage((name) => join(dir, name));
  onTestFinished(stage.close);
  const frameAt = (t: number) =>
    stage.seek(t).then(async () =>
      sharp(await stage.capture())
        .removeAlpha()
        .raw()
        .toBuffer(),
    );
  const colourIn = (frame: Buffer, x: number, y: number) =>
    frame.toString('hex', 3 * (270 * y + x), 3 * (270 * y + x + 1));

  const scenes = [
    scene('single', 0, { texts: texts({ small: '<b>여름</b>' }) }),
    scene('single', 3, { enter: 'beat-cut', media: [photo({ id: 'clip', kind: 'video' })] }),
    scene('single', 6),
    scene('single', 9, { media: [photo({ id: 'gone' })] }),
  ];
  const plan = planOf(scenes, {}, { width: 270, height: 480 });
  const assets = {
    a: { photo: 'qx-media://run/red.png' },
    clip: { frames: { pattern: 'qx-media://run/f-%04d.png', count: 2 } },
    gone: { photo: 'qx-media://run/gone.png' },
  };
  await expect(stage.seek(0)).rejects.toThrow('not-built');
  expect(await stage.build(plan, assets)).toEqual({ total: 16 });

  const first = await frameAt(0.6);
  expect([colourIn(first, 135, 240), colourIn(first, 268, 478)]).toEqual(['ff0000', 'f1e9da']);
  expect(await stage.page.$eval('[data-k="small"]', (block) => block.textContent)).toBe('<b>여름</b>');
  expect(await stage.page.$$eval('.scene', (boxes) => boxes.length)).toBe(2);
  expect(colourIn(await frameAt(3), 135, 240)).toBe('00ff00');
  expect(colourIn(await frameAt(3.033333), 135, 240)).toBe('0000ff');
  expect([await stage.seek(5, 4.966667), await stage.seek(6.1, 6.066667)]).toEqual([true, false]);
  expect((await frameAt(0.6)).every((level, index) => Math.abs(level - first[index]!) <= 8)).toBe(true);

  await expect(stage.seek(10)).rejects.toThrow('picture:gone.png');
  // From here on the page can't load any font.
  await stage.page.evaluate(() => {
    document.head.insertAdjacentHTML(
      'beforeend',
      `<meta http-equiv="Content-Security-Policy" content="font-src 'none'">`,
    );
  });
  const otherFont = { ...plan, theme: { ...plan.theme, fonts: { big: 'Jua' } } };
  await expect(stage.build(otherFont, assets)).rejects.toThrow('fonts:Jua');
  await expect(stage.seek(0)).rejects.toThrow('not-built');
  expect(await stage.page.$eval('#stage', (box) => box.childElementCount)).toBe(0);
});
