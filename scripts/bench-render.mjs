// Compares films with the fastest plain ffmpeg commands that make the same ones, and a film with twenty layers with the
// same film without them.
//   node scripts/bench-render.mjs [--layers|--motions] [ROUNDS [VIDEO]]     3 rounds by default
// --layers measures only the layers, --motions only a film with five motions. The video must last at least 66 s;
// without one it is made. Both sides take turns, so that other work on the machine slows them down alike. Only the
// ratio matters.
import { execFile } from 'node:child_process';
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv, chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

const run = promisify(execFile);
/**
 * Callers may pass lists, and `inputsOf` even returns a list of lists, so the arguments are
 * flattened by two levels.
 */
const ffmpeg = (...args) =>
  run('ffmpeg', ['-nostdin', '-v', 'error', '-y', '-filter_complex_threads', '1', ...args].flat(2));

const onlyLayers = argv.includes('--layers');
const onlyMotions = argv.includes('--motions');
/**
 * The words without dashes count by their position, so a video can only be named after a number of
 * rounds.
 */
const [roundsText = '3', videoName] = argv.slice(2).filter((word) => !word.startsWith('--'));
const rounds = Number(roundsText);
/**
 * The path is resolved before the change of folder below, so it counts from where the command was
 * typed.
 */
const ownVideo = videoName && resolve(videoName);
chdir(fileURLToPath(new URL('..', import.meta.url)));
const work = await mkdtemp(join(tmpdir(), 'bench-'));

