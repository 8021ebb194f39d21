import type { Box } from '#geometry/crop-framing.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** Height divided by width of the pictures and videos on the stage, by path. */
export const pictureRatios = createStore<Record<string, number>>({});

/** The box of the selected layer, in shares of the frame, while the user can move it. */
export const pickedOnStage = createStore<{ box: Box | null }>({ box: null });

const pathOf = (layer: Layer) => ('path' in layer ? layer.path : null);

/**
 * Returns the clip's current layers with the times that the core has computed, so that they follow a drag immediately.
 * Layers missing from the core's response aren't part of the export.
 */
export function filmLayers(own: readonly Layer[] = [], captions: StageCaptions | null): Layer[] {
  return own.flatMap((layer) => {
    const told = captions?.layers?.find(({ id }) => id === layer.id);
    return told && pathOf(told) === pathOf(layer) ? { ...layer, from: told.from, to: told.to } : [];
  });
}
