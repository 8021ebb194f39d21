// From a sermon's recording or link to its short. `QX_PICTURES=folder` keeps pictures. `QX_LONG_WALK=1` makes the short
// one of 22 pieces and 150 s, quits during a conversion on the way, and goes on with a link.
import { execFileSync } from 'node:child_process';
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import type { StandIn } from './fixtures/stand-in/stand-in.ts';
import { startVideoSite } from './fixtures/video-site/video-site.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, lacksYtDlp, newFolder, processesOn } from './harness.ts';
import { streamsOf } from './short.ts';
import { signIn, startAgainst, startChurch } from './sign-in.ts';
import { soon } from './soon.ts';

const IS_LONG = Boolean(env.QX_LONG_WALK);
/** Number of pieces. More than five, which is the limit of other proposals. */
const PIECES = IS_LONG ? 22 : 6;
/** Seconds: how long a sentence is, and how far apart sentences begin. */
const [SPOKEN, STEP] = IS_LONG ? [6.4, 10] : [0.9, 2];
const LINES = [
  '로마서 팔장 이십팔절 함께 읽겠습니다.',
  '우리는 끝을 알지 못합니다.',
  '하나님은 지금도 일하십니다.',
];

const [files, saved, temp] = ['church-files', 'church-saved', 'church'].map(newFolder) as [
  string,
  string,
  string,
];
const ffmpeg = (line: string) => execFileSync('ffmpeg', ['-v', 'error', ...line.split(' ')], { cwd: files });
const site = await startVideoSite(files);
const options = { args: [`--qx-smoke-output-dir=${saved}`], env: { ...site.env, TMPDIR: temp } };
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

const asked = () => standIn.requests('/api/recommend').map(({ json }) => json);
const newest = () =>
  app.page.evaluate(async () => {
    const [row] = await qxDesktop!.project.list();
    return ((await qxDesktop!.project.load({ id: row!.id })) as { project: unknown }).project as Project;
  });

beforeAll(async () => {
  const link = 'tessaline-church://open?sermon=3f2b8c1e-5a47-4d09-9c61-0b7e2d4a8f13';
  ({ app, standIn } = await startChurch({ ...options, args: [...options.args, '--', link] }));
  hands = handsOn(app);
  standIn.speech.answer = ({ seconds }) => ({
    // A sentence that ends after its chunk would make the whole transcription fail, and the last chunk may have any
    // length.
    segments: Array.from({ length: Math.floor((seconds - 0.3 - SPOKEN) / STEP) + 1 }, (_, at) => ({
      text: LINES[at % LINES.length],
      start: at * STEP + 0.3,
      end: at * STEP + 0.3 + SPOKEN,
    })),
  });
  await sizeWindow(app);
  await hands.sees('여기에 설교 영상이나 녹음을');
  await signIn(app, standIn);
  // Simulates the user's return from the mail program.
  await app.page.evaluate(() => dispatchEvent(new Event('focus')));
});
afterAll(async () => {
  await app.quit();
  standIn.close();
  site.close();
});

/** Stops one conversion, and quits the application during the next. */
async function quitWhileConverting(): Promise<void> {
  const workFiles = () =>
    readdirSync(temp, { recursive: true }).filter((name) => /church-intake\/./.test(`${name}`));
  ffmpeg('-f lavfi -i sine=r=8000:d=7200 long.wav');
  await app.page.reload();
  for (const end of [() => hands.press('그만두기').then(() => hands.sees('가져오기를 멈췄어요')), app.quit]) {
    await hands.drop(join(files, 'long.wav'));
    await hands.sees('2%');
    await hands.picture('converting');
    await end();
    expect([workFiles(), processesOn(files)]).toEqual([[], []]);
  }
  app = await startAgainst(standIn, { ...options, church: true, userDataDir: app.userDataDir });
  hands = handsOn(app);
  await sizeWindow(app);
}

