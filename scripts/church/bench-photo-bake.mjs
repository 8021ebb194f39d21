// Measures the bake of a photo video. Needs a build. Linux only.
//   node scripts/church/bench-photo-bake.mjs speed [SECONDS]
// Compares it with a single window that draws all frames without encoding them, and two bakes with each other.
//   node scripts/church/bench-photo-bake.mjs memory [SECONDS]
// Compares the highest memory use with sixty photos and with ten.
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { loadAppModules } from '../app-modules.mjs';

const app = await loadAppModules(`
  export * from './src/platform/desktop.ts';
  export * from './src/church/photo/tools.ts';
  export * from './src/church/photo/host/stage-host.ts';
  export * from './src/church/photo-stage/plan/photo-content.ts';
  export * from './src/church/photo-stage/plan/templates.ts';
  export * from './src/church/photo-stage/planner/make-plan.ts';`);

const [what = 'speed', length = 30] = process.argv.slice(2);
const seconds = Number(length);
const workDir = mkdtempSync(join(tmpdir(), 'bench-photo-'));
// Runs however the process exits normally, also after a thrown error. An exit handler can't wait
// for promises, hence the synchronous removal.
process.on('exit', () => rmSync(workDir, { recursive: true, force: true, maxRetries: 5 }));
const { shell } = app.createDesktop({ appDir: resolve('build'), name: 'bench', version: '0.0.0' });
shell.setUserDataDir(join(workDir, 'data'));
shell.on('window-all-closed', () => {});
const folders = {
  stage: resolve('build/church/photo-stage'),
  fonts: resolve('build/assets/fonts'),
  decor: resolve('assets/church/photo-decor'),
};
const tools = app.createPhotoTools({ ffmpegPath: () => 'ffmpeg', ffprobePath: () => 'ffprobe' });
const host = app.stageHostFor({ createWindow: shell.createWindow, folders }, tools);
/**
 * This is the average of the last minute. It's printed with each result because other work on the
 * machine distorts the figures.
 */
const load = () => `load ${loadavg()[0].toFixed(0)}`;

/** Plans a scrapbook film with this many photos. Its pace is adjusted to the requested length. */
function filmOf(count) {
  const size = { width: 1620, height: 2160 };
  // The sample repeats endlessly, so `-frames:v` alone decides when ffmpeg stops. At two frames
  // per second, 60 photos take 30 seconds of video. The crop to 3:4 matches 1620 by 2160, so
  // scaling doesn't distort the picture.
  execFileSync('ffmpeg', [
    ...[
      '-v',
      'error',
      '-y',
      '-stream_loop',
      '-1',
      '-i',
      'assets/sample/ko-talk.mp4',
      '-frames:v',
      `${count}`,
    ],
    ...[
      '-vf',
      `fps=2,crop=ih*3/4:ih,scale=${size.width}:${size.height},noise=alls=6`,
      '-q:v',
      '2',
      join(workDir, '%d.jpg'),
    ],
  ]);
  // ffmpeg numbers the files for `%d` from 1, not from 0.
  const files = Array.from({ length: count }, (_, index) => `${index + 1}.jpg`);
  const looks = files.map((file) => ({ file, kind: 'photo', ...size, faces: [], hash: '' }));
  const content = {
    ...app.emptyContent(1),
    title: '여름 수련회',
    media: files.map((id) => ({ id, kind: 'photo' })),
  };
  const plan = app.makePlan({ looks, content, theme: app.PHOTO_TEMPLATES[0].theme, music: null });
  // Start, length and entrance shrink or grow by the same factor, so the scenes keep their order
  // and proportions. If a plan of 60 seconds must last 30, a scene at 20 that lasts 4 moves to 10
  // and lasts 2.
  for (const scene of plan.scenes) {
    for (const time of ['start', 'seconds', 'enterSeconds']) scene[time] *= seconds / plan.total;
  }
  const assets = Object.fromEntries(files.map((file) => [file, { photo: `qx-media://run/bench/${file}` }]));
  return { run: { id: 'bench', workDir }, plan: { ...plan, total: seconds }, assets };
}

async function bake(film, name) {
  const result = await host.bake({ ...film, out: join(workDir, name) });
  if (!result.ok) throw new Error(JSON.stringify(result));
}

async function secondsOf(work) {
  const start = performance.now();
  await work();
  return (performance.now() - start) / 1000;
}

async function speed() {
  // The number of photos grows with the length: 30 seconds give (30 - 8) / 3.5, rounded to 6.
  // Short films would come to zero or less, so there is at least one.
  const film = filmOf(Math.max(1, Math.round((seconds - 8) / 3.5)));
  const times = Array.from({ length: Math.round(30 * seconds) }, (_, frame) => frame / 30);
  // One frame is drawn before the clock starts, so that work needed only at first use doesn't
  // count towards the first bake.
  await host.stills(film, [0]);
  const first = await secondsOf(() => bake(film, 'one.mp4'));
  const bare = await secondsOf(() => host.stills(film, times));
  const second = await secondsOf(() => bake(film, 'two.mp4'));
  // Bakes of 20 and 22 seconds against a bare loop of 14 give 1.5. Below 1, baking is faster than
  // the single window.
  const ratio = (first + second) / 2 / bare;
  console.log(
    `bakes ${first.toFixed(1)} s and ${second.toFixed(1)} s, bare loop ${bare.toFixed(1)} s: ${ratio.toFixed(2)} times (${load()})`,
  );
  // ffmpeg writes the PSNR summary as an ordinary message to stderr. With `-v error`, as used
  // above, there would be nothing to read.
  const compared = ['-i', 'one.mp4', '-i', 'two.mp4', '-lavfi', 'psnr', '-f', 'null', '-'];
  const { stderr } = spawnSync('ffmpeg', compared, { cwd: workDir, encoding: 'utf8' });
  console.log(`the two bakes agree to ${/PSNR.* min:(\S+)/.exec(stderr)[1]} dB in their worst frame`);
}

/** Returns the memory of a process and all its children in MB. Shared memory counts once. */
function megabytesOf(pid) {
  try {
    // Pss divides each shared page among the processes that use it: 100 MB shared by two count as
    // 50 in each. The file gives kB.
    const own = Number(/^Pss:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))[1]) / 1024;
    // Linux lists children under the thread that started them, so all threads are asked.
    const children = readdirSync(`/proc/${pid}/task`).flatMap((task) =>
      readFileSync(`/proc/${pid}/task/${task}/children`, 'utf8').split(' ').filter(Boolean),
    );
    return children.reduce((sum, child) => sum + megabytesOf(child), own);
  } catch {
    // A process can end while it's being read. It then adds nothing to this sample.
    return 0;
  }
}

async function peakWith(count) {
  const film = filmOf(count);
  let peak = 0;
  // Samples come once a second, so a shorter peak can go unnoticed. The photos are already made by
  // then, and their ffmpeg doesn't count.
  const watch = setInterval(() => {
    peak = Math.max(peak, megabytesOf(process.pid));
  }, 1000);
  await bake(film, 'film.mp4').finally(() => clearInterval(watch));
  return Math.round(peak);
}

async function memory() {
  // The bakes run one after the other, since they share the folder, the file names and the process
  // tree that is measured.
  const [few, many] = [await peakWith(10), await peakWith(60)];
  console.log(`${many} MB with 60 photos, ${few} MB with 10: ${(many / few).toFixed(2)} times (${load()})`);
}

await { speed, memory }[what]();
shell.quit();
