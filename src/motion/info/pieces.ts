/** Parts that several templates of the information drawer use. */

import type { MotionKit, ShapeOptions } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  type CardOptions,
  card,
  clipRect,
  during,
  every,
  glide,
  INFO,
  INFO_FONTS,
  INFO_LOOKS,
  INK,
  type InfoLook,
  type InfoTextOptions,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  NO_FADE,
  roomOf,
  scaleKeys,
  settleIn,
  shimmer,
  stroke,
  swell,
  themeId,
  WHITE,
  whole,
} from '../style/index.ts';
import { SAMPLE_NAME } from './ko-rows.ts';

const ON_WHITE = { ink: '#ff5a36', white: '#ff3b30', yellow: '#f0a800', red: '#e53935', blue: '#1e6fff' };
const ON_VIDEO = { ink: '#ffd23f', white: '#ff4a3d', yellow: '#ffb000', red: '#ff5252', blue: '#5c9dff' };

/** Returns the accent for marks on white and other light panels. */
export const onWhite = (k: MotionKit) => ON_WHITE[themeId(k)];
/** Returns the accent for marks directly on the video and on almost black panels. */
export const onVideo = (k: MotionKit) => ON_VIDEO[themeId(k)];
/** Returns the text colour for a block of this colour. */
export const inkOn = (k: MotionKit, color: string) => (k.isLightColor(color) ? INK : WHITE);
/** Returns an accent with a visible hue on every card, because the yellow look's own accent is black. */
export const strongAccent = (k: MotionKit) => (themeId(k) === 'yellow' ? '#c62828' : infoLook(k).accent);
export const kickerColor = (look: InfoLook) => (look.light ? look.sub : look.accent);
/** Returns black for a light panel and white for a dark one. */
export const against = (look: InfoLook) => (look.light ? BLACK : WHITE);

/** Returns the width that a drawing may use to the right of its anchor. */
export const roomLeft = ({ W, X, U }: MotionKit) =>
  Math.max(160 * U, Math.min(W - X - 40 * U, INFO.maxShare * W));
/** Returns the width that a centred drawing may use. */
export const roomMid = (k: MotionKit) => Math.max(160 * k.U, Math.min(roomOf(k), INFO.maxShare * k.W));
export const cardWidth = (k: MotionKit, room: number) => Math.min(room, INFO.share * k.W);

/** Sets the point around which an event turns. It doesn't affect scaling, whose centre depends on the alignment. */
export const org = (x: number, y: number) => whole`\\org(${x},${y})`;

export const clipBox = (x: number, y: number, w: number, h: number) => clipRect(x, y, x + w, y + h);

export const clipPath = (k: MotionKit, path: string, x: number, y: number) =>
  `\\clip(${k.shiftPath(path, x, y)})`;

/** Grows from nothing to the full width or height. */
export const grow = (axis: 'x' | 'y', from: number, to: number, acceleration = 0.4) =>
  `\\fsc${axis}0\\t(${from},${to},${acceleration},\\fsc${axis}100)`;

/** Grows beyond the full size and back. It is largest at `peak` and rests at `end`, both counted from `delay`. */
export function overshoot(
  k: MotionKit,
  delay: number,
  [start, top]: readonly [start: number, top: number],
  [peak, end]: readonly [peak: number, end: number],
): string {
  return scaleKeys(k, delay, start, [
    [peak, top, 0.5],
    [end - peak, 100],
  ]);
}

export const popIn = (k: MotionKit, delay = 0, from = 60, fill = '00') =>
  overshoot(k, delay, [from, 108], [220, 380]) + appear(k, delay, 90, { fill });

/** Moves a text up from `dy` below, usually inside a clip. */
export const riseIn = (k: MotionKit, dy: number, delay: number, dur: number, over = 0.05) =>
  glide(k, { dy, delay, dur, over });

/** Turns through the given angles, 80 ms for each. */
export const swing = (at: number, angles: readonly number[]) =>
  angles.map((angle, i) => `\\t(${at + 80 * i},${at + 80 * i + 80},\\frz${angle})`).join('');

/** Changes to an alpha value at once. */
export const switchTo = (at: number, alpha: string) => `\\t(${at},${at + 1},\\alpha&H${alpha}&)`;

/** Dims once a second. */
export const blink = (k: MotionKit, start: number, max: number, { length = 500, dim = 'FF' } = {}) =>
  every(k, 1000, start, max, (at) => switchTo(at, dim) + switchTo(at + length, '00'));

/** Draws an outline without a fill. */
export const hollow = (k: MotionKit, color: string, width: number) => `\\1a&HFF&${stroke(k, color, width)}`;

/**
 * Returns the times and tags of one step in a sequence. A step that is replaced by the next doesn't fade out, while the
 * last one fades with the layer.
 */
export function stepOf(k: MotionKit, at: number, length: number, isLast: boolean) {
  const stays = isLast || at + length >= k.ms;
  return { times: during(k, at, stays ? undefined : length), tags: stays ? '' : NO_FADE };
}

/** Draws a disc around its centre. */
export function dot(
  k: MotionKit,
  cx: number,
  cy: number,
  d: number,
  color: string,
  tags = '',
  options: ShapeOptions = {},
): void {
  k.shape(cx, cy, k.disc(d), { ...options, an: 5, color, tags });
}

/** Options for measuring text in the title font. */
export const TITLE = { track: INFO.titleTrack };

