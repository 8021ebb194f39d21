/** Draws the card behind information and charts. */

import { clamp, roundTo } from '#shared/numbers.ts';
import { clipRect, during, type MotionKit } from '../kit/motion-kit.ts';
import { whole } from '../kit/paths.ts';
import { appear } from './keyframes.ts';
import { BLACK, INFO, type InfoLook, infoLook, WHITE } from './looks.ts';
import { blur } from './text.ts';

export const cornerOf = ({ U }: MotionKit, short: number) =>
  clamp(short * INFO.radius, INFO.radiusMin * U, INFO.radiusMax * U);

export interface CardOptions {
  radius?: number;
  /** Glide or clip of the group, but never a `\move`. */
  tags?: string;
  delay?: number;
  fade?: number;
  look?: Pick<InfoLook, 'panel' | 'alpha' | 'hair' | 'hairA' | 'light'>;
  shadow?: boolean;
  /** Draws a line of light along the top edge, which dark cards have. */
  sheen?: boolean;
  hair?: boolean;
  /** With 7, the position is the top left. With 5, it is the centre. */
  an?: number;
  color?: string;
  alpha?: string;
}

export function card(k: MotionKit, x: number, y: number, w: number, h: number, options: CardOptions = {}) {
  const { U } = k;
  const {
    radius: R = cornerOf(k, Math.min(w, h)),
    tags = '',
    delay = 0,
    fade = 160,
    look = infoLook(k),
  } = options;
  const { shadow = true, sheen = !look.light, hair = true, color = look.panel, alpha = look.alpha } = options;
  const path = k.rrect(w, h, R);
  const [left, top] = options.an === 5 ? [x - w / 2, y - h / 2] : [x, y];
  const layer = (fill: string, own: string, dy = 0) =>
    k.shape(left, top + dy, path, { color: fill, tags: own + tags });
  const edge = (line: string, lineAlpha: string, soft = '') =>
    `\\1a&HFF&\\3c${k.ass(line)}\\bord${Math.max(1, roundTo(1.5 * U, 1))}${soft}` +
    whole`\\3a&HFF&\\t(${delay},${delay + fade},\\3a&H${lineAlpha}&)`;

  if (shadow) {
    const shown = appear(k, delay, 1.6 * fade, { fill: look.light ? 'A8' : '80' });
    layer(BLACK, blur(clamp(h * 0.14, 10 * U, 34 * U)) + shown, clamp(h * 0.07, 6 * U, 24 * U));
  }
  layer(color, appear(k, delay, fade, { fill: alpha }));
  if (sheen) {
    const upperEdge = clipRect(left - 4 * U, top - 4 * U, left + w + 4 * U, top + Math.min(0.3 * h, 40 * U));
    layer(WHITE, upperEdge + edge(WHITE, '90', blur(Math.max(1, 1.5 * U))));
  }
  if (hair) layer(look.hair, edge(look.hair, look.hairA));
  return { path, left, top, R };
}

/** Moves a band of light across the card with this `path`, `count` times if the motion is long enough. */
export function shimmer(
  k: MotionKit,
  left: number,
  top: number,
  w: number,
  h: number,
  path: string,
  { at = 700, count = 2, period = 2800, alpha = 'D0', band = 0.22 } = {},
): void {
  const width = Math.max(40 * k.U, w * band);
  const slant = h * 0.5;
  const light = whole`m ${slant} 0 l ${slant + width} 0 l ${width} ${h} l 0 ${h}`;
  const seep = `\\1a&HFF&\\t(0,200,\\1a&H${alpha}&)\\t(480,700,\\1a&HFF&)`;
  const tags = `\\clip(${k.shiftPath(path, left, top)})${blur(10 * k.U)}${seep}`;
  const move = [left, top, left + Math.max(0, w - width - slant), top, 0, 700] as const;
  for (let pass = 0; pass < count && at + pass * period + 700 <= k.ms - 250; pass += 1) {
    k.shape(left, top, light, { color: WHITE, tags, move, ...during(k, at + pass * period, 750) });
  }
}
