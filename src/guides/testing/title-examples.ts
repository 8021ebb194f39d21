import { readFileSync } from 'node:fs';
import { parseEbookChapter } from '../chapter/parse-chapter.ts';

/**
 * Reads the appendix of the titles book: each genre with its own words and its twelve examples, in the order of the
 * frames.
 */
export function readTitleExamples() {
  const { blocks } = parseEbookChapter(readFileSync('src/guides/books/titles/08-examples.md', 'utf8'));
  const [, words, ...genres] = blocks.filter((block) => block.kind === 'table');
  return genres.map(({ rows }, place) => ({
    genre: words!.rows[place]![0]!,
    words: words!.rows[place]![1]!.split(', '),
    examples: rows.map(([, example]) => example!),
  }));
}
