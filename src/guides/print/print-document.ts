// Builds a whole book as one document, which the core prints. Chapters that are null are left out.
import { escapeHtml } from '#shared/html.ts';
import { ART_CREDIT, type Ebook, type Language, type PictureUrls } from '../catalog.ts';
import { allBlocks, type EbookChapter, picturesOf } from '../chapter/chapter-types.ts';
import { ebookCoverHtml } from '../page/cover.ts';
import { tag } from '../page/figure-text.ts';
import { chapterSlug, ebookAccentVars } from '../page/names.ts';
import {
  chapterLead,
  renderEbookChapter,
  renderEbookContents,
  renderPromisePage,
} from '../page/render-chapter.ts';

type Chapters = readonly (EbookChapter | null)[];

/** Longest side in pixels of a drawn scene, which is printed at most 64 mm high. */
export const EBOOK_ART_LONG_SIDE = 1100;

/** Footers don't load fonts themselves, so some text on the first page must use them. */
const EBOOK_COVER_PREFIX =
  '<div class="eb-font-warm" aria-hidden="true"><span>가</span><i class="eb-warm-serif">가</i></div>';

/**
 * Returns the pictures to print as JPEG, which a PDF includes unchanged. Each has its longest side in pixels, or 0 for
 * its original size.
 */
export function ebookImagePlan({ cover }: Ebook, chapters: Chapters): Map<string, number> {
  const blocks = chapters.flatMap((chapter) => chapter?.blocks ?? []);
  const plan = new Map<string, number>();
  for (const { src, credit } of picturesOf(blocks))
    if (credit === ART_CREDIT) plan.set(src, EBOOK_ART_LONG_SIDE);
  const large = allBlocks(blocks).filter(({ kind }) => kind === 'opener' || kind === 'promise');
  for (const { src } of picturesOf(large)) plan.set(src, 0);
  plan.set(cover, 0);
  return plan;
}

const cssString = (text: string) =>
  `"${text.replace(/["\\<\n\r\f]/g, (letter) => `\\${letter.charCodeAt(0).toString(16)} `)}"`;

const FOOTER =
  "font-family:'Pretendard',sans-serif;font-size:6.8pt;font-weight:400;color:#7a8499;letter-spacing:0.02em;" +
  'vertical-align:top;padding-top:8mm';
const EM_SPACE = '\u2003';
const footer = (side: string, content: string) => `@bottom-${side}{content:${content};${FOOTER}}`;
const NO_FOOTER = '@bottom-left{content:none}@bottom-right{content:none}';

function ebookPageCss(book: Ebook, language: Language, chapters: Chapters): string {
  const bookFooter = footer('left', `counter(page) ${cssString(EM_SPACE + book.title[language])}`);
  return [
    '@page{size:148mm 210mm;margin:18mm 18mm 20mm 20mm}',
    `@page :left{margin:18mm 20mm 20mm 18mm;${bookFooter}}`,
    `@page :right{margin:18mm 18mm 20mm 20mm;${footer('right', 'counter(page)')}}`,
    ...['cover', 'front', 'opener', 'promise'].map(
      (name) => `@page ${name}{${name === 'front' ? '' : 'margin:0;'}${NO_FOOTER}}`,
    ),
    '.eb-font-warm{position:absolute;left:-300mm;top:0;font-size:4pt}',
    '.eb-font-warm span{font-family:var(--eb-font)}',
    '.eb-font-warm .eb-warm-serif{font-family:var(--eb-serif);font-style:normal}',
    ...book.chapters.flatMap((id, no) => {
      const [name, chapter] = [`ch-${chapterSlug(id)}`, chapters[no]];
      if (!chapter) return [];
      const chapterFooter = footer('right', `${cssString(chapter.title + EM_SPACE)} counter(page)`);
      return [`#${name}{page:${name}}`, `@page ${name}:right{${chapterFooter}}`];
    }),
  ].join('\n');
}

export function ebookPrintHtml(
  book: Ebook,
  language: Language,
  chapters: Chapters,
  stylesheet: string,
  urls: PictureUrls = {},
  small?: ReadonlySet<string>,
): string {
  const head = [
    '<meta charset="utf-8">',
    tag('title', {}, escapeHtml(book.title[language])),
    tag('style', {}, stylesheet.replace(/<\/(?=style)/gi, '<\\/')),
    tag('style', {}, ebookPageCss(book, language, chapters)),
  ];
  const promise = chapters[0] && renderPromisePage(book, chapters[0], urls);
  const entries = book.chapters.map((id, no) => {
    const chapter = chapters[no];
    return chapter ? { id, title: chapter.title, lead: chapterLead(chapter) } : null;
  });
  const texts = chapters.map((chapter, no) =>
    chapter ? renderEbookChapter(book, no, chapter, urls, { promise: false, small }) : '',
  );
  const body = [
    tag('section', { class: 'eb-cover-page' }, EBOOK_COVER_PREFIX + ebookCoverHtml(book, language, urls)),
    promise ? tag('div', { class: 'eb-page eb-promise-page' }, promise) : '',
    tag('section', { class: 'eb-front eb-page' }, renderEbookContents(book, language, entries)),
    tag('div', { class: 'eb-page eb-body' }, texts.join('')),
  ];
  const style = Object.entries(ebookAccentVars(book.accent)).map((pair) => pair.join(':'));
  const parts =
    tag('head', {}, head.join('')) +
    tag('body', { class: 'eb-print', style: style.join(';') }, body.join(''));
  return `<!doctype html>${tag('html', { lang: language }, parts)}`;
}
