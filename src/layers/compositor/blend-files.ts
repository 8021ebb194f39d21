/**
 * libass can only draw pictures over one another, so blended effects need separate subtitle documents, one per mode.
 * The export's filter graph and the stage blend them with the video.
 */
import type { AssEventOwner } from '#ass/ass-freeze.ts';
import { documentText, layoutResLines } from '#ass/ass-lines.ts';
import { type BlendMode, blendedLayers, blendModeOf } from '#shared/project/layers/blend-modes.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { EFFECT_STYLE } from '../effects/effect-drawing.ts';

export interface BlendTrack {
  mode: BlendMode;
  events: string[];
  owners: AssEventOwner[];
}

export const blendAssName = (mode: BlendMode) => `layer-blend-${mode}.ass`;

/** Names of the files, from the lowest to the highest. */
export const blendAssOrder = (layers: readonly Layer[]) =>
  [...blendedLayers(layers).keys()].map(blendAssName);

export const blendModeOfAss = (text: string) => blendModeOf(/^; qx-blend: ([a-z]+)$/m.exec(text)?.[1]);

/** `freeze` stops the animations, for a still picture. */
export function blendAssFiles(
  tracks: readonly BlendTrack[],
  playRes: PlayRes,
  freeze?: (events: string[], owners: AssEventOwner[]) => string[],
): { name: string; text: string }[] {
  return tracks.map(({ mode, events, owners }) => ({
    name: blendAssName(mode),
    text: documentText(playRes, {
      info: ['WrapStyle: 2', ...layoutResLines(playRes), `; qx-blend: ${mode}`],
      styles: [EFFECT_STYLE],
      events: freeze?.(events, owners) ?? events,
    }),
  }));
}
