// Which layers are on the stage, and where.
import type { Box } from '#geometry/crop-framing.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { createStore } from '#ui/kit/store.ts';

/** Height over width of the pictures and videos that the stage has drawn, by path. */
export const pictureRatios = createStore<Record<string, number>>({});

/** The box of the chosen layer, in shares of the frame, while it can be moved by hand. */
export const pickedOnStage = createStore<{ box: Box | null }>({ box: null });

const pathOf = (layer: Layer) => ('path' in layer ? layer.path : null);

/**
 * The clip's layers as they are now, so that they follow a drag at once, at the times that the core has told. What its
 * answer doesn't hold, the film doesn't draw.
 */
export function filmLayers(own: readonly Layer[] = [], captions: StageCaptions | null): Layer[] {
  return own.flatMap((layer) => {
    const told = captions?.layers?.find(({ id }) => id === layer.id);
    return told && pathOf(told) === pathOf(layer) ? { ...layer, from: told.from, to: told.to } : [];
  });
}
