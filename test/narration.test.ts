import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import { env } from 'node:process';
import { expect, onTestFinished, test } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { storedProject, storeProject } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const SAMPLE = resolve('assets', 'sample', 'ko-info');
const SENTENCES = ['하나.', '둘.', '아홉.', '열.', '오십.'];

/** Returns the seconds at which sound begins after a silence. */
function soundStarts(film: string): number[] {
  const args = ['-i', film, '-vn', '-af', 'silencedetect=n=-45dB:d=0.3', '-f', 'null', '-'];
  const { stderr } = spawnSync('ffmpeg', args, { encoding: 'utf8' });
  return [...stderr.matchAll(/silence_end: ([\d.]+)/g)].map(([, seconds]) => Number(seconds));
}

type StandIn = Awaited<ReturnType<typeof startStandIn>>;
type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip of a talk. The file dialog chooses its second camera, and the user hasn't said that he is an adult. */
async function startWalk(standIn: StandIn) {
  const folder = newFolder('narration');
  const [saved, source, camera] = [join(folder, 'saved'), join(folder, 'talk.mp4'), join(folder, 'side.mp4')];
  const small = ['-t', '20', '-preset', 'ultrafast', '-r', '15'];
  await Promise.all([
    runProcess('ffmpeg', ['-ss', '1.5', '-i', `${SAMPLE}.mp4`, ...small, '-vf', 'scale=480:270', source]),
    runProcess('ffmpeg', ['-i', `${SAMPLE}.mp4`, ...small, '-vf', 'scale=480:270,hflip,hue=h=120', camera]),
  ]);
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${camera}'\n`, { mode: 0o755 });
  const app = await startAgainst(standIn, {
    args: [`--qx-smoke-output-dir=${saved}`],
    env: { PATH: folder + delimiter + env.PATH },
  });
  const { page } = app;
  await sizeWindow(app);
  await storeProject(app, source, [
    { type: 'set-transcript', transcript: JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8')) },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '할 일',
      segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 12 }],
    },
    {
      type: 'set-design',
      clipId: 'clip',
      design: { renderQuality: 'hd', sourceVolume: 0, speed: 1.5, silenceTrimMode: 'off' },
    },
  ]);
  await signIn(app, standIn, { consent: { terms: true } });
  await page.evaluateOnNewDocument(() => {
    const { play } = HTMLAudioElement.prototype;
    HTMLAudioElement.prototype.play = function (this: HTMLAudioElement) {
      const { currentTime: from, playbackRate } = this;
      this.onplaying = () =>
        Object.assign(window, {
          started: { seconds: Math.round(this.duration), from, playbackRate, player: this },
        });
      return play.call(this);
    };
  });
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  const kept = <Value>(read: (clip: Clip, all: Project) => Value) =>
    expect.poll(() => storedProject(app).then((all) => read(all.clips[0]!, all)), soon);
  const heard = () =>
    page.evaluate(() => {
      const { player, ...start } = Reflect.get(window, 'started') ?? {};
      return { ...start, paused: player?.paused };
    });
  // A request without a text only asks for speech that was lost, and costs nothing.
  const spoken = () => standIn.requests('POST /api/tts').filter(({ json }) => json.text).length;
  return { app, page, standIn, saved, kept, heard, spoken, ...handsOn(app) };
}

/** Listens to a voice. Nothing is sent to the server before the user agrees. */
async function agreeFirst({ app, page, standIn, heard, spoken, keyboard, sees, press, picture }: Walk) {
  await press('소리', 'tab');
  await press('나레이션', 'radio');
  await press('소리 들어 보기');
  await expect.poll(heard, soon).toMatchObject({ seconds: 1 });
  await press('남성 1');
  await picture('empty');
  await page.locator('textarea[aria-label="읽을 글"]').fill(SENTENCES.join(' '));

  await press('클립에 나눠 읽기');
  await sees('18세');
  await picture('consent');
  await keyboard.press('Escape');
  await sees('만 18세부터 쓸 수 있어요');
  expect(spoken()).toBe(0);
  await page.evaluate(() => qxDesktop!.shorts.auth.logout({}));
  await signIn(app, standIn);
}

