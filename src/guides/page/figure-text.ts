// Breaks lines for SVG, which can't do it itself. Widths are in characters, and a Korean syllable counts as one.
import { escapeHtml } from '#shared/html.ts';
import { roundTo } from '#shared/numbers.ts';

/** Units of the drawing: width of every figure, width of a character, height of a line, and size of small text. */
export const W = 320;
export const C = 7.6;
export const L = 11.5;
export const S = 7;
const BASE_SIZE = 8.4;

const widthOf = (letter: string) => {
  if (letter > '\u2000') return 1;
  return /[ .,:;'!|()[\]il·]/.test(letter) ? 0.34 : /[A-Z%mw#@]/.test(letter) ? 0.8 : 0.66;
};
const measure = (text: string) => [...text].reduce((sum, letter) => sum + widthOf(letter), 0);

/** Returns the beginning of a text that fits, but at least one character. */
function frontOf(text: string, width: number): string {
  let front = '';
  for (const letter of text) {
    if (front && measure(front + letter) > width) break;
    front += letter;
  }
  return front;
}

export function wrapFigureText(text: string, width: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (let rest of text.split(/\s+/)) {
    while (rest && measure(rest) > width) {
      if (line) lines.push(line);
      line = '';
      const front = frontOf(rest, width);
      lines.push(front);
      rest = rest.slice(front.length);
    }
    if (!rest) continue;
    const joined = line ? `${line} ${rest}` : rest;
    if (measure(joined) <= width) line = joined;
    else {
      lines.push(line);
      line = rest;
    }
  }
  return line || lines.length === 0 ? [...lines, line] : lines;
}

/** Breaks a text into lines, and cuts it off after this many. */
export function wrapWithin(text: string, width: number, most: number): string[] {
  const lines = wrapFigureText(text, width);
  if (lines.length <= most) return lines;
  return [...lines.slice(0, most - 1), `${frontOf(lines[most - 1]!, width - 1)}…`];
}

export type Marks = Record<string, string | number | false | undefined>;

/** Leaves out attributes whose value is false. `inner` is markup. */
export function tag(name: string, marks: Marks, inner = ''): string {
  const written = Object.entries(marks).map(([key, value]) => {
    if (value === false || value === undefined) return '';
    return ` ${key}="${typeof value === 'number' ? roundTo(value, 2) : escapeHtml(value)}"`;
  });
  return `<${name}${written.join('')}>${inner}</${name}>`;
}

export const textLines = (x: number, y: number, lines: readonly string[], marks: Marks = {}) =>
  tag('text', marks, lines.map((line, at) => tag('tspan', { x, y: y + at * L }, escapeHtml(line))).join(''));

export const captionOf = (title: string) => tag('figcaption', {}, escapeHtml(title));

export function figureFrame(kind: string, height: number, body: string[], title: string, marks: Marks = {}) {
  const box = { viewBox: `0 0 ${W} ${roundTo(height, 2)}`, 'font-size': BASE_SIZE, fill: '#1c2333' };
  const drawing = tag('svg', { class: 'eb-fig-svg', ...box }, body.join(''));
  return tag('figure', { class: 'eb-fig', 'data-kind': kind, ...marks }, captionOf(title) + drawing);
}
