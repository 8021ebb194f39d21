/**
 * Draws the boxes behind a title's rows as shapes. The renderer's own boxes overlap: two translucent ones show a darker
 * stripe between rows and around coloured words, and an opaque one covers the letters above it. Here each row has one
 * box that ends where the next begins, and all boxes lie below the letters.
 */

import { dialogueLine } from '#ass/ass-text.ts';
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
import { drawnRows, titleLinesOf } from '../titles/title-block.ts';
import { getTitleAnchorX, getTitleRowY, wholeClip } from '../titles/title-events.ts';
import { lineWidth } from '../titles/title-fit.ts';
import { tallestWord } from '../titles/title-rows.ts';
import type { DocumentContext } from './context.ts';
import type { SettledTitle } from './title-place.ts';

interface RowBox {
  left: number;
  right: number;
  top: number;
  bottom: number;
  padding: number;
  /** An ASS style colour. */
  colour: string;
}

/** The title lines whose boxes are drawn as shapes. They need a font whose words can be measured. */
export function drawnBoxLines({ style, look, title, texts, drawn, measures }: SettledTitle): TitleLine[] {
  if (title.mode !== 'fixed') return [];
  const lines = titleLinesOf(style);
  const rows = drawn.flatMap((line) => drawnRows(lines[TITLE_LINES.indexOf(line)]!));
  const coloured = drawn.some(
    (line) => splitEmphasisSpans(texts[line], title.emphasisKeywords, 'title').length > 1,
  );
  // A single row in one colour has no box next to it, so the renderer's own box is fine.
  if (rows.length < 2 && !coloured) return [];
  return drawn.filter((line) => look.lines[line].borderStyle === 3 && measures[line]);
}

function rowBoxes(line: TitleLine, settled: SettledTitle, { playRes }: DocumentContext): RowBox[] {
  const { title, style, look, texts, measures } = settled;
  const { outline, outlineColour } = look.lines[line];
  const placed = titleLinesOf(style)[TITLE_LINES.indexOf(line)]!;
  const x = getTitleAnchorX(style, playRes);
  // Many fonts have their letters above the middle of the row.
  const { top: inkTop, bottom: inkBottom } = measures[line]!.ink ?? { top: 0, bottom: 1 };
  const shift = Math.round(((inkTop + inkBottom - 1) / 2) * placed.size);
  return drawnRows(placed, texts[line]).map(({ text, marginV }) => {
    const width = lineWidth({ ...measures[line]!, text }, placed.size, look.decor.spacing);
    const left = x - width * ({ 7: 0, 9: 1 }[style.alignment] ?? 0.5);
    const top = getTitleRowY(marginV, playRes) + shift;
    return {
      left: Math.floor(left - outline),
      right: Math.ceil(left + width + outline),
      top,
      bottom: top + placed.size * tallestWord(text, title.emphasisKeywords),
      padding: outline,
      colour: outlineColour,
    };
  });
}

export function titleBoxEvents(
  lines: readonly TitleLine[],
  settled: SettledTitle,
  document: DocumentContext,
): string[] {
  const rows = lines.flatMap((line) => rowBoxes(line, settled, document));
  const { shadow, backColour } = settled.look.base;
  /** The height at which two overlapping boxes meet: the middle between their rows. */
  const seam = (upper: RowBox, lower: RowBox) => Math.round((upper.bottom + lower.top) / 2);

  /** Rows of the same colour are joined to one shape, so that no edge between them is visible. */
  const shapes = new Map<string, string[]>();
  for (const [index, row] of rows.entries()) {
    const above = rows[index - 1];
    const below = rows[index + 1];
    const top = Math.max(row.top - row.padding, above ? seam(above, row) : 0);
    // Boxes of different colours overlap by 2 pixels, since the video could shine through between them on a smaller
    // frame.
    const overlap = below && below.colour !== row.colour ? 2 : 0;
    const end = Math.round(row.bottom + row.padding);
    const bottom = below ? Math.min(end, seam(row, below) + overlap) : end;
    const path = `m ${row.left} ${top} l ${row.right} ${top} l ${row.right} ${bottom} l ${row.left} ${bottom}`;
    shapes.set(row.colour, [...(shapes.get(row.colour) ?? []), path]);
  }
  const colourTags = (name: 1 | 4, colour: string) =>
    `\\${name}c&H${colour.slice(-6)}&\\${name}a&H${colour.slice(2, 4)}&`;
  const shadowTags = shadow > 0 ? `\\shad${shadow}${colourTags(4, backColour)}` : '';
  return [...shapes].map(([colour, paths]) =>
    dialogueLine({
      layer: 0,
      ...wholeClip(document.duration),
      style: 'TitleTopBar',
      text: `{\\an7\\pos(0,0)${colourTags(1, colour)}${shadowTags}\\p1}${paths.join(' ')}{\\p0}`,
    }),
  );
}
