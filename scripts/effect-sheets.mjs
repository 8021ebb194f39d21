// Has ffmpeg draw contact sheets of all effects over a picture of a sample video: each in its own colour, at three moments.
//   node scripts/effect-sheets.mjs [FOLDER [EFFECT…]]     without a folder they go to build/effect-sheets
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

/**
 * The first argument is the folder and the others are effect ids, so picking effects needs a
 * folder before them.
 */
const [folderName, ...picked] = argv.slice(2);
const root = fileURLToPath(new URL('..', import.meta.url));
/**
 * Must be absolute, because ffmpeg runs inside the temporary folder and would resolve a relative
 * path there. A given folder is resolved against the caller's working directory.
 */
const folder = folderName ? resolve(folderName) : join(root, 'build/effect-sheets');

const app = await loadAppModules(`
  export { documentText, layoutResLines } from './src/ass/ass-lines.ts';
  export { dialogueLine } from './src/ass/ass-text.ts';
  export { EFFECT_STYLE, EFFECT_STYLE_NAME } from './src/layers/effects/effect-drawing.ts';
  export { effectEvents } from './src/layers/effects/effect-events.ts';
  export { LAYER_EFFECTS } from './src/shared/project/looks/effect-catalogue.ts';
`);

const SECONDS = 3;
/**
 * Seconds from the start of an effect's own slot, so each value has to stay below `SECONDS`.
 */
const MOMENTS = [0.25, 0.9, 2.1];
/**
 * `tiles` is columns by rows. Both column counts are multiples of the three moments, so the
 * pictures of one effect stay side by side in a row. A 9x4 sheet holds 12 effects and a 6x8 sheet
 * 16; further ones go to the next numbered file.
 */
const SHEETS = [
  { name: '9x16', playRes: { x: 1080, y: 1920 }, width: 216, height: 384, tiles: '9x4' },
  { name: '16x9', playRes: { x: 1920, y: 1080 }, width: 320, height: 180, tiles: '6x8' },
];
const effects = picked.length > 0 ? picked : app.LAYER_EFFECTS;

/** Returns a subtitle document with all effects one after another, each with its name in the corner. */
function reel({ playRes, width }) {
  // The size is given in units of `playRes`, so that it comes to 18 pixels in a tile of either
  // shape: 18 * 1080 / 216 = 90 and 18 * 1920 / 320 = 108.
  const label = `{\\an1\\pos(20,${playRes.y - 20})\\fnPretendard\\fs${Math.round((18 * playRes.x) / width)}\\bord8}`;
  const events = effects.flatMap((effect, index) => {
    const [from, to] = [index * SECONDS, (index + 1) * SECONDS];
    return [
      ...app.effectEvents({ effect, from, to, playRes }),
      app.dialogueLine({
        layer: 9,
        start: from,
        end: to,
        style: app.EFFECT_STYLE_NAME,
        text: label + effect,
      }),
    ];
  });
  return app.documentText(playRes, { info: app.layoutResLines(playRes), styles: [app.EFFECT_STYLE], events });
}

const work = await mkdtemp(join(tmpdir(), 'effect-sheets-'));
try {
  await mkdir(folder, { recursive: true });
  await copyFonts(join(work, 'fonts'));
  const count = MOMENTS.length;
  // Builds a sum in which only the term for the frame's place within its effect isn't zero. For N
  // = 7, mod(7,3) is 1, so the sum is 0.9.
  const moment = MOMENTS.map((second, index) => `${second}*eq(mod(N,${count}),${index})`).join('+');
  for (const sheet of SHEETS) {
    const { name, width, height, tiles } = sheet;
    await writeFile(join(work, 'reel.ass'), reel(sheet));
    // One frame is repeated until there is one for each effect and moment, and `setpts` then moves
    // each copy to the time at which `ass` should draw it. Frame 7 gets floor(7/3) * 3 + 0.9 = 6.9
    // seconds, the second moment of the third effect. So `setpts` has to come before `ass`.
    const filter = [
      'trim=end_frame=1',
      // Darkens the picture, so that fine white specks are visible.
      `scale=-2:${height},crop=${width}:${height},eq=gamma=0.6,format=gbrp`,
      `loop=${effects.length * count - 1}:1`,
      `setpts='(floor(N/${count})*${SECONDS}+${moment})/TB'`,
      `ass=reel.ass:fontsdir=fonts,tile=${tiles}:padding=4`,
    ];
    // `passthrough` keeps ffmpeg from duplicating or dropping frames to even out the irregular
    // times.
    const args = [
      ...['-y', '-v', 'error', '-ss', '15', '-i', join(root, 'assets/sample/ko-info.mp4')],
      ...['-vf', filter.join(','), '-fps_mode', 'passthrough', join(folder, `effects-${name}-%d.png`)],
    ];
    // The filter names `reel.ass` and `fonts` relative to the working directory. Both sheets use
    // the same `reel.ass`, so they are drawn one after the other.
    await promisify(execFile)('ffmpeg', args, { cwd: work });
  }
} finally {
  await rm(work, { recursive: true });
}
console.log(folder);
