/** The blend modes for effects and video that give the same picture in ffmpeg and in the browser. */
import type { EffectLayer, Layer } from '../project-types.ts';

interface BlendRule {
  /** The name in CSS `mix-blend-mode`. */
  css: string;
  /** For this mode, ffmpeg expects the effect as the first input; for the others, the video. */
  effectFirst?: true;
  /**
   * The background that leaves the video unchanged in this mode. With one, the effect can be drawn on it and blended as
   * a whole picture, without an alpha channel.
   */
  neutral?: 'black' | 'gray' | 'white' | 'video';
}

/** Keyed by the names in ffmpeg's `blend` filter. */
export const BLEND_CHAINS = {
  screen: { css: 'screen', neutral: 'black' },
  multiply: { css: 'multiply', neutral: 'white' },
  overlay: { css: 'overlay', neutral: 'gray' },
  lighten: { css: 'lighten', neutral: 'video' },
  darken: { css: 'darken', neutral: 'video' },
  addition: { css: 'plus-lighter', neutral: 'black' },
  difference: { css: 'difference' },
  exclusion: { css: 'exclusion', neutral: 'black' },
  dodge: { css: 'color-dodge', effectFirst: true },
  burn: { css: 'color-burn', effectFirst: true },
  hardlight: { css: 'hard-light' },
} as const satisfies Record<string, BlendRule>;

export type BlendMode = keyof typeof BLEND_CHAINS;

export function blendModeOf(value: unknown): BlendMode | null {
  return typeof value === 'string' && Object.hasOwn(BLEND_CHAINS, value) ? (value as BlendMode) : null;
}

/** Groups blended effects by mode, from the lowest to the highest. */
export function blendedLayers(layers: readonly Layer[]): Map<BlendMode, EffectLayer[]> {
  const byMode = new Map<BlendMode, EffectLayer[]>();
  for (const layer of layers.filter((each) => each.kind === 'effect')) {
    const { blend } = layer;
    if (blend) byMode.set(blend, [...(byMode.get(blend) ?? []), layer]);
  }
  return byMode;
}
