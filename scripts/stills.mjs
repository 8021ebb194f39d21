// Draws what captions and titles look like, as sheets of stills: every caption style and animation at its first,
// middle and last moment, every title style with a short, a usual and a long text, at three aspects.
//   node scripts/stills.mjs [FOLDER [WORD…]]     only what has all the words in its name
// Without a folder they go to build/stills. The documents that ffmpeg drew lie beside the sheets.
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv, chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';
import { CLIP, captionCases, titleCases } from './stills-cases.mjs';

const run = promisify(execFile);

const [folderName, ...words] = argv.slice(2);
const root = fileURLToPath(new URL('..', import.meta.url));
const folder = folderName ? resolve(folderName) : join(root, 'build/stills');
chdir(root);

const ASPECTS = { '9:16': 320, '1:1': 400, '16:9': 560 };
const CAPTION_WIDTH = 560;
const MAX_SHEET_HEIGHT = 1700;
const SOURCE = 'gradients=s=1280x720:seed=3:speed=0.00001:c0=0x2f4f6f:c1=0xe0c090:x0=0:y0=0:x1=1280:y1=720';

/** Runs a job for each item, at most four at a time, to leave some of the machine to others. */
async function inParallel(items, job) {
  const left = [...items.entries()];
  const work = async () => {
    for (let next = left.shift(); next; next = left.shift()) await job(next[1], next[0]);
  };
  await Promise.all(Array.from({ length: Math.min(4, availableParallelism()) }, work));
}

const work = await mkdtemp(join(tmpdir(), 'stills-'));
await mkdir(folder, { recursive: true });
const fonts = join(work, 'fonts');
await copyFonts(fonts);
const app = await loadAppModules(`
  export { buildAssDocument } from './src/subtitles/document/ass-document.ts';
  export { measuredFontsIn } from './src/captions/caption-font-metrics.ts';
  export { MEASURED } from './src/subtitles/testing/built-document.ts';
  export { stageTextRects } from './src/subtitles/stage/stage-text-rects.ts';
  export { buildAssFilter } from './src/media/ffmpeg/ffmpeg-paths.ts';
  export { createVideoFilters } from './src/render/picture/video-filter.ts';
  export { PLAIN_FILTERS } from './src/render/testing/plain-services.ts';
  export { geometryFor, squareRoomOn } from './src/geometry/render-geometry.ts';
  export { CAPTION_ANIMATIONS } from './src/shared/project/captions/caption-animations.ts';
  export { drawnTitle } from './src/render/title-payload.ts';
  export { readPayload } from './src/shared/render/read-payload.ts';
`);
const filters = app.createVideoFilters(app.PLAIN_FILTERS);
const services = { ...app.MEASURED, fonts: app.measuredFontsIn(fonts) };

const ffmpeg = (...args) => run('ffmpeg', ['-y', '-loglevel', 'error', ...args]);

/** Draws a clip with these options at several moments, and puts the pictures side by side. */
async function drawStills({ aspect, name, layout = 'blur-background', options, momentsOf, viewOf }, path) {
  const { playRes, renderSize } = app.geometryFor(aspect);
  const { text } = app.buildAssDocument(CLIP, CLIP.endSeconds, layout, { ...options, playRes }, services);
  const assPath = join(folder, `${`${aspect} ${name}`.replaceAll(/[^\w]+/g, '-')}.ass`);
  await writeFile(assPath, text ?? '');

  const rects = app.stageTextRects(text);
  const moments = momentsOf(rects).map((second) => Math.round(second * 1000));
  const time = moments.map((moment, at) => `eq(N,${at})*${moment}`).join('+');
  const font = `fontfile='${join(fonts, 'Pretendard-Bold.otf')}'`;
  const graph = [
    `${filters.buildVideoFilter(layout, null, { ...options, playRes, renderSize })};[v]settb=1/1000`,
    `setpts='${time}'`,
    app.buildAssFilter(assPath, fonts),
    ...viewOf(rects),
    `drawtext=${font}:text='${name}':x=4:y=4:fontsize=15:box=1:boxborderw=3`,
    `tile=${moments.length}x1:padding=6`,
  ];
  const source = `${SOURCE}:r=10:d=${moments.length / 10}`;
  await ffmpeg('-f', 'lavfi', '-i', source, '-filter_complex', graph.join(','), '-frames:v', '1', path);
}

function captionsOf(aspect) {
  return captionCases(app.CAPTION_ANIMATIONS).map(({ name, options }) => ({
    aspect,
    name,
    layout: options.layout,
    options,
    momentsOf: ({ captions: [{ start, end }] }) => [start + 0.04, (start + end) / 2, end - 0.04],
    // Shows only the part of the frame around the first caption.
    viewOf: ({ playRes, captions: [{ y, h }] }) => {
      const height = 0.17;
      const top = Math.min(1 - height, Math.max(0, (y + h / 2) / playRes.y - height / 2));
      const side = aspect === '16:9' ? 0.8 : 1;
      return [`crop=iw*${side}:ih*${height}:iw*${(1 - side) / 2}:ih*${top}`, `scale=${CAPTION_WIDTH}:-2`];
    },
  }));
}

function titlesOf(aspect) {
  const { x: width, y: height } = app.geometryFor(aspect).playRes;
  return titleCases().map(({ name, layout, options, title: choices }) => {
    const sent = app.readPayload({ title: { ...choices, sourceAspectRatio: 16 / 9 } });
    const title = app.drawnTitle(sent.title);
    const room = app.squareRoomOn({ width, height, title, layout });
    return {
      aspect,
      name,
      layout,
      options: { ...options, sourceAspectRatio: 16 / 9, title, ...(room && { squareRoom: true }) },
      momentsOf: () => [1.5],
      viewOf: () => [`scale=${ASPECTS[aspect]}:-2:flags=area`],
    };
  });
}

/** Draws all cases and puts them on sheets with `columns` pictures in each row. */
async function drawSheets(kind, aspect, columns, cases) {
  const wanted = cases.filter(({ name }) =>
    words.every((word) => `${kind} ${aspect} ${name}`.includes(word)),
  );
  if (wanted.length === 0) return;
  const stem = join(work, `${kind}-${aspect.replace(':', 'x')}`);
  await inParallel(wanted, (still, index) => drawStills(still, `${stem}-${index}.png`));
  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-show_entries', 'stream=height', '-of', 'csv=p=0', `${stem}-0.png`],
  ]);
  const rows = Math.min(Math.floor(MAX_SHEET_HEIGHT / Number(stdout)), Math.ceil(wanted.length / columns));
  const sheet = join(folder, `${kind}-${aspect.replace(':', 'x')}-%d.png`);
  await ffmpeg('-i', `${stem}-%d.png`, '-vf', `tile=${columns}x${rows}:padding=6`, sheet);
}

try {
  for (const aspect of Object.keys(ASPECTS)) {
    await drawSheets('caption', aspect, 1, captionsOf(aspect));
    await drawSheets('title', aspect, 3, titlesOf(aspect));
  }
} finally {
  await rm(work, { recursive: true, force: true });
}
console.log(`the sheets lie in ${folder}`);
