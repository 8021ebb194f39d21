/** Measures the edges of a picture in a small bitmap, and finds where a price card would cover the least. */
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import type { PictureFit } from '#shared/scratch/shots.ts';
import { BANDS } from '../../reel/reel-plan.ts';

/** Share of the shorter side. */
const EDGE_BAND = 0.08;

/** Possible heights for the middle of the card, as shares of the frame. The first is the usual one. */
const CARD_SPOTS = [0.4, 0.3, 0.5, 0.6, 0.68] as const;
const CARD_BOX = { left: 0.14, right: 0.86, half: 0.075 };
const SPOT_GRID = { columns: 27, rows: 48 };
/**
 * If no text is in the way, the card only moves when another place has at most this share of the usual place's detail.
 */
const CALMER = 0.7;
const BOXES_MAX = 40;

const FRAME = { width: 9, height: 16 };

/** Bitmaps have four bytes per pixel: red, green, blue and alpha. */
const brightnessAt = (bitmap: Uint8Array, at: number) =>
  (bitmap[at]! + bitmap[at + 1]! + bitmap[at + 2]!) / 3;

/** Returns the mean of `valueAt` over the pixels near the edge, or 0 when there are none. */
function edgeMean(width: number, height: number, valueAt: (at: number) => number): number {
  const band = Math.max(1, Math.round(EDGE_BAND * Math.min(width, height)));
  let [sum, count] = [0, 0];
  for (let y = 0; y < height; y += 1) {
    const isEdgeRow = y < band || y >= height - band;
    for (let x = 0; x < width; x += 1) {
      if (!isEdgeRow && x >= band && x < width - band) continue;
      sum += valueAt(4 * (y * width + x));
      count += 1;
    }
  }
  return count && sum / count;
}

/** Variance of the brightness, which ranges from 0 to 1. A plain background has almost none. */
export function edgeVarianceOf(bitmap: Uint8Array, width: number, height: number): number {
  const mean = edgeMean(width, height, (at) => brightnessAt(bitmap, at) / 255);
  const meanSquare = edgeMean(width, height, (at) => (brightnessAt(bitmap, at) / 255) ** 2);
  return roundTo(Math.max(0, meanSquare - mean ** 2), 3);
}

/** Returns the colour as "#rrggbb". It fills the frame around a photo that is shown whole. */
export function edgeColorOf(bitmap: Uint8Array, width: number, height: number): string {
  const channels = [0, 1, 2].map((channel) => edgeMean(width, height, (at) => bitmap[at + channel]!));
  return `#${channels.map((mean) => Math.round(mean).toString(16).padStart(2, '0')).join('')}`;
}

/** Up to this distance from the background colour, in RGB, the reel makes a pixel at least half transparent. */
const KEYED = 60;
/** Largest share of the subject that may disappear with the background. */
const LOST_MAX = 0.1;
const SEEN_MIN = 0.02;
/** Smallest share of the picture's outermost pixels that a plain background fills. */
const GROUND_MIN = 0.95;

/**
 * Whether too much of the subject would disappear when the background's colour is made transparent. Without a plain
 * background, such as in a close photo of a cat, it is the subject itself that has this colour.
 */
export function blendsIn(bitmap: Uint8Array, width: number, height: number, edge: string): boolean {
  const ground = [1, 3, 5].map((at) => Number.parseInt(edge.slice(at, at + 2), 16));
  const isKeyed = Array.from(
    { length: width * height },
    (_, at) => Math.hypot(...ground.map((value, channel) => value - bitmap[4 * at + channel]!)) < KEYED,
  );
  const outside = new Set<number>();
  const open = isKeyed.flatMap((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)];
    return x === 0 || y === 0 || x === width - 1 || y === height - 1 ? at : [];
  });
  if (open.filter((at) => isKeyed[at]).length < GROUND_MIN * open.length) return true;
  for (let at = open.pop(); at !== undefined; at = open.pop()) {
    if (!isKeyed[at] || outside.has(at)) continue;
    outside.add(at);
    const x = at % width;
    open.push(at - width, at + width, ...(x > 0 ? [at - 1] : []), ...(x < width - 1 ? [at + 1] : []));
  }
  const shown = isKeyed.length - outside.size;
  const lost = isKeyed.filter(Boolean).length - outside.size;
  return shown < SEEN_MIN * isKeyed.length || lost > LOST_MAX * shown;
}

interface SpotOptions {
  fit?: PictureFit;
  /** Vertical position of a picture that is smaller than the frame: 0 at the top, 1 at the bottom. */
  alignY?: number;
  /** The part shown of a picture that fills the frame. By default it is the middle. */
  crop?: Box;
  /** Fractions of the picture. */
  textBoxes?: readonly Box[];
  /** Fractions of the picture. If the card must cover something, it covers text rather than a face. */
  faces?: readonly Box[];
}