/** Writes a line in the title font with its letter spacing. */
export function titleText(
  k: MotionKit,
  x: number,
  y: number,
  text: string,
  px: number,
  options: InfoTextOptions,
): void {
  infoText(k, x, y, text, px, { font: 'title', track: INFO.titleTrack, ...options });
}

/** Writes a short mark in the title font, centred on a disc or a badge. */
export const glyph: typeof titleText = (k, x, y, text, px, options) =>
  infoText(k, x, y, text, px, { font: 'title', an: 5, ...options });

interface RowsOptions extends InfoTextOptions {
  /** Row height as a share of the font size. */
  pitch: number;
  delay: number;
  /** Milliseconds between two rows. */
  stagger: number;
  /** Returns the movement of a row that starts after `delay`. It is added after `tags`. */
  enter?: (delay: number) => string;
}

/** Writes the rows of a broken text one after another. Rows in the title font use its letter spacing. */
export function textRows(
  k: MotionKit,
  x: number,
  y: number,
  { px, rows }: { px: number; rows: readonly string[] },
  { pitch, stagger, enter, tags = '', ...options }: RowsOptions,
): void {
  const write = options.font === 'title' ? titleText : infoText;
  for (const [index, row] of rows.entries()) {
    const delay = options.delay + stagger * index;
    write(k, x, y + pitch * px * index, row, px, { ...options, delay, tags: tags + (enter?.(delay) ?? '') });
  }
}

/** Returns the font size at which every text fits. */
export const commonFit = (k: MotionKit, texts: readonly string[], base: number, maxW: number) =>
  Math.min(base * k.U, ...texts.map((text) => infoFit(k, text, base, maxW)));

/** Returns the ink look with another panel. */
export const darkLook = (panel: string, alpha: string): InfoLook => ({ ...INFO_LOOKS.ink, panel, alpha });

/** Draws a card that knows its size, so that light can move across it. */
export function plate(k: MotionKit, x: number, y: number, w: number, h: number, options: CardOptions) {
  const { path } = card(k, x, y, w, h, options);
  return {
    /** Limits an event to the card's area. */
    clip: clipPath(k, path, x, y),
    shimmer: (at: number, light: { alpha?: string; band?: number } = {}) =>
      shimmer(k, x, y, w, h, path, { at, ...light }),
  };
}

/** Returns the options of a card filled with a colour, with a light shadow and no highlight or outline. */
export const accentChip = (color: string): CardOptions => ({ color, look: INFO_LOOKS.white, hair: false });

/** Options of the red label for news and live streams, with a white outline of this alpha. */
export const redLabel = (hairA: string): CardOptions => ({
  look: { panel: '#e8262b', alpha: '00', hair: WHITE, hairA, light: true },
});

/** Draws a card around the layer's position. Content that moves with it uses `settle`. */
export function centredCard(
  k: MotionKit,
  w: number,
  h: number,
  options: CardOptions & { from?: number } = {},
) {
  const [x0, y0] = [k.X - w / 2, k.Y - h / 2];
  const settle = org(k.X, k.Y) + settleIn(k, 0, { from: options.from }) + (options.tags ?? '');
  return { x0, y0, settle, ...plate(k, x0, y0, w, h, { ...options, tags: settle }) };
}

/** Draws a thin line that grows from the left. */
export function rule(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  look: InfoLook,
  delay = 0,
  tags = '',
): void {
  k.shape(x, y, k.rrect(w, Math.max(1, 2 * k.U), 0), {
    color: against(look),
    alpha: look.light ? 'D8' : 'C8',
    tags: tags + org(x, y) + grow('x', delay, delay + 420),
  });
  k.entered(delay + 420);
}

/** Draws a disc that pops in and pulsates. `draw` adds the symbol and receives the tags to pulsate with it. */
export function iconDisc(
  k: MotionKit,
  cx: number,
  cy: number,
  d: number,
  fill: string,
  delay: number,
  draw: (breath: string) => void,
): void {
  const breath = every(k, 2000, delay + 800, 6, (at) => swell(at, 1000, 106));
  dot(k, cx, cy + 0.06 * d, d, BLACK, blur(0.12 * d) + popIn(k, delay, 60, 'A0'));
  dot(k, cx, cy, d, fill, popIn(k, delay) + breath);
  draw(breath);
}

const ROLE_SIZE = 48;
/** Style for a role that stands directly on the video. */
export const ROLE_ON_VIDEO = { color: '#eef0f4', shade: true };

/**
 * Returns a person's name and role with their font sizes (`np`, `rp`) and widths (`nw`, `rw`). They are 0 for a missing
 * role.
 */
export function who(
  k: MotionKit,
  maxW: number,
  {
    name: base = INFO.name,
    nameFont = 'title' as 'title' | 'hand',
    roleFont = 'body' as 'body' | 'hand',
    fallbackRole = '',
  } = {},
) {
  // A role without a name takes the name's place.
  const [name = '', role = ''] = [k.line(0, SAMPLE_NAME), k.line(1, fallbackRole)].filter(Boolean);
  const nt = nameFont === 'title' ? INFO.titleTrack : 0;
  const font = INFO_FONTS[nameFont];
  const np = infoFit(k, name, base, maxW, { track: nt, font });
  const rp = role ? infoFit(k, role, ROLE_SIZE, maxW) : 0;
  return {
    name,
    role,
    np,
    rp,
    nw: infoWidth(name, np, nt, font),
    rw: infoWidth(role, rp, 0, INFO_FONTS[roleFont]),
    writeName(x: number, y: number, options: InfoTextOptions): void {
      infoText(k, x, y, name, np, { font: nameFont, track: nt, ...options });
    },
  };
}
