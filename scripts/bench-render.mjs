// How long films take, beside plain ffmpeg commands that make the same ones.
//   node scripts/bench-render.mjs [ROUNDS [VIDEO]]     3 rounds; without a video of at least 48 s it makes one
// Both take turns, so that other work on the machine slows them down alike: what counts is the ratio.
import { execFile } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv, chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

const run = promisify(execFile);
const ffmpeg = (...args) =>
  run('ffmpeg', ['-nostdin', '-v', 'error', '-y', '-filter_complex_threads', '1', ...args].flat(2));

const rounds = Number(argv[2] ?? 3);
const ownVideo = argv[3] && resolve(argv[3]);
chdir(fileURLToPath(new URL('..', import.meta.url)));
const work = await mkdtemp(join(tmpdir(), 'bench-'));

/** Moving shapes, about as hard to encode as a speaker, and a sound with pauses. */
async function makeVideo(path) {
  const picture = 'testsrc2=s=1920x1080:r=30:d=48,format=yuv420p';
  const sound = "aevalsrc='0.4*sin(900*t+3*sin(40*t))*gt(sin(5*t),0)*gt(sin(0.9*t),-0.6)':s=48000:d=48";
  const video = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '24', '-g', '150'];
  await ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, video, '-c:a', 'aac', path);
  return path;
}

const fontsDir = join(work, 'fonts');
await copyFonts(fontsDir);
const app = await loadAppModules(`
  export { measuredFontsIn } from './src/captions/caption-font-metrics.ts';
  export { createMediaProbe } from './src/media/ffmpeg/media-probe.ts';
  export { createFileRender } from './src/render/encode/render-file.ts';
  export { createRenderPlanner } from './src/render/render-plan.ts';
  export { createAssWriter } from './src/subtitles/document/write-ass.ts';`);
const videoPath = ownVideo ?? (await makeVideo(join(work, 'video.mp4')));

const TEXTS = ['가장 중요한 부분은 처음에', '자막은 크고 굵게 만드세요', '이 방법으로 두 배가 됐어요'];
const payloadOf = (cuts) => ({
  videoPath,
  layout: 'blur-background',
  captionAnimation: 'pop',
  candidate: {
    id: 'bench',
    segments: cuts.map(([start, end], index) => ({
      id: `manual-${index}`,
      sourceStartSeconds: start,
      sourceEndSeconds: end,
      captions: Array.from({ length: Math.floor((end - start) / 2.5) }, (_, line) => ({
        startSeconds: line * 2.5,
        endSeconds: line * 2.5 + 2.3,
        text: TEXTS[(index + line) % TEXTS.length],
      })),
    })),
  },
});

/** The work folder stays for its captions, which the plain commands burn in as well. */
function createRenderer() {
  let folder = '';
  const resolveMediaBinary = (program) => program;
  const probe = app.createMediaProbe(resolveMediaBinary);
  const render = app.createFileRender({
    resolveMediaBinary,
    probe,
    createShortsTempDir: async () => {
      folder = await mkdtemp(join(work, 'film-'));
      return folder;
    },
    dropRenderTempDir: async () => {},
    withShortRender: (job) => job(),
    // Silences are measured once, when a video comes in.
    createShortsRenderPlan: app.createRenderPlanner({ ...probe, ensureSilenceMap: async () => [] }),
    writeAssSubtitles: app.createAssWriter({ fonts: app.measuredFontsIn(fontsDir), fontFamilies: () => [] }),
    getRenderFontsDir: () => fontsDir,
    getSfxFilePath: String,
    personBlurOptions: async () => ({}),
  });
  return async (cuts, path) => {
    await render(payloadOf(cuts), path);
    await cp(join(folder, 'captions.ass'), join(work, 'captions.ass'));
    await rm(folder, { recursive: true });
  };
}

// ---- The same by hand -------------------------------------------------------------------------------------

