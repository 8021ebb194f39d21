/**
 * Estimates the size of a chat or a name tag, to place it before it is drawn. Sizes are shares of the frame's shorter
 * side.
 */

import type { Size } from '#shared/render/render-types.ts';
import { SAMPLE_NAME } from './info/ko-rows.ts';
import { chatTurns, wrapRows } from './kit/texts.ts';
import { infoEm } from './style/text.ts';

const SIDE = 1080;

export function chatCardSize(lines: readonly string[]): Size {
  const turns = chatTurns(lines);
  const height = turns.reduce((top, { mine, name, text }, index) => {
    const previous = turns[index - 1];
    const opensRun = previous?.mine !== mine || previous.name !== name;
    const gap = opensRun ? 26 : 10;
    const rows = Math.min(4, wrapRows(text, 620, (row) => 46 * infoEm(row)).length);
    const nameLine = opensRun && name ? 32 * 1.45 : 0;
    return top + (previous ? gap : 0) + nameLine + 46 + Math.max(0, rows - 1) * 46 * 1.34 + 40;
  }, 0);
  return { width: (900 + 14) / SIDE, height: height / SIDE };
}

/** `N` and `R` are the font sizes of name and role, `n` and `r` their widths. Without a role, `R` and `r` are 0. */
type TagShape = (texts: Record<'N' | 'R' | 'n' | 'r', number>) => [width: number, height: number];

const TWO_LINES: [nameSize: number, TagShape] = [
  68,
  ({ N, R, n, r }) => [Math.max(n, r) + 92, 1.2 * N + 1.34 * R + 48],
];
const TAGS: Record<string, typeof TWO_LINES> = {
  'nt-underline': [80, ({ N, R, n, r }) => [Math.max(n, r, 80), 1.2 * N + 11 + (R && 22 + 1.3 * R)]],
  'nt-tab': [66, ({ N, R, n, r }) => [Math.max(n + 76, R && r + 1.1 * R + 40), 1.56 * R + 1.5 * N]],
  'nt-tail': [62, ({ N, R, n, r }) => [Math.max(n, r) + 72, 30 + 1.22 * N + 1.36 * R + 40]],
  'nt-corner': [66, ({ N, R, n, r }) => [Math.max(n + 92, r + 6), 1.44 * N + (R && 14 + 1.3 * R)]],
  'nt-glass': [64, ({ N, R, n, r }) => [Math.max(n, r) + 96, 1.22 * N + 1.36 * R + 50]],
  'nt-hand': [84, ({ N, R, n, r }) => [Math.max(n, r, 100) + 12, 1.18 * N + 24 + (R && 34 + 1.3 * R)]],
};

function fitted(text: string, base: number): [size: number, width: number] {
  const em = Math.max(0.3, infoEm(text));
  const size = Math.min(base, 870 / em);
  return [size, size * em];
}

export function nameTagSize(template: string, [name, role]: readonly string[]): Size {
  const [nameSize, shape] = TAGS[template] ?? TWO_LINES;
  const [N, n] = fitted(name || SAMPLE_NAME, nameSize);
  const [R, r] = role ? fitted(role, 48) : [0, 0];
  const [width, height] = shape({ N, R, n, r });
  return { width: Math.min(0.9, width / SIDE), height: height / SIDE };
}

/** Converts one of these sizes to shares of a frame's width and height. */
export function sizeOnFrame({ width, height }: Size, frame: Size): Size {
  const side = Math.min(frame.width, frame.height);
  return { width: (width * side) / frame.width, height: (height * side) / frame.height };
}
