import { createFetchAsset, type FetchAsset } from '#media/fetch-asset.ts';
import type { LibraryAddResult } from '#media/library/types.ts';
import type { Woff2Decoder } from '#media/user-fonts.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** What the library needs of emoji, fonts and music. Their concerns are built after it, and each sets its own. */
export interface LibraryPlugs {
  decodeWoff2?: Woff2Decoder;
  /** Takes its own turn in the assets queue. */
  copyBgmFiles?(
    paths: readonly string[],
  ): Promise<{ added: { file: string; path: string }[]; failed: LibraryAddResult['failed'] }>;
  /** What a file of the user's music is called. */
  musicLabel?(file: string): string;
  /** Runs at the start, after the sweep of hidden files. `busy` is true once anything has moved. */
  trimEmojiCache?(busy: () => boolean): Promise<unknown>;
}

/** What the concerns of emoji, fonts and music build on. */
export interface Library {
  fetchAsset: FetchAsset;
  plugs: LibraryPlugs;
}

/** The user's own pictures, videos, music and fonts. */
export function buildLibrary({ shell, env, slots }: Core): Concern {
  slots.library = {
    fetchAsset: createFetchAsset({ devHost: shell.isPackaged ? '' : env.QX_DEV_ASSET_HOST }),
    plugs: {},
  };
  return {};
}
