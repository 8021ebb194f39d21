import type { OkAnswer } from '#shared/answer.ts';
import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';

export type StillStyle = '2d' | '3d';
export type EmojiStyle = StillStyle | 'anim';

/** `code` joins the code points with "_" and leaves out "fe0f". `kinds` is the sum of its `STYLE_BITS`. */
export type EmojiRow = readonly [code: string, name: string, words: string, kinds: number];

interface NamedCode {
  code: string;
  name: string;
  /** Search terms, separated by spaces. */
  words: string;
}

export interface EmojiCatalog {
  emoji: readonly EmojiRow[];
  /** `items` are indexes into `emoji`. */
  groups: readonly { name: string; items: readonly number[] }[];
  animated: {
    /** Maps an emoji's code to its five skin tones, from light to dark. */
    tones: Readonly<Record<string, readonly string[]>>;
    /** Variants without a row of their own. They are shown beside their `base`. */
    extra: readonly (NamedCode & { base: string })[];
    /** Stickers made by the application itself. */
    stickers: readonly (NamedCode & { url: string })[];
  };
}

export interface PictureRow {
  id: string;
  path: string;
  url: string;
}

export interface BackgroundRow extends PictureRow {
  /** Only pictures that belong to an edition have a name. */
  label?: string;
  /** Address of a small version for the picker. */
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
