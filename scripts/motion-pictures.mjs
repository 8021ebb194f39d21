// Draws the still and the loop of each motion's card in the picker, from the application's own events:
// node scripts/motion-pictures.mjs [TEMPLATE…]. They are kept in the repository; run it when a drawing has changed.
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

const folder = fileURLToPath(new URL('../src/ui/public/looks/motions', import.meta.url));
const app = await loadAppModules(`
  export { documentOf, drawn } from './src/motion/testing/cases.ts';
  export * from './src/motion/catalogue.ts';
  export * from './src/motion/default-place.ts';
  export { motionBoxOf } from './src/motion/motion-box.ts';
  export { sampleLines } from './src/motion/row.ts';
  export { motionRow } from './src/motion/rows.ts';
`);

const CARD = { x: 288, y: 216 };
const FRAME = { x: 1440, y: 1080 };
/** A card shows at least the first share of the frame, and a drawing fills at most the second share of the card. */
const [NEAREST, FILLED] = [0.3, 0.9];
/** White, dark and coloured drawings are all visible on this grey. */
const GROUND = '0x76818f';
/**
 * Seconds at which these motions look best. The end of their entrance is too dark, or already past the interesting
 * moment.
 */
const TELLING = {
  'rec-frame': 1.15,
  subscribe: 0.6,
  follow: 0.8,
  'profile-card': 0.8,
  sweat: 0.7,
  clap: 0.5,
  countdown: 0.5,
  'count-card': 0.25,
  'pop-burst': 0.7,
  burst: 0.9,
};
/** These motions draw drops, sparks or wide letters outside their box, so their cards show more around it. */
const ROOMY = app.idList('sweat whisper sparkle clap burst verdict stamp-x intro-credits chapter-credits');
/** These motions belong to the frame's edges or cover all of it, so they aren't moved to its middle. */
const AT_HOME = [...app.WHOLE, 'flashback'];

const clamp = (value, min, max) => Math.min(max, Math.max(min, value));

/**
 * Returns the motion with its sample texts in the middle of the frame, and the share of the frame that the card shows.
 */
function sceneOf(template) {
  const lines = app.sampleLines(app.motionRow(template));
  const first = { template, lines, from: 0, to: 3, ...app.motionDefaultPlace(template) };
  first.to = app.motionDefaultSeconds(template, app.drawn(first, FRAME).settle);
  if (AT_HOME.includes(template)) return { layer: first, near: 1, x: 0, y: 0 };
  const boxOf = (layer) =>
    app.motionBoxOf(app.drawn(layer, FRAME).events, FRAME) ?? { x: 0, y: 0, w: 1, h: 1 };
  const home = boxOf(first);
  const layer = { ...first, x: first.x + 0.5 - home.x - home.w / 2, y: first.y + 0.5 - home.y - home.h / 2 };
  const { x, y, w, h } = boxOf(layer);
  const near = clamp(Math.max(w, h) / (ROOMY.includes(template) ? 0.72 : FILLED), NEAREST, 1);
  return {
    layer,
    near,
    x: clamp(x + (w - near) / 2, 0, 1 - near),
    y: clamp(y + (h - near) / 2, 0, 1 - near),
  };
}

async function draw(template) {
  const { layer, near, x, y } = sceneOf(template);
  const drawing = app.drawn(layer, FRAME);
  await writeFile(join(work, `${template}.ass`), app.documentOf(FRAME, drawing));
  const [width, height] = [CARD.x, CARD.y].map((side) => Math.round(side / near));
  const telling = TELLING[template] ?? Math.min(drawing.settle + 0.1, layer.to - 0.35);
  const graph = [
    `color=${GROUND}:s=${width}x${height}:r=20:d=${layer.to},format=gbrp,ass=${template}.ass:fontsdir=fonts,` +
      `crop=${CARD.x}:${CARD.y}:${x * width}:${y * height},split[a][b]`,
    '[a]format=yuv420p[loop]',
    `[b]trim=${telling}[still]`,
  ];
  const loop = '-map [loop] -c:v libvpx-vp9 -crf 44 -b:v 0 -g 200 -cpu-used 4 -threads 1 -fflags +bitexact';
  const still = '-map [still] -frames:v 1 -c:v libwebp -q:v 78';
  const args = [
    ...['-v', 'error', '-y', '-filter_complex', graph.join(';')],
    ...[...loop.split(' '), join(folder, `${template}.webm`)],
    ...[...still.split(' '), join(folder, `${template}.webp`)],
  ];
  await promisify(execFile)('ffmpeg', args, { cwd: work });
}

const left = argv.length > 2 ? argv.slice(2) : [...app.MOTION_TEMPLATES];
const unknown = left.filter((template) => !app.motionRow(template));
if (unknown.length > 0) throw new Error(`no template goes by ${unknown.join(' ')}`);
const work = await mkdtemp(join(tmpdir(), 'motion-pictures-'));
try {
  await mkdir(folder, { recursive: true });
  await copyFonts(join(work, 'fonts'));
  const drawRest = async () => {
    for (let template = left.shift(); template; template = left.shift()) await draw(template);
  };
  await Promise.all([drawRest(), drawRest()]);
} finally {
  await rm(work, { recursive: true });
}
