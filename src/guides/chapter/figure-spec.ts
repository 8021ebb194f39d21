/*
 * Turns an unknown value, such as parsed JSON, into a typed figure, or into null when a field
 * doesn't fit. The title is checked first, then the type decides which other fields are read and
 * how many items they need. Small readers check one item each and return null for a bad one, and
 * the list reader then refuses the whole list.
 */
import { asRecord } from '#shared/record.ts';
import type { CompareSide, EbookFigure } from './chapter-types.ts';

const STAT_VALUE_MAX = 12;

type Fields = Record<string, unknown>;

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
/**
 * `Number.isFinite` doesn't convert its argument, so the text '2' is refused just as NaN is.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** Returns null unless the list has an allowed length and every item is valid. */
function listOf<Item>(value: unknown, read: (item: unknown) => Item | null, least: number, most = Infinity) {
  if (!Array.isArray(value) || value.length < least || value.length > most) return null;
  const items = value.map(read);
  return items.includes(null) ? null : (items as Item[]);
}

const texts = (value: unknown, least: number, most?: number) =>
  listOf(value, (item) => (isText(item) ? item : null), least, most);

function side(value: unknown): CompareSide | null {
  const { head, items } = asRecord(value) ?? {};
  const kept = texts(items, 1);
  return isText(head) && kept ? { head, items: kept } : null;
}

function bar(item: unknown) {
  const { label, value } = asRecord(item) ?? {};
  return isText(label) && isNumber(value) ? { label, value } : null;
}

function statCell(item: unknown) {
  const { label, value } = asRecord(item) ?? {};
  // The length is taken after trimming, so 12 characters between spaces fit and 13 don't.
  const fits = isText(label) && isText(value) && value.trim().length <= STAT_VALUE_MAX;
  return fits ? { value: value.trim(), label } : null;
}

/**
 * Each case builds a new object from the fields it knows, so other fields of the source are
 * dropped. `note` is the place of a bar for bars, but a text for a stat.
 */
function readFields(title: string, { type, unit, note, ...spec }: Fields): EbookFigure | null {
  switch (type) {
    case 'bars': {
      const items = listOf(spec.items, bar, 1);
      if (unit !== undefined && typeof unit !== 'string') return null;
      if (note !== undefined && !isNumber(note)) return null;
      // Spreading `false` adds nothing, so an absent option leaves no key behind.
      return (
        items && {
          type,
          title,
          items,
          ...(unit !== undefined && { unit }),
          ...(note !== undefined && { note }),
        }
      );
    }
    case 'flow': {
      const steps = texts(spec.steps, 2);
      return steps && { type, title, steps };
    }
    case 'matrix': {
      // The drawing indexes these lists directly, so the counts must be exact: two labels for each
      // axis and four cells.
      const [x, y, cells] = [texts(spec.x, 2, 2), texts(spec.y, 2, 2), texts(spec.cells, 4, 4)];
      return x && y && cells && { type, title, x, y, cells };
    }
    case 'stat': {
      const items = listOf(spec.items, statCell, 1, 3);
      if (note !== undefined && !isText(note)) return null;
      return items && { type, title, items, ...(note !== undefined && { note }) };
    }
    case 'compare': {
      const [left, right] = [side(spec.left), side(spec.right)];
      return left && right && { type, title, left, right };
    }
    default:
      return null;
  }
}

/** A single error makes the whole figure invalid. */
export function readFigureSpec(value: unknown): EbookFigure | null {
  const spec = asRecord(value) ?? {};
  return isText(spec.title) ? readFields(spec.title, spec) : null;
}
