// Draws the figures of a chapter. The parser has already checked them.
import { escapeHtml } from '#shared/html.ts';
import { roundTo } from '#shared/numbers.ts';
import type { EbookFigure, FigureOf } from '../chapter/chapter-types.ts';
import {
  C,
  captionOf,
  figureFrame,
  L,
  type Marks,
  S,
  tag,
  textLines,
  W,
  wrapFigureText,
  wrapWithin,
} from './figure-text.ts';
import { chapterNoText, type Shades } from './names.ts';

const MUTED = '#59647a';
const RULE = '#cdd4df';
const BOX_FILL = '#f4f6f9';

const rect = (x: number, y: number, width: number, height: number, rx: number, marks: Marks) =>
  tag('rect', { x, y, width, height, rx, ...marks });

/**
 * `tag` rounds numbers but not text, so long decimals inside the path are shortened here.
 */
const stroke = (path: string, ink: string, width: number) =>
  tag('path', {
    d: path.replace(/\d+\.\d{3,}/g, (number) => String(roundTo(Number(number), 2))),
    fill: 'none',
    stroke: ink,
    'stroke-width': width,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
  });

/** Returns the first baseline for lines that are centred vertically around `middle`. */
const around = (middle: number, lines: readonly string[]) => middle - ((lines.length - 1) * L) / 2 + 3;
/**
 * Gives at least 1, so a row keeps its height even when a side has no text.
 */
const mostLines = (texts: readonly (readonly string[] | undefined)[]) =>
  Math.max(1, ...texts.map((lines) => lines?.length ?? 0));
const marked = ({ ink, tint }: Shades) => ({ fill: tint, stroke: ink, 'stroke-width': 1.2 });

function renderBarsFigure({ title, items, unit = '', note }: FigureOf<'bars'>, { ink }: Shades): string {
  const axis = 112;
  // The largest absolute value fills the scale. When all values are 0, the 1 avoids a division by
  // zero.
  const top = Math.max(...items.map(({ value }) => Math.abs(value))) || 1;
  let y = 4;
  const rows = items.flatMap(({ label, value }, place) => {
    // Labels get 104 of the 112 units before the axis, about 13.7 characters a line.
    const lines = wrapWithin(label, 104 / C, 2);
    const height = Math.max(lines.length * L, 12) + 8;
    const middle = y + height / 2;
    // The longest bar takes 320 - 112 - 46 = 162 units, and the 46 are left for the value behind
    // it. The minimum keeps a bar for 0 visible. A negative value is as long as its positive
    // counterpart, and only the text shows the sign.
    const length = Math.max((Math.abs(value) / top) * (W - axis - 46), 1.2);
    const isNoted = note === place;
    y += height;
    return [
      textLines(0, around(middle, lines), lines, isNoted ? { 'font-weight': 600 } : { fill: MUTED }),
      rect(axis, middle - 4.5, length, 9, 1.5, { class: 'eb-bar', fill: isNoted ? ink : '#b9c3d3' }),
      textLines(axis + length + 4, middle + 3, [`${value}${unit}`], {
        'font-weight': 600,
        fill: isNoted && ink,
      }),
    ];
  });
  return figureFrame('bars', y + 6, [stroke(`M${axis} 2V${y + 2}`, RULE, 1), ...rows], title);
}

function renderFlowFigure({ title, steps }: FigureOf<'flow'>, shades: Shades): string {
  // Up to six steps stand in one row. Longer flows are split into two, with the larger half on
  // top: 7 steps give 4 columns, and the second row holds 3.
  const columns = steps.length <= 6 ? steps.length : Math.ceil(steps.length / 2);
  const rows = Math.ceil(steps.length / columns);
  const w = (W - (columns - 1) * 14) / columns;
  const texts = steps.map((step) => wrapWithin(step, (w - 10) / C, 4));
  // All boxes share the height of the longest text, which keeps the rows and arrows aligned. With
  // two lines it is 2 * 11.5 + 24 = 47.
  const h = mostLines(texts) * L + 24;
  const body = texts.flatMap((lines, place) => {
    const column = place % columns;
    const [x, y] = [column * (w + 14), 2 + Math.floor(place / columns) * (h + 22)];
    const isLast = place === steps.length - 1;
    // Inside a row the arrow crosses the gap of 14 to the next box. At the end of a row it runs
    // down into the gap of 22, back to the middle of the first column, and down to the next row.
    const arrow =
      column < columns - 1
        ? `M${x + w + 3} ${y + h / 2}h8 m-3.5 -3.5 l3.5 3.5 l-3.5 3.5`
        : `M${x + w / 2} ${y + h + 3}V${y + h + 11}H${w / 2}V${y + h + 19} m-3.5 -3.5 l3.5 3.5 l3.5 -3.5`;
    const number = { 'font-size': S, 'font-weight': 700, fill: shades.ink };
    return [
      rect(x, y, w, h, 5, isLast ? marked(shades) : { fill: BOX_FILL, stroke: RULE, 'stroke-width': 0.8 }),
      textLines(x + 6, y + 11, [chapterNoText(place + 1)], number),
      textLines(x + 6, y + 24, lines, { 'font-weight': isLast && 600 }),
      isLast ? '' : stroke(arrow, MUTED, 1.1),
    ];
  });
  return figureFrame('flow', 4 + rows * h + (rows - 1) * 22, body, title, { 'data-rows': rows });
}

