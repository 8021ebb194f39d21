import { bakeSticker } from '#media/emoji/bake-sticker.ts';
import { sweepAnimatedCache } from '#media/emoji/emoji-cache.ts';
import type { EmojiStore } from '#media/emoji/emoji-store.ts';
import { registerStickerChannels } from '#media/emoji/sticker-channels.ts';
import { folderInsideUserData } from '#media/inside-user-data.ts';
import { runToClose } from '#media/pictures/image-convert.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Provides stickers, emoji and the built-in backgrounds. Needs the library. */
export function buildStickers(core: Core): Concern {
  const { library } = core.slots;
  const { getEmojiDir, getBackgroundsDir, getStickersDir } = core.folders;

  let emojiStore: Promise<EmojiStore> | undefined;
  /** The catalogue is large and many runs never need it, so it is loaded at its first use. */
  function getEmojiStore(): Promise<EmojiStore> {
    emojiStore ??= import('#media/emoji/emoji-store.ts').then(({ createEmojiStore }) =>
      createEmojiStore({
        rootDir: getEmojiDir(),
        fetchAsset: library.fetchAsset,
        convertAnimated: library.prepareImage,
        async bakeSticker(id, workDir, outPath) {
          const { stickerAss } = await import('#layers/effects/sticker-frames.ts');
          const ffmpegPath = core.resolveMediaBinary('ffmpeg');
          return bakeSticker({ ffmpegPath, run: runToClose, ass: stickerAss(id), workDir, outPath });
        },
      }),
    );
    return emojiStore;
  }
  core.slots.emojiPictures = { ensure: async (...wanted) => (await getEmojiStore()).ensure(...wanted) };

  library.sweeps.push(async (busy) => {
    const { removed, skipped } = await sweepAnimatedCache({
      rootDir: getEmojiDir(),
      inUse: library.pathsInUse,
      busy,
      insideUserData: (path) => folderInsideUserData(core.inUserData(), path),
    });
    if (skipped) console.warn('[emoji] 움직이는 이모지 캐시 치우기를 쉽니다:', skipped);
    if (removed.length > 0) console.log('[emoji] 오래 안 쓴 움직이는 이모지를 치웠습니다:', removed.length);
  });

  const extraBackgrounds = async () => core.slots.editionPictures?.extraBackgrounds() ?? [];
  return {
    register: (frame) =>
      registerStickerChannels(frame, { getBackgroundsDir, getStickersDir, getEmojiStore, extraBackgrounds }),
  };
}
