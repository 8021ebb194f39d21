import type { OkAnswer } from '#shared/answer.ts';
import type { AnimatedMeta } from '../animated-picture.ts';

export type StillStyle = '2d' | '3d';
export type EmojiStyle = StillStyle | 'anim';

/** `code`: the code points without "fe0f", joined by "_". `kinds`: the sum of its `STYLE_BITS`. */
export type EmojiRow = readonly [code: string, name: string, words: string, kinds: number];

interface NamedCode {
  code: string;
  name: string;
  /** To search by, with blanks between them. */
  words: string;
}

export interface EmojiCatalog {
  emoji: readonly EmojiRow[];
  /** `items` are indexes into `emoji`. */
  groups: readonly { name: string; items: readonly number[] }[];
  animated: {
    /** From a code to its five skin tones, the lightest first. */
    tones: Readonly<Record<string, readonly string[]>>;
    /** Variants that have no row, and stand beside their `base`. */
    extra: readonly (NamedCode & { base: string })[];
    /** The application's own. */
    stickers: readonly (NamedCode & { url: string })[];
  };
}

export interface PictureRow {
  id: string;
  path: string;
  url: string;
}

export interface BackgroundRow extends PictureRow {
  /** Only an edition's own pictures bring their name. */
  label?: string;
  /** A small picture of it, for the picker. */
  smallUrl?: string;
}

export interface StickerRequests {
  'qx:shorts:backgrounds:list': () => { backgrounds: BackgroundRow[] };
  'qx:shorts:stickers:list': () => { stickers: PictureRow[]; emoji: PictureRow[] };
  'qx:shorts:stickers:emoji-catalog': () => EmojiCatalog;
  'qx:shorts:stickers:emoji': (payload: {
    code: string;
    style?: EmojiStyle;
    tone?: number;
  }) => OkAnswer<{ path: string; url: string; style: EmojiStyle; animated?: AnimatedMeta }>;
}
