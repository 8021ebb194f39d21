/** The video as a card with a margin: the layouts that support it, and its measures for export, texts and stage. */

import { assColorHex, colorChannels, styleColor } from '#ass/ass-colour.ts';
import { clamp } from '#shared/numbers.ts';
import { type CARD_FRAMES, isMemberOf, type Layout, type VideoCard } from '#shared/project/project-types.ts';
import type { Size, VideoFilterOptions } from '#shared/render/render-types.ts';

type CardFrame = (typeof CARD_FRAMES)[number];
export type Rgb = readonly [red: number, green: number, blue: number];

const CARD_LAYOUTS: readonly Layout[] = ['blur-background', 'original-fit', 'square-title', 'bottom-info'];

// In shares of the frame's shorter side.
const CARD_MARGIN = 0.035;
const CARD_RADIUS = 0.06;
const CARD_BORDER = 0.007;
const CARD_SOFT = 0.05;
const FRAME_PAD: Record<CardFrame, number> = { glass: 0.03, phone: 0.022 };

/** White, and more opaque along its outer edge. `rim` is in pixels of the exported video. */
export const GLASS = { alpha: 0.24, rimAlpha: 0.6, rim: 3 } as const;

/** The notch's sides are shares of the card's width. Its height is at least `leastHeight` times the bezel. */
export const PHONE = {
  bezel: [17, 19, 24],
  rimColour: [60, 63, 68],
  rim: 3.5,
  notch: { width: 0.28, height: 0.045, leastHeight: 1.1 },
} as const;

export interface DrawnCard {
  round: boolean;
  border: string | null;
  frame?: CardFrame;
  soft?: true;
}

export interface VideoCardGeometry {
  /** The distance between the layout's box and the video on every side, including the card's frame. */
  margin: number;
  radius: number;
  border: number;
  frame?: CardFrame;
  pad?: number;
  soft?: true;
  feather?: number;
}

/** Converts a palette name or a hex colour, with `#`, `0x` or no prefix. */
export function colorRgb(value: string | null): Rgb | null {
  if (!value) return null;
  const hex = assColorHex(styleColor(value.replace(/^\s*0x/i, '#')));
  if (!hex) return null;
  const [red, green, blue] = colorChannels(hex).map((share) => Math.round(share * 255));
  return [red!, green!, blue!];
}

/** Null for a card that draws nothing. One may only make room above the title. */
export function drawnCard(card: VideoCard | undefined): DrawnCard | null {
  if (!card) return null;
  const { round = false, border = null, frame, soft } = card;
  if (frame) return { round, border, frame };
  return round || border || soft ? { round, border, ...(soft && { soft }) } : null;
}

type CardChoices = Pick<VideoFilterOptions, 'videoCard' | 'dualFrame'>;

export function videoCardApplies(layout: string | undefined, { dualFrame }: CardChoices): boolean {
  return !dualFrame && isMemberOf(CARD_LAYOUTS, layout);
}

export function videoCardFor(layout: string | undefined, options: CardChoices): DrawnCard | null {
  return videoCardApplies(layout, options) ? drawnCard(options.videoCard) : null;
}

/** Returns measures in pixels of the given size. */
export function videoCardGeometry({ width, height }: Size, card: DrawnCard): VideoCardGeometry {
  const short = Math.min(width, height) || 0;
  const evenShare = (share: number) => Math.max(2, Math.round((short * share) / 2) * 2);
  const { frame } = card;
  const pad = frame ? evenShare(FRAME_PAD[frame]) : 0;
  return {
    margin: evenShare(CARD_MARGIN) + pad,
    radius: card.round || frame === 'phone' ? Math.round(short * CARD_RADIUS) : 0,
    border: card.border ? Math.max(2, Math.round(short * CARD_BORDER)) : 0,
    ...(frame && { frame, pad }),
    ...(card.soft && { soft: true, feather: Math.max(4, Math.round(short * CARD_SOFT)) }),
  };
}

/** `lightCanvas`: the card is on a plain light background. */
export function borderRgb({ border }: DrawnCard, { lightCanvas = false } = {}): Rgb | null {
  if (border !== 'auto') return colorRgb(border);
  return colorRgb(lightCanvas ? 'ink' : 'white');
}

// ── The edge, as ffmpeg's `geq` computes it and as the stage does ───────────────────────────────────────

/** Distance of a pixel outside a rounded box, computed from its distances to the box between the corners' centres. */
export const roundedDistance = (qx: string, qy: string, radius: string | number) =>
  `(min(max(${qx},${qy}),0)+hypot(max(${qx},0),max(${qy},0))-${radius})`;

/**
 * Distance from a pixel's centre to the card's edge, negative inside. The card fills the picture except for `pad` on
 * every side. The formula is repeated, because variables of several `geq` filters interfere.
 */
export function signedDistance(radius: number, pad = 0): string {
  const inset = pad > 0 ? `${pad}-${radius}` : radius;
  return roundedDistance(`(abs(X+0.5-W/2)-(W/2-${inset}))`, `(abs(Y+0.5-H/2)-(H/2-${inset}))`, radius);
}

export function softAlphaExpr({ radius, feather }: VideoCardGeometry): string {
  const t = `clip(-${signedDistance(radius)}/${feather},0,1)`;
  return `(${t}*${t}*(3-2*${t}))`;
}

/** Computes `softAlphaExpr` for one pixel of a card. */
export function softEdgeAlpha(
  x: number,
  y: number,
  { width, height }: Size,
  radius: number,
  feather: number,
) {
  const qx = Math.abs(x + 0.5 - width / 2) - (width / 2 - radius);
  const qy = Math.abs(y + 0.5 - height / 2) - (height / 2 - radius);
  const distance = Math.min(Math.max(qx, qy), 0) + Math.hypot(Math.max(qx, 0), Math.max(qy, 0)) - radius;
  const t = clamp(-distance / feather, 0, 1);
  return t * t * (3 - 2 * t);
}
