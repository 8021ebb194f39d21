import type { Edge, TrimAnswer } from '#editing/cuts/trim-drag.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';
import { createHeard } from '#ui/editor/lines/played-lines.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { type EditorState, editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { clipReadyShares, type ReadyShares } from './media/media-preparation.ts';
import { createTimelineMedia } from './media/timeline-media.ts';

export const timelineMedia = createTimelineMedia(editor, () => globalThis.qxDesktop?.media);
export const heard = createHeard(editor, playhead);

interface TrimHint extends Pick<TrimAnswer, 'snapped' | 'stop'> {
  edge: Edge;
  /** Distance from the start of the track, in pixels. */
  x: number;
  length: number;
  /** Difference from the length before the drag. */
  change: number;
  word: string | null;
}

interface Gesture {
  trim: TrimHint | null;
  dropX: number | null;
  /** The cut that is being dragged, and its distance from its original place. */
  lifted: { cutId: string; byPx: number } | null;
}

/** The running pointer gesture. Only the parts that show it render. */
export const gesture = createStore<Gesture>({ trim: null, dropX: null, lifted: null });

let shown: Clip | null = null;

function cutsOf({ clip }: EditorState): Clip {
  const isSame =
    clip?.id === shown?.id &&
    clip?.segments === shown?.segments &&
    clip?.design.rotate === shown?.design.rotate &&
    clipSpeed(clip!) === clipSpeed(shown!);
  if (!isSame) shown = clip;
  return shown!;
}

/**
 * Returns the open clip, as a new object only when its cuts have changed. The title and the look change with every key
 * press.
 */
export const useCuts = (): Clip => useEditor(cutsOf);

/** Returns the progress of the open clip's pictures and sound curve; null when both are complete. */
export function useReadyShares(): ReadyShares | null {
  const preparation = useStore(timelineMedia, (state) => state.preparation);
  // Avoids calculations while nothing is being prepared.
  const cuts = useEditor(({ clip }) => (preparation ? clip?.segments : undefined));
  return cuts && preparation ? clipReadyShares(cuts, preparation) : null;
}
