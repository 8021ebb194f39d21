import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { DEFAULT_BGM_ARCHIVE_HOST } from '#media/music/bgm-archive.ts';
import { BGM_CATALOG } from '#media/music/bgm-catalog.ts';
import { type BgmStore, createBgmStore } from '#media/music/bgm-store.ts';
import { registerMusicChannels } from '#media/music/music-channels.ts';
import { createMusicLibrary } from '#media/music/music-library.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Provides background music from the catalogue and from the user. */
export function buildMusic(core: Core): Concern {
  const { slots, folders, env, os, log } = core;
  const { assets, fetchAsset } = slots.library;

  let store: BgmStore | undefined;
  const getBgmStore = () =>
    (store ??= createBgmStore({
      cacheDir: core.inUserData('bgm-cache'),
      tracks: BGM_CATALOG,
      archiveHost: env.QX_BGM_ARCHIVE_HOST?.toLowerCase() || DEFAULT_BGM_ARCHIVE_HOST,
      fetchAsset,
      ffmpegPath: core.resolveMediaBinary('ffmpeg'),
      run: (command, args) => runProcess(command, args, { timeoutMs: HANG_MS }),
    }));
  const music = createMusicLibrary({
    catalog: BGM_CATALOG,
    ownArtist: core.brand.productName,
    getBgmAssetsDir: folders.getBgmAssetsDir,
    getUserBgmDir: folders.getUserBgmDir,
    getBgmStore,
    assets,
    writes: core.libraryWrites,
    recognizeSound: (path) => slots.aiMade.recognizeSound(path),
  });
  slots.music = music;
  return { register: (frame) => registerMusicChannels(frame, { music, os, log }) };
}
