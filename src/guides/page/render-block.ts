import { escapeHtml } from '#shared/html.ts';
import type { PictureUrls } from '../catalog.ts';
import type { BoxTone, EbookBlock } from '../chapter/chapter-types.ts';
import { SOURCES_HEADING } from '../chapter/parse-chapter.ts';
import { EBOOK_COPY } from '../ko-ebooks.ts';
import { tag } from './figure-text.ts';
import { renderFigure } from './figures.ts';
import { accentShades } from './names.ts';
import { renderImageFigure } from './pictures.ts';

interface BlockPlace {
  slug: string;
  accent: string;
  urls: PictureUrls;
  small?: ReadonlySet<string>;
}

const RING = 'M12 3a9 9 0 1 0 0 18a9 9 0 0 0 0-18';
/** Paths on a grid of 24 units. */
const ICONS: Record<BoxTone, string> = {
  goal: 'M5 21V4h13l-3 4.5l3 4.5H5',
  note: `${RING}M12 11v5M12 8v0`,
  warn: 'M12 4L2.5 20h19zM12 10v4M12 17v0',
  case: 'M4 5h16v11h-9l-4 4v-4H4z',
  try: `${RING}M10 8.5v7l5.5-3.5z`,
  number: 'M5 20v-7M12 20V5M19 20V10',
  check: 'M4 4h16v16H4zM8 12l3 3l5-6',
};

export const each = (name: string, items: readonly string[]) =>
  items.map((html) => tag(name, {}, html)).join('');

export function renderEbookBlock(block: EbookBlock, place: BlockPlace): string {
  const { slug, accent, urls, small } = place;
  switch (block.kind) {
    case 'h2':
      return tag('h2', { id: `${slug}-${block.id}` }, block.html);
    case 'h3':
    case 'p':
      return tag(block.kind, {}, block.html);
    case 'list':
      return tag(block.ordered ? 'ol' : 'ul', { class: 'eb-list' }, each('li', block.items));
    case 'check': {
      const items = block.items.map((html) => tag('span', { class: 'eb-tick' }) + tag('span', {}, html));
      return tag('ul', { class: 'eb-check' }, each('li', items));
    }
    case 'box': {
      const icon = tag(
        'svg',
        { class: 'eb-note-icon', viewBox: '0 0 24 24', 'aria-hidden': 'true' },
        tag('path', { d: ICONS[block.tone] }),
      );
      const title = tag('p', { class: 'eb-note-title' }, icon + tag('span', {}, escapeHtml(block.title)));
      const inner = block.blocks.map((inside) => renderEbookBlock(inside, place)).join('');
      return tag('div', { class: `eb-note eb-note-${block.tone}` }, title + inner);
    }
    case 'table': {
      const head = tag('thead', {}, tag('tr', {}, each('th', block.head)));
      const rows = block.rows.map((cells) => each('td', cells));
      return tag('div', { class: 'eb-table' }, tag('table', {}, head + tag('tbody', {}, each('tr', rows))));
    }
    case 'figure':
      return renderFigure(block.figure, accentShades(accent));
    case 'image': {
      const figures = block.images.map((image) => renderImageFigure(image, urls, small));
      return tag('div', { class: figures.length > 1 ? 'eb-shot eb-shot-pair' : 'eb-shot' }, figures.join(''));
    }
    case 'sources': {
      const items = block.items.map(({ n, html, date }) => {
        const checked = tag('span', { class: 'eb-checked' }, `· ${EBOOK_COPY.checked(date)}`);
        return tag('li', { id: `${slug}-src-${n}` }, `${html} ${checked}`);
      });
      return tag(
        'div',
        { class: 'eb-sources' },
        tag('h2', {}, SOURCES_HEADING) + tag('ol', {}, items.join('')),
      );
    }
    default:
      // Returns nothing, because the opener and the promise are drawn before the text.
      return '';
  }
}
