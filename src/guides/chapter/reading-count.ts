/*
 * Counts the characters of a chapter that are read as text, without white space. Blocks with
 * inline HTML are stripped of their elements first, while titles, captions and figures are counted
 * as plain text. Boxes and promises are counted by calling back into the sum over their inner
 * blocks.
 */
import type { EbookBlock, EbookFigure } from './chapter-types.ts';
import { bareHtml } from './inline.ts';

const textChars = (texts: readonly string[]) => texts.join('').replace(/\s/g, '').length;
/**
 * An escaped character counts as one: `&lt;b&gt;` is shortened to `&b&` and gives 3.
 */
const htmlChars = (html: string) => textChars([bareHtml(html).replace(/&[#\w]+;/g, '&')]);

function figureChars(figure: EbookFigure): number {
  switch (figure.type) {
    case 'bars':
      // The values and the unit of the bars aren't counted, unlike the values of a stat.
      return textChars([figure.title, ...figure.items.map(({ label }) => label)]);
    case 'flow':
      return textChars([figure.title, ...figure.steps]);
    case 'matrix':
      return textChars([figure.title, ...figure.x, ...figure.y, ...figure.cells]);
    case 'compare':
      return textChars([
        figure.title,
        ...[figure.left, figure.right].flatMap(({ head, items }) => [head, ...items]),
      ]);
    case 'stat':
      return textChars([
        figure.title,
        ...figure.items.map(({ value, label }) => value + label),
        figure.note ?? '',
      ]);
  }
}

function blockChars(block: EbookBlock): number {
  switch (block.kind) {
    case 'list':
    case 'check':
      return htmlChars(block.items.join(''));
    case 'box':
    case 'promise':
      // The title of a box is never rendered as inline HTML, so it must not be stripped like HTML.
      return textChars([block.title]) + readingCount(block.blocks);
    case 'table':
      return htmlChars([block.head, ...block.rows].flat().join(''));
    case 'figure':
      return figureChars(block.figure);
    case 'image':
      return textChars(block.images.map(({ caption }) => caption));
    case 'sources':
      return 0;
    case 'opener':
      return htmlChars(block.html) + textChars([block.image.caption]);
    // Headings and paragraphs, which all have `html`.
    default:
      return htmlChars(block.html);
  }
}

export const readingCount = (blocks: readonly EbookBlock[]): number =>
  blocks.reduce((sum, block) => sum + blockChars(block), 0);
