/**
 * Finds texts that libass draws outside the frame, outside their plate, or over each other. Every event gets its own
 * colour and loses outline, shadow and blur, so that one render shows the letters and shapes of each.
 */

import type { PlayRes } from '#shared/render/caption-types.ts';
import type { Bitmap } from '#subtitles/testing/two-renderers.ts';
import type { Extent } from '../kit/paths.ts';
import { type ReadEvent, readEvent } from '../kit/read-events.ts';
import { documentOf } from './cases.ts';

/** The test picture has this share of the frame's size. */
export const INK_SCALE = 0.5;
/** Pixels of the test picture. */
const SLACK = 2;
/** More transparent shapes are shadows, faded copies or highlights. */
const MAX_TRANSPARENCY = 0xa0;
/** A stroke with at least this transparency that isn't higher than its text only marks the text and is no plate. */
const HIGHLIGHTER_TRANSPARENCY = 0x70;

export interface InkFault {
  kind: 'frame' | 'plate' | 'overlap';
  text: string;
}

interface Ink extends Extent {
  event: ReadEvent;
  bitmaps: Bitmap[];
}

const SOFT = /\\blur(?:[4-9]|\d\d)(?!.*\\blur0\))/;
const DRESSING = /\\(?:[134]?c&H\w+&|(?:blur|[xy]?bord|[xy]?shad)-?[\d.]+)/g;

function marked(line: string, index: number): string {
  const mark = `\\1c&H${index.toString(16).padStart(4, '0')}00&\\3c&HFFFFFF&`;
  return line.replace(DRESSING, '').replace('{', `{${mark}`);
}

function covers({ bitmaps }: Ink, x: number, y: number): boolean {
  return bitmaps.some(
    ({ left, top, w, h, stride, cover }) =>
      x >= left && x < left + w && y >= top && y < top + h && cover[(y - top) * stride + x - left]! > 127,
  );
}

/** Reduces the area to the visible pixels, because a bitmap is larger than them. */
function tighten(ink: Ink, { left, top, w, h, stride, cover }: Bitmap): void {
  for (let y = 0; y < h; y += 1) {
    let [first, last] = [0, w - 1];
    while (first < w && cover[y * stride + first]! < 64) first += 1;
    if (first === w) continue;
    while (cover[y * stride + last]! < 64) last -= 1;
    ink.x0 = Math.min(ink.x0, left + first);
    ink.x1 = Math.max(ink.x1, left + last + 1);
    ink.y0 = Math.min(ink.y0, top + y);
    ink.y1 = Math.max(ink.y1, top + y + 1);
  }
}

/** Returns how many points of a box, `step` apart, pass the test. */
function countIn(
  { x0, y0, x1, y1 }: Extent,
  step: number,
  passes: (x: number, y: number) => boolean,
): number {
  let count = 0;
  for (let y = y0; y < y1; y += step) for (let x = x0; x < x1; x += step) count += Number(passes(x, y));
  return count;
}

/**
 * Returns the plate of a text: the uppermost filled shape below the text's anchor that is large enough for a letter.
 */
function plateOf(text: Ink, below: readonly Ink[]): Ink | undefined {
  const [w, h] = [text.x1 - text.x0, text.y1 - text.y0];
  const letter = Math.min(w, h);
  const x = Math.floor(text.x0 + letter / 2 + ((w - letter) * ((text.event.an - 1) % 3)) / 2);
  const y = Math.floor(text.y0 + h / 2);
  return below.findLast((shape) => {
    const [sw, sh] = [shape.x1 - shape.x0, shape.y1 - shape.y0];
    if (!shape.event.drawing || sw < letter || sh < h || !covers(shape, x, y)) return false;
    const isHighlighter = sh < 1.3 * h && (shape.bitmaps[0]!.color & 0xff) >= HIGHLIGHTER_TRANSPARENCY;
    if (isHighlighter) return false;
    const step = Math.ceil(Math.min(sw, sh) / 16);
    return countIn(shape, step, (px, py) => covers(shape, px, py)) > 0.6 * countIn(shape, step, () => true);
  });
}

function collide(a: Ink, b: Ink): boolean {
  const shared = {
    x0: Math.max(a.x0, b.x0),
    y0: Math.max(a.y0, b.y0),
    x1: Math.min(a.x1, b.x1),
    y1: Math.min(a.y1, b.y1),
  };
  return countIn(shared, 1, (x, y) => covers(a, x, y) && covers(b, x, y)) > 8;
}

export function inkFaults(
  frame: PlayRes,
  { styles, events }: { styles: string[]; events: string[] },
  render: (document: string) => Bitmap[],
): InkFault[] {
  const lines = events.filter((line) => !SOFT.test(line));
  const inks = lines.map((line): Ink | null => {
    const event = readEvent(line);
    return event && { event, bitmaps: [], x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  });
  for (const bitmap of render(documentOf(frame, { styles, events: lines.map(marked) }))) {
    const [green, blue] = [(bitmap.color >>> 16) & 0xff, (bitmap.color >>> 8) & 0xff];
    const ink = inks[(blue << 8) | green];
    if (!ink || (bitmap.color & 0xff) > MAX_TRANSPARENCY) continue;
    ink.bitmaps.push(bitmap);
    tighten(ink, bitmap);
  }

  const faults: InkFault[] = [];
  const shown: Ink[] = [];
  for (const ink of inks.filter((each) => each !== null)) {
    const { text, x, y } = ink.event;
    const isShown = ink.x1 > ink.x0;
    // libass draws nothing outside the frame, so a shape that touches the edge was probably cut off there.
    const isCut = isShown
      ? ink.x0 <= 0 || ink.y0 <= 0 || ink.x1 >= frame.x * INK_SCALE || ink.y1 >= frame.y * INK_SCALE
      : x < 0 || y < 0 || x > frame.x || y > frame.y;
    if (text.trim() && isCut) faults.push({ kind: 'frame', text });
    if (!isShown) continue;
    if (text) {
      const plate = plateOf(ink, shown);
      const beyond =
        plate && Math.max(plate.x0 - ink.x0, plate.y0 - ink.y0, ink.x1 - plate.x1, ink.y1 - plate.y1);
      if (beyond && beyond > SLACK) faults.push({ kind: 'plate', text });
      // Copies of the same text are its layers and don't count as an overlap.
      const other = shown.find((each) => each.event.text && each.event.text !== text && collide(each, ink));
      if (other) faults.push({ kind: 'overlap', text: `${text} / ${other.event.text}` });
    }
    shown.push(ink);
  }
  return faults;
}
