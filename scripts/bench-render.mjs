// How long films take, beside plain ffmpeg commands that make the same ones.
// And a film with twenty layers beside the same one without; `--layers` measures only that,
// `--motions` only a film with five motions.
//   node scripts/bench-render.mjs [--layers|--motions] [ROUNDS [VIDEO]]     3 rounds; without a video of at least 66 s it makes one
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

const onlyLayers = argv.includes('--layers');
const onlyMotions = argv.includes('--motions');
const [roundsText = '3', videoName] = argv.slice(2).filter((word) => !word.startsWith('--'));
const rounds = Number(roundsText);
const ownVideo = videoName && resolve(videoName);
chdir(fileURLToPath(new URL('..', import.meta.url)));
const work = await mkdtemp(join(tmpdir(), 'bench-'));

/** Moving shapes, about as hard to encode as a speaker, and a sound with pauses. */
async function makeVideo(path) {
  const picture = 'testsrc2=s=1920x1080:r=30:d=66,format=yuv420p';
  const sound = "aevalsrc='0.4*sin(900*t+3*sin(40*t))*gt(sin(5*t),0)*gt(sin(0.9*t),-0.6)':s=48000:d=66";
  const video = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '24', '-g', '150'];
  await ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, video, '-c:a', 'aac', path);
  return path;
}

const fontsDir = join(work, 'fonts');
await copyFonts(fontsDir);
const app = await loadAppModules(`
  export { createBrandDrawing } from './src/render/picture/brand-drawing.ts';
  export { measuredFontsIn } from './src/captions/caption-font-metrics.ts';
  export { createMediaProbe } from './src/media/ffmpeg/media-probe.ts';
  export { createLayerFileCheck } from './src/media/layer-files.ts';
  export { createFileRender } from './src/render/encode/render-file.ts';
  export { createRenderPlanner } from './src/render/render-plan.ts';
  export { PLAIN_PLAN, PLAIN_RENDER } from './src/render/testing/plain-services.ts';
  export { createAssWriter } from './src/subtitles/document/write-ass.ts';`);
const videoPath = ownVideo ?? (await makeVideo(join(work, 'video.mp4')));

const TEXTS = ['가장 중요한 부분은 처음에', '자막은 크고 굵게 만드세요', '이 방법으로 두 배가 됐어요'];
const payloadOf = (cuts, layers) => ({
  layers,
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
    ...app.PLAIN_RENDER,
    resolveMediaBinary,
    probe,
    createShortsTempDir: async () => {
      folder = await mkdtemp(join(work, 'film-'));
      return folder;
    },
    dropRenderTempDir: async () => {},
    withShortRender: (job) => job(),
    // Silences are measured once, when a video comes in.
    createShortsRenderPlan: app.createRenderPlanner({
      ...app.PLAIN_PLAN,
      ...probe,
      canDrawLayerFile: app.createLayerFileCheck(resolveMediaBinary),
    }),
    writeAssSubtitles: app.createAssWriter({
      fonts: app.measuredFontsIn(fontsDir),
      fontFamilies: () => [],
      brandRow: app.createBrandDrawing(() => fontsDir),
    }),
    getRenderFontsDir: () => fontsDir,
    getSfxFilePath: String,
  });
  return async (cuts, path, layers) => {
    const { warnings } = await render(payloadOf(cuts, layers), path);
    if (warnings) throw new Error(warnings.join());
    await cp(join(folder, 'captions.ass'), join(work, 'captions.ass'));
    await rm(folder, { recursive: true });
  };
}

// ---- The same by hand -------------------------------------------------------------------------------------

const PICTURE =
  '[0:v]split[p][q];[q]crop=608:1080,scale=270:480,gblur=sigma=5.5,scale=1080:1920:flags=bilinear[b];' +
  '[p]scale=1080:-2[m];[b][m]overlay=0:(H-h)/2,setsar=1';
const BURN = `ass=${join(work, 'captions.ass')}:fontsdir=${fontsDir}`;
const VOICE = 'highpass=f=80,loudnorm=I=-16:TP=-1.5:LRA=11,alimiter=limit=0.95:level=0';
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

// ---- Layers -----------------------------------------------------------------------------------------------

