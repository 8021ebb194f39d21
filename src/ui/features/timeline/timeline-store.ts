// What several parts of the timeline share beside the open clip.

import type { Edge, TrimAnswer } from '#editing/cuts/trim-drag.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';
import { type EditorState, editor, useEditor } from '#ui/editor/editor-store.ts';
import { createHeard } from '#ui/editor/played-lines.ts';
import { playhead } from '#ui/editor/playhead.ts';
import { createStore, useStore } from '#ui/kit/store.ts';
import { clipReadyShares, type ReadyShares } from './media-preparation.ts';
import { createTimelineMedia } from './timeline-media.ts';

export const timelineMedia = createTimelineMedia(editor, () => globalThis.qxDesktop?.media);
export const heard = createHeard(editor, playhead);

interface TrimHint extends Pick<TrimAnswer, 'snapped' | 'stop'> {
  edge: Edge;
  /** From the start of the track. */
  x: number;
  length: number;
  /** Against the length before the drag. */
  change: number;
  word: string | null;
}

interface Gesture {
  trim: TrimHint | null;
  dropX: number | null;
  /** The cut that is being dragged to another place, and how far it is from its own. */
  lifted: { cutId: string; byPx: number } | null;
}

/** What moves under the pointer: only the parts that show it draw again. */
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

/** The open clip, as new only when something about its cuts is: its title and its look change with every key. */
export const useCuts = (): Clip => useEditor(cutsOf);

/** How far the pictures and the sound of the open clip are; null once they are all there. */
export function useReadyShares(): ReadyShares | null {
  const preparation = useStore(timelineMedia, (state) => state.preparation);
  // Nothing is reckoned with while there is nothing to wait for.
  const cuts = useEditor(({ clip }) => (preparation ? clip?.segments : undefined));
  return cuts && preparation ? clipReadyShares(cuts, preparation) : null;
}
