// The document of a thumbnail, as stored in cards and saved looks.
import type { ShareBox, ThumbPreacher } from '#church/thumbs/requests.ts';
import { isPhotoId, SIZES, type ThumbSize } from '#church/thumbs/thumb-limits.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { clamp, finiteNumber } from '#shared/numbers.ts';
import { asRecord, listOf, textOf } from '#shared/record.ts';
import { FONT_FILES, type FontId, THEME_IDS, type ThemeId } from './paint/themes.ts';

export const MAX_STICKERS = 30;
export const [MIN_SCALE, MAX_SCALE] = [0.3, 3];
const MAX_EARLIER = 20;

/** Offset from the theme's position, as shares of the picture's sides, and rotation in degrees. */
export interface Move {
  dx: number;
  dy: number;
  scale: number;
  turn: number;
}

export const UNMOVED: Move = { dx: 0, dy: 0, scale: 1, turn: 0 };

export interface ThumbDoc {
  /**
   * The photos come first, because a card keeps only the first 64 texts that look like photo ids, and sticker ids do.
   */
  photos: {
    photo: string | null;
    cutout: string | null;
    background: string | null;
    /** The backgrounds that were taken out or replaced. The user may have paid an AI for one of them. */
    earlier: Earlier<string>;
  };
  /** Where the person is in the cutout picture. */
  box: ShareBox | null;
  outline: boolean;
  theme: ThemeId;
  variant: 'scene' | 'symbol';
  /** Null uses the theme's font. */
  font: FontId | null;
  accent: string | null;
  text: { label: string; title: string; verse: string; role: string; name: string };
  stickers: { key: string; id: string }[];
  /** Keyed by size, then by "text", "person" or a sticker's key. */
  moves: Record<ThumbSize, Record<string, Move>>;
}

const photoOf = (value: unknown) => (isPhotoId(value) ? value : null);

function limitedMove(value: unknown): Move {
  const { dx, dy, scale, turn } = asRecord(value) ?? {};
  return {
    dx: clamp(finiteNumber(dx) ?? 0, -1, 1),
    dy: clamp(finiteNumber(dy) ?? 0, -1, 1),
    scale: clamp(finiteNumber(scale) ?? 1, MIN_SCALE, MAX_SCALE),
    turn: clamp(finiteNumber(turn) ?? 0, -180, 180),
  };
}

const changedMoves = (moves: unknown, change: (entries: [string, unknown][]) => [string, unknown][]) =>
  Object.fromEntries(
    SIZES.map((size) => {
      const entries = change(Object.entries(asRecord(asRecord(moves)?.[size]) ?? {}));
      return [size, Object.fromEntries(entries.map(([key, move]) => [key, limitedMove(move)]))];
    }),
  ) as ThumbDoc['moves'];

/** Completes a stored document with default values. Without one, returns a new document. */
export function docOf(stored: unknown): ThumbDoc {
  const root = asRecord(stored) ?? {};
  const { photo, cutout, background, earlier } = asRecord(root.photos) ?? {};
  const { label, title, verse, role, name } = asRecord(root.text) ?? {};
  const [x = 0, y = 0, w = 0, h = 0] = [...'xywh'].map(
    (side) => finiteNumber(asRecord(root.box)?.[side]) ?? 0,
  );
  const stickers = listOf(root.stickers).map((each) => asRecord(each) ?? {});
  return {
    photos: {
      photo: photoOf(photo),
      cutout: photoOf(cutout),
      background: photoOf(background),
      earlier: listOf(earlier).filter(isPhotoId).slice(-MAX_EARLIER),
    },
    box: w > 0 && h > 0 ? { x, y, w, h } : null,
    outline: root.outline !== false,
    theme: THEME_IDS.find((id) => id === root.theme) ?? 'preacher-right',
    variant: root.variant === 'symbol' ? 'symbol' : 'scene',
    font: Object.hasOwn(FONT_FILES, textOf(root.font)) ? (root.font as FontId) : null,
    accent: /^#[\da-f]{6}$/i.test(textOf(root.accent)) ? textOf(root.accent) : null,
    text: {
      label: textOf(label),
      title: textOf(title),
      verse: textOf(verse),
      role: textOf(role),
      name: textOf(name),
    },
    stickers: stickers
      .map(({ key, id }) => ({ key: textOf(key), id: textOf(id) }))
      .filter(({ key, id }) => key && id)
      .slice(0, MAX_STICKERS),
    moves: changedMoves(root.moves, (entries) => entries),
  };
}

/** A sticker that was placed in one size has the same place in the others, until it is moved there. */
export function moveOf({ moves, stickers }: ThumbDoc, size: ThumbSize, key: string): Move {
  const sizes = stickers.some((sticker) => sticker.key === key) ? [size, ...SIZES] : [size];
  return sizes.map((each) => moves[each][key]).find(Boolean) ?? UNMOVED;
}

export function withMove(doc: ThumbDoc, size: ThumbSize, key: string, change: Partial<Move>): ThumbDoc {
  const move = limitedMove({ ...moveOf(doc, size, key), ...change });
  return { ...doc, moves: { ...doc.moves, [size]: { ...doc.moves[size], [key]: move } } };
}

export const withoutMoves = (doc: ThumbDoc, ...keys: string[]): ThumbDoc => ({
  ...doc,
  moves: changedMoves(doc.moves, (entries) => entries.filter(([key]) => !keys.includes(key))),
});

export const withoutSticker = (doc: ThumbDoc, key: string): ThumbDoc =>
  withoutMoves({ ...doc, stickers: doc.stickers.filter((sticker) => sticker.key !== key) }, key);

export const withPhoto = (
  doc: ThumbDoc,
  photo: string | null,
  cutout: string | null = null,
  box: ShareBox | null = null,
): ThumbDoc => ({ ...doc, photos: { ...doc.photos, photo, cutout }, box });

export function withBackground(doc: ThumbDoc, background: string | null): ThumbDoc {
  const { photos } = doc;
  const others = withReplaced(photos.earlier, photos.background).filter((id) => id !== background);
  return { ...doc, photos: { ...photos, background, earlier: others.slice(-MAX_EARLIER) } };
}

export function withEarlierBackground(doc: ThumbDoc): ThumbDoc {
  const { latest = null, earlier } = takeBack(doc.photos.earlier, doc.photos.background);
  return { ...doc, photos: { ...doc.photos, background: latest, earlier } };
}

export const withText = (doc: ThumbDoc, text: Partial<ThumbDoc['text']>): ThumbDoc => ({
  ...doc,
  text: { ...doc.text, ...text },
});

/** Puts a saved preacher on the card. If no photo is saved with the preacher, the card keeps its own. */
export function withPreacher(doc: ThumbDoc, { role, name, photoId, cutoutId, box }: ThumbPreacher): ThumbDoc {
  const named = withText(doc, { role, name });
  return photoId ? withPhoto(named, photoId, cutoutId, box) : named;
}

/** Keeps the look and removes texts and photos. */
export const lookOf = (doc: ThumbDoc): ThumbDoc =>
  docOf({ ...doc, photos: { background: doc.photos.background }, box: null, text: null });

export function withLook({ photos, box, text }: ThumbDoc, look: unknown): ThumbDoc {
  const design = docOf(look);
  return withBackground({ ...design, photos, box, text }, design.photos.background);
}
