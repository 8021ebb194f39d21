import { EBOOK_CATALOG } from './catalog.ts';
import { parseEbookChapter } from './chapter/parse-chapter.ts';

/** By book: what shelf and contents show without loading a chapter. A chapter without text has an empty title. */
export type BookFacts = Record<string, { chars: number; titles: string[] }>;

/** The build asks this. */
export function bookFacts(read: (book: string, chapter: string) => string): BookFacts {
  const rows = EBOOK_CATALOG.map(({ id, chapters }) => {
    const parsed = chapters.map((chapter) => parseEbookChapter(read(id, chapter)));
    const chars = parsed.reduce((sum, chapter) => sum + chapter.chars, 0);
    return [id, { chars, titles: parsed.map(({ title }) => title) }];
  });
  return Object.fromEntries(rows);
}
