/** Answers the page's requests for backgrounds, stickers and emoji. */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { fileExists } from '#kit/file-facts.ts';
import { LAYER_SIZE } from './emoji-cache.ts';
import type { EmojiStore } from './emoji-store.ts';
import { ANIMATED_STICKERS, stickerCode } from './own-stickers.ts';
import type { BackgroundRow, PictureRow } from './requests.ts';

interface StickerServices {
  getBackgroundsDir(): string;
  getStickersDir(): string;
  getEmojiStore(): Promise<EmojiStore>;
  /** Backgrounds that belong to the running edition. They come first. */
  extraBackgrounds(): Promise<readonly BackgroundRow[]>;
}

const PNG = /\.png$/i;
const pictureRow = (id: string, path: string): PictureRow => ({
  id,
  path,
  url: createMediaProtocolUrl(path),
});

async function picturesIn(folder: string): Promise<PictureRow[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => PNG.test(name));
  return names.sort().map((name) => pictureRow(name.replace(PNG, ''), join(folder, name)));
}

export function registerStickerChannels(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  { getBackgroundsDir, getStickersDir, getEmojiStore, extraBackgrounds }: StickerServices,
): void {
  handle('qx:shorts:backgrounds:list', async () => {
    const small = await picturesIn(join(getBackgroundsDir(), 'small'));
    const builtIn = (await picturesIn(getBackgroundsDir())).map((row) => ({
      ...row,
      smallUrl: small.find(({ id }) => id === row.id)?.url,
    }));
    return { backgrounds: [...(await extraBackgrounds()), ...builtIn] };
  });

  handle('qx:shorts:stickers:list', async () => ({
    stickers: await picturesIn(getStickersDir()),
    emoji: (await (await getEmojiStore()).list()).map(({ id, path }) => pictureRow(id, path)),
  }));

  handle('qx:shorts:stickers:emoji-catalog', async () => {
    const { EMOJI, EMOJI_GROUPS, SKIN_TONES, ANIMATED_EXTRA } = await import('./emoji-catalog.ts');
    const hasPictures = await fileExists(getStickersDir());
    const stickers = ANIMATED_STICKERS.map(({ id, name, words }) => ({
      code: stickerCode(id),
      name,
      words,
      url: hasPictures ? createMediaProtocolUrl(join(getStickersDir(), 'animated', `${id}.png`)) : '',
    }));
    const extra = ANIMATED_EXTRA.map(([code, name, words, base]) => ({ code, name, words, base }));
    return { emoji: EMOJI, groups: EMOJI_GROUPS, animated: { tones: SKIN_TONES, extra, stickers } };
  });

  handle('qx:shorts:stickers:emoji', async (_event, payload) => {
    const { code, style, tone } = payload ?? {};
    const store = await getEmojiStore();
    const text = String(code ?? '');
    const stored = await (style === 'anim'
      ? store.ensureAnimated(text, typeof tone === 'number' ? tone : 0)
      : store.ensure(text, style, LAYER_SIZE));
    return stored.ok ? { ...stored, url: createMediaProtocolUrl(stored.path) } : stored;
  });
}
