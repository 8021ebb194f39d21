// Reads a card's entry for the list from the page's document.
import { asRecord } from '#shared/record.ts';
import { isMoment, isShortText } from '../field-checks.ts';
import type { ThumbCardView } from '../requests.ts';
import {
  basePhotoId,
  CARD_TITLE_MAX,
  firstLetters,
  isPhotoId,
  isThumbSize,
  NAME_MAX,
  oneLine,
} from '../thumb-limits.ts';

/** An id of this form can't point outside the cards' folder. */
const CARD_ID_RE = /^[A-Za-z0-9_-]{8,64}$/;
const SERMON_ID_MAX = 128;
const REFS_MAX = 64;
const REFS_DEPTH = 8;

export interface ThumbCard extends ThumbCardView {
  /** Ids of the photos that the card uses. They are only stored in the index. */
  refs: string[];
}

export const isCardId = (value: unknown): value is string =>
  typeof value === 'string' && CARD_ID_RE.test(value);

export const viewOf = ({ refs: _, ...view }: ThumbCard): ThumbCardView => view;

export const newestFirst = (cards: ThumbCard[]) =>
  cards.toSorted((one, other) => other.updatedAt - one.updatedAt || (one.id < other.id ? -1 : 1));

/** Returns undefined for an invalid name. */
export function nameOf(value: unknown): string | null | undefined {
  if (typeof value === 'string') return firstLetters(oneLine(value), NAME_MAX) || null;
  return value === null ? null : undefined;
}

const isSermonId = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= SERMON_ID_MAX;

export function headOfDoc({ text, sermonId }: Record<string, unknown>) {
  const title = asRecord(text)?.title;
  return {
    title: typeof title === 'string' ? firstLetters(oneLine(title), CARD_TITLE_MAX) : '',
    sermonId: (isSermonId(sermonId) && sermonId) || null,
  };
}

/** Every text that looks like a photo's id counts, in any field. Keeping a photo too many is better than losing one. */
export function refsOfDoc(doc: object): string[] {
  const refs = new Set<string>();
  const visit = (value: unknown, level: number) => {
    if (level > REFS_DEPTH || refs.size === REFS_MAX) return;
    if (isPhotoId(value)) refs.add(basePhotoId(value));
    if (typeof value !== 'object' || value === null) return;
    for (const inner of Object.values(value)) visit(inner, level + 1);
  };
  visit(doc, 0);
  return [...refs];
}

export function entryOf(value: unknown): ThumbCard | null {
  const { id, name, title, sermonId, size, createdAt, updatedAt, savedAt, ai, preview, previewAt, refs } =
    asRecord(value) ?? {};
  if (!isCardId(id) || typeof title !== 'string' || !isThumbSize(size)) return null;
  if (name !== null && !isShortText(name, NAME_MAX)) return null;
  if (sermonId !== null && !isSermonId(sermonId)) return null;
  if (!isMoment(createdAt) || !isMoment(updatedAt) || (savedAt !== null && !isMoment(savedAt))) return null;
  return {
    id,
    name,
    title: firstLetters(title, CARD_TITLE_MAX),
    sermonId,
    size,
    createdAt,
    updatedAt,
    savedAt,
    ai: ai === true,
    preview: preview === true,
    previewAt: isMoment(previewAt) ? previewAt : 0,
    refs: Array.isArray(refs) ? refs.filter(isPhotoId).slice(0, REFS_MAX) : [],
  };
}
