// Draws sheets of every photo video template in both aspects, with one frame of each scene. Needs a build.
//   node scripts/church/photo-sheets.mjs OUT_DIR FILM.json [TEMPLATE…]
// The file contains `content` (the fields that differ from an empty one) and `looks`. Each look needs a `file`, and may
// have faces, times and a `caption`.
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';
import { openStagePage } from './stage-page.mjs';

const { emptyContent, makePlan, PHOTO_TEMPLATES, ZERO_HASH } = await loadAppModules(`
  export * from './src/church/photo-stage/plan/photo-content.ts';
  export * from './src/church/photo-stage/plan/photo-look.ts';
  export * from './src/church/photo-stage/plan/templates.ts';
  export * from './src/church/photo-stage/planner/make-plan.ts';`);

/**
 * Sizes of one frame on a sheet. The columns make both kinds of sheet almost equally wide: 1946
 * and 1952 pixels, with a gap after each tile.
 */
const TILES = {
  '9:16': { width: 270, height: 480, columns: 7 },
  '16:9': { width: 480, height: 270, columns: 4 },
};
const GAP = 8;

/**
 * Without any template ids, all templates are drawn.
 */
const [out, filmFile, ...ids] = process.argv.slice(2);
const film = JSON.parse(await readFile(filmFile, 'utf8'));
/**
 * The look from the file is spread last, so its own fields win over the measured size and the
 * defaults. Each `file` has to be a picture that sharp can read, since the size is taken from it.
 */
const looks = await Promise.all(
  film.looks.map(async (look) => {
    const { width, height } = await sharp(look.file).metadata();
    return {
      kind: 'photo',
      width,
      height,
      faces: [],
      hash: ZERO_HASH,
      taken: look.takenAt?.slice(0, 10),
      ...look,
    };
  }),
);
/**
 * The path of the file serves as the id and also as the key in `assets`, so the two must match.
 */
const media = looks.map(({ file, kind, caption }) => ({ id: file, kind, caption }));
/**
 * The address ends in the position of the look, which is how `openStagePage` below gets from a
 * name back to a file.
 */
const assets = Object.fromEntries(
  looks.map(({ file }, index) => [file, { photo: `qx-media://run/${index}` }]),
);

await mkdir(out, { recursive: true });
const stage = await openStagePage((name) => looks[name].file);
try {
  for (const { id, theme } of PHOTO_TEMPLATES.filter(({ id }) => ids.length === 0 || ids.includes(id))) {
    // The outer index doubles as the palette, so upright sheets use palette 0 and wide ones
    // palette 1.
    for (const [palette, [aspect, { width, height, columns }]] of Object.entries(TILES).entries()) {
      // The film's content comes last and can replace any of these fields, even the palette.
      const content = { ...emptyContent(1), media, aspect, palette, ...film.content };
      const plan = makePlan({ looks, content, theme, music: null });
      await stage.build(plan, assets);
      const tiles = [];
      for (const { part, start, seconds } of plan.scenes.filter(({ part }) => part !== 'name-plate')) {
        // Picks a moment late in the scene: at 70 % of it, or 0.9 seconds before its end if that
        // is later. A scene of 2 seconds is caught at 1.4, one of 5 seconds at 4.1. The closing
        // scene is caught 2.4 seconds before its end.
        await stage.seek(start + (part === 'close' ? seconds - 2.4 : Math.max(0.7 * seconds, seconds - 0.9)));
        const input = await sharp(await stage.capture())
          .resize(width, height)
          .toBuffer();
        // Counted before the tile is added, so the tenth tile of seven columns goes to column 2 of
        // row 1, counted from 0.
        const [column, row] = [tiles.length % columns, Math.floor(tiles.length / columns)];
        tiles.push({ input, left: column * (width + GAP), top: row * (height + GAP) });
      }
      // The last tile is also in the lowest row, so it gives the height. This needs a plan with at
      // least one scene besides the name plate.
      const size = { width: columns * (width + GAP), height: tiles.at(-1).top + height };
      const sheet = sharp({ create: { ...size, channels: 3, background: '#808080' } }).composite(tiles);
      await sheet.png().toFile(join(out, `${id}-${aspect.replace(':', 'x')}.png`));
    }
  }
} finally {
  await stage.close();
}
