import { join } from 'node:path';
import { registerFontChannels } from '#media/fonts/font-channels.ts';
import { decodeWoff2Off } from '#media/fonts/woff2/decode-off.ts';
import type { Woff2Decoder } from '#media/user-fonts.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** The user's own fonts, and the catalogue that adds to them. Needs the library. */
export function buildFonts({ shell, slots, folders, os }: Core): Concern {
  const { library } = slots;
  const workerPath = join(shell.appDir, 'core', 'woff2-worker.mjs');
  const decodeWoff2: Woff2Decoder = (bytes) => decodeWoff2Off(bytes, { workerPath });
  library.plugs.decodeWoff2 = decodeWoff2;
  return {
    register: (frame) =>
      registerFontChannels(frame, {
        getUserFontsDir: folders.getUserFontsDir,
        openDialog: os.openDialog,
        fetchAsset: library.fetchAsset,
        decodeWoff2,
      }),
  };
}
