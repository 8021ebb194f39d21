// Compares the books and the guide with the application. For a single book: `npx vitest run src/guides/books.test.ts -t
// views`.
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { EBOOK_PDF_MAX_IMAGE } from '#exports/ebook/ebook-embed.ts';
import { guideArticles } from './articles/guide-articles.ts';
import { EBOOK_CATALOG, PRODUCT_MARK } from './catalog.ts';
import { allBlocks, picturesOf } from './chapter/chapter-types.ts';
import { parseEbookChapter } from './chapter/parse-chapter.ts';
import { renderFigure } from './page/figures.ts';
import { accentShades } from './page/names.ts';
import { controlsIn, readAppLabels } from './testing/app-labels.ts';
import { formOf } from './testing/chapter-form.ts';
import { SOURCES, sourceLine } from './testing/sources.ts';
import { readTitleExamples } from './testing/title-examples.ts';

const LONG_SENTENCE = 35;

const at = (...names: string[]) => join('src', 'guides', ...names);
const linesOf = (path: string) => readFileSync(path, 'utf8').split('\n').filter(Boolean);
const isLabel = readAppLabels();

const books = EBOOK_CATALOG.filter(({ id }) => existsSync(at('books', id))).map((book) => {
  const texts = book.chapters.map((id) => readFileSync(at('books', book.id, `${id}.md`), 'utf8'));
  return { ...book, texts, parsed: texts.map(parseEbookChapter) };
});

/** Returns Korean words that the dictionary doesn't know and that don't begin with one of our own words. */
function unknownWords(text: string, ...lists: string[]): string[] {
  const own = ['common', ...lists].flatMap((name) => linesOf(at('testing', 'words', `${name}.txt`)));
  // Korean directly after a bracket, a number or a Latin word is an ending and no word.
  const words = new Set(text.replaceAll('**', '').match(/(?<![가-힣\w\])」’%}#~])[가-힣]+/g));
  const input = [...words].filter((word) => !own.some((start) => word.startsWith(start))).join('\n');
  const env = { ...process.env, LC_ALL: 'C.UTF-8' };
  const unknown = execFileSync('hunspell', ['-d', 'ko_KR', '-i', 'utf-8', '-l'], {
    input,
    env,
    encoding: 'utf8',
  });
  return unknown.split('\n').filter(Boolean);
}

describe.each(books)('$id', ({ id, chapters, cover, texts, parsed, accent }) => {
  const blocks = parsed.flatMap((chapter) => chapter.blocks);

  test('its chapters are sound and have their forms', () => {
    expect(parsed.flatMap(({ problems }) => problems)).toEqual([]);
    const forms = parsed.map((chapter, no) => `${chapters[no]}: ${formOf(chapter)}`);
    expect(forms).toEqual(linesOf(at('testing', 'forms', `${id}.txt`)));
    const drawn = allBlocks(blocks).map((block) =>
      block.kind === 'figure' ? renderFigure(block.figure, accentShades(accent)) : '',
    );
    expect(drawn.join('').match(/[^>]*…(?=<)/g), 'texts that a figure cuts off').toBeNull();
  });

  test('what it names is there: controls, sources and pictures', () => {
    const all = texts.join('\n');
    expect([...new Set(controlsIn(all))].filter((label) => !isLabel(label))).toEqual([]);
    const known = SOURCES.map(sourceLine);
    expect(all.split('\n').filter((line) => line.includes('](http') && !known.includes(line))).toEqual([]);
    const named = new Set([...picturesOf(blocks).map(({ src }) => src), cover]);
    const files = readdirSync(at('img', id)).map((name) => `img/${id}/${name}`);
    expect([...named].sort()).toEqual(files.sort());
    expect(files.filter((path) => statSync(at(path)).size > EBOOK_PDF_MAX_IMAGE)).toEqual([]);
  });

  test('it is spelled right', () => {
    expect(unknownWords(texts.join('\n').replaceAll(PRODUCT_MARK, 'X'), id)).toEqual([]);
  });
});

test('the 300 example titles keep their rules', () => {
  const genres = readTitleExamples();
  const all = genres.flatMap(({ examples }) => examples);
  expect(new Set(all.map((example) => example.replace(/[^\p{L}\d]/gu, ''))).size).toBe(300);
  const broken = genres.flatMap(({ words, examples }) =>
    examples.filter(
      (example, frame) =>
        example.split(' / ').length !== 2 ||
        example.length > 40 ||
        !words.some((word) => example.includes(word)) ||
        (frame === 0 && !example.endsWith('?')) ||
        (frame === 2 && !/\d/.test(example)),
    ),
  );
  expect(broken).toEqual([]);
});

test('no long sentence stands twice, apart from the fixed notices', () => {
  const notices = readFileSync(at('testing', 'notices.txt'), 'utf8');
  const sentences = books
    .flatMap(({ texts }) => texts.join('\n').split('\n'))
    .filter((line) => !line.includes(']('))
    .flatMap((line) => line.replace(/\[\^\d+\]/g, '').split(/(?<=[.?]) |\|/))
    .map((sentence) => sentence.replace(/^[>\-\d. [\]]+/, '').trim())
    .filter((sentence) => sentence.length >= LONG_SENTENCE && !notices.includes(sentence));
  expect(sentences.filter((sentence, place) => sentences.indexOf(sentence) < place)).toEqual([]);
});

test.each([false, true])(
  'the guide names only controls that are there, in right words (church: %s)',
  (church) => {
    const isLabel = readAppLabels({ church });
    const articles = guideArticles({ tips: [], news: [], church });
    const text = articles.flatMap(({ title, summary, steps }) => [title, summary, ...steps]).join('\n');
    expect(controlsIn(text).filter((label) => !isLabel(label))).toEqual([]);
    expect(unknownWords(`${text} 됬어요`)).toEqual(['됬어요']);
  },
);
