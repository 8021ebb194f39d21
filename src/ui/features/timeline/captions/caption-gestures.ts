/*
 * Turns presses, drags and keys on captions into editor commands and playhead moves. An edge
 * gesture computes the wanted times in source seconds, sends them as a command, then reads the
 * caption back from the store and shows the moment that was really reached. Captions are looked up
 * by id for each gesture, since the store may have changed since the last one. Layout facts come
 * from a ref and are read when a drag begins.
 */
import type { KeyboardEvent, PointerEvent, RefObject } from 'react';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { MIN_CAPTION_SECONDS } from '#shared/project/editor-limits.ts';
import type { Caption, Segment } from '#shared/project/project-types.ts';
import { CAPTION_SEEN_SECONDS } from '#ui/editor/lines/played-lines.ts';
import { script } from '#ui/editor/lines/script-store.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import type { GestureFacts } from '../cuts/cut-gestures.ts';

/**
 * Searches the current clip, so after a command it returns the updated line. It gives null when
 * there is no clip or the caption is gone.
 */
function lineWith(captionId: string): { cut: Segment; line: Caption } | null {
  for (const cut of editor.get().clip?.segments ?? []) {
    const line = cut.captions.find((each) => each.captionId === captionId);
    if (line) return { cut, line };
  }
  return null;
}

/**
 * `seconds` counts from the start of the cut. The segment's id goes along because several cuts may
 * show the same source moment. A clip must be open.
 */
function goTo(cut: Segment, seconds: number, dragging: boolean): void {
  const at = { sourceSeconds: cut.sourceStart + seconds, segmentId: cut.id };
  playhead.seek(secondsOf(editor.get().clip!, at), { dragging });
}

/**
 * Used while Shift is held, for finer steps than the usual tenth of a second.
 */
const FRAME_SECONDS = 1 / 30;
const KEY_STEP_SECONDS = 0.1;

/**
 * Seconds of the source, unlike the times in a caption, which count from the start of its cut.
 */
type Times = { from: SourceSeconds; to: SourceSeconds };

/** Returns the line's time after one of its edges was moved. */
function movedEdge({ sourceStart, sourceEnd }: Segment, { from, to }: Times, edge: Edge, by: number): Times {
  // The moved edge stays within the cut and keeps the minimum length, while the other edge stays
  // put. In a cut from 10 to 20 with a line from 12 to 14, moving the start by -5 gives 10, and
  // moving it by 5 stops at 14 less the minimum.
  return edge === 'start'
    ? { from: clamp(from + by, sourceStart, to - MIN_CAPTION_SECONDS), to }
    : { from, to: clamp(to + by, from + MIN_CAPTION_SECONDS, sourceEnd) };
}

/**
 * With a cut that starts at 10, a line from 2 to 4 becomes 12 to 14.
 */
const timesOf = ({ sourceStart }: Segment, { fromSeconds, toSeconds }: Caption): Times => ({
  from: sourceStart + fromSeconds,
  to: sourceStart + toSeconds,
});

/**
 * Doesn't name the edge, so changes to either edge of a caption share one key.
 */
const edgeKey = (clipId: string, captionId: string) => `caption-times:${clipId}:${captionId}`;

export interface CaptionHandlers {
  onPick: (captionId: string) => void;
  onOpen: (captionId: string) => void;
  onEdgePress: (event: PointerEvent<HTMLElement>, captionId: string, edge: Edge) => void;
  onEdgeKey: (event: KeyboardEvent<HTMLElement>, captionId: string, edge: Edge) => void;
}

/**
 * Takes a ref, so that the handlers can be created once and still see the current axis and zoom.
 */
export function createCaptionHandlers(facts: RefObject<GestureFacts>): CaptionHandlers {
  return {
    onPick(captionId) {
      const found = lineWith(captionId);
      if (!found) return;
      editor.pick({ kind: 'caption', id: captionId });
      // Lands a little after the line's start by adding `CAPTION_SEEN_SECONDS`, instead of exactly
      // on the boundary.
      goTo(found.cut, found.line.fromSeconds + CAPTION_SEEN_SECONDS, false);
    },

    onOpen(captionId) {
      playhead.pause();
      editor.openTab('script');
      script.set({ pick: null, edit: { captionId } });
    },

    /** Dragging an edge gives the line a fixed time, independent of its words. */
    onEdgePress(event: PointerEvent<HTMLElement>, captionId: string, edge: Edge) {
      event.stopPropagation();
      const found = lineWith(captionId);
      const clipId = editor.get().clip?.id;
      if (!found || !clipId) return;
      const { cut, line } = found;
      const { axis, pxPerSecond, scroller } = facts.current;
      // Source seconds per second on the timeline. It is 1 if the axis has no span for the cut.
      const rate = axis.spans.find(({ segmentId }) => segmentId === cut.id)?.rate ?? 1;
      // Kept from the moment of the press. Each move applies the whole distance to these times, so
      // nothing adds up from move to move.
      const start = timesOf(cut, line);
      const step = beginDragStep(edgeKey(clipId, captionId), { isWhole: true });
      editor.pick({ kind: 'caption', id: captionId });
      playhead.pause();
      startDrag(event, scroller, {
        scrolls: 'x',
        onMove({ deltaPx }) {
          // At 100 pixels per second and a rate of 2, dragging by 50 pixels moves the edge by 1
          // source second.
          const by = (deltaPx / pxPerSecond) * rate;
          const times = movedEdge(cut, start, edge, by);
          step.send({ type: 'set-caption-times', clipId, captionId, times });
          // The actual time, because neighbouring lines limit it.
          const now = lineWith(captionId)?.line ?? line;
          goTo(cut, edge === 'start' ? now.fromSeconds : now.toSeconds, true);
        },
        // The seeks of the drag were marked as dragging, so the playhead has to be told when it is
        // over.
        onEnd(end) {
          step.end(end);
          playhead.endDrag();
        },
      });
    },

    onEdgeKey(event, captionId, edge) {
      // Any other key gives undefined, and the handler returns before it prevents the default, so
      // keys like Tab keep working.
      const direction = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
      const found = lineWith(captionId);
      const clipId = editor.get().clip?.id;
      if (!direction || !found || !clipId) return;
      event.preventDefault();
      event.stopPropagation();
      // Already in source seconds, so the cut's rate isn't applied here as it is for a drag.
      const by = direction * (event.shiftKey ? FRAME_SECONDS : KEY_STEP_SECONDS);
      const times = movedEdge(found.cut, timesOf(found.cut, found.line), edge, by);
      const command = { type: 'set-caption-times', clipId, captionId, times } as const;
      editor.dispatchCoalesced(command, edgeKey(clipId, captionId));
      const now = lineWith(captionId)?.line ?? found.line;
      goTo(found.cut, edge === 'start' ? now.fromSeconds : now.toSeconds, false);
    },
  };
}
