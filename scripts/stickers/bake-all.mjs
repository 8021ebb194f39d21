/*
 * Renders each animated sticker with the application's own modules, one after another, to a PNG
 * named by its id. The caller supplies the folder and removes it afterwards; ffmpeg is given by
 * its bare name, not a path.
 */
import { join } from 'node:path';
import { loadAppModules } from '../app-modules.mjs';

const { ANIMATED_STICKERS, bakeSticker, runToClose, stickerAss } = await loadAppModules(`
  export * from './src/layers/effects/sticker-frames.ts';
  export * from './src/media/emoji/bake-sticker.ts';
  export * from './src/media/emoji/own-stickers.ts';
  export { runToClose } from './src/media/pictures/image-convert.ts';`);

/** Renders all animated stickers as the application does. */
export async function bakeAll(workDir) {
  const baked = ANIMATED_STICKERS.map(({ id }) => ({ id, path: join(workDir, `${id}.png`) }));
  for (const { id, path } of baked) {
    await bakeSticker({ ffmpegPath: 'ffmpeg', run: runToClose, ass: stickerAss(id), workDir, outPath: path });
  }
  return baked;
}
