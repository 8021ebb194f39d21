// Each chapter and picture is a separate module that is loaded on demand.
import type { BookFacts } from '#guides/book-facts.ts';
import { type Ebook, type PictureUrls, PRODUCT_MARK } from '#guides/catalog.ts';
import type { EbookChapter } from '#guides/chapter/chapter-types.ts';
import { parseEbookChapter } from '#guides/chapter/parse-chapter.ts';

declare const __EBOOK_FACTS__: BookFacts;
/**
 * The declaration above emits no code, so the value has to be supplied by the build.
 */
export const BOOK_FACTS = __EBOOK_FACTS__;

/**
 * Maps each path to a function that loads it. The keys are relative to this folder and must match
 * the paths put together below exactly.
 */
const TEXTS = import.meta.glob<string>('../../../guides/books/*/*.md', { query: '?raw', import: 'default' });
const PICTURES = import.meta.glob<string>('../../../guides/img/*/*.webp', {
  query: '?url',
  import: 'default',
});

/** Returns null for a chapter without text. */
export async function loadChapter(book: Ebook, id: string): Promise<EbookChapter | null> {
  const text = await TEXTS[`../../../guides/books/${book.id}/${id}.md`]?.();
  return text === undefined ? null : parseEbookChapter(text.replaceAll(PRODUCT_MARK, document.title));
}

/**
 * Leaves out paths that have no picture file. A picture that fails to load rejects the whole call.
 */
export async function resolveEbookPictures(paths: readonly string[]): Promise<PictureUrls> {
  const rows = paths.map(async (path) => {
    const url = await PICTURES[`../../../guides/${path}`]?.();
    return url ? [[path, url]] : [];
  });
  // One `flat` removes the empty rows and leaves the pairs of path and address.
  return Object.fromEntries((await Promise.all(rows)).flat());
}
