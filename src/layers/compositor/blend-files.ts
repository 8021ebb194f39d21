/**
 * libass only lays pictures over one another, so blended effects can't stand in the clip's subtitle document. Each
 * mode gets a document of its own beside it, which the film's graph and the stage blend with the video.
 */
import type { AssEventOwner } from '#ass/ass-freeze.ts';
import { documentText, layoutResLines } from '#ass/ass-lines.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { EFFECT_STYLE } from '../effects/effect-drawing.ts';
import { type BlendMode, blendedLayers, blendModeOf } from '../model/blend-modes.ts';

/** The effects of one mode; `owners` runs parallel to `events`. */
export interface BlendTrack {
  mode: BlendMode;
  events: string[];
  owners: AssEventOwner[];
}

export const blendAssName = (mode: BlendMode) => `layer-blend-${mode}.ass`;

/** The names of the files, the lowest first. */
export const blendAssOrder = (layers: readonly Layer[]) =>
  [...blendedLayers(layers).keys()].map(blendAssName);

export const blendModeOfAss = (text: string) => blendModeOf(/^; qx-blend: ([a-z]+)$/m.exec(text)?.[1]);

/** `freeze` makes the events stand still, for a still. */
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
