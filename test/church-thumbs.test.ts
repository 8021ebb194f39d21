// A volunteer makes a thumbnail by hand and one from a link, in the real application.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, totalmem } from 'node:os';
import { join, resolve } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CUTOUT_MODEL } from '#church/thumbs/cutout/cutout-models.ts';
import { portrait, warmthModel } from '#church/thumbs/testing/stand-ins.ts';
import { isMemorySufficient } from '#kit/models/model-store.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import type { ThumbDoc } from '#ui/features/church-thumbs/thumb-doc.ts';
import type { StandIn } from './fixtures/stand-in/stand-in.ts';
import { startVideoSite } from './fixtures/video-site/video-site.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, lacksYtDlp } from './harness.ts';
import { signIn, startChurch } from './sign-in.ts';

const TITLE = '두려워 말라 내가 너와 함께 함이라';
const VIDEO = resolve('assets/sample/ko-talk.mp4');
const canCut = isMemorySufficient(CUTOUT_MODEL, totalmem());
const folder = mkdtempSync(join(tmpdir(), 'thumbs-'));
const out = join(folder, 'out');

let app: App;
let standIn: StandIn;
let hands: ReturnType<typeof handsOn>;
let site: Awaited<ReturnType<typeof startVideoSite>>;
let models: Awaited<ReturnType<typeof startModelHost>>;

const cards = () =>
  app.page.evaluate(async () => {
    const listed = await qxDesktop!.church!.thumbCards();
    return listed.ok ? listed.cards : [];
  });
const docOf = (id: string): ThumbDoc =>
  JSON.parse(readFileSync(join(app.userDataDir, 'church-thumbs', id, 'doc.json'), 'utf8')).doc;
const fill = (label: string, text: string) =>
  app.page.locator(`::-p-aria(${label}[role="textbox"])`).fill(text);
const shown = (selector: string) => app.page.waitForSelector(selector);
const gone = (selector: string) => app.page.waitForSelector(selector, { hidden: true });
const inCard = (name: string, button: string) =>
  app.page.locator(`li[aria-label="${name}"] [aria-label="${button}"]`).click();

beforeAll(async () => {
  mkdirSync(out);
  writeFileSync(join(folder, 'pastor.png'), await portrait());
  writeFileSync(join(folder, 'bulletin.pdf'), '%PDF-1.4');
  site = await startVideoSite(resolve('assets/sample'));
  models = await startModelHost({ [CUTOUT_MODEL.id]: warmthModel() }, folder);
  const env = { ...site.env, QX_DEV_MODELS: models.file };
  ({ app, standIn } = await startChurch({ env, args: [`--qx-smoke-output-dir=${out}`] }));
  hands = handsOn(app);
  await sizeWindow(app);
  await signIn(app, standIn);
  await app.page.evaluate(
    async (sample, videoPath) => {
      const source = { ...sample.source!, ...(await qxDesktop!.shorts.inspectVideo({ videoPath })) };
      await qxDesktop!.project.create({
        ...sample,
        project: { ...sample, source: { ...source, durationSeconds: 30 } },
      });
    },
    sampleProject,
    VIDEO,
  );
  await app.page.reload();
});

