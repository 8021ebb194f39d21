// From the photos of two days to an exported film, and back through its recipe after a restart.
// `QX_PICTURES=folder` keeps pictures. `QX_LONG_WALK=1` bakes the whole film in its full size.
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { Packr } from 'msgpackr';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { numberedClip } from '#church/photo/testing/media.ts';
import type { StagePlan, StageScene } from '#church/photo-stage/plan/stage-plan.ts';
import { seededRandom } from '#layers/effects/seeded-random.ts';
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

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args], { maxBuffer: 1e8 });
const coarse = (picture: Uint8Array) =>
  sharp(picture).resize(27, 48, { fit: 'fill' }).removeAlpha().raw().toBuffer();

const PHOTOS = Array.from({ length: 12 }, (_, index) => `${index + 1}.jpg`);
/** This photo is stored sideways, and only its EXIF data turns it upright. */
const TURNED = '2.jpg';
/** The last photo is a blurred copy of the one before it, taken at the same moment. */
const [SHARP, BLURRED] = PHOTOS.slice(-2) as [string, string];

/** Draws spots of colour. The first six photos are from one day and the others from the next. */
async function makePhoto(name: string, index: number): Promise<string> {
  const path = join(folder, name);
  const random = seededRandom(name === BLURRED ? PHOTOS.indexOf(SHARP) : index);
  const spots = Uint8Array.from({ length: 3 * 12 * 9 }, () => 256 * random());
  const hour = String(9 + (Math.min(index, PHOTOS.indexOf(SHARP)) % 6)).padStart(2, '0');
  const day = index < 6 ? '10' : '11';
  const picture = sharp(spots, { raw: { width: 12, height: 9, channels: 3 } })
    .resize(800, 600, { kernel: 'cubic' })
    .withMetadata({ orientation: name === TURNED ? 6 : 1 })
    .withExif({ IFD2: { DateTimeOriginal: `2024:08:${day} ${hour}:00:00` } });
  await (name === BLURRED ? picture.blur(12) : picture).toFile(path);
  return path;
}

/** The grey level of each frame encodes its number, and a beep sounds every 30 frames. */
const makeClip = () =>
  numberedClip(
    join(folder, 'clip.mp4'),
    2,
    ...['-vf', "scale=180:320,setsar=1,format=yuv420p,geq=lum='23+7*mod(N,30)':cb=128:cr=128"],
    ...['-metadata', `creation_time=${new Date(2024, 7, 10, 8).toISOString()}`],
  );

/**
 * Returns a function that tells which plan the core got. Except in the long walk, the plan is cut to a quarter of its
 * width and height, and ends shortly after the clip.
 */
async function catchPlan({ page }: App): Promise<() => { plan: StagePlan; clip: StageScene }> {
  const packer = new Packr(PACKING);
  let caught: { plan: StagePlan; clip: StageScene };
  await page.exposeFunction('shortened', (bytes: number[]) => {
    const request = packer.unpack(Uint8Array.from(bytes));
    const { plan }: { plan: StagePlan } = request.args[0];
    const clip = plan.scenes.find(({ media }) => media[0]?.kind === 'video')!;
    // Leaves room for the fade to black, which takes the last 2.4 seconds.
    const total = clip.start + clip.seconds + 2.5;
    if (!env.QX_LONG_WALK) Object.assign(plan, { width: plan.width / 4, height: plan.height / 4, total });
    caught = { plan, clip };
    return [...packer.pack(request)];
  });
  await page.evaluate(() => {
    const { shortened } = globalThis as unknown as { shortened(bytes: number[]): Promise<number[]> };
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (bytes: Uint8Array<ArrayBuffer>) {
      if (!new TextDecoder().decode(bytes).includes('church:photo-render')) return send.call(this, bytes);
      void shortened([...bytes]).then((changed) => send.call(this, Uint8Array.from(changed)));
    };
  });
  return () => caught;
}

/**
 * Checks that the film has every frame of the plan once, and that the clip's frames stay in order and in time with
 * their sound.
 */
