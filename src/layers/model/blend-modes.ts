/** How an effect can be blended with the video: the modes in which ffmpeg and the browser give the same picture. */
import type { EffectLayer, Layer } from '#shared/project/project-types.ts';

interface BlendRule {
  /** As `mix-blend-mode` calls it. */
  css: string;
  /** ffmpeg takes the effect as its first input for this mode, and the video for the others. */
  effectFirst?: true;
  /**
   * What leaves the video as it is in this mode. Where there is one, the effect drawn on it can be blended as a whole
   * picture, with the same result as by its alpha.
   */
  neutral?: 'black' | 'gray' | 'white' | 'video';
}

/** By the names of ffmpeg's `blend` filter. */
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

/** The blended effects by their mode, the lowest mode first. */
export function blendedLayers(layers: readonly Layer[]): Map<BlendMode, EffectLayer[]> {
  const byMode = new Map<BlendMode, EffectLayer[]>();
  for (const layer of layers.filter((each) => each.kind === 'effect')) {
    const mode = blendModeOf(layer.blend);
    if (mode) byMode.set(mode, [...(byMode.get(mode) ?? []), layer]);
  }
  return byMode;
}
