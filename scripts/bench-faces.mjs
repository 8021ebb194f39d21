// Compares tracking faces in a minute of video with decoding it in ffmpeg, and a film with a moving crop with one whose
// crop stands still.
//   node scripts/bench-faces.mjs [ROUNDS] [--cpu]     needs a build and a face model (QX_FACE_MODEL)
// With --cpu it counts processor time, which depends little on other work on the machine. Linux only.
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { runApplication } from './running-app.mjs';
import { compare as compareTimes, cpuMs } from './take-turns.mjs';

const ROUNDS = Number(process.argv[2]) || 5;
const folder = mkdtempSync(join(tmpdir(), 'bench-faces-'));
const { page, pid, quit } = await runApplication(
  join(folder, 'data'),
  `--qx-smoke-output-dir=${join(folder, 'out')}`,
);

const counted = (work) => async () => {
  const before = cpuMs('self') + cpuMs(pid);
  await work();
  // The detector's process ends shortly after it has answered, and its time counts only then.
  await sleep(1000);
  return { ms: cpuMs('self') + cpuMs(pid) - before };
};
const compare = (name, rounds, ...sides) =>
  compareTimes(name, rounds, ...(process.argv.includes('--cpu') ? sides.map(counted) : sides));

try {
  const { path: videoPath } = await page.evaluate(
    (path) => qxDesktop.shorts.inspectVideo({ videoPath: path }),
    resolve('assets/sample/ko-talk.mp4'),
  );
  let start = 0;
  await compare(
    'tracking 60 s',
    ROUNDS,
    () =>
      promisify(execFile)('ffmpeg', [
        '-t',
        '60',
        '-i',
        videoPath,
        '-an',
        '-vf',
        'fps=4,scale=640:-2',
        '-f',
        'null',
        '-',
      ]),
    async () => {
      // Uses a different cut each time, since results are cached.
      start += 0.1;
      const request = { projectId: 'bench', videoPath, segments: [{ id: 'cut', start, end: start + 60 }] };
      const answer = await page.evaluate((asked) => qxDesktop.shorts.faces.track(asked), request);
      if (!answer.ok || answer.partial) throw new Error(`no whole track: ${answer.reason}`);
    },
  );

  const cut = {
    id: 'cut',
    sourceStartSeconds: 0,
    sourceEndSeconds: 8,
    face: { cx: 0.5, cy: 0.4, h: 0.12, aspect: 1.7778 },
    faceTrack: Array.from({ length: 33 }, (_, index) => [
      index / 4,
      0.5 + 0.2 * Math.sin(index / 4),
      0.4,
      0.12,
    ]),
  };
  const film = (faceFollow) => () =>
    page.evaluate((payload) => qxDesktop.shorts.renderShort(payload), {
      videoPath,
      faceFollow,
      layout: 'top-gradient',
      renderQuality: 'hd',
      candidate: { id: 'clip', title: faceFollow, segments: [cut] },
    });
  await compare('gliding film', ROUNDS, film('track'), film('smooth'));
} finally {
  await quit();
  rmSync(folder, { recursive: true, force: true });
}
