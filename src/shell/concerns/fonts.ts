import { registerFontChannels } from '#media/fonts/font-channels.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Manages the user's own fonts and the catalogue from which more can be downloaded. Needs the library. */
export function buildFonts({ slots, folders, os }: Core): Concern {
  const { fetchAsset, decodeWoff2 } = slots.library;
  return {
    register: (frame) =>
      registerFontChannels(frame, {
        getUserFontsDir: folders.getUserFontsDir,
        openDialog: os.openDialog,
        trash: os.trash,
        fetchAsset,
        decodeWoff2,
      }),
  };
}