afterAll(async () => {
  await app?.quit();
  for (const server of [standIn, site, models]) server?.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a thumbnail is made by hand, saves itself, and comes out in three sizes', async () => {
  const { press, sees, picture } = hands;
  await press('썸네일');
  await sees('아직 만든 썸네일이 없어요');
  await picture('empty list');
  await press('새 썸네일');
  await press('사순절');
  await picture('themes');
  await press('글', 'tab');
  await fill('설교 제목', TITLE);
  await fill('성경 구절', '이사야 41장 10절');
  await fill('설교자', '김은혜');
  await picture('text');

  await press('사진', 'tab');
  await press('영상에서 고르기');
  await shown('dialog select');
  await picture('still');
  await press('이 장면 쓰기');
  await sees('배경으로 쓰기');
  await picture('framed still');
  await press('배경으로 쓰기');
  await hands.drop(join(folder, 'bulletin.pdf'));
  await sees('열 수 없는 파일이에요');
  await hands.drop(join(folder, 'pastor.png'));
  await sees('처음 한 번은 오리기 도구');
  if (canCut) {
    models.fault = 'down';
    await press('인물만 오려 내기', 'switch');
    await sees('오리기 도구를 받지 못했어요');
    await picture('no model');
    models.fault = null;
    await press('인물만 오려 내기', 'switch');
    await sees('흰 테두리');
    await picture('cutout');
  }

  await press('스티커', 'tab');
  await press('비둘기');
  await sees('기울기');
  await picture('sticker');
  await hands.drag('main canvas', -20, -30);
  await press('내 스타일', 'tab');
  await press('지금 설교자 저장');
  await shown('[aria-label="김은혜 지우기"]');
  await press('스타일 저장');
  await press('사순절: 기본 스타일');
  await shown('[aria-label="사순절: 기본 스타일"][aria-pressed="true"]');
  await picture('kept');

  await press('파일로 저장');
  await press('쇼츠', 'checkbox');
  await press('정사각', 'checkbox');
  await press('저장하기');
  await sees('썸네일 3장을 저장했어요');
  await picture('export');
  await press('폴더에서 보기');
  await hands.keyboard.press('Escape');
  await gone('dialog[open]');
  const files = readdirSync(out).filter((name) => name.startsWith('썸네일'));
  const sizes = await Promise.all(files.sort().map((name) => sharp(join(out, name)).metadata()));
  expect(files[1]).toBe(`썸네일_${TITLE}_유튜브.png`);
  expect(sizes.map(({ width, height }) => `${width}×${height}`)).toEqual([
    '1080×1920',
    '1280×720',
    '1080×1080',
  ]);

  await press('썸네일 목록');
  await shown(`li[aria-label="${TITLE}"] img`);
  const [card] = await cards();
  const doc = docOf(card!.id);
  expect(card!.savedAt).not.toBeNull();
  expect(doc).toMatchObject({ theme: 'lent', stickers: [{ id: 'ceramic-dove' }] });
  expect(doc.photos.background).toMatch(/^frame-/);
  expect(doc.photos.cutout).toBe(canCut ? `${doc.photos.photo}.cut` : null);
  expect(doc.moves.wide.text!.dy).toBeLessThan(0);
});

test('a card is copied, renamed and removed, and its copy keeps the photos', async () => {
  const { press, sees, picture } = hands;
  await inCard(TITLE, '복사');
  await inCard(`${TITLE} 사본`, '이름 바꾸기');
  await fill('이름', '다음 주');
  await hands.keyboard.press('Enter');
  await shown('li[aria-label="다음 주"] img');
  await gone('dialog[open]');
  await picture('list');
  await inCard(TITLE, '지우기');
  await app.page.locator('dialog[open] ::-p-aria(지우기[role="button"])').click();
  await gone(`li[aria-label="${TITLE}"]`);
  const [copy, ...others] = await cards();
  expect([copy!.name, others]).toEqual(['다음 주', []]);
  const { photo, background } = docOf(copy!.id).photos;
  const kept = readdirSync(join(app.userDataDir, 'church-thumb', 'photos'));
  expect(kept).toEqual(expect.arrayContaining([`${photo}.png`, `${background}.png`]));

  // While the disk refuses to save the card, the page can't be left.
  await press('다음 주 열기');
  await shown('main canvas');
  const docFile = join(app.userDataDir, 'church-thumbs', copy!.id, 'doc.json');
  rmSync(docFile);
  mkdirSync(docFile);
  await press('부활절');
  await press('썸네일 목록');
  await sees('저장하지 않고 나가기');
  await picture('not saved');
  await press('돌아가기');
  rmSync(docFile, { recursive: true });
  await press('썸네일 목록');
  await shown('li[aria-label="다음 주"]');
  expect(docOf(copy!.id).theme).toBe('easter');
});

test.skipIf(lacksYtDlp())('a link becomes a card in the default look', async () => {
  const { press, sees, picture } = hands;
  const formats = [{ format_id: '18', url: `${site.origin}/file/ko-talk.mp4`, ext: 'mp4', height: 720 }];
  site.videos.set('sermon', {
    title: '주일예배 실황',
    duration: 30,
    formats: [...formats, { ...formats[0], format_id: '140', vcodec: 'none' }],
  });
  await press('AI로 만들기');
  await fill('설교 영상의 유튜브 주소', 'https://youtu.be/sermon');
  const mend = standIn.fail('POST /api/ai-create', 401);
  await press('다음');
  await sees('로그인이 풀렸어요');
  await picture('lapsed');
  mend();
  await press('다음');
  await sees('제목을 확인해 주세요');
  await picture('check');
  await press('다음');
  await sees('AI 추천');
  await picture('stills');
  await app.page.locator('dialog input[type="checkbox"]').click();
  await press('썸네일 만들기');
  await shown('main canvas');
  await picture('ai card');
  const [card] = await cards();
  expect(card).toMatchObject({ ai: true, title: standIn.churchThumb.info.title });
  expect(docOf(card!.id)).toMatchObject({
    theme: 'lent',
    text: { verse: '로마서 8장 28절', name: '김은혜', role: '담임목사' },
    photos: { photo: expect.stringMatching(/^photo-/), background: expect.stringMatching(/^bg-/) },
  });
});
