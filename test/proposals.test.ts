// Makes clips with the server's help, and a long cut with and without it.
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const TALK_SECONDS = 360;
const LINE_SECONDS = 5;
const LINES = [
  '면접에서 첫인상이 왜 중요할까요?',
  '음 면접관은 3초 만에 판단을 시작합니다.',
  '자기소개는 짧게 짧게 준비하는 게 좋아요.',
  '지원자의 80퍼센트가 여기서 실수를 해요.',
  '경험을 숫자로 말하면 기억에 남습니다.',
  '질문이 어려우면 잠깐 생각해도 괜찮아요.',
  '절대 외운 답을 그대로 말하지 마세요.',
];
const SAID_ONCE = '연봉 협상은 합격한 뒤에 시작하세요.';

/**
 * A talk in HDR, as phones record it. Each minute has a different tone, from which the stand-in knows which sentences it
 * contains.
 */
function makeTalk(): string {
  const folder = newFolder('proposals');
  const video = join(folder, '면접 특강.mp4');
  const tones = 'aevalsrc=sin(2*PI*t*(300+100*floor(t/60)))/2:s=16000';
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=2', '-f', 'lavfi', '-i', tones];
  execFileSync('ffmpeg', [
    '-v',
    'error',
    ...sources,
    '-t',
    `${TALK_SECONDS}`,
    '-preset',
    'ultrafast',
    '-g',
    '4',
    '-vf',
    'setparams=colorspace=bt2020nc:color_primaries=bt2020:color_trc=arib-std-b67',
    video,
  ]);
  return video;
}

type StandIn = Awaited<ReturnType<typeof startStandIn>>;
type Walk = Awaited<ReturnType<typeof startWalk>>;

async function startWalk(standIn: StandIn) {
  const app = await startAgainst(standIn);
  const { page } = app;
  // A request without content only asks for an answer that was lost.
  const calls = () => standIn.requests('/api/recommend').flatMap(({ json }) => (json.transcript ? json : []));
  const cards = () => page.$$eval('[data-candidate]', (all) => all.length);
  const stored = () =>
    page.evaluate(async () => {
      const [row] = await qxDesktop!.project.list();
      return ((await qxDesktop!.project.load({ id: row!.id })) as { project: unknown }).project as Project;
    });
  const type = (name: string, text: string) => page.locator(`::-p-aria(${name}[role="textbox"])`).fill(text);
  const choose = async (name: string, value: string) =>
    (await page.locator(`select[aria-label="${name}"]`).waitHandle()).select(value);
  await sizeWindow(app);
  await signIn(app, standIn);
  await page.reload();
  return { app, page, standIn, video: makeTalk(), ...handsOn(app), calls, cards, stored, type, choose };
}

/** The first proposals are requested automatically, and are kept for a user who leaves the editor meanwhile. */
async function waitElsewhere({ page, standIn, video, drop, sees, press, picture, calls }: Walk) {
  const release = standIn.proposals.hold();
  await sees('긴 영상 다듬기');
  await drop(video);
  await sees('AI가 좋은 장면을 찾고 있어요');
  await picture('wait');
  void page.reload().catch(() => {});
  await sees('하던 일을 멈추고 새로고침할까요?');
  await picture('reload question');
  await press('계속하기');
  await press('홈');
  await expect.poll(() => calls().length, soon).toBe(1);
  release();
  await expect
    .poll(() => page.evaluate(async () => Object.values(await qxDesktop!.held.list())), soon)
    .toEqual([['recommend']]);
  await page.locator('::-p-text(면접 특강)').click();
  await sees('AI와 함께 좋은 장면 4개');
  expect(calls()).toHaveLength(1);
  await picture('cards');
}

/**
 * Asks for other scenes in several ways. After a failed request, the old proposals and the typed wish are still there.
 */
async function askForMore({ standIn, keyboard, sees, press, picture, calls, cards, type }: Walk) {
  await press('다시 추천받기');
  await press('강의');
  await press('15초');
  await type('바라는 점', '초보에게 도움이 되게');
  await picture('ask');
  const mend = standIn.fail('/api/recommend', 'cut');
  await press('장면 찾기');
  await sees('전에 맡긴 추천을 기다리고 있어요');
  await picture('failed');
  mend();
  await press('다시 추천받기');
  await press('장면 찾기');
  await sees('AI와 함께 좋은 장면 8개');
  expect(calls().slice(-2)).toMatchObject(
    Array(2).fill({ genre: 'lecture', instructions: '초보에게 도움이 되게' }),
  );

  await type('찾고 싶은 이야기', '연봉은');
  await keyboard.press('Enter');
  await sees('대본에서 1곳을 찾았어요');
  await press('AI에게 부탁');
  await sees('이미 찾은 장면에 다 들어 있어요');
  await type('찾고 싶은 이야기', '자기소개');
  await press('AI에게 부탁');
  await sees('장면 1개를 더 찾았어요');
  expect(calls().at(-1)).toMatchObject({
    wishMust: true,
    instructions: '자기소개',
    focusRanges: expect.any(Array),
  });
  await press('더 찾아보기');
  await expect.poll(cards, soon).toBe(14);
}