function expectWhole(film: string, { plan, clip }: { plan: StagePlan; clip: StageScene }): void {
  const grey = 'crop=iw/4:ih/4,scale=1:1:flags=area,format=yuv420p,extractplanes=y';
  const greys = ffmpeg('-i', film, '-vf', grey, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-');
  expect(greys).toHaveLength(Math.round(30 * plan.total));
  const [first, end] = [clip.start, clip.start + clip.seconds].map((second) => Math.ceil(30 * second - 0.01));
  const numbers = Array.from(greys.subarray(first, end), (level) => Math.floor((level - 20) / 7));
  expect(numbers).toEqual(numbers.map((_, frame) => frame % 30));
  expect(numbers.length).toBeGreaterThan(30);

  const sound = ffmpeg('-i', film, '-ac', '1', '-ar', '8000', '-f', 'u8', '-');
  // Only the beep is this loud; the music never is.
  const beep = sound.findIndex((level, at) => at > 8000 * (clip.start + 0.5) && Math.abs(level - 128) > 45);
  expect(Math.abs((30 * beep) / 8000 - (first! + 30))).toBeLessThan(1);
}

test('the photos of two days become a film that looks like its preview, and can be opened again', {
  timeout: 1_200_000,
}, async () => {
  const [userDataDir, saved] = [newFolder('app'), newFolder('saved')];
  const options = { church: true, userDataDir, args: [`--qx-smoke-output-dir=${saved}`] };
  let app = await startApp(options);
  await sizeWindow(app);
  const { page } = app;
  const { drop, drag, press, sees, picture, keyboard } = handsOn(app);
  const seesOrder = ({ page }: App, names: string[]) =>
    page.waitForFunction(
      (wanted) =>
        Array.from(document.querySelectorAll('ol button'), (each) => each.ariaLabel).join() === wanted,
      {},
      names.join(),
    );

  const photos = await Promise.all(PHOTOS.map(makePhoto));
  const cutOff = join(folder, 'cut.jpg');
  writeFileSync(cutOff, readFileSync(photos[0]!).subarray(0, 4000));
  await page.locator('main ::-p-text(행사 사진에 음악을 입혀)').click();
  await sees('여기에 끌어다 놓으세요');
  await drop([...photos.toReversed(), cutOff, makeClip()]);
  // Polls, since analysing photos and baking can take longer than one call to the browser may.
  const patience = { timeout: 900_000, interval: 300 };
  await vi.waitUntil(() => page.$('::-p-text(파일을 읽을 수 없어요)'), patience);
  const rest = [...PHOTOS.slice(2, -1), `${BLURRED} (빼 둠)`];
  await seesOrder(app, ['clip.mp4', '1.jpg', TURNED, ...rest]);
  // The core serves the paper picture of the first template.
  await page.waitForFunction(
    (stage) => document.querySelector<HTMLImageElement>(`${stage} img[src*="paper-cream"]`)?.naturalWidth,
    {},
    STAGE,
  );
  await press('수련회');
  await drag(tile(TURNED), -72, 0);
  const order = ['clip.mp4', TURNED, '1.jpg', ...rest];
  await seesOrder(app, order);
  await page.waitForSelector(`${tile(TURNED)}:focus`);
  expect(
    await page.$eval(`${tile(TURNED)} img`, (image) => image.naturalHeight / image.naturalWidth),
  ).toBeCloseTo(4 / 3);

  await press('글', 'tab');
  await page.locator('input[name="title"]').fill('여름');
  await press('음악', 'tab');
  await page.locator('[role="tabpanel"] li button[aria-pressed]:has(strong)').click();
  await sees('박자에 맞춰 장면이 넘어가요');
  await page.locator(`${STAGE} [data-k="title"] ::-p-text(여름)`).click();
  await page.waitForSelector('input[name="title"]:focus');
  await picture('work');

  // Whoever leaves the screen finds his work again.
  await press('나가기');
  await sees('만들다 만 사진 영상');
  await picture('left');
  await press('여름 다시 열기');
  await seesOrder(app, order);
  await page.focus(SLIDER);
  await keyboard.press('Home');
  for (let step = 0; step < 20; step += 1) await keyboard.press('ArrowRight');
  await sees('0:02 /');
  const previewed = await coarse(await (await page.$(STAGE))!.screenshot());

  const planned = await catchPlan(app);
  await press('영상 만들기');
  await sees('영상을 만들고 있어요');
  await picture('making');
  await vi.waitUntil(() => page.$(`${EDITOR}, ${FAILED}`), patience);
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

  // The one press also makes the film.
  await vi.waitUntil(() => page.$('::-p-text(영상을 다 만들었어요)'), patience);
  const [film] = readdirSync(saved).filter((name) => name.endsWith('.mp4'));
  expectWhole(join(saved, film!), planned());
  await app.quit();

  app = await startApp(options);
  await sizeWindow(app);
  const again = handsOn(app);
  await app.page.locator('main ::-p-text(행사 사진에 음악을 입혀)').click();
  await again.sees('최근에 만든 사진 영상');
  await again.picture('start');
  await again.press('여름 다시 열기');
  await seesOrder(app, order);
  await app.page.waitForSelector(`${STAGE} [data-k="title"]`);
  await again.press('음악', 'tab');
  await again.sees('박자에 맞춰 장면이 넘어가요');
  await again.picture('reopened');
  await app.quit();
});
