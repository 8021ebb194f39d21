// Has ffmpeg draw every option of the video card in every layout that takes one, over a frame of a sample video.
//   node scripts/card-sheets.mjs [FOLDER]
// One sheet for each aspect: a row for each layout and ground, a column for each card. Without a folder they go to
// build/card-sheets.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { argv } from 'node:process';
import { fileURLToPath } from 'node:url';
import { loadAppModules } from './app-modules.mjs';

const inProject = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const folder = argv[2] ? resolve(argv[2]) : inProject('build/card-sheets');
const app = await loadAppModules(`
  export { createVideoFilters } from './src/render/picture/video-filter.ts';
  export { PLAIN_FILTERS } from './src/render/testing/plain-services.ts';
  export { geometryFor } from './src/geometry/aspects.ts';
`);
const { buildVideoFilter } = app.createVideoFilters(app.PLAIN_FILTERS);
const ffmpeg = (args, input) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { input, maxBuffer: 2 ** 28 });

mkdirSync(folder, { recursive: true });
const photo = join(folder, 'ground.png');
ffmpeg(['-f', 'lavfi', '-i', 'mandelbrot=s=640x640', '-frames:v', '1', photo]);

const CARDS = [
  { round: true },
  { border: 'auto' },
  { soft: true },
  { frame: 'glass' },
  { frame: 'phone' },
  { round: true, border: 'orange', frame: 'glass' },
];
const ROWS = [
  ['blur-background', {}],
  ['original-fit', { canvasBackground: 'ivory' }],
  ['square-title', { canvasBackground: 'navy' }],
  ['square-title', { backgroundImage: { path: photo, dim: 0.1 } }],
  ['bottom-info', { canvasBackground: 'brand' }],
];

for (const [aspect, width] of Object.entries({ '9:16': 216, '16:9': 320 })) {
  const { renderSize } = app.geometryFor(aspect);
  const cells = ROWS.flatMap(([layout, ground]) =>
    CARDS.map((videoCard) => {
      const graph = `${buildVideoFilter(layout, null, { ...ground, renderSize, videoCard })};[v]scale=${width}:-2`;
      return ffmpeg([
        ...['-ss', '5', '-i', inProject('assets/sample/ko-review.mp4'), '-filter_complex', graph],
        ...['-frames:v', '1', '-pix_fmt', 'rgb24', '-c:v', 'png', '-f', 'image2pipe', '-'],
      ]);
    }),
  );
  const sheet = join(folder, `cards ${aspect.replace(':', 'x')}.png`);
  const tile = `tile=${CARDS.length}x${ROWS.length}:padding=6:color=gray`;
  ffmpeg(['-f', 'png_pipe', '-i', '-', '-vf', tile, '-frames:v', '1', sheet], Buffer.concat(cells));
  console.log(sheet);
}
