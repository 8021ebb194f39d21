import { breakableParts } from '#captions/korean-breaks.ts';
import type { ThumbSize } from '#church/thumbs/thumb-limits.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { TextSide } from './themes.ts';

export type Rect = Point & Size;

export const PIXELS: Record<ThumbSize, Size> = {
  wide: { width: 1280, height: 720 },
  tall: { width: 1080, height: 1920 },
  square: { width: 1080, height: 1080 },
};

/** Left, top, width and height in shares of the picture. */
type Zone = readonly [number, number, number, number];
type Zones = readonly [text: Zone, figure: Zone];

const TEXT_LEFT: Zones = [
  [0.055, 0.1, 0.55, 0.8],
  [0.6, 0.08, 0.39, 0.92],
];
const WIDE: Record<TextSide, Zones> = {
  left: TEXT_LEFT,
  right: [
    [0.41, 0.1, 0.545, 0.8],
    [0.01, 0.08, 0.39, 0.92],
  ],
  center: [
    [0.09, 0.07, 0.82, 0.66],
    [0.37, 0.02, 0.26, 0.38],
  ],
  band: [
    [0.05, 0.625, 0.9, 0.35],
    [0.2, 0.04, 0.6, 0.56],
  ],
};
const UNDER_SYMBOL: Zone = [0.09, 0.41, 0.82, 0.53];
/** Platforms show their own buttons over the top and bottom of a tall picture, so these areas stay free. */
const STACKED: Record<'tall' | 'square', Record<'plain' | 'band', Zones>> = {
  tall: {
    plain: [
      [0.07, 0.11, 0.86, 0.35],
      [0.03, 0.49, 0.94, 0.51],
    ],
    band: [
      [0.07, 0.625, 0.86, 0.27],
      [0.03, 0.12, 0.94, 0.48],
    ],
  },
  square: {
    plain: [
      [0.06, 0.05, 0.88, 0.44],
      [0.1, 0.5, 0.8, 0.5],
    ],
    band: [
      [0.06, 0.625, 0.88, 0.345],
      [0.1, 0.05, 0.8, 0.55],
    ],
  },
};
export const BAND_TOP = 0.6;

export interface Layout {
  text: Rect;
  /** Place of the person or the symbol. */
  figure: Rect;
  align: 'left' | 'center';
  /** The edge of the picture nearest to the text. */
  edge: 'left' | 'right' | 'top' | 'band';
}

export function layoutOf(size: ThumbSize, side: TextSide, shows: 'person' | 'symbol' | 'nothing'): Layout {
  const { width, height } = PIXELS[size];
  const boxOf = ([x, y, w, h]: Zone) => ({
    x: x * width,
    y: y * height,
    width: w * width,
    height: h * height,
  });
  // A person needs one side of the picture, so centred text moves to the left.
  const wideSide = side === 'center' && shows === 'person' ? 'left' : side;
  const [text, figure] = size === 'wide' ? WIDE[wideSide] : STACKED[size][side === 'band' ? 'band' : 'plain'];
  const beside = size === 'wide' && (wideSide === 'left' || wideSide === 'right') ? wideSide : null;
  const isUnderSymbol = size === 'wide' && side === 'center' && shows === 'symbol';
  return {
    text: boxOf(isUnderSymbol ? UNDER_SYMBOL : text),
    figure: boxOf(figure),
    align: beside ? 'left' : 'center',
    edge: beside ?? (side === 'band' ? 'band' : 'top'),
  };
}

export const LINE_HEIGHT = 1.2;
const SMALLEST = 10;

/** Measures a text's width in units of its font size. */
type Measure = (text: string) => number;

/** Breaks a text into lines. A word wider than a line is cut. */
function wrap(paragraph: string, room: number, measure: Measure): string[] {
  const lines = [''];
  const words = breakableParts(paragraph).flatMap((part) => (measure(part) > room ? part.split(' ') : part));
  for (const word of words) {
    const pieces = measure(word) > room ? [...word] : [word];
    for (const [index, piece] of pieces.entries()) {
      const last = lines.at(-1)!;
      const longer = last + (last && index === 0 ? ' ' : '') + piece;
      if (last && measure(longer) > room) lines.push(piece);
      else lines[lines.length - 1] = longer;
    }
  }
  return lines;
}

/** Uses as few lines as possible, of similar length. */
function wrapEvenly(paragraph: string, room: number, measure: Measure): string[] {
  let lines = wrap(paragraph, room, measure);
  const widest = Math.max(...breakableParts(paragraph).map(measure));
  for (let narrower = room * 0.96; narrower >= widest; narrower *= 0.96) {
    const tried = wrap(paragraph, narrower, measure);
    if (tried.length > lines.length) break;
    lines = tried;
  }
  return lines;
}

/**
 * Finds the largest font size at which the whole title fits. Down to half the largest size, the user's own line breaks
 * and all words are kept.
 */
export function fitTitle(title: string, room: Size, largest: number, measure: Measure) {
  const paragraphs = title.split('\n').flatMap((line) => line.replace(/\s+/g, ' ').trim() || []);
  const unbroken = paragraphs.length > 1 ? paragraphs : paragraphs.flatMap((line) => line.split(' '));
  const whole = Math.min(largest, ...unbroken.map((piece) => room.width / (measure(piece) * 1.001)));
  for (let size = Math.max(whole, largest / 2); ; size *= 0.97) {
    const lines = paragraphs.flatMap((paragraph) => wrapEvenly(paragraph, room.width / size, measure));
    if (lines.length * size * LINE_HEIGHT <= room.height || size < SMALLEST) return { size, lines };
  }
}