interface SpotScore {
  y: number;
  /** Amount of detail under the card. */
  score: number;
  /** Set when the card would cover text. */
  text?: true;
  /** Set when the card would cover a face. */
  face?: true;
}

/** Returns the picture's place as fractions of the frame. */
function placeInFrame(
  width: number,
  height: number,
  { fit = 'cover', alignY = 0.5, crop }: SpotOptions,
): Box {
  if (fit === 'cover' && crop)
    return { x: -crop.x / crop.w, y: -crop.y / crop.h, w: 1 / crop.w, h: 1 / crop.h };
  const band = BANDS[fit === 'cover' ? 'contain' : fit];
  const room = band.height * FRAME.height;
  const scale = (fit === 'cover' ? Math.max : Math.min)(FRAME.width / width, room / height);
  const top = band.top * FRAME.height + (room - height * scale) * (fit === 'contain' ? alignY : 0.5);
  const w = (width * scale) / FRAME.width;
  return { x: (1 - w) / 2, y: top / FRAME.height, w, h: (height * scale) / FRAME.height };
}

/** Returns the amount of detail in each row of the grid, within the card's width. */
function rowBusyness(bitmap: Uint8Array, width: number, height: number, place: Box): number[] {
  const { columns, rows } = SPOT_GRID;
  /** Returns null outside the grid and beside the picture. */
  const cell = (column: number, row: number) => {
    const x = Math.floor((((column + 0.5) / columns - place.x) / place.w) * width);
    const y = Math.floor((((row + 0.5) / rows - place.y) / place.h) * height);
    const isInside = column < columns && row < rows && x >= 0 && x < width && y >= 0 && y < height;
    return isInside ? brightnessAt(bitmap, 4 * (y * width + x)) : null;
  };
  return Array.from({ length: rows }, (_, row) => {
    let sum = 0;
    for (let column = 0; column < columns; column += 1) {
      const across = (column + 0.5) / columns;
      const own = cell(column, row);
      if (own === null || across < CARD_BOX.left || across > CARD_BOX.right) continue;
      sum += Math.abs(own - (cell(column + 1, row) ?? own)) + Math.abs(own - (cell(column, row + 1) ?? own));
    }
    return sum;
  });
}

/** Returns the place with the lowest score, or the first of several. */
const calmest = (spots: readonly SpotScore[]) =>
  spots.reduce((best, spot) => (spot.score < best.score ? spot : best));

/** The bitmap may be any small copy of the picture. */
export function calmSpotOf(
  bitmap: Uint8Array | null,
  width: number,
  height: number,
  options: SpotOptions = {},
): { y: number; scores: SpotScore[] } {
  if (!bitmap || !(width > 0 && height > 0)) return { y: CARD_SPOTS[0], scores: [] };
  const place = placeInFrame(width, height, options);
  const rows = rowBusyness(bitmap, width, height, place);
  /** Returns whether a card at this height covers one of the boxes. */
  const coverTest = (boxes: readonly Box[] = []) => {
    const onFrame = boxes
      .slice(0, BOXES_MAX)
      .filter(({ w, h }) => w > 0 && h > 0)
      .map(({ x, y, w, h }) => ({
        left: place.x + x * place.w,
        right: place.x + (x + w) * place.w,
        top: place.y + y * place.h,
        bottom: place.y + (y + h) * place.h,
      }))
      .filter(({ left, right }) => right > CARD_BOX.left && left < CARD_BOX.right);
    return (y: number) =>
      onFrame.some(({ top, bottom }) => bottom > y - CARD_BOX.half && top < y + CARD_BOX.half);
  };
  const [coversText, coversFace] = [coverTest(options.textBoxes), coverTest(options.faces)];

  const scores = CARD_SPOTS.map((y): SpotScore => {
    const covered = rows.filter((_, row) => Math.abs((row + 0.5) / rows.length - y) <= CARD_BOX.half);
    const score = Math.round(covered.reduce((sum, row) => sum + row, 0));
    return { y, score, ...(coversText(y) && { text: true }), ...(coversFace(y) && { face: true }) };
  });

  const usual = scores[0]!;
  const faceless = scores.filter(({ face }) => !face);
  const clear = faceless.filter(({ text }) => !text);
  const allowed = [clear, faceless, scores].find((spots) => spots.length > 0)!;
  const best = calmest(allowed);
  const moves = !allowed.includes(usual) || best.score < CALMER * usual.score;
  return { y: (moves ? best : usual).y, scores };
}