test('a recording becomes a short of many pieces, and a light copy of it', async () => {
  writeFileSync(join(files, '주보.hwp'), 'HWP');
  ffmpeg(`-f lavfi -i sine=r=16000:d=${PIECES * STEP} REC0012.mp3`);
  await hands.sees('이 설교의 원고를 보고');
  await hands.drop(join(files, '주보.hwp'));
  await hands.sees('이 파일은 넣을 수 없어요 — 영상이나 설교 녹음 파일을 넣어 주세요');
  await hands.picture('bulletin');

  await hands.drop(join(files, 'REC0012.mp3'));
  await hands.sees('로마서 8장 28절에서 찾은 위로');
  expect(standIn.speech.asked.chunks[0]!.prompt).toMatch(/창세기, .*, 십자가$/);
  await hands.press('다시 추천받기');
  await hands.press('2분 30초');
  await hands.press('60초');
  await hands.picture('lengths');
  await hands.press('장면 찾기');
  await expect.poll(async () => (await newest()).recommendations?.length, soon).toBe('150s');
  const { title, scripture, content } = standIn.church.sermons[0]!;
  expect(asked().at(-1)).toMatchObject({ targetLength: '150s', sermon: { title, scripture, content } });

  // After a restart or a reload the proposals come from the disk.
  if (IS_LONG) await quitWhileConverting();
  else await app.page.reload();
  await app.page.locator(`li ::-p-text(${title})`).click();
  await app.page.locator('[data-candidate] [aria-pressed]').click();
  await hands.picture('cards');
  await hands.press('고른 1개 편집하기');
  await app.page.locator('[data-cut]').wait();
  await hands.chord('KeyE');
  await expect
    .poll(() => readdirSync(saved), { timeout: 600_000 })
    .toEqual([expect.stringMatching(/^[^.].*mp4$/)]);
  await hands.press('카톡용 만들기');
  await expect.poll(() => readdirSync(saved).join(), { timeout: 300_000 }).toContain('-카톡용.mp4');
  await hands.picture('shared');
  const [copy, film] = readdirSync(saved).map((name) => Number(streamsOf(join(saved, name))[0]!.duration));
  expect(copy).toBeCloseTo(film!, 0);
  expect(film).toBeGreaterThan(PIECES * SPOKEN);
  if (env.QX_PICTURES) execFileSync('cp', ['-r', saved, env.QX_PICTURES]);

  const [clip] = (await newest()).clips;
  expect(clip!.segments).toHaveLength(PIECES);
  expect(clip!.segments[0]!.captions.map(({ text }) => text).join(' ')).toContain('로마서 8장 28절');
  expect(clip!.design.title).toMatchObject({ line1: '로마서 8장 28절', line2: '함께 읽겠습니다' });
}, 1_200_000);

// Sermons shorter than eight minutes aren't detected, and transcribing longer ones takes too long for every run.
test.skipIf(!IS_LONG || lacksYtDlp())(
  "a link's sermon is heard once, while its picture still comes",
  async () => {
    const pieces = '-movflags +dash+global_sidx -frag_duration 60000000';
    ffmpeg(
      `-f lavfi -i testsrc2=s=160x90:r=0.2:d=800 -c:v libx264 -preset ultrafast -g 2 ${pieces} service.mp4`,
    );
    ffmpeg(`-f lavfi -i sine=r=8000:d=800 -b:a 16k ${pieces} service.m4a`);
    // The site reports a duration slightly above the real one, as video sites do.
    site.videos.set('service', {
      title: '11월 15일 주일 예배',
      channel: '새벽이슬교회',
      duration: 802,
      chapters: [
        { title: '찬양', start_time: 0, end_time: 330 },
        { title: '오늘의 말씀', start_time: 330, end_time: 802 },
      ],
      formats: site.formats('file/service.mp4', 'file/service.m4a', 1920, 1080),
    });
    const { chunks } = standIn.speech.asked;
    chunks.length = 0;
    site.halfway.set('service.mp4', () => expect.poll(() => chunks.length, soon).toBeGreaterThan(0));
    let answer = () => {};
    const held = new Promise<null>((done) => {
      answer = () => done(null);
    });
    standIn.speech.refuse = () => held;

    await app.page.reload();
    await app.page
      .locator('::-p-aria(유튜브나 구글 드라이브 링크 붙여넣기)')
      .fill('https://youtu.be/service');
    await hands.keyboard.press('Enter');
    await hands.sees('챕터 「오늘의 말씀」에서 설교를 찾았어요');
    await hands.press('1080p 선명하게', 'radio');
    await hands.picture('link');
    await hands.press('이 부분으로 시작');
    await hands.sees('자막 파일');
    await hands.picture('hearing');
    answer();
    await hands.sees('오늘 말씀에서 찾은 위로');

    expect(chunks.reduce((sum, { seconds }) => sum + seconds, 0)).toBeLessThan(520);
    expect(asked().at(-1)).toMatchObject({ sermonRange: { startSeconds: 315, endSeconds: 801 } });
    const { source, transcript } = await newest();
    expect([source!.durationSeconds, source!.sermon]).toEqual([expect.closeTo(800, 0), undefined]);
    expect(transcript!.sentences[0]).toMatchObject({ start: expect.closeTo(315.3, 0) });
  },
  300_000,
);