const PICTURE =
  '[0:v]split[p][q];[q]crop=608:1080,scale=270:480,gblur=sigma=5.5,scale=1080:1920:flags=bilinear[b];' +
  '[p]scale=1080:-2[m];[b][m]overlay=0:(H-h)/2,setsar=1';
const BURN = `ass=${join(work, 'captions.ass')}:fontsdir=${fontsDir}`;
const VOICE = 'highpass=f=80,loudnorm=I=-16:TP=-1.5:LRA=11,alimiter=limit=0.95';
const X264 = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-r', '30', '-pix_fmt', 'yuv420p'];
const FILM = [X264, '-c:a', 'aac', '-b:a', '128k', '-ar', '48000', '-ac', '2', '-movflags', '+faststart'];

async function plainSingle([[start, end]], path) {
  const graph = `${PICTURE},${BURN}[v];[0:a]${VOICE}[a]`;
  const input = ['-ss', start, '-t', end - start, '-i', videoPath];
  await ffmpeg(input, '-filter_complex', graph, '-map', '[v]', '-map', '[a]', FILM, path);
}

async function plainSeveral(cuts, path) {
  const atOnce = Math.min(4, cuts.length);
  const threads = ['-threads', Math.ceil((2 * availableParallelism()) / atOnce)];
  const pieces = cuts.map((_cut, index) => join(work, `piece-${index}.mov`));
  const left = [...cuts.entries()];
  const nextPieces = async () => {
    for (let next = left.shift(); next; next = left.shift()) {
      const [index, [start, end]] = next;
      const input = ['-ss', start, '-t', end - start, '-i', videoPath];
      const graph = ['-filter_complex', `${PICTURE}[v]`, '-map', '[v]', '-map', '0:a'];
      await ffmpeg(input, graph, X264, threads, '-c:a', 'pcm_s16le', pieces[index]);
    }
  };
  await Promise.all(Array.from({ length: atOnce }, nextPieces));
  const list = join(work, 'pieces.txt');
  await writeFile(list, pieces.map((piece) => `file '${piece}'`).join('\n'));
  const graph = `[0:v]${BURN}[v];[0:a]${VOICE}[a]`;
  const input = ['-f', 'concat', '-safe', '0', '-i', list];
  await ffmpeg(input, '-filter_complex', graph, '-map', '[v]', '-map', '[a]', FILM, path);
}

// ---- Side by side -----------------------------------------------------------------------------------------

const CASES = [
  { name: 'six cuts, 30 s', cuts: [1, 9, 17, 25, 33, 41].map((at) => [at, at + 5]), plain: plainSeveral },
  { name: 'one cut, 20 s', cuts: [[10, 30]], plain: plainSingle },
];

async function seconds(job) {
  const start = performance.now();
  await job();
  return (performance.now() - start) / 1000;
}
const median = (values) => {
  const sorted = values.toSorted((a, b) => a - b);
  return (sorted[Math.floor((values.length - 1) / 2)] + sorted[Math.floor(values.length / 2)]) / 2;
};

await mkdir(join(work, 'out'));
const render = createRenderer();
console.log('                   ours      plain     ratio');
for (const { name, cuts, plain } of CASES) {
  const times = [];
  for (let round = 0; round < rounds; round += 1) {
    const ours = await seconds(() => render(cuts, join(work, 'out/ours.mp4')));
    times.push({ ours, plain: await seconds(() => plain(cuts, join(work, 'out/plain.mp4'))) });
  }
  const column = (value, unit) => `${value.toFixed(2)}${unit}`.padStart(8);
  const row = [median(times.map((time) => time.ours)), median(times.map((time) => time.plain))];
  const ratio = median(times.map((time) => time.ours / time.plain));
  console.log(name.padEnd(15), column(row[0], ' s'), ' ', column(row[1], ' s'), ' ', column(ratio, ''));
}
await rm(work, { recursive: true });
