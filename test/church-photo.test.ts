// From dropped photos to a project, and back through its recipe. `QX_PICTURES=folder` keeps pictures.
// `QX_LONG_WALK=1` bakes the whole film in its full size.
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { Packr } from 'msgpackr';
import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import { PACKING } from '#platform/server/document-head.ts';
import type { Project } from '#shared/project/project-types.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';

const STAGE = 'figure[aria-label="미리보기"]';
const SLIDER = 'input[aria-label="재생 위치"]';
const EDITOR = '[data-stage-frame]';
const FAILED = 'main:has(figure) > [role="alert"]';
const tile = (name: string) => `ol button[aria-label="${name}"]`;
const folder = newFolder('photo-screen');
let app: App;

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args], { maxBuffer: 1e8 });
const coarse = (picture: Uint8Array) =>
  sharp(picture).resize(27, 48, { fit: 'fill' }).removeAlpha().raw().toBuffer();

function makePhoto(name: string, source: string): string {
  ffmpeg('-f', 'lavfi', '-i', `${source}=size=600x800`, '-frames:v', '1', join(folder, name));
  return join(folder, name);
}

const seesOrder = (...names: string[]) =>
  app.page.waitForFunction(
    (wanted) =>
      Array.from(document.querySelectorAll('ol button'), (each) => each.ariaLabel).join() === wanted,
    {},
    names.join(),
  );

/** On its way to the core the plan gets a quarter of its width and height, and ends early. The layout is the same. */
async function shortenBake() {
  const packer = new Packr(PACKING);
  await app.page.exposeFunction('shortened', (bytes: number[]) => {
    const request = packer.unpack(Uint8Array.from(bytes));
    const { plan } = request.args[0];
    Object.assign(plan, { width: plan.width / 4, height: plan.height / 4, total: 4.5 });
    return [...packer.pack(request)];
  });
  await app.page.evaluate(() => {
    const { shortened } = globalThis as unknown as { shortened(bytes: number[]): Promise<number[]> };
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (bytes: Uint8Array<ArrayBuffer>) {
      if (!new TextDecoder().decode(bytes).includes('church:photo-render')) return send.call(this, bytes);
      void shortened([...bytes]).then((changed) => send.call(this, Uint8Array.from(changed)));
    };
  });
}

beforeAll(async () => {
  app = await startApp({ church: true });
  await sizeWindow(app);
});

test('photos become a film that looks like its preview, and can be opened again', {
  timeout: 600_000,
}, async () => {
  const { page } = app;
  const { drop, drag, press, sees, picture, keyboard } = handsOn(app);
  const photos = [makePhoto('bars.jpg', 'smptebars'), makePhoto('test.jpg', 'testsrc2')];
  const cutOff = join(folder, 'cut.jpg');
  writeFileSync(cutOff, readFileSync(photos[1]!).subarray(0, 4000));

  await page.locator('main ::-p-text(행사 사진에 음악을 입혀)').click();
  await sees('여기에 끌어다 놓으세요');
  await drop([...photos, cutOff]);
  await sees('cut.jpg 파일을 읽을 수 없어요');
  // The first template's paper comes from the core.
  await page.waitForFunction(
    (stage) => document.querySelector<HTMLImageElement>(`${stage} img[src*="paper-cream"]`)?.naturalWidth,
    {},
    STAGE,
  );
  await press('수련회');
  await drag(tile('test.jpg'), -72, 0);
  await seesOrder('test.jpg', 'bars.jpg');
  await page.waitForSelector(`${tile('test.jpg')}:focus`);

  await press('글', 'tab');
  await page.locator('input[name="title"]').fill('여름');
  await press('템플릿', 'tab');
  await page.locator(`${STAGE} [data-k="title"] ::-p-text(여름)`).click();
  await page.waitForSelector('input[name="title"]:focus');
  await picture('work');

  await press('나가기');
  await press('계속 만들기');
  await page.waitForSelector('dialog', { hidden: true });
  await page.focus(SLIDER);
  await keyboard.press('Home');
  for (let step = 0; step < 20; step += 1) await keyboard.press('ArrowRight');
  await sees('0:02 /');
  const previewed = await coarse(await (await page.$(STAGE))!.screenshot());

  if (!env.QX_LONG_WALK) await shortenBake();
  await press('영상 만들기');
  // Asked again and again: the bake may outlast a single call to the browser.
  await vi.waitUntil(() => page.$(`${EDITOR}, ${FAILED}`), { timeout: 500_000, interval: 300 });
  expect(await page.$(EDITOR), app.output()).not.toBeNull();
  await picture('editor');
  const { source, clips } = await page.evaluate(async () => {
    const listed = await qxDesktop!.church!.photoRecipes();
    const loaded = await qxDesktop!.project.load({ id: listed.ok ? listed.recipes[0]!.projectId : '' });
    return (loaded.ok && loaded.project) as Project;
  });
  expect(clips[0]!.segments[0]!.sourceEnd).toBeCloseTo(source!.durationSeconds, 1);
  const baked = await coarse(ffmpeg('-ss', '2', '-i', source!.path, '-frames:v', '1', '-f', 'apng', '-'));
  const difference = baked.reduce((sum, value, at) => sum + Math.abs(value - previewed[at]!), 0);
  expect(difference / baked.length).toBeLessThan(8);

  await press('홈으로');
  await press('사진 영상');
  await press('여름 다시 열기');
  await seesOrder('test.jpg', 'bars.jpg');
  await page.waitForSelector(`${STAGE} [data-k="title"]`);
  await press('나가기');
  await sees('최근에 만든 사진 영상');
  await picture('start');
  await app.quit();
});
