// Draws a chapter and the table of contents as markup, both for the reader and for print.
import { escapeHtml } from '#shared/html.ts';
import type { Ebook, Language, PictureUrls } from '../catalog.ts';
import type { EbookChapter } from '../chapter/chapter-types.ts';
import { bareHtml } from '../chapter/inline.ts';
import { EBOOK_COPY } from '../ko-ebooks.ts';
import { tag } from './figure-text.ts';
import { chapterNoText, chapterSlug } from './names.ts';
import { pictureHtml } from './pictures.ts';
import { each, renderEbookBlock } from './render-block.ts';

const MAP_ENTRIES = 3;

const slugAt = ({ chapters }: Ebook, no: number) => chapterSlug(chapters[no] ?? `n${no}`);
/**
 * A printed book is a single document in which every chapter has its own source number 1, so the links get the
 * chapter's name.
 */
const ownNotes = (html: string, slug: string) => html.replace(/(?<=href="#)(?=src-\d)/g, `${slug}-`);

/** Returns an empty string for a chapter without a promise. */
export function renderPromisePage(book: Ebook, { blocks }: EbookChapter, urls: PictureUrls): string {
  const promise = blocks.find((block) => block.kind === 'promise');
  if (!promise) return '';
  const parts = promise.blocks.map((block) => {
    if (block.kind === 'image')
      return tag('figure', { class: 'eb-promise-fig' }, pictureHtml(block.images[0]!, urls, 'promise'));
    if (block.kind !== 'list') return renderEbookBlock(block, { slug: 'promise', accent: book.accent, urls });
    const items = block.items.map(
      (html, place) =>
        tag('span', { class: 'eb-promise-no' }, chapterNoText(place + 1)) +
        tag('span', { class: 'eb-promise-text' }, html),
    );
    return tag('ol', { class: 'eb-promise-list' }, each('li', items));
  });
  const head =
    tag('p', { class: 'eb-promise-kicker' }, EBOOK_COPY.promise) +
    tag('p', { class: 'eb-promise-title' }, escapeHtml(promise.title));
  return tag('div', { class: 'eb-promise' }, head + parts.join(''));
}

function renderHeader(book: Ebook, no: number, { title, blocks }: EbookChapter, urls: PictureUrls): string {
  const progress = Math.round((no / Math.max(1, book.chapters.length - 1)) * 100);
  const badge = tag('span', { class: 'eb-ch-no', style: `--eb-progress:${progress}%` }, chapterNoText(no));
  const links = blocks
    .filter((block) => block.kind === 'h2')
    .slice(0, MAP_ENTRIES)
    .map(({ id, html }) => tag('a', { href: `#${slugAt(book, no)}-${id}` }, bareHtml(html)));
  const map = no > 0 && links.length > 0 ? tag('ol', { class: 'eb-ch-map' }, each('li', links)) : '';
  const name = (no > 0 ? badge : '') + tag('h1', {}, escapeHtml(title));
  const [opener] = blocks;
  if (opener?.kind !== 'opener')
    return tag('header', { class: no > 0 ? 'eb-ch-head' : 'eb-ch-head eb-ch-head-intro' }, name + map);
  const { image, html } = opener;
  const parts = [
    tag('figure', { class: 'eb-open-fig' }, pictureHtml(image, urls, 'open')),
    tag('div', { class: 'eb-open-text' }, name + tag('p', { class: 'eb-open-lead' }, html)),
    map,
    tag('p', { class: 'eb-open-credit' }, escapeHtml(`${image.caption} · ${image.credit}`)),
  ];
  return tag('header', { class: 'eb-ch-head eb-ch-open' }, parts.join(''));
}

export function renderEbookChapter(
  book: Ebook,
  no: number,
  chapter: EbookChapter,
  urls: PictureUrls = {},
  { promise = true, small }: { promise?: boolean; small?: ReadonlySet<string> } = {},
): string {
  const slug = slugAt(book, no);
  const texts = chapter.blocks.map((block) =>
    renderEbookBlock(block, { slug, accent: book.accent, urls, small }),
  );
  const parts = [
    promise ? renderPromisePage(book, chapter, urls) : '',
    renderHeader(book, no, chapter, urls),
    ...texts,
  ];
  const kind = chapter.blocks[0]?.kind === 'opener' ? 'eb-chapter eb-chapter-open' : 'eb-chapter';
  return tag('section', { class: kind, id: `ch-${slug}` }, ownNotes(parts.join(''), slug));
}

/**
 * Returns markup for the line below a title in the contents: the opener's line, or else the first sentence of the
 * chapter's aim.
 */
export function chapterLead({ blocks }: EbookChapter): string {
  const lead = blocks.find(({ kind }) => kind === 'opener') ?? aimOf(blocks);
  return lead && 'html' in lead ? bareHtml(lead.html).split(/(?<=요\.) /)[0]! : '';
}

function aimOf(blocks: EbookChapter['blocks']) {
  for (const block of blocks) if (block.kind === 'box' && block.tone === 'goal') return block.blocks[0];
  return undefined;
}

interface ContentsEntry {
  id: string;
  title: string;
  /** The result of `chapterLead`. */
  lead: string;
}

export function renderEbookContents(
  book: Ebook,
  language: Language,
  entries: readonly (ContentsEntry | null)[],
) {
  const items = book.chapters.map((_, no) => {
    const entry = entries[no];
    const number = tag('span', { class: 'eb-toc-no' }, no > 0 ? chapterNoText(no) : '');
    if (!entry)
      return tag(
        'li',
        { class: 'eb-toc-off' },
        number + tag('span', { class: 'eb-toc-soon' }, EBOOK_COPY.soon),
      );
    const name = tag('a', { href: `#ch-${chapterSlug(entry.id)}` }, escapeHtml(entry.title));
    const lead = tag('span', { class: 'eb-toc-lead' }, entry.lead);
    return tag('li', {}, number + (entry.lead ? tag('span', { class: 'eb-toc-name' }, name + lead) : name));
  });
  const head =
    tag('h2', {}, EBOOK_COPY.toc) + tag('p', { class: 'eb-toc-book' }, escapeHtml(book.title[language]));
  return tag('nav', { class: 'eb-toc', 'aria-label': EBOOK_COPY.toc }, head + tag('ol', {}, items.join('')));
}
