// From the first start to a finished film, as somebody goes it who has never seen the application. In a real window,
// with a picture of each step:
//
//     QX_DESKTOP_HEADLESS=0 QX_PICTURES=pictures QX_WINDOW=1280x680 xvfb-run -a npx vitest run test/whole-road.test.ts
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { WHISPER_MODELS } from '#transcribe/whisper/whisper-models.ts';
import { distanceToFilm } from './film-frame.ts';
import { writeToyModel } from './fixtures/toy-whisper-model.mjs';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { streamsOf } from './short.ts';
import { PATIENCE_MS } from './soon.ts';

const SAMPLE = join('assets', 'sample', 'ko-info');
const SECONDS = 27.5;
const FRAME = 5 * 30;

/**
 * Creates a folder with every speech model that the application might choose. Each one "hears" the sample's sentences.
 */
function modelFolder(): string {
  const folder = newFolder('speech-model');
  const { sentences }: Transcript = JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8'));
  const heard = sentences.filter(({ end }) => end < SECONDS);
  for (const { fileName, sizeBytes } of Object.values(WHISPER_MODELS))
    writeToyModel(join(folder, fileName), heard, { sizeBytes });
  return folder;
}

/** Makes ffmpeg hold back the sound for whisper until the returned function is called. */
function holdHearing(folder: string): () => void {
  const wait = `while [ -e "$0" ] && [ ! -e "$0.go" ]; do sleep 0.05; done`;
  const script = `#!/bin/sh\ncase "$*" in *" pcm_s16le "*.wav) ${wait} ;; esac\nexec ffmpeg "$@"\n`;
  writeFileSync(join(folder, 'ffmpeg'), script, { mode: 0o755 });
  return () => writeFileSync(join(folder, 'ffmpeg.go'), '');
}

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Starts the application for the first time, in a real window if `QX_DESKTOP_HEADLESS` says so. */
async function startWalk() {
  const folder = newFolder('road');
  const talk = join(folder, '할 일 목록 강의.mp4');
  execFileSync('ffmpeg', ['-v', 'error', '-i', `${SAMPLE}.mp4`, '-t', String(SECONDS), '-c', 'copy', talk]);
  const saved = join(folder, 'saved');
  const letHear = holdHearing(folder);
  const options = {
    userDataDir: join(folder, 'data'),
    args: [`--qx-smoke-output-dir=${saved}`],
    env: {
      QX_BIN_DIR: folder,
      QX_WHISPER_MODEL_DIR: modelFolder(),
      QX_DESKTOP_HEADLESS: env.QX_DESKTOP_HEADLESS ?? '1',
    },
  };
  const app = await startApp(options);
  const { page } = app;
  await sizeWindow(app);
  return { app, page, options, folder, saved, talk, letHear, ...handsOn(app) };
}

/** Drops a file that is no video. */
async function dropOther({ folder, drop, sees, picture }: Walk) {
  const archive = join(folder, '메모.zip');
  writeFileSync(archive, '');
  await drop(archive);
  await sees('지원하는 영상 파일을 선택해 주세요');
  await picture('wrong file');
}

/**
 * Drops the talk, and picks a scene when its speech was heard. The transcription continues while the user is on another
 * page, and its result is kept.
 */
async function hearAndPick({ page, talk, letHear, drop, sees, press, picture }: Walk) {
  await drop(talk);
  await sees('말을 글로 옮기고 있어요');
  await picture('hearing');
  await press('홈');
  await sees('끌어다');
  letHear();
  // Transcribing has a low priority, so it takes long on a busy machine.
  await sees('대본이 준비됐어요', { timeout: 300_000 });
  await picture('heard');
  await page.locator('::-p-text(할 일 목록 강의)').click();
  await sees('좋은 장면');
  await page.locator('[data-candidate] [aria-pressed]').click();
  await picture('pick');
  await press('고른 1개 편집하기');
  await page.locator('::-p-aria(재생)').wait();
  await picture('editor');
}

/** Corrects a word that was misheard. An Enter that only finishes a Korean syllable must not send the text. */
async function correctWord({ page, finishSyllable, keyboard, sees, picture }: Walk) {
  await page.locator('[data-token]::-p-text(잘못)').click({ count: 2 });
  await keyboard.type('대');
  await finishSyllable('충');
  expect(await page.$('[contenteditable]')).not.toBeNull();
  await keyboard.press('Enter');
  await sees('목록을 대충 적어서 그래요.');
  await picture('word');
}

/** Cuts the end off, and gives the clip a title and a look. */
async function cutAndStyle({ page, keyboard, press, goTo, picture }: Walk) {
  await page.locator('[data-cut]').click();
  await goTo(8);
  await keyboard.press('KeyW');
  await picture('cut');

  await press('제목', 'tab');
  await page.locator('::-p-aria(첫째 줄[role="textbox"])').fill('할 일이 안 줄면');
  await page.locator('::-p-aria(둘째 줄[role="textbox"])').fill('이렇게 적으세요');
  await press('꾸미기', 'tab');
  await page.locator('::-p-text(하얀 여백)').click();
  await goTo(FRAME / 30);
  await picture('look');
}

/** Makes the film, which looks like the stage. */
async function makeFilm({ page, saved, chord, picture }: Walk) {
  await chord('KeyE');
  await page.locator('::-p-text(영상을 다 만들었어요)').setTimeout(PATIENCE_MS).wait();
  await picture('film');
  const [film, ...others] = readdirSync(saved).map((name) => join(saved, name));
  expect(others).toEqual([]);
  expect(Number(streamsOf(film!)[0]!.duration)).toBeCloseTo(8, 1);
  expect(await page.$$('[data-stage-text]')).toHaveLength(2);
  await expect
    .poll(() => distanceToFilm(page, createMediaProtocolUrl(film!), FRAME))
    .toMatchObject({
      mean: expect.toSatisfy((levels) => levels < 4),
      others: expect.toSatisfy((percent) => percent < 0.5),
    });
}

/** Finds everything after a restart, also the last edit before quitting. */
async function comeBack({ app, options, keyboard }: Walk) {
  await keyboard.press('KeyS');
  await app.quit();
  const again = await startApp(options);
  const kept = await again.page.evaluate(async () => {
    const [listed] = await qxDesktop!.project.list();
    return qxDesktop!.project.load({ id: listed!.id });
  });
  const { name, clips } = normalizeProject(kept.ok && kept.project)!;
  const [clip, ...none] = clips;
  expect([name, none]).toEqual(['할 일 목록 강의', []]);
  expect(clip).toMatchObject({
    exportedAt: expect.any(String),
    design: { title: { line1: '할 일이 안 줄면', line2: '이렇게 적으세요' } },
  });
  const cuts = clip!.segments.map(({ captions }) => captions.map(({ text }) => text).join(' '));
  expect(cuts).toEqual([expect.stringMatching(/ 목록을$/), expect.stringMatching(/^대충 적어서 그래요\./)]);
  expect(await again.page.evaluate(() => qxDesktop!.held.list())).toEqual({});
  await again.quit();
}

test('a talk is dropped on the window and becomes a film with everything that was changed', async () => {
  const walk = await startWalk();
  await walk.picture('home');
  await dropOther(walk);
  await hearAndPick(walk);
  await correctWord(walk);
  await cutAndStyle(walk);
  await makeFilm(walk);
  await comeBack(walk);
});
