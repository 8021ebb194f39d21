import { EBOOK_CATALOG } from './catalog.ts';
import { parseEbookChapter } from './chapter/parse-chapter.ts';

/**
 * Facts for each book, so that the shelf and the contents needn't load any chapter. A chapter without text has an empty
 * title.
 */
export type BookFacts = Record<string, { chars: number; titles: string[] }>;

/** Called during the build. */
export function bookFacts(read: (book: string, chapter: string) => string): BookFacts {
  const rows = EBOOK_CATALOG.map(({ id, chapters }) => {
    const parsed = chapters.map((chapter) => parseEbookChapter(read(id, chapter)));
    const chars = parsed.reduce((sum, chapter) => sum + chapter.chars, 0);
    return [id, { chars, titles: parsed.map(({ title }) => title) }];
  });
  return Object.fromEntries(rows);
}
