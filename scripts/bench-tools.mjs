// Measures two tools against the plain ffmpeg command, and the thumbnail board's preview against a plain still. Linux only.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { median } from './measures.mjs';
import { runApplication } from './running-app.mjs';
import { cpuMs } from './take-turns.mjs';

const ROUNDS = 5;
const dir = mkdtempSync(join(tmpdir(), 'bench-tools-'));
const video = join(dir, 'talk.mp4');
/**
 * The flag -y overwrites the result of the round before. Without it ffmpeg would not replace the
 * existing file.
 */
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

/**
 * Both arguments are functions that get the number of the round. The function reads pid from the
 * start of the application further down, so it can be called only after that.
 */
async function compare(name, ours, plain) {
  const [times, cpu] = [
    [[], []],
    [[], []],
  ];
  for (let round = 0; round < ROUNDS; round += 1) {
    // Runs both sides in every round, so a change in the machine's load meets both. Side 0 is
    // charged to the application's process and side 1 to this script, which starts ffmpeg itself.
    for (const [side, work] of [ours, plain].entries()) {
      const worker = [pid, 'self'][side];
      const [from, used] = [performance.now(), cpuMs(worker)];
      const answer = await work(round);
      // The application reports a failure in its answer, which would otherwise pass as a very fast
      // run. A failing ffmpeg throws by itself, and its output has no ok field.
      if (answer.ok === false) throw new Error(`${name}: ${answer.reason}`);
      times[side].push(Math.round(performance.now() - from));
      cpu[side].push(cpuMs(worker) - used);
    }
  }
  // The ratio is own over plain: 1200 ms against 1000 ms reads 1.20 times.
  const told = ([own, other]) => `${own} ms, plain ${other} ms, ${(own / other).toFixed(2)} times`;
  console.log(`${name}: ${told(times.map(median))}; CPU ${told(cpu.map(median))}`);
}

// Six seconds are enough for the five rounds of the preview, which take the seconds 0 to 4 and a
// segment of one second from each.
ffmpeg('-t', '6', '-i', 'assets/sample/ko-talk.mp4', '-s', '1280x720', '-preset', 'ultrafast', video);
const { page, pid, quit } = await runApplication(join(dir, 'data'), `--qx-smoke-output-dir=${dir}`);
try {
  const call = (method, request) =>
    page.evaluate((name, asked) => qxDesktop.shorts.tools[name](asked), method, request);
  // The later calls name the video by this token and not by its path.
  const { token } = await call('drop', { path: video });
  // Returns a function, so that nothing is encoded until compare calls it. The options are split
  // at spaces, so no single option may contain one.
  const encode = (line) => () =>
    ffmpeg(
      '-i',
      video,
      ...`${line} -pix_fmt yuv420p -movflags +faststart`.split(' '),
      join(dir, 'plain.mp4'),
    );
  await compare(
    'compress',
    () => call('run', { token, tool: 'compress', options: { level: 'medium' } }),
    encode('-preset medium -crf 24 -b:a 128k'),
  );
  await compare(
    'convert',
    () => call('run', { token, tool: 'convert', options: { format: 'mp4' } }),
    encode('-preset veryfast -crf 20 -b:a 160k'),
  );
  // Each round takes another second of the video, so that no picture comes from the cache.
  const title = { mode: 'fixed', line1: '아무도 몰랐던', line2: '아침 습관 세 가지', scale: 200 };
  await compare(
    'preview',
    (second) => {
      // The segment begins at the same second as the picture, so in round 3 both sides show second
      // 3 of the video.
      const segments = [{ sourceStartSeconds: second, sourceEndSeconds: second + 1 }];
      return call('thumb', {
        token,
        second,
        payload: { layout: 'blur-background', candidate: { segments }, title },
      });
    },
    (second) =>
      ffmpeg('-ss', `${second}`, '-i', video, '-frames:v', '1', '-s', '1280x720', join(dir, 'plain.png')),
  );
  console.log(`load ${loadavg()[0].toFixed(1)}`);
} finally {
  await quit();
  rmSync(dir, { recursive: true, force: true });
}
