// Uses the user's templates and stock media on the screens. `QX_PICTURES=folder` keeps pictures.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { BUILT_IN_LOOKS } from '#shared/project/looks/built-in-looks.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import type { Project } from '#shared/project/project-types.ts';
import { distanceToFilm, filmOf } from './film-frame.ts';
import { type StandIn, startStandIn } from './fixtures/stand-in/stand-in.ts';
import { DEV_MEDIA_ENV, stockMedia } from './fixtures/stand-in/stock.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const userDataDir = newFolder('templates');
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

const stored = (...path: string[]) => JSON.parse(readFileSync(join(userDataDir, ...path), 'utf8'));
const saved = (): Template[] => stored('templates.json').templates;
const names = () => saved().map(({ name }) => name);
const projects = (): Project[] =>
  readdirSync(join(userDataDir, 'projects'))
    .filter((name) => name.endsWith('.tessaline'))
    .map((folder) => stored('projects', folder, 'project.json'))
    .sort((one, other) => other.createdAt.localeCompare(one.createdAt));
const design = () => projects()[0]!.clips[0]?.design;

async function start(): Promise<void> {
  app = await startAgainst(standIn, {
    userDataDir,
    env: DEV_MEDIA_ENV,
    args: [`--qx-smoke-output-dir=${userDataDir}/films`],
  });
  hands = handsOn(app);
  app.page.setDefaultTimeout(soon.timeout);
  await sizeWindow(app);
}

async function editSample(): Promise<void> {
  const sample = await app.page.waitForSelector('button:has(img[src*="samples/"])');
  await sample!.evaluate((card) => card.click());
  await app.page.locator('[data-candidate] [aria-pressed]').click();
  await hands.press('고른 1개 편집하기');
  await app.page.waitForSelector('[data-token]');
}

async function fromMenu(template: string, ...picks: string[]): Promise<void> {
  await hands.press(`‘${template}’ 메뉴`);
  for (const pick of picks) await app.page.locator(`[role="menu"] ::-p-text(${pick})`).click();
}

async function enter(text: string, field?: string): Promise<void> {
  if (field) await app.page.locator(`input[aria-label="${field}"]`).click({ count: 3 });
  else await app.page.waitForSelector('input:focus');
  await hands.keyboard.type(text);
  await hands.keyboard.press('Enter');
}

beforeAll(async () => {
  standIn = await startStandIn();
  await start();
});
afterEach(() => hands.picture('end'));
afterAll(() => standIn.close());

test('a look is saved as the default, and after a restart new clips have it', async () => {
  const { press, sees, keyboard, picture } = hands;
  await editSample();
  await press('꾸미기', 'tab');
  await sees('지금 모양 저장');
  await picture('looks empty');
  await app.page.locator('[aria-label="한 번에 꾸미기"] button:nth-child(4)').click();
  const { offsetY: lookHeight = 0 } = BUILT_IN_LOOKS[3]!.title;
  await press('제목', 'tab');
  await (await app.page.waitForSelector('input[type="range"][aria-label="높이"]'))!.focus();
  for (let step = 0; step < 3; step += 1) await keyboard.press('ArrowRight');
  await press('꾸미기', 'tab');
  await press('지금 모양 저장');
  await press('새 작업의 기본으로 쓰기', 'switch');
  await picture('save form');
  await enter('내 채널', '템플릿 이름');
  await sees('‘내 채널’ 템플릿을 저장했어요');
  const [{ id, design: look }] = saved() as [Template];
  expect([look.title?.offsetY, stored('keep.json').defaultTemplateId]).toEqual([lookHeight - 3, id]);

  await fromMenu('내 채널', '복제하기');
  await sees('‘내 채널 복사본’ 템플릿을 저장했어요');
  await app.page.locator('[aria-label="한 번에 꾸미기"] button:nth-child(2)').click();
  await fromMenu('내 채널 복사본', '덮어쓰기');
  await picture('menu');
  expect(saved()[1]!.design).toEqual(look);
  await app.page.locator('[role="menu"] ::-p-text(한 번 더)').click();
  await sees('지금 모양으로 바꿨어요');
  expect(saved()[1]!.design).not.toEqual(look);
  await fromMenu('내 채널', '제목만');
  await sees('제목 모양만 입혔어요');
  await picture('looks filled');

  await app.quit();
  await start();
  await editSample();
  const { line1, line2, line3, ...titleLook } = look.title!;
  await expect.poll(design, soon).toMatchObject({ ...look, title: titleLook });
  expect(projects()).toHaveLength(2);
}, 240_000);