/** What the user chooses on a card is applied to its clip. */
async function editOne({ page, keyboard, sees, press, picture, stored, choose }: Walk) {
  await page.locator('::-p-text(배경음 넣기)').click();
  await press('클립에 넣을 것');
  await choose('센 한마디로 시작', 'copy');
  await choose('자막 번역', 'only');
  await picture('choices');
  await keyboard.press('Escape');
  await choose('길이', 'mid');
  await press('다른 음악');
  await press('번역해서 보기');
  const track = await page.$eval(
    '[data-candidate] [aria-label$="들어 보기"]',
    (button) => button.nextElementSibling!.textContent,
  );
  await page.locator('[data-candidate] [aria-pressed]').click();
  // While the mouse rests on the card, its scene plays as bright as its still was.
  await page.waitForSelector('[data-candidate] video[style*="brightness"]');
  await picture('picked');
  await press('고른 1개 편집하기');
  await page.locator('[data-cut]').wait();
  await sees(track);
  await expect
    .poll(async () => (await stored()).clips[0], soon)
    .toSatisfy((clip?: Project['clips'][number]) =>
      Boolean(
        clip?.segments[0]?.coldOpen &&
          clip.design.captionBilingual === 'only' &&
          clip.segments[1]!.captions[0]!.translation,
      ),
    );
  await picture('editor');
}

/** Opens the talk as a video that shall stay long. */
async function startLongCut({ page, video, drop, sees, press, picture }: Walk) {
  await page.reload();
  await press('긴 영상 다듬기');
  await sees('긴 영상을 지루하지 않게');
  await picture('long home');
  await drop(video);
  await sees('곁가지를 덜고');
}

/** Makes a long cut with the server's plan, and decides on what it would cut out. */
async function cutWithPlan(walk: Walk) {
  const { page, standIn, keyboard, sees, press, picture, chord, type } = walk;
  await startLongCut(walk);
  await type('꼭 남길 이야기', '  ');
  await picture('long settings');
  await press('다듬기 시작');
  await sees('검토할 것');
  expect(standIn.requests('/api/longform-plan')[0]!.json).not.toHaveProperty('mustInclude');
  const left = () => page.$$eval('[aria-label="검토할 것"] [role="option"]', (rows) => rows.length);
  const count = await left();
  await picture('review');
  for (const key of ['KeyA', 'KeyJ', 'KeyX'] as const) await keyboard.press(key);
  await expect.poll(left, soon).toBe(count - 2);
  await press('모두 적용');
  await expect.poll(left, soon).toBeLessThan(count - 10);
  await picture('approved');
  await chord('KeyZ');
  await expect.poll(left, soon).toBe(count - 2);
}

/** Makes a long cut while the server is away. */
async function cutWithoutPlan(walk: Walk) {
  const { type, page, standIn, sees, press, picture } = walk;
  standIn.fail('/api/longform-plan', 'drop');
  await startLongCut(walk);
  // The same wish would get the plan that was received before the page was reloaded.
  await type('꼭 남길 이야기', '자기소개');
  // The notice disappears after five seconds, which on a busy machine is before the review opens. So the page records
  // it.
  await page.evaluate((notice) => {
    const { body } = document;
    new MutationObserver(() => {
      if (body.textContent.includes(notice)) body.dataset.told = '';
    }).observe(body, { subtree: true, childList: true, characterData: true });
  }, '전에 맡긴 AI 계획을 기다리고 있어요');
  await press('다듬기 시작');
  await sees('검토할 것');
  await page.waitForSelector('body[data-told]');
  await picture('long without plan');
}

test('a talk becomes proposed clips, and a long cut with a plan and without one', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  standIn.speech.answer = ({ seconds, tone }) => {
    const chunk = Math.round((tone - 300) / 100);
    const segments = Array.from({ length: Math.floor(seconds / LINE_SECONDS) }, (_, at) => ({
      text: chunk === 1 && at === 10 ? SAID_ONCE : LINES[(at + chunk * 12) % LINES.length],
      start: at * LINE_SECONDS + 0.5,
      end: at * LINE_SECONDS + 4.2,
    }));
    return { segments };
  };
  const walk = await startWalk(standIn);
  await waitElsewhere(walk);
  await askForMore(walk);
  await editOne(walk);
  await cutWithPlan(walk);
  await cutWithoutPlan(walk);
  expect(walk.calls()).toHaveLength(7);
  await walk.app.quit();
}, 600_000);
