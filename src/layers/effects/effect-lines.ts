/** Speed and focus lines as in comics. Three random versions alternate, which makes them shake. */
import type { LINE_EFFECTS } from '#shared/project/looks/effect-catalogue.ts';
import { ass, durationMs, effectLine, FLICKER_MS, flicker, VARIANTS } from './effect-drawing.ts';
import type { EffectSetting } from './overlay-effects.ts';
import { type Random, seededRandom } from './seeded-random.ts';
import { polygon, TURN, times, wedge } from './shapes.ts';

const FOCUS_WEDGES = 80;
const SPEED_WEDGES = 44;

/** Distance from the point to the frame's edge, along one axis. */
function wayOut(at: number, side: number, direction: number): number {
  if (direction === 0) return Number.POSITIVE_INFINITY;
  return (direction > 0 ? side - at : -at) / direction;
}

/** Wedges from outside the frame towards the point. An oval around the point stays free. */
function focusLinesPath({ W, H, U, cx, cy }: EffectSetting, random: Random): string {
  const wedges = times(FOCUS_WEDGES, (i) => {
    const [turn, depth, short, width] = [random(), random(), random(), random()];
    const angle = ((i + (turn - 0.5) * 0.8) / FOCUS_WEDGES) * TURN;
    const [dx, dy] = [Math.cos(angle), Math.sin(angle)];
    const edge = Math.min(wayOut(cx, W, dx), wayOut(cy, H, dy));
    const inner = (1 / Math.hypot(dx / (0.3 * W), dy / (0.22 * H))) * (1 + depth * 0.6);
    if (edge - inner <= 40 * U) return [];
    // Some wedges are shorter, because the oval's edge would otherwise look too sharp.
    const tip = short < 0.25 ? inner + (edge - inner) * 0.45 : inner;
    return wedge(angle, edge + 24 * U, (3 + width * 8) * U, tip, [cx, cy]);
  });
  return wedges.flat().join(' ');
}

/** Wedges from the left and right edges, shorter at mid-height, where the face is. */
function speedLinesPath({ W, H, U }: EffectSetting, random: Random): string {
  const wedges = times(SPEED_WEDGES, (i) => {
    const y = ((i + random()) / SPEED_WEDGES) * H;
    const fromLeft = random() < 0.5;
    const length = W * (0.18 + random() * 0.32) * (0.45 + Math.abs(y / H - 0.5) * 2 * 0.8);
    const half = (1.5 + random() * 4.5) * U;
    const start = fromLeft ? -20 * U : W + 20 * U;
    return polygon([start, y - half], [start, y + half], [fromLeft ? start + length : start - length, y]);
  });
  return wedges.join(' ');
}

const PATHS = { 'focus-lines': focusLinesPath, 'speed-lines': speedLinesPath };

export function lineEvents(
  effect: (typeof LINE_EFFECTS)[number],
  setting: EffectSetting,
  rate: number,
): string[] {
  const { from, to, tint, seed } = setting;
  return times(VARIANTS, (variant) => {
    const path = PATHS[effect](setting, seededRandom(seed * VARIANTS + variant));
    const turns = flicker(variant, durationMs(setting), { stepMs: FLICKER_MS / rate });
    return path ? effectLine(from, to, `{\\an7\\pos(0,0)\\p1\\c${ass(tint)}${turns}}${path}{\\p0}`) : [];
  }).flat();
}
