// The church edition's home, its pictures and its links. `QX_PICTURES=folder` keeps pictures.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ScratchPlanRequest } from '#editing/scratch/asking/plan-request.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { StandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder, spawnCore } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';
import { signIn, startChurch } from './sign-in.ts';
import { soon } from './soon.ts';

const SERMON = '3f2b8c1e-5a47-4d09-9c61-0b7e2d4a8f13';
const linkTo = (id: string) => `tessaline-church://open?sermon=${id}`;
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

const stored = (...path: string[]) => JSON.parse(readFileSync(join(app.userDataDir, ...path), 'utf8'));
const pendingSermon = () => app.page.evaluate(() => qxDesktop!.church!.pendingSermon());

beforeAll(async () => {
  // If the switches behind the link took effect, the application would render a file and never open a window.
  const smuggled = ['--qx-render-payload=nothing.json', '--qx-render-out=nothing.mp4'];
  ({ app, standIn } = await startChurch({ args: ['--', linkTo(SERMON), ...smuggled] }));
  hands = handsOn(app);
  await sizeWindow(app);
});
afterAll(async () => {
  await app.quit();
  standIn.close();
});

test('a link leaves its sermon, at the start and from a second start', async () => {
  expect(app.output()).not.toContain('without a handler');
  expect([await pendingSermon(), await pendingSermon()]).toEqual([SERMON, null]);
  const other = standIn.church.sermons[1]!.id;
  await spawnCore({ userDataDir: app.userDataDir, church: true, args: ['--', linkTo(other)] }).ended;
  expect(await vi.waitUntil(pendingSermon, soon)).toBe(other);
});

test('the home shows the church after a failure, and keeps large text', async () => {
  const { sees, press, picture } = hands;
  await sees('로그인하면 교회 이름과 마크를 불러와요');
  await picture('guest');

  const green = { width: 64, height: 64, channels: 3, background: '#00c800' } as const;
  standIn.church.uploadMark(await sharp({ create: green }).png().toBuffer());
  const mend = standIn.fail('/api/church/profile', 'drop');
  await signIn(app, standIn);
  await app.page.reload();
  await sees('서버에 닿지 않아요');
  await picture('failed');
  mend();
  // Presses the button again until the name is there, as a user would. The button is hidden while the data is loading.
  await app.page.waitForFunction(() => {
    const head = document.querySelector('header')!;
    [...head.querySelectorAll('button')].find(({ textContent }) => textContent === '다시 불러오기')?.click();
    return head.textContent.includes('새벽이슬교회');
  });
  await app.page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('header img')?.naturalWidth === 64,
  );
  expect(standIn.requests('/storage/*').map(({ bearer }) => bearer)).toEqual(['']);

  await press('글자 크게', 'switch');
  await app.page.waitForSelector('[role="switch"][aria-checked="true"]');
  expect(stored('window-state.json').zoomLevel).toBeCloseTo(1);
  await picture('large');
  await app.page.evaluate(() => qxDesktop!.church!.textSize({ big: false }));
  await app.page.waitForSelector('[role="switch"][aria-checked="false"]');
});

test('a photo of the bulletin goes with the request for a script, large enough to be read', async () => {
  const { press, sees } = hands;
  const photo = join(newFolder('bulletin'), '주보.jpg');
  await sharp({ create: { width: 1500, height: 2400, channels: 3, background: 'white' } }).toFile(photo);
  await press('영상 없이 만들기');
  await sees('주보 사진 고르기');
  // The first field for photos is another one; the second belongs to the bulletin.
  const fields = await app.page.$$('input[type="file"][accept*=".jpg"]');
  await fields[1]!.uploadFile(photo);
  await sees('주보 1장');
  await press('대본 쓰기');
  await sees('우리 가게 이야기');
  const { scratch } = standIn.requests('POST /api/ai-create')[0]!.json;
  const [sent] = (scratch as ScratchPlanRequest).input.pages!;
  expect(await sharp(Buffer.from(sent!.base64, 'base64')).metadata()).toMatchObject({ height: 2000 });
  // The script isn't a film yet, but it is kept, so reloading asks nothing.
  await app.page.reload();
  await press('영상 없이 만들기');
  await sees('우리 가게 이야기');
});

test('templates are shown on the sermon', async () => {
  await hands.press('템플릿');
  // The stage shows the sample once the blue wall behind the preacher is visible.
  await app.page.waitForFunction(() => {
    const stage = document.querySelector<HTMLCanvasElement>('[data-stage-frame] canvas');
    if (!stage?.width) return false;
    const pen = new OffscreenCanvas(20, 20).getContext('2d')!;
    pen.drawImage(stage, 0, 0, 20, 20);
    const [red, , blue] = pen.getImageData(2, 1, 1, 1).data;
    return blue! > red! + 50;
  });
  await hands.picture('templates');
});

test("a backdrop and the church's mark are picked, and reach the film", async () => {
  const { press, picture } = hands;
  const video = makeVideo(join(newFolder('church'), 'sea.mp4'), '-preset', 'ultrafast');
  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }];
  const { id } = await openEditor(app, video, { type: 'add-clip', clipId: 'one', title: '말씀', segments });
  await press('화면', 'tab');
  await press('하늘 교회');
  await picture('backdrop');
  await press('마무리', 'tab');
  await press('우리 교회 마크');
  await picture('mark');

  const project = await vi.waitUntil(async () => {
    const answer = await app.page.evaluate((asked) => qxDesktop!.project.load(asked), { id });
    const saved = answer.ok ? (answer.project as Project) : null;
    return saved?.clips[0]?.design.brand?.markPath ? saved : null;
  }, soon);
  const payload = buildPayload(project, 'one')!;
  const { framePath } = await app.page.evaluate((asked) => qxDesktop!.shorts.renderFrame(asked), payload);
  const pixels = await sharp(framePath).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const { data, info } = pixels;
  expect(data[2]! - data[0]!, 'the sky').toBeGreaterThan(100);
  let marked = 0;
  for (let at = 0; at < data.length; at += 3) {
    const share = at / 3 / info.width / info.height;
    const isBesideVideo = share < 0.3 || share > 0.7;
    if (isBesideVideo && data[at]! < 30 && data[at + 1]! > 170 && data[at + 2]! < 30) marked += 1;
  }
  expect(marked).toBeGreaterThan(100);
});
