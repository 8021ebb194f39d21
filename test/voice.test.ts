import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import {
  TURN_SECONDS,
  toneLevel,
  twoVoices,
  VOICE_MODELS,
  voiceAndMusic,
  wordsOfTurns,
} from '#audio/testing/voice-models.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { lacksRealFaces, makeTalk, REAL_MODEL } from '#vision/testing/real-faces.ts';
import { filmOf } from './film-frame.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { openEditor, storedProject } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

declare global {
  var playing: HTMLMediaElement | undefined;
}

const clipOf = (sourceEnd: number): EditCommand => ({
  type: 'add-clip',
  clipId: 'clip',
  title: '바다',
  segments: [{ id: 'cut', sourceStart: 0, sourceEnd }],
});

test('a clip that wants no music offers to take it out; stage, film and timeline then have the plate', async () => {
  const folder = newFolder('plates');
  const host = await startModelHost(VOICE_MODELS, folder);
  onTestFinished(host.close);
  const app = await startApp({
    args: [`--qx-smoke-output-dir=${folder}`],
    env: { QX_DEV_MODELS: host.file },
  });
  const { page } = app;
  const { press, sees, picture } = handsOn(app);
  const source = join(folder, 'sea.mp4');
  const inputs = ['testsrc2=s=320x180:d=10', voiceAndMusic(10)].flatMap((input) => [
    '-f',
    'lavfi',
    '-i',
    input,
  ]);
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-pix_fmt', 'yuv420p', '-preset', 'ultrafast', source]);
  const design = { renderQuality: 'hd', removeMusic: true } as const;
  await openEditor(app, source, clipOf(2.5), { type: 'set-design', clipId: 'clip', design });
  await sizeWindow(app);
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLVideoElement.prototype.play = function () {
      globalThis.playing = this;
      return play.call(this);
    };
  });
  const stagePlays = async (file: RegExp) => {
    await press('재생');
    await expect
      .poll(() => page.evaluate(() => (globalThis.playing?.currentTime ? playing!.src : '')), soon)
      .toMatch(file);
  };

  await press('소리', 'tab');
  await press('영상 소리', 'radio');
  await sees('아직 음악을 빼지 않아서');
  await picture('missing');
  host.fault = 'down';
  await press('음악 빼기');
  await sees('파일을 받지 못했어요');
  await picture('failed');
  host.fault = null;
  await press('음악 빼기');
  await page.waitForFunction(() => !/빼는 중|받지 못했어요|빼지 않아서/.test(document.body.textContent));
  await stagePlays(/voice-only.*[0-9a-f]{32}\.mp4/);
  await press('반만', 'radio');
  await expect.poll(async () => (await storedProject(app)).clips[0]!.design.musicLevel, soon).toBe(0.5);
  await stagePlays(/-m50\.mp4/);
  await picture('half');

  const project = await storedProject(app);
  const { outputPath } = await filmOf(page, project, 'clip');
  // The film's overall loudness is adjusted, so only the difference between music and voice can be compared.
  const musicOverVoice = (path: string) => toneLevel(path, 3000) - toneLevel(path, 300);
  expect(musicOverVoice(source) - musicOverVoice(outputPath)).toBeCloseTo(6, 0);

  const timeline = await page.evaluate(
    (payload) => qxDesktop!.shorts.exportXml(payload),
    buildPayload(project, 'clip')!,
  );
  const [plate] = /media\/\w+-m50\.mp4/.exec(
    readFileSync((timeline as { outputPath: string }).outputPath, 'utf8'),
  )!;
  expect(existsSync(join(folder, 'media', basename(plate)))).toBe(true);
  expect(await page.evaluate(() => qxDesktop!.shorts.clearVoiceOnly())).toEqual({
    ok: true,
    removed: 0,
    bytes: 0,
  });
  await page.locator('[aria-label="영상 속 음악"] ::-p-text(그대로)').click();
  await stagePlays(/source-media/);
  await app.quit();
});

test.skipIf(lacksRealFaces)(
  'whoever speaks gets the picture, by the voices here and by the labels of the server',
  async () => {
    const folder = newFolder('talk');
    const [host, standIn] = await Promise.all([startModelHost(VOICE_MODELS, folder), startStandIn()]);
    onTestFinished(host.close);
    onTestFinished(standIn.close);
    const app = await startAgainst(standIn, {
      args: [`--qx-smoke-output-dir=${folder}`],
      env: { QX_DEV_MODELS: host.file, QX_FACE_MODEL: REAL_MODEL },
    });
    const { press, sees, picture, chord } = handsOn(app);
    const seconds = 4 * TURN_SECONDS;
    await signIn(app, standIn);
    const videoPath = makeTalk(join(folder, 'talk.mp4'), twoVoices(seconds), TURN_SECONDS);
    const file = await app.page.evaluate(
      (path) => qxDesktop!.shorts.inspectVideo({ videoPath: path }),
      videoPath,
    );
    const words = wordsOfTurns(seconds).map((word, index) => ({ ...word, index, p: 1 }));
    await openEditor(
      app,
      videoPath,
      { type: 'set-source', source: { ...sampleProject.source!, ...file } },
      { type: 'set-transcript', transcript: { language: 'ko', words, sentences: [] } },
      // The clip is too short to tell two voices apart, so more of the source must be analysed.
      clipOf(15),
    );
    await sizeWindow(app);
    const cuts = () =>
      expect.poll(async () => {
        const { segments } = (await storedProject(app)).clips[0]!;
        return segments.map(({ sourceEnd, focus }) => `${focus} ${Math.round(sourceEnd)}`);
      }, soon);

    await press('화면', 'tab');
    for (const button of ['말하는 사람', '말하는 사람 정확히 나누기']) {
      await press(button);
      await sees('화면이 2번 바뀌어요');
      await cuts().toEqual(['top 5', 'bottom 10', 'top 15']);
      await picture(button);
      expect(standIn.speech.asked.chunks).toHaveLength(button === '말하는 사람' ? 0 : 1);
      await chord('z');
      await cuts().toEqual(['undefined 15']);
    }
    await app.quit();
  },
);
