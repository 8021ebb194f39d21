// What several parts of the timeline share beside the open clip.
import { type Clip, clipSpeed } from '../../../../shared/project-types.ts';
import { type EditorState, editor, useEditor } from '../../../state/editor-store.ts';
import { createHeard } from '../../../state/played-lines.ts';
import { playhead } from '../../../state/playhead.ts';
import { createStore } from '../../../state/store.ts';
import { createTimelineMedia } from '../../../state/timeline-media.ts';
import type { Edge, TrimAnswer } from '../../../state/trim-drag.ts';

export const timelineMedia = createTimelineMedia(editor, () => globalThis.qxDesktop?.media);
export const heard = createHeard(editor, playhead);

export interface TrimHint extends Pick<TrimAnswer, 'snapped' | 'stop'> {
  edge: Edge;
  /** From the start of the track. */
  x: number;
  length: number;
  /** Against the length before the drag. */
  change: number;
  word: string | null;
}

/** What moves under the pointer: only the parts that show it draw again. */
export const gesture = createStore<{ trim: TrimHint | null; dropX: number | null }>({
  trim: null,
  dropX: null,
});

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
