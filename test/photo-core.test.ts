import { readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { apart, BEEP_EVERY, colourAt, numberedClip, numbersOf } from '#church/photo/testing/media.ts';
import { FULL_BOARD } from '#church/photo-stage/kit/board.ts';
import type { StagePlan } from '#church/photo-stage/plan/stage-plan.ts';
import { DARK, FULL_FRAMES, photo, planOf, scene, texts } from '#church/photo-stage/testing/plans.ts';
import { eventsOf } from '#render/testing/flash-and-beep.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { newFolder, processesOn, startApp } from './harness.ts';

/** A saturated colour, on which a wrong colour matrix is visible. */
const PAPER = [0x2e, 0x8b, 0x57];

/** Returns the process id of the hidden browser that the core has started. */
function hiddenBrowserOf(corePid: number): number {
  const children = readFileSync(`/proc/${corePid}/task/${corePid}/children`, 'utf8').trim().split(' ');
  return Number(
    children.find((pid) => readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('hidden-pages')),
  );
}

test.runIf(process.platform === 'linux')('a plan becomes a film, also after saves that failed', async () => {
  const folder = newFolder('photos');
  const [picture, clip] = [join(folder, '사진.jpg'), numberedClip(join(folder, '영상.mp4'), 1.5)];
  await sharp({ create: { width: 300, height: 400, channels: 3, background: '#c03020' } }).toFile(picture);
  const app = await startApp({ church: true });
  const { page } = app;

  const look = await page.evaluate(
    (files) => qxDesktop!.church!.photoLook({ files, clips: true }),
    [picture, clip],
  );
  if (!look.ok) throw new Error(look.reason);
  const { runId, photos } = look;
  const workDir = dirname(decodeURIComponent(new URL(photos[0]!.thumbUrl).pathname.slice(1)));
  const lookedAt = readdirSync(workDir);
  const statusOf = (url: string) => page.evaluate(async (src) => (await fetch(src)).status, mediaSrc(url));
  expect(await statusOf(photos[1]!.video!.proxyUrl!)).toBe(200);

  const span = { start: 0.75, seconds: 0.5 };
  const cut = { enter: 'beat-cut', enterSeconds: 0 } as const;
  const plan = planOf(
    [
      scene('chapter', 0, { texts: texts({ big: '첫째 날' }) }),
      scene('bleed', 0.2, { ...cut, media: [{ id: clip, kind: 'video', rect: FULL_BOARD, clip: span }] }),
      scene('bleed', 0.7, { ...cut, media: [photo({ id: picture, rect: FULL_BOARD })] }),
    ],
    { frameRect: FULL_FRAMES, palettes: [{ ...DARK, paper: '#2E8B57' }], punch: 1 },
    // Longer than the fade to black, which takes the last 2.4 seconds.
    { width: 180, height: 320, total: 3.22, sound: [{ id: clip, at: 0.2, ...span }] },
  );
  const save = (plan: StagePlan) =>
    page.evaluate((asked) => qxDesktop!.church!.photoRender(asked), { runId, plan });
  /** Starts a save that would take minutes, and calls `happens` once its encoder is running. */
  async function duringSave(happens: () => unknown) {
    const answer = save({ ...plan, total: 1200 });
    await expect
      .poll(() => processesOn(join(workDir, 'stage.mp4.part')), { timeout: 120_000 })
      .toHaveLength(1);
    await happens();
    return answer;
  }
  function expectNothingLeft() {
    expect(readdirSync(workDir)).toEqual(lookedAt);
    expect(processesOn(workDir)).toEqual([]);
  }

  const stopped = await duringSave(async () => {
    expect(await statusOf(`qx-media://run/${runId}/norm-01.jpg`)).not.toBe(200);
    await page.evaluate(() => qxDesktop!.church!.photoCancel());
  });
  expect(stopped).toEqual({ ok: false, reason: 'canceled' });
  expectNothingLeft();

  const killed = await duringSave(() => process.kill(hiddenBrowserOf(app.child.pid!), 'SIGKILL'));
  expect(killed).toEqual({ ok: false, reason: 'failed', cause: 'window-gone' });
  expectNothingLeft();

  symlinkSync('/dev/full', join(workDir, 'stage.mp4.part'));
  expect(await save({ ...plan, total: 0.1 })).toEqual({ ok: false, reason: 'failed', cause: 'disk-full' });
  expectNothingLeft();

  const foreignFont = { ...plan, theme: { ...plan.theme, fonts: { big: '없는 글꼴' } } };
  expect(await save(foreignFont)).toEqual({ ok: false, reason: 'fonts' });

  const saved = await save(plan);
  if (!saved.ok) throw new Error(saved.reason);
  const film = saved.video.path;
  const numbers = numbersOf(film);
  expect(numbers).toHaveLength(97);
  expect(numbers.slice(6, 21)).toEqual(Array.from({ length: 15 }, (_, frame) => 23 + frame));
  const { beeps } = eventsOf(film);
  expect(Math.abs(30 * beeps[0]! - numbers.indexOf(BEEP_EVERY, 6))).toBeLessThan(1);
  expect(apart(colourAt(film, 8, 8, 0.1), PAPER)).toBeLessThanOrEqual(2);
  expect(apart(colourAt(film, 90, 160, 0.75), [0xc0, 0x30, 0x20])).toBeLessThanOrEqual(4);
  await app.quit();
});