/** Has a text spoken, of which one sentence fails at first, and another is then spoken by a calm voice. */
async function speakLines({ page, standIn, kept, spoken, keyboard, sees, press, picture }: Walk) {
  standIn.narration.refused = [SENTENCES[2]!];
  await press('클립에 나눠 읽기');
  await sees('5문장 중 4문장만 읽었어요');
  await picture('one failed');
  standIn.narration.refused = [];
  await press('다시 읽기');
  await kept(({ design }) => design.narration?.lines?.map(({ text }) => text)).toEqual(SENTENCES);
  await press('클립에 나눠 읽기');
  await sees('나레이션을 넣었어요');
  expect(spoken()).toBe(6);
  await page.select('select[aria-label="말투"]', 'calm');
  await press('2번째 문장을 지금 고른 목소리로 다시 읽기');
  await kept(({ design }) => design.narration?.lines?.[1]).toMatchObject({ voice: 'm1', style: 'calm' });
  await page.focus('input[aria-label="시작"]');
  for (let step = 0; step < 5; step += 1) await keyboard.press('ArrowRight');
  await kept(({ design }) => design.narration?.from).toBe(0.5);
  await picture('spoken');
}

/** Adds a second camera, which is lined up by its sound. */
async function addCamera({ kept, sees, press, picture }: Walk) {
  await press('화면', 'tab');
  await press('카메라 추가');
  await sees('소리로 시간을 맞췄어요');
  await press('카메라 2');
  await kept(({ segments }, { angles }) => [
    segments[0]!.angle === angles?.[0]?.id,
    angles?.[0]?.offset,
  ]).toEqual([true, expect.closeTo(1.5, 1)]);
  await picture('camera');
}

/** The stage plays the narration from the playhead on, at its normal speed. */
async function listen({ heard, press, goTo }: Walk) {
  await goTo(3);
  await press('재생');
  await expect.poll(heard, soon).toMatchObject({ seconds: 8, playbackRate: 1, from: expect.closeTo(2.5, 0) });
  await expect.poll(heard, soon).toMatchObject({ paused: true });
}

/** Without the narration's files no film is made, and the panel has the text spoken again. */
async function speakAgain({ app, page, sees, press, chord, picture }: Walk) {
  await press('소리', 'tab');
  const tts = join(app.userDataDir, 'tts');
  rmSync(tts, { recursive: true });
  await chord('KeyE');
  await sees('나레이션 소리가 지워졌어요 · 소리 탭에서 다시 만들어요');
  await picture('gone');
  await press('같은 글로 다시 만들기');
  await sees('나레이션을 넣었어요');
  await page.waitForFunction(() => !document.querySelector('[aria-busy]'));
}

/** A shorter clip has its lines joined again without asking the server. The film has them where the panel says. */
async function makeShorterFilm({ app, saved, kept, spoken, keyboard, sees, chord, goTo, picture }: Walk) {
  const calls = spoken();
  await goTo(7);
  await keyboard.press('KeyW');
  await chord('KeyE');
  await sees('영상을 다 만들었어요');
  await kept(({ design }) => design.narration?.seconds).toBeCloseTo(7, 1);
  expect(spoken()).toBe(calls);
  await picture('made');
  const { from, lines } = (await storedProject(app)).clips[0]!.design.narration!;
  const film = join(saved, readdirSync(saved).find((name) => name.endsWith('.mp4'))!);
  const offs = soundStarts(film)
    .slice(0, 5)
    .map((start, place) => Math.abs(start - from - lines![place]!.at));
  expect(offs.filter((off) => off <= 0.04)).toHaveLength(5);
}

test('a text is spoken line by line, and stands in the film where the panel says; a camera is lined up', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const walk = await startWalk(standIn);
  await agreeFirst(walk);
  await speakLines(walk);
  await addCamera(walk);
  await listen(walk);
  await speakAgain(walk);
  await makeShorterFilm(walk);
  await walk.app.quit();
}, 240_000);