function renderMatrixFigure({ title, x, y, cells }: FigureOf<'matrix'>, shades: Shades): string {
  // 26 units on the left are for the vertical axis and its labels, and 6 separate the columns, so
  // each cell is 144 wide.
  const w = (W - 26 - 6) / 2;
  const texts = cells.map((cell) => wrapFigureText(cell, (w - 16) / C));
  // Cells aren't cut off. Each row grows with its longer text instead, and everything below is
  // placed from these heights.
  const heights = [0, 2].map((from) => Math.max(56, mostLines(texts.slice(from, from + 2)) * L + 20));
  const [lefts, tops] = [
    [26, 26 + w + 6],
    [2, 2 + heights[0]! + 6],
  ];
  const foot = tops[1]! + heights[1]!;
  const label = { 'text-anchor': 'middle', 'font-size': S, fill: MUTED };
  const body = [
    ...texts.flatMap((lines, place) => {
      // Cells are listed row by row from the top left: place 2 gives column 0 and row 1.
      const [left, top, height] = [lefts[place % 2]!, tops[place >> 1]!, heights[place >> 1]!];
      // Place 1 is the top right cell, where the second label of both axes meets. `y` is listed
      // from bottom to top, so its labels are read in reverse below.
      const isBest = place === 1;
      return [
        rect(left, top, w, height, 5, isBest ? marked(shades) : { fill: BOX_FILL }),
        textLines(left + 8, around(top + height / 2, lines), lines, { 'font-weight': isBest && 600 }),
      ];
    }),
    stroke(`M10 ${foot}V6 m-3 3.5 l3 -3.5 l3 3.5`, MUTED, 1),
    stroke(`M26 ${foot + 8}H${W - 4} m-3.5 -3 l3.5 3 l-3.5 3`, MUTED, 1),
    ...heights.map((height, row) =>
      textLines(0, 0, wrapWithin(y[1 - row]!, (height + 6) / S, 1), {
        transform: `translate(5 ${tops[row]! + height / 2}) rotate(-90)`,
        dy: -1,
        ...label,
      }),
    ),
    ...lefts.map((left, column) =>
      textLines(left + w / 2, foot + 20, wrapWithin(x[column]!, w / S, 1), label),
    ),
  ];
  // The labels of the horizontal axis have their baseline at `foot + 20`, so the height must go
  // beyond that.
  return figureFrame('matrix', foot + 24, body, title);
}

function renderCompareFigure({ title, left, right }: FigureOf<'compare'>, { ink, tint }: Shades): string {
  const w = (W - 10) / 2;
  // Passes undefined on for a side that has run out of items, so that its half of the row stays
  // empty.
  const linesOf = (item?: string) => (item === undefined ? undefined : wrapFigureText(item, (w - 26) / C));
  const head = (x: number, text: string, fill: string) =>
    textLines(x, 13.6, wrapWithin(text, (w - 20) / C, 1), { 'font-weight': 700, fill });
  const body = [
    rect(0, 0, w, 20, 4, { fill: '#e6ebf2' }),
    rect(w + 10, 0, w, 20, 4, { fill: ink }),
    head(10, left.head, MUTED),
    head(w + 20, right.head, '#ffffff'),
  ];
  let y = 26;
  for (let row = 0; row < Math.max(left.items.length, right.items.length); row += 1) {
    const [worse, better] = [linesOf(left.items[row]), linesOf(right.items[row])];
    // Both sides of a row share the height of the longer text, so the items stay level: two lines
    // take 2 * 11.5 + 8 = 31.
    const height = mostLines([worse, better]) * L + 8;
    if (row > 0) body.push(stroke(`M0 ${y - 3}H${W}`, RULE, 0.6));
    if (worse)
      body.push(stroke(`M8 ${y + 6}h6`, '#9aa5b8', 1.4), textLines(22, y + 9, worse, { fill: MUTED }));
    if (better) {
      // SVG paints in order, so the tinted background has to come before the tick and the text.
      body.push(
        rect(w + 14, y + 0.5, w - 4, height - 5, 3, { fill: tint }),
        stroke(`M${w + 18} ${y + 6.2}l2.4 2.4l4.4 -5`, ink, 1.5),
        textLines(w + 32, y + 9, better),
      );
    }
    y += height;
  }
  return figureFrame('compare', y + 2, body, title);
}

/**
 * Built from HTML elements instead of SVG, so the browser breaks the lines and no widths are
 * measured. `data-n` passes on the number of cells.
 */
function renderStatGrid({ items, note }: FigureOf<'stat'>): string {
  const line = (name: string, text: string) => tag('p', { class: `eb-stat-${name}` }, escapeHtml(text));
  const cells = items.map(({ value, label }) =>
    tag('div', { class: 'eb-stat-cell' }, line('value', value) + line('label', label)),
  );
  const grid = tag(
    'div',
    { class: 'eb-stat-grid', 'data-kind': 'stat', 'data-n': items.length },
    cells.join(''),
  );
  return grid + (note ? line('note', note) : '');
}

export function renderFigure(figure: EbookFigure, shades: Shades): string {
  switch (figure.type) {
    case 'bars':
      return renderBarsFigure(figure, shades);
    case 'flow':
      return renderFlowFigure(figure, shades);
    case 'matrix':
      return renderMatrixFigure(figure, shades);
    case 'compare':
      return renderCompareFigure(figure, shades);
    case 'stat':
      // A stat has no drawing, so it gets its own `figure` element here instead of `figureFrame`,
      // and the shades aren't used.
      return tag('figure', { class: 'eb-stat' }, captionOf(figure.title) + renderStatGrid(figure));
  }
}