/** Of every kind, two of them blended; each lasts a second. */
async function twentyLayers() {
  const [picture, sticker] = [join(work, 'picture.png'), join(work, 'sticker.png')];
  await ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1024x1024', '-frames:v', '1', picture);
  await ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=512x512:r=25:d=0.6', '-f', 'apng', sticker);
  const image = { kind: 'image', path: picture, w: 0.34 };
  return [
    { kind: 'text', text: TEXTS[0], anim: 'typing' },
    { kind: 'text', text: TEXTS[1], box: 'ink' },
    { kind: 'text', text: TEXTS[2], anim: 'slide-up' },
    image,
    { ...image, fill: true },
    { ...image, anim: 'pop', round: true },
    { ...image, path: sticker, animated: { frames: 15, fps: 25 } },
    { kind: 'video', path: videoPath, w: 0.7, start: 12 },
    { kind: 'video', path: videoPath, fill: true, start: 30 },
    { kind: 'blur', w: 0.3, h: 0.2 },
    { kind: 'blur', x: 0, w: 1, h: 0.15, strength: 3 },
    { kind: 'effect', effect: 'confetti' },
    { kind: 'effect', effect: 'focus-lines' },
    { kind: 'effect', effect: 'light-leak', blend: 'screen' },
    { kind: 'effect', effect: 'vignette', blend: 'multiply' },
    { kind: 'rank', items: TEXTS.map((label) => ({ label })) },
    { kind: 'motion', template: 'shout' },
    { kind: 'motion', template: 'comment' },
    { ...image, anim: 'spin' },
    { ...image, anim: 'bounce' },
  ].map((layer, index) => ({
    id: `${index}`,
    from: 3 * index + 1,
    to: 3 * index + 2,
    x: 0.1,
    y: 0.3,
    ...layer,
  }));
}

/** The most megabytes that the encoders of the body take together. Needs `ps`. */
async function withPeakMemory(job) {
  let megabytes = 0;
  const look = setInterval(async () => {
    const { stdout } = await run('ps', ['-A', '-ww', '-o', 'rss=,args=']).catch(() => ({ stdout: '' }));
    const encoders = stdout
      .split('\n')
      .filter((line) => line.includes(work) && /libx264.*stretch-/.test(line));
    const taken = encoders.reduce((sum, line) => sum + Number.parseInt(line, 10), 0);
    megabytes = Math.max(megabytes, taken / 1024);
  }, 200);
  try {
    return { time: await seconds(job), megabytes };
  } finally {
    clearInterval(look);
  }
}

async function compareLayers() {
  const cuts = [0, 11, 22, 33, 44, 55].map((at) => [at, at + 10]);
  const layers = await twentyLayers();
  const film = (some) => withPeakMemory(() => render(cuts, join(work, 'out/ours.mp4'), some));
  console.log('\n20 layers, 60 s    with   without     ratio    memory   (at most 1.4 and +300 MB)');
  for (let round = 0; round < rounds; round += 1) {
    const [layered, bare] = [await film(layers), await film([])];
    const times = [column(layered.time, ' s'), column(bare.time, ' s'), column(layered.time / bare.time, '')];
    console.log(''.padEnd(15), times.join('  '), `  +${Math.round(layered.megabytes - bare.megabytes)} MB`);
  }
}

// ---- Side by side -----------------------------------------------------------------------------------------

const FIVE_MOTIONS = ['bars', 'intro-film', 'chat', 'nt-glass', 'shout'].map((template, index) => ({
  id: template,
  kind: 'motion',
  template,
  from: 4 * index,
  to: 4 * index + 3,
  x: 0.5,
  y: 0.4,
}));

const CASES = [
  { name: 'six cuts, 30 s', cuts: [1, 9, 17, 25, 33, 41].map((at) => [at, at + 5]), plain: plainSeveral },
  { name: 'one cut, 20 s', cuts: [[10, 30]], plain: plainSingle },
  { name: 'five motions', cuts: [[10, 30]], plain: plainSingle, layers: FIVE_MOTIONS },
].filter(({ layers }) => layers || !onlyMotions);

async function seconds(job) {
  const start = performance.now();
  await job();
  return (performance.now() - start) / 1000;
}
const median = (values) => {
  const sorted = values.toSorted((a, b) => a - b);
  return (sorted[Math.floor((values.length - 1) / 2)] + sorted[Math.floor(values.length / 2)]) / 2;
};
const column = (value, unit) => `${value.toFixed(2)}${unit}`.padStart(8);

await mkdir(join(work, 'out'));
const render = createRenderer();
if (!onlyLayers) console.log('                   ours      plain     ratio');
for (const { name, cuts, plain, layers } of onlyLayers ? [] : CASES) {
  const times = [];
  for (let round = 0; round < rounds; round += 1) {
    const ours = await seconds(() => render(cuts, join(work, 'out/ours.mp4'), layers));
    times.push({ ours, plain: await seconds(() => plain(cuts, join(work, 'out/plain.mp4'))) });
  }
  const row = [median(times.map((time) => time.ours)), median(times.map((time) => time.plain))];
  const ratio = median(times.map((time) => time.ours / time.plain));
  console.log(name.padEnd(15), column(row[0], ' s'), ' ', column(row[1], ' s'), ' ', column(ratio, ''));
}
if (!onlyMotions) await compareLayers();
await rm(work, { recursive: true });