/** Makes a video of moving shapes, which is about as hard to encode as a speaker, with pauses in its sound. */
async function makeVideo(path) {
  // The cuts below reach up to second 65, which the 66 seconds cover.
  const picture = 'testsrc2=s=1920x1080:r=30:d=66,format=yuv420p';
  // The two `gt` factors are 0 or 1 and switch the tone off at intervals, which makes the pauses.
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
  export { createAssBuilder, createAssWriter } from './src/subtitles/document/write-ass.ts';`);
const videoPath = ownVideo ?? (await makeVideo(join(work, 'video.mp4')));

const TEXTS = ['가장 중요한 부분은 처음에', '자막은 크고 굵게 만드세요', '이 방법으로 두 배가 됐어요'];
/**
 * Caption times count from the start of their cut. A cut of 6 s gets floor(6 / 2.5) = 2 captions,
 * from 0 to 2.3 and from 2.5 to 4.8 s.
 */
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

/** Keeps the work folder, since the plain commands burn in the same captions. */
function createRenderer() {
  // This holds the folder of the latest film only, so two renders of the same renderer must not
  // overlap.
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
    // Doing nothing here lets captions.ass outlive the render. The function returned below copies
    // it and then deletes the folder itself.
    dropRenderTempDir: async () => {},
    // The job starts at once, without waiting for a turn.
    withShortRender: (job) => job(),
    // The application measures silences once when a video is added, so they don't count here.
    createShortsRenderPlan: app.createRenderPlanner({
      ...app.PLAIN_PLAN,
      ...probe,
      canDrawLayerFile: app.createLayerFileCheck(resolveMediaBinary),
    }),
    writeAssSubtitles: app.createAssWriter(
      app.createAssBuilder({
        fonts: app.measuredFontsIn(fontsDir),
        fontFamilies: () => [],
        brandRow: app.createBrandDrawing(() => fontsDir),
      }),
    ),
    getRenderFontsDir: () => fontsDir,
    getSfxFilePath: String,
  });
  return async (cuts, path, layers) => {
    // A render that gives warnings is treated as failed, so its time never enters the comparison.
    const { warnings } = await render(payloadOf(cuts, layers), path);
    if (warnings) throw new Error(warnings.join());
    // The plain command reads the captions under this fixed name, so a film must be rendered here
    // before `plainFilm` makes the same one.
    await cp(join(folder, 'captions.ass'), join(work, 'captions.ass'));
    await rm(folder, { recursive: true });
  };
}

// ---- The same by hand -------------------------------------------------------------------------------------

const RATE = 30;
const PARTS_AT_ONCE = 3;
/**
 * The middle of the picture, 608 × 1080, is shrunk to 270 × 480 before the blur, because blurring
 * few pixels is much cheaper.
 */
const SMALL = 'crop=608:1080,scale=270:480:flags=fast_bilinear,gblur=sigma=10:steps=2,split[s][t]';
/**
 * Only the visible strips of the background are enlarged. The upper one starts at row 0 and the
 * lower one at 480 − 164 = 316. Stacked with the picture they give 656 + 608 + 656 = 1920 rows.
 */
const PICTURE = [
  `split[p][q];[q]${SMALL}`,
  '[s]crop=270:164:0:0,scale=1080:656:flags=bilinear[u]',
  '[t]crop=270:164:0:316,scale=1080:656:flags=bilinear[d]',
  '[p]scale=1080:608:flags=bicubic[m]',
  '[u][m][d]vstack=3,setsar=1',
].join(';');
const BURN = `ass=${join(work, 'captions.ass')}:fontsdir=${fontsDir}`;
const X264 = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-pix_fmt', 'yuv420p'];

/** Returns the parts of the source that lie between two seconds of the joined cuts. */
function cutsBetween(cuts, from, to) {
  // `at` is the position in the joined film. For the cuts [0, 6] and [7, 21], the span from 5 to
  // 10 gives [5, 6] and [7, 11], which is 1 + 4 = 5 seconds.
  let at = 0;
  return cuts.flatMap(([start, end]) => {
    const before = at;
    at += end - start;
    const part = [start + Math.max(0, from - before), start + Math.min(end - start, to - before)];
    // A cut wholly outside the span ends up with its end at or before its start, and is left out.
    return part[1] > part[0] ? [part] : [];
  });
}
/**
 * The options stand before `-i`, so ffmpeg seeks to each cut and reads just that piece. The file
 * is opened once for each cut.
 */
const inputsOf = (cuts) =>
  cuts.map(([start, end]) => ['-threads', '2', '-ss', start, '-t', end - start, '-i', videoPath]);
/**
 * For two cuts and 'v' this gives `[0:v][1:v]concat=n=2:v=1:a=0`. The indexes match the order of
 * `inputsOf`, so both need the same list.
 */
const joinOf = (cuts, kind) =>
  `${cuts.map((_cut, index) => `[${index}:${kind}]`).join('')}concat=n=${cuts.length}:v=${kind === 'v' ? 1 : 0}:a=${kind === 'a' ? 1 : 0}`;

/**
 * Makes the same film with the fastest plain commands: equal parts are encoded in parallel, each cut is read and drawn
 * once, and the parts are joined without encoding them again.
 */
async function plainFilm(cuts, path) {
  // The six cuts last 60 s together, which makes 1800 frames and 600 for each part.
  const frames = Math.round(cuts.reduce((sum, [start, end]) => sum + end - start, 0) * RATE);
  // The parts share the processors: with 8 of them each encoder gets 3 threads, rounded up.
  const threads = ['-threads', Math.ceil(availableParallelism() / PARTS_AT_ONCE)];
  const parts = Array.from({ length: PARTS_AT_ONCE }, async (_, index) => {
    // The borders are rounded to whole frames, and a part ends exactly where the next one begins,
    // so no frame is lost or doubled.
    const [from, to] = [index, index + 1].map((n) => Math.round((n * frames) / PARTS_AT_ONCE) / RATE);
    const file = join(work, `part-${index}.mp4`);
    const taken = cutsBetween(cuts, from, to);
    // Each part starts at time 0, but the captions use the time of the whole film. The time is
    // therefore moved forward for the captions and back afterwards; the second of three parts of a
    // 60 s film moves by 20 s.
    const graph = `${joinOf(taken, 'v')},${PICTURE},setpts=PTS+${from}/TB,${BURN},setpts=PTS-${from}/TB[v]`;
    const picture = ['-filter_complex', graph, '-map', '[v]', X264, threads];
    // All parts get the same timescale, since they are later joined without encoding. One frame at
    // 30 a second lasts 512 of its units.
    await ffmpeg(inputsOf(taken), picture, '-video_track_timescale', '15360', file);
    return file;
  });
  const sound = join(work, 'sound.m4a');
  // The sound is encoded in one piece beside the parts, so it has no joints.
  const mix = ['-filter_complex', `${joinOf(cuts, 'a')}[a]`, '-map', '[a]'];
  const [files] = await Promise.all([
    Promise.all(parts),
    ffmpeg(inputsOf(cuts), mix, '-c:a', 'aac', '-b:a', '192k', '-ar', '48000', sound),
  ]);
  const list = join(work, 'parts.txt');
  // Promise.all keeps the order of the parts, whichever encoder finishes first, and the list
  // relies on that.
  await writeFile(list, files.map((file) => `file '${file}'`).join('\n'));
  const both = ['-f', 'concat', '-safe', '0', '-i', list, '-i', sound, '-map', '0:v', '-map', '1:a'];
  await ffmpeg(both, '-c', 'copy', '-movflags', '+faststart', path);
}

// ---- Layers -----------------------------------------------------------------------------------------------

/** Returns layers of all kinds, two of them with a blend mode. Each lasts one second. */
async function twentyLayers() {
  const [picture, sticker] = [join(work, 'picture.png'), join(work, 'sticker.png')];
  await ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1024x1024', '-frames:v', '1', picture);
  // At 25 frames a second, 0.6 s make the 15 frames that the sticker's layer states below.
  await ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=512x512:r=25:d=0.6', '-f', 'apng', sticker);
  const image = { kind: 'image', path: picture, w: 0.34 };
  // Layer n runs from second 3n + 1 to 3n + 2, so no two overlap and the last ends at 59, within
  // the film of 60 s. A layer's own fields come last and replace the shared place, as `x: 0` does
  // for the second blur.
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

/** Returns the highest memory use in MB of all encoders that run at the same time. Needs `ps`. */
async function withPeakMemory(job) {
  let megabytes = 0;
  // The memory is sampled every 200 ms, so a shorter peak can be missed. If `ps` fails, the sample
  // counts as 0 and the job goes on.
  const look = setInterval(async () => {
    const { stdout } = await run('ps', ['-A', '-ww', '-o', 'rss=,args=']).catch(() => ({ stdout: '' }));
    // The work folder in the arguments tells these encoders from those of other programs.
    const encoders = stdout
      .split('\n')
      .filter((line) => line.includes(work) && /libx264.*stretch-/.test(line));
    // Each line begins with the resident memory in KiB, and parseInt stops at the first character
    // after the number.
    const taken = encoders.reduce((sum, line) => sum + Number.parseInt(line, 10), 0);
    megabytes = Math.max(megabytes, taken / 1024);
  }, 200);
  try {
    // The fields are evaluated in order, so `megabytes` is read only after the job has ended and
    // holds the final peak.
    return { time: await seconds(job), megabytes };
  } finally {
    clearInterval(look);
  }
}

async function compareLayers() {
  // Six cuts of 10 s start 11 s apart, which gives a film of 60 s.
  const cuts = [0, 11, 22, 33, 44, 55].map((at) => [at, at + 10]);
  const layers = await twentyLayers();
  const film = (some) => withPeakMemory(() => render(cuts, join(work, 'out/ours.mp4'), some));
  console.log('\n20 layers, 60 s    with   without     ratio    memory   (at most 1.4 and +300 MB)');
  for (let round = 0; round < rounds; round += 1) {
    // The film with layers and the one without are made one after the other, never together, since
    // `ps` could not tell their encoders apart.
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

const SIX_CUTS = [
  [0, 6],
  [7, 21],
  [22, 30],
  [31, 43],
  [44, 53],
  [54, 65],
];
/**
 * With `--motions` only the case with layers stays. It has no goal, so its row shows no limit. Its
 * cut lasts 20 s, and the last of the five motions ends at 19.
 */
const CASES = [
  { name: 'six cuts, 60 s', cuts: SIX_CUTS, goal: 1.3 },
  { name: 'one cut, 60 s', cuts: [[3, 63]], goal: 1.15 },
  { name: 'five motions', cuts: [[10, 30]], layers: FIVE_MOTIONS },
].filter(({ layers }) => layers || !onlyMotions);

/** Returns the processor time of all child programs that have ended, in seconds. Works only on Linux. */
async function processorSeconds() {
  // Counted from 0, fields 15 and 16 are the user and system time of ended children, in ticks of
  // 1/100 s. Where the file doesn't exist, the result is NaN.
  const fields = (await readFile('/proc/self/stat', 'utf8').catch(() => '')).split(' ');
  return (Number(fields[15]) + Number(fields[16])) / 100;
}
async function measured(job) {
  const before = await processorSeconds();
  // The wall time comes first and waits for the job, so the second reading already includes the
  // job's programs.
  return { wall: await seconds(job), work: (await processorSeconds()) - before };
}
async function seconds(job) {
  const start = performance.now();
  await job();
  return (performance.now() - start) / 1000;
}
const median = (values) => {
  // The copy leaves the caller's list in its order.
  const sorted = values.toSorted((a, b) => a - b);
  // Three values use index 1 twice, and four values give the mean of indexes 1 and 2.
  return (sorted[Math.floor((values.length - 1) / 2)] + sorted[Math.floor(values.length / 2)]) / 2;
};
const column = (value, unit) => `${value.toFixed(2)}${unit}`.padStart(8);

async function compareWithLimit({ name, cuts, layers, goal }) {
  const rows = [];
  for (let round = 0; round < rounds; round += 1) {
    // Ours goes first in each round, because it leaves the captions that the plain film burns in.
    const ours = await measured(() => render(cuts, join(work, 'out/ours.mp4'), layers));
    rows.push({ ours, limit: await measured(() => plainFilm(cuts, join(work, 'out/plain.mp4'))) });
  }
  // The ratio is taken within each round and the median comes after, so both times in a ratio were
  // measured close together.
  const figures = ['wall', 'work'].flatMap((kind) => [
    column(median(rows.map(({ ours }) => ours[kind])), ' s'),
    column(median(rows.map(({ limit }) => limit[kind])), ' s'),
    column(median(rows.map(({ ours, limit }) => ours[kind] / limit[kind])), ''),
  ]);
  console.log(name.padEnd(15), figures.join('  '), goal ? `  (at most ${goal})` : '');
}

await mkdir(join(work, 'out'));
/**
 * The functions above use `render` when they are called, so it must be set before the first
 * comparison starts.
 */
const render = createRenderer();
if (!onlyLayers) {
  console.log('                    ours     limit     ratio   processor: ours, limit, ratio');
  for (const each of CASES) await compareWithLimit(each);
}
// Without a flag both comparisons run. With both flags neither does, since each one switches off
// the other's part.
if (!onlyMotions) await compareLayers();
await rm(work, { recursive: true });
