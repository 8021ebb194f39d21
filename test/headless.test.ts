/*
 * Runs the built core once per job, without a window, and checks its exit code, its JSON answer
 * and the files it leaves. The tests share one folder and one payload, written before the first of
 * them starts. Jobs also share a data folder, which works because each run is awaited until its
 * process has ended. The last test instead points a job at the data folder of an open application.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder, runHeadless, startApp } from './harness.ts';
import { makeShort, streamsOf } from './short.ts';

const folder = newFolder('headless');
const at = (name: string) => join(folder, name);
const payload = makeShort(folder);
writeFileSync(at('payload.json'), JSON.stringify(payload));

const run = (mode: string, out: string, { file = 'payload.json', userDataDir = at('data') } = {}) =>
  runHeadless(mode, at(file), at(out), userDataDir);

test('renders a film to the frame, and the stage shows the very text that is burned into it', async () => {
  // Nothing in this test creates the folder `new`, so the core has to.
  const film = await run('render-payload', 'new/film.mp4');
  expect(film).toMatchObject({ code: 0, answer: { outputPath: at('new/film.mp4'), segmentsCount: 2 } });
  expect(film.answer.durationSeconds).toBeCloseTo(4);
  const [picture, sound] = streamsOf(at('new/film.mp4'));
  // 60 packets, one for each frame, over 4 seconds make 15 frames a second.
  expect(picture).toMatchObject({ codec_name: 'h264', width: 270, height: 480, nb_read_packets: '60' });
  expect(Math.abs(Number(sound?.duration) - 4)).toBeLessThan(0.03);

  const stage = await run('stage-captions', 'stage.ass');
  expect(stage).toMatchObject({ code: 0, answer: { hasCaptions: true, spans: 2, warnings: [] } });
  const burned = readFileSync(film.answer.assPath, 'utf8');
  expect(burned).toContain('빠른');
  expect(readFileSync(at('stage.ass'), 'utf8')).toBe(burned);
});

test('saves a thumbnail, and ends with the reason when there is nothing to make', async () => {
  const thumbnail = await run('export-thumbnail', 'cover');
  // The job was given `cover` without an extension, and the answer names the file with `.png`.
  expect(thumbnail).toMatchObject({ code: 0, answer: { ok: true, outputPath: at('cover.png') } });
  expect(streamsOf(at('cover.png'))[0]).toMatchObject({ width: 720, height: 1280 });

  writeFileSync(at('broken.mp4'), 'no film');
  writeFileSync(at('broken.json'), JSON.stringify({ ...payload, videoPath: at('broken.mp4') }));
  const failed = await run('render-payload', 'none.mp4', { file: 'broken.json' });
  // The answer is null when the last line on stdout isn't a JSON object.
  expect(failed).toMatchObject({ code: 1, answer: null });
  expect(failed.output).toMatch(/파일이 손상되어[\s\S]*\[굽기 실패\] ff\w+ 끝 번호 1\n/);
  expect(existsSync(at('none.mp4'))).toBe(false);
});

test('beside the open application it says that nothing was made', async () => {
  const app = await startApp();
  const { code, output } = await run('render-payload', 'second.mp4', { userDataDir: app.userDataDir });
  // Quits before the assertions, so a failed one doesn't leave the application open.
  await app.quit();
  expect(code).toBe(1);
  expect(output).toContain('open already');
  expect(existsSync(at('second.mp4'))).toBe(false);
});
