/*
 * Takes a talk from a file dropped on the window to a project open in the editor, using a real app
 * and a toy speech model that hears fixed lines. A file of the wrong kind is dropped first, to
 * show that the refusal leaves the window ready for the video. After that the test follows the
 * texts on the screen, and at the end asks the app's own bridge what was stored.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { WHISPER_MODELS } from '../src/transcribe/whisper-models.ts';
import { writeToyModel } from './fixtures/toy-whisper-model.mjs';
import { type App, newFolder, startApp } from './harness.ts';

/**
 * The first line, without its full stop, is expected as the title of a clip at the end of the
 * test, so change both together.
 */
const LINES = [
  '오늘은 면접 이야기를 해 볼게요.',
  '떨어지는 분들은 딱 하나가 똑같아요.',
  '답을 외워서 오거든요.',
];

/** Every model that the application may choose for this machine hears the same. */
function modelFolder(): string {
  // Writes a toy under the file name of each known model and passes on its listed size, so the
  // test doesn't depend on which one the app picks.
  const folder = newFolder('speech-model');
  for (const { fileName, sizeBytes } of Object.values(WHISPER_MODELS))
    writeToyModel(join(folder, fileName), LINES, { sizeBytes });
  return folder;
}

/**
 * Sends the drag through the DevTools protocol, which can hand over a path on the disk; a script
 * in the page can't. The events are awaited one by one, because a drop counts only after the drag
 * has entered.
 */
async function drop({ page }: App, path: string): Promise<void> {
  const session = await page.createCDPSession();
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 600, y: 300, data });
}

/**
 * Waits up to a minute, since hearing the talk takes time. The text is passed as an argument
 * because the function runs in the page and can't see this scope.
 */
const shown = ({ page }: App, text: string) =>
  page.waitForFunction((wanted) => document.body.textContent.includes(wanted), { timeout: 60_000 }, text);
const press = ({ page }: App, name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();

test('a talk that is dropped on the window is heard, chosen from and opened in the editor', async () => {
  const folder = newFolder('talk');
  const video = join(folder, '신입 면접 특강.mp4');
  // A test pattern and a plain tone of 20 seconds: there is no speech in it, so the words can come
  // only from the toy model.
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:d=20', '-f', 'lavfi', '-i', 'sine=d=20'];
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-pix_fmt', 'yuv420p', video]);
  const app = await startApp({ env: { QX_WHISPER_MODEL_DIR: modelFolder() } });

  const notes = join(folder, '메모.txt');
  writeFileSync(notes, '');
  await drop(app, notes);
  await shown(app, '지원하는 영상 파일을 선택해 주세요');

  await drop(app, video);
  await shown(app, '말을 글로 옮기고 있어요');
  // It goes on while the user looks elsewhere, and waits for him.
  await press(app, '홈');
  await shown(app, '대본이 준비됐어요');
  await app.page.locator('::-p-text(신입 면접 특강)').click();
  await shown(app, '좋은 장면');
  await press(app, '바로 편집');
  await shown(app, '영상 만들기');

  const [project] = await app.page.evaluate(() => qxDesktop!.project.list());
  const answer = await app.page.evaluate((id) => qxDesktop!.project.load({ id }), project!.id);
  // Other clips may stand beside this one in the list only if the expectation grows too, as the
  // array has to match in length.
  const clips = [expect.objectContaining({ title: '오늘은 면접 이야기를 해 볼게요' })];
  expect(answer).toMatchObject({ sourceStatus: 'ok', project: { name: '신입 면접 특강', clips } });
  expect(await app.page.evaluate(() => qxDesktop!.held.list())).toEqual({});
  await app.quit();
});
