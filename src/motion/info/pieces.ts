/** What several of the information drawer's templates are made of. */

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

/** The accent for marks on white and other light panels. */
export const onWhite = (k: MotionKit) => ON_WHITE[themeId(k)];
/** The accent for marks straight on the video and on near-black panels. */
export const onVideo = (k: MotionKit) => ON_VIDEO[themeId(k)];
/** The colour of text on a block of this colour. */
export const inkOn = (k: MotionKit, color: string) => (k.isLightColor(color) ? INK : WHITE);
/** An accent that has a hue on every card: the yellow look's own is black. */
export const strongAccent = (k: MotionKit) => (themeId(k) === 'yellow' ? '#c62828' : infoLook(k).accent);
export const kickerColor = (look: InfoLook) => (look.light ? look.sub : look.accent);
/** Black on a light panel, white on a dark one. */
export const against = (look: InfoLook) => (look.light ? BLACK : WHITE);

/** The width that a drawing may use to the right of its anchor. */
export const roomLeft = ({ W, X, U }: MotionKit) =>
  Math.max(160 * U, Math.min(W - X - 40 * U, INFO.maxShare * W));
/** The width that a centred drawing may use. */
export const roomMid = (k: MotionKit) => Math.max(160 * k.U, Math.min(roomOf(k), INFO.maxShare * k.W));
export const cardWidth = (k: MotionKit, room: number) => Math.min(room, INFO.share * k.W);

/** The point that an event turns about. It does not move the centre of a scaling: the alignment decides that. */
export const org = (x: number, y: number) => whole`\\org(${x},${y})`;

export const clipBox = (x: number, y: number, w: number, h: number) => clipRect(x, y, x + w, y + h);

export const clipPath = (k: MotionKit, path: string, x: number, y: number) =>
  `\\clip(${k.shiftPath(path, x, y)})`;

/** From nothing to the full width or height. */
export const grow = (axis: 'x' | 'y', from: number, to: number, acceleration = 0.4) =>
  `\\fsc${axis}0\\t(${from},${to},${acceleration},\\fsc${axis}100)`;

/** Past the full size and back; `peak` is when it is largest, `end` when it rests, both from `delay`. */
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

/** A text comes up from `dy` below, usually inside a clip. */
export const riseIn = (k: MotionKit, dy: number, delay: number, dur: number, over = 0.05) =>
  glide(k, { dy, delay, dur, over });

/** Turns through the angles, 80 ms for each. */
export const swing = (at: number, angles: readonly number[]) =>
  angles.map((angle, i) => `\\t(${at + 80 * i},${at + 80 * i + 80},\\frz${angle})`).join('');

/** Switches to an alpha at once. */
export const switchTo = (at: number, alpha: string) => `\\t(${at},${at + 1},\\alpha&H${alpha}&)`;

/** Goes dim once a second. */
export const blink = (k: MotionKit, start: number, max: number, { length = 500, dim = 'FF' } = {}) =>
  every(k, 1000, start, max, (at) => switchTo(at, dim) + switchTo(at + length, '00'));

/** An outline without a fill. */
export const hollow = (k: MotionKit, color: string, width: number) => `\\1a&HFF&${stroke(k, color, width)}`;

/** One step of a sequence. A step that the next replaces does not fade; the last stays and fades with the layer. */
export function stepOf(k: MotionKit, at: number, length: number, isLast: boolean) {
  const stays = isLast || at + length >= k.ms;
  return { times: during(k, at, stays ? undefined : length), tags: stays ? '' : NO_FADE };
}

/** A disc by its centre. */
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

/** Options of the text measures for the title font. */
export const TITLE = { track: INFO.titleTrack };

/** A line in the title font with its tracking. */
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

/** A short mark in the title font, centred on a disc or a badge. */
export const glyph: typeof titleText = (k, x, y, text, px, options) =>
  infoText(k, x, y, text, px, { font: 'title', an: 5, ...options });

interface RowsOptions extends InfoTextOptions {
  /** A share of the size. */
  pitch: number;
  delay: number;
  /** Milliseconds from one row to the next. */
  stagger: number;
  /** A row's own movement from its delay; it follows `tags`. */
  enter?: (delay: number) => string;
}

/** The rows of a broken text, one after the other. Rows in the title font take its tracking. */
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

/** The one size at which each of the texts fits. */
export const commonFit = (k: MotionKit, texts: readonly string[], base: number, maxW: number) =>
  Math.min(...texts.map((text) => infoFit(k, text, base, maxW)));

/** The ink look with another panel. */
export const darkLook = (panel: string, alpha: string): InfoLook => ({ ...INFO_LOOKS.ink, panel, alpha });

/** A card that knows its size, so that the light can cross it. */
export function plate(k: MotionKit, x: number, y: number, w: number, h: number, options: CardOptions) {
  const { path } = card(k, x, y, w, h, options);
  return {
    /** Keeps an event inside the card. */
    clip: clipPath(k, path, x, y),
    shimmer: (at: number, light: { alpha?: string; band?: number } = {}) =>
      shimmer(k, x, y, w, h, path, { at, ...light }),
  };
}

/** A card filled with a colour: a light shadow, and neither sheen nor hairline. */
export const accentChip = (color: string): CardOptions => ({ color, look: INFO_LOOKS.white, hair: false });

/** The red label of news and live streams, with a white hairline at this alpha. */
export const redLabel = (hairA: string): CardOptions => ({
  look: { panel: '#e8262b', alpha: '00', hair: WHITE, hairA, light: true },
});

/** A card about the layer's point. What settles with it takes `settle`. */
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

/** A hairline that grows from the left. */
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

/** A disc that pops in and breathes. `draw` puts the glyph on it, and gets the tags to breathe with it. */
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
/** A role on the video. */
export const ROLE_ON_VIDEO = { color: '#eef0f4', shade: true };

/** A person's name and role, with their sizes (`np`, `rp`) and widths (`nw`, `rw`); 0 for a missing role. */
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
  const [name, role] = [k.line(0, SAMPLE_NAME), k.line(1, fallbackRole)];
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