test('stock is found, lies in the film and keeps its credit', async () => {
  const { page } = app;
  const { press, sees, picture } = hands;
  if (!(await page.$('[data-token]'))) await editSample();
  const session = await page.createCDPSession();
  session.on('Fetch.requestPaused', async ({ requestId, request }) => {
    const body = (await stockMedia(request.url)).toString('base64');
    await session.send('Fetch.fulfillRequest', { requestId, responseCode: 200, body }).catch(() => {});
  });
  await session.send('Fetch.enable', { patterns: [{ urlPattern: 'https://*/stock-*' }] });
  const tile = (place: number) => page.locator(`[aria-label="찾은 소재"] li:nth-child(${place}) button`);

  const mend = standIn.fail('GET /api/stock', 429);
  await press('무료 소재', 'tab');
  await sees('너무 자주 찾았어요');
  await picture('stock failed');
  mend();
  await enter('nothing', '무료 소재 찾기');
  await sees('찾은 것이 없어요');
  await picture('stock empty');
  await enter('Coffee', '무료 소재 찾기');
  await page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('img[src^="https:"]')?.naturalWidth,
  );
  await picture('stock');
  await press('Mina Seo · Pexels');
  const opened = () => readFileSync(join(userDataDir, 'rehearsal-opened.txt'), 'utf8');
  await expect.poll(opened, soon).toContain('https://pexels.com/author/0');

  standIn.fail('/fake-media/*', 'stall', 1);
  await tile(1).click();
  await expect.poll(() => standIn.requests('/fake-media/*').length, soon).toBe(1);
  await picture('stock coming');
  await press('멈추기');
  await sees('가져오기를 멈췄어요');

  const credits = ['Photo by Mina Seo on Pexels', 'Video by Hana Lee on Pexels', 'GIF via GIPHY'];
  for (const [at, [kind, place]] of (
    [
      ['사진', 1],
      ['영상', 3],
      ['GIF', 4],
    ] as const
  ).entries()) {
    await press('무료 소재', 'tab');
    await press(kind, 'radio');
    await page.waitForSelector(`[aria-label$="${kind} 넣기"]`);
    await tile(place).click();
    await sees(credits[at]!);
  }
  await picture('stock on the stage');
  await expect.poll(() => design()?.layers?.length, soon).toBe(3);
  const layers = design()!.layers!;
  const { items } = stored('stock-credits.json');
  expect(layers.map((layer) => 'path' in layer && items[layer.path].text)).toEqual(credits);
  expect(layers).toMatchObject([{ from: 0 }, { kind: 'video', from: 0 }, { animated: {}, from: 0 }]);

  // The playhead is at 0.45 s, where all three layers are visible, so the film needs only the first seconds.
  const project = projects()[0]!;
  const clip = project.clips[0]!;
  const cut = { ...clip.segments[0]!, sourceEnd: clip.segments[0]!.sourceStart + 3.5 };
  const film = await filmOf(page, { ...project, clips: [{ ...clip, segments: [cut] }] }, clip.id);
  const filmUrl = createMediaProtocolUrl(film.outputPath);
  await expect.poll(async () => (await distanceToFilm(page, filmUrl, 13)).others, soon).toBeLessThan(3);

  await press('무료 소재', 'tab');
  await press('알아서 채우기');
  await sees('곳에 소재를 넣었어요');
  await hands.chord('z');
  await hands.keyboard.press('/');
  await enter('고양이 사진 넣어줘');
  await sees('‘고양이’ 사진을 넣었어요');
  expect(standIn.requests('GET /api/stock').at(-1)!.query.get('q')).toBe('cat');
  await expect.poll(() => design()?.layers?.length, soon).toBe(4);
}, 240_000);

test('the page reads, sorts, edits and shows templates as the film will', async () => {
  const { page } = app;
  const { press, sees, picture, keyboard, drop } = hands;
  await signIn(app, standIn);
  await page.reload();
  await press('템플릿');
  await enter('https://example.com/a', '따라 할 쇼츠 링크');
  await sees('링크가 맞는지');
  await picture('page failed');
  await enter('https://youtu.be/abcdefghijk', '따라 할 쇼츠 링크');
  await sees('‘따라 · 바다 여행 채널’ 템플릿으로 저장했어요');
  await drop(
    ['talk', 'info', 'review', 'talk'].map((name) =>
      join(process.cwd(), `src/ui/public/samples/ko-${name}.jpg`),
    ),
  );
  await sees('‘따라 만든 디자인’ 템플릿으로 저장했어요');
  const sent = standIn.requests('/api/design-reference').map(({ json }) => (json.images as []).length);
  expect(sent).toEqual([3, 4]);
  await picture('page');

  await (await page.waitForSelector('[aria-label="‘따라 만든 디자인’ 메뉴"]'))!.focus();
  for (const key of ['Enter', 'ArrowDown', 'ArrowDown', 'Enter'] as const) await keyboard.press(key);
  await enter('노랑');
  await sees('이름을 바꿨어요');
  await fromMenu('내 채널 복사본', '지우기', '한 번 더');
  await expect.poll(names, soon).toEqual(['내 채널', '따라 · 바다 여행 채널', '노랑']);
  await press('분류 추가');
  await enter('여행');
  await sees('맞는 템플릿이 없어요');
  await picture('page empty');
  await press('전체');
  await fromMenu('내 채널', '여행');
  await press('여행');
  await page.locator('[aria-label="내 템플릿"] li:only-child button').click();
  await press('더 보기');
  await press('견본 그림 저장', 'menuitem');
  await sees('견본 그림 1장을');
  const [folder] = readdirSync(join(userDataDir, 'Downloads'));
  const shot = readFileSync(join(userDataDir, 'Downloads', folder!, '01-내 채널.png'));
  const shotUrl = `data:image/png;base64,${shot.toString('base64')}`;
  await expect.poll(async () => (await distanceToFilm(page, shotUrl, null)).others, soon).toBeLessThan(3);
  await fromMenu('내 채널');
  await picture('page menu');
  await keyboard.press('Escape');

  const stage = await page.$('[data-stage-frame]');
  await press('새 템플릿');
  await picture('template editor');
  await press('화면', 'tab');
  await picture('template editor frame');
  await press('자막', 'tab');
  await press('밑줄');
  await picture('template editor captions');
  await press('홈');
  await press('계속 꾸미기');
  await press('템플릿으로 저장');
  await sees('‘내 템플릿’ 템플릿을 저장했어요');
  expect(saved().at(-1)!.design).toMatchObject({ captionUnderline: true, title: { mode: 'fixed' } });
  expect(await stage!.evaluate(({ isConnected }) => isConnected)).toBe(true);
  expect(saved().at(-1)!.design.title?.line1).toBeUndefined();
  expect(projects()).toHaveLength(2);
}, 240_000);
