// The picker's sections, made from the built-in stickers and the emoji catalogue.
import type { EmojiCatalog, EmojiRow, EmojiStyle, PictureRow } from '#media/emoji/requests.ts';
import { STYLE_BITS } from '#media/emoji/style-bits.ts';
import { DRAWN_NAMES } from '#ui/editor/layers/ko-sticker-names.ts';
import { STICKER_TEXTS } from './ko-stickers.ts';

export type Shelf = 'built-in' | EmojiStyle;

export interface Stock {
  stickers: readonly PictureRow[];
  catalog: EmojiCatalog;
}

export interface Cell {
  id: string;
  name: string;
  words: string;
  url: string;
  /** The picture is loaded from the network. */
  isRemote?: boolean;
  hasTones?: boolean;
  /** An existing file, or an emoji that the core has to download or render. */
  source: { path: string } | { code: string; style: EmojiStyle };
}

export interface Section {
  title: string;
  cells: Cell[];
  /** Shown larger, because the picture contains words. */
  isLarge?: boolean;
}

/** What people call a shape, by the last word of its name in the emoji catalogue. */
const SHAPES: Record<string, string> = {
  원: '동그라미',
  사각형: '네모',
  삼각형: '세모',
  마름모: '다이아몬드',
};

function shapeWords(name: string): string {
  const shape = SHAPES[name.split(' ').at(-1)!];
  return shape ? ` ${shape} 도형` : '';
}

function builtInSections({ stickers, catalog }: Stock): Section[] {
  const [drawn, favourites]: [Cell[], Cell[]] = [[], []];
  for (const { id, path, url } of stickers) {
    const key = id.slice(id.indexOf('-') + 1);
    const emoji = catalog.emoji.find(([code]) => code === key);
    const [name, words] = emoji ? [emoji[1], emoji[2]] : (DRAWN_NAMES[key] ?? [key, '']);
    (emoji ? favourites : drawn).push({ id, name, words, url, source: { path } });
  }
  const moving = catalog.animated.stickers.map(
    ({ code, name, words, url }): Cell => ({ id: code, name, words, url, source: { code, style: 'anim' } }),
  );
  return [
    { title: STICKER_TEXTS.moving, cells: moving },
    { title: STICKER_TEXTS.drawn, cells: drawn, isLarge: true },
    { title: STICKER_TEXTS.favourites, cells: favourites },
  ];
}

function emojiSections({ emoji, groups, animated }: EmojiCatalog, style: EmojiStyle): Section[] {
  function cellsOf([code, name, own, kinds]: EmojiRow): Cell[] {
    const words = own + shapeWords(name);
    // Animated emoji are too large for a cell, so their still is shown.
    const url = `qx-media://emoji/${style === '2d' ? '2d' : '3d'}/72/${code}`;
    const cell: Cell = { id: code, name, words, url, isRemote: true, source: { code, style } };
    if (style !== 'anim') return [cell];
    if (!(kinds & STYLE_BITS.anim)) return [];
    const variants = animated.extra
      .filter(({ base }) => base === code)
      .map((each) => ({ ...cell, id: each.code, name: each.name, source: { code: each.code, style } }));
    return [{ ...cell, hasTones: code in animated.tones }, ...variants];
  }
  return groups.map(({ name, items }) => ({
    title: name,
    cells: items.flatMap((at) => cellsOf(emoji[at]!)),
  }));
}

/** Returns cells that match every word. Exact names come first, and matches inside longer words last. */
function matching(cells: readonly Cell[], wanted: readonly string[]): Cell[] {
  const rank = ({ name, words }: Cell) =>
    4 * Number(name === wanted[0]) +
    2 * Number(name.includes(wanted[0]!)) +
    Number(`${name} ${words}`.split(' ').includes(wanted[0]!));
  return cells
    .filter(({ name, words }) => wanted.every((word) => `${name} ${words}`.toLowerCase().includes(word)))
    .sort((one, other) => rank(other) - rank(one));
}

/** A search among the built-in stickers also includes emoji. Empty sections are left out. */
export function stickerSections(stock: Stock, shelf: Shelf, query: string): Section[] {
  const wanted = query.normalize().toLowerCase().split(/\s+/).filter(Boolean);
  const isBuiltIn = shelf === 'built-in';
  const emoji = () => emojiSections(stock.catalog, isBuiltIn ? '2d' : shelf);
  const sections = isBuiltIn ? builtInSections(stock) : wanted.length > 0 ? [] : emoji();
  if (wanted.length > 0) {
    const all = new Map(emoji().flatMap(({ cells }) => cells.map((cell) => [cell.id, cell])));
    sections.push({ title: STICKER_TEXTS.found, cells: [...all.values()] });
    for (const section of sections) section.cells = matching(section.cells, wanted);
  }
  return sections.filter(({ cells }) => cells.length > 0);
}
