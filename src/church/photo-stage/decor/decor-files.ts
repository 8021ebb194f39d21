/** Lists the decorative pictures. `scripts/church/make-photo-decor.mjs` makes them in these sizes. */
import type { Box } from '#geometry/crop-framing.ts';
import { placed } from '../kit/board.ts';
import type { Palette, StageAspect, ThemeTokens } from '../plan/stage-plan.ts';
import type { NodeSpec, NodeStyle } from '../stage-nodes.ts';

export const DEFAULT_DECOR_BASE = 'qx-media://decor/';

export const ORN_SIZE: Readonly<Record<string, readonly [w: number, h: number]>> = {
  'tape-cream': [900, 131],
  'tape-sage': [900, 126],
  'tape-kraft': [900, 174],
  'ribbon-gold': [900, 183],
  'star-sparkles': [640, 450],
  'leaf-pressed': [820, 557],
  'paper-corner': [360, 207],
  'light-leak-warm': [900, 687],
};

export const DECOR_FILES: readonly string[] = [
  ...['9x16', '16x9'].flatMap((tag) => [
    `paper-cream-${tag}.jpg`,
    `paper-dark-${tag}.jpg`,
    `candles-${tag}.webp`,
  ]),
  ...Object.keys(ORN_SIZE).map((name) => `${name}.webp`),
];

/** Data from which all decoration of a film is drawn. `base` is the address in front of a picture's file name. */
export interface DecorSetting {
  theme: ThemeTokens;
  aspect: StageAspect;
  palette: Palette;
  base: string;
}

export function decorPicture(
  key: string,
  base: string,
  file: string,
  box: Box,
  style: NodeStyle = {},
): NodeSpec {
  if (!DECOR_FILES.includes(file)) throw new Error(`decor:${file}`);
  return { key, tag: 'img', src: base + file, style: { ...placed(box), ...style } };
}

/** Returns an ornament of a given width: its height, and a function that places it. */
export function ornament(base: string, name: string, w: number) {
  const [across, down] = ORN_SIZE[name] ?? [1, 1];
  const h = (w * down) / across;
  const at = (key: string, x: number, y: number, style: NodeStyle) =>
    decorPicture(key, base, `${name}.webp`, { x, y, w, h }, style);
  return { w, h, at };
}
