import type { PointerEvent, RefObject } from 'react';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import { clamp } from '#shared/numbers.ts';
import { MIN_CAPTION_SECONDS } from '#shared/project/editor-limits.ts';
import type { Caption, Segment } from '#shared/project/project-types.ts';
import { CAPTION_SEEN_SECONDS } from '#ui/editor/lines/played-lines.ts';
import { script } from '#ui/editor/lines/script-store.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import type { GestureFacts } from '../cuts/cut-gestures.ts';

function lineWith(captionId: string): { cut: Segment; line: Caption } | null {
  for (const cut of editor.get().clip?.segments ?? []) {
    const line = cut.captions.find((each) => each.captionId === captionId);
    if (line) return { cut, line };
  }
  return null;
}

function goTo(cut: Segment, seconds: number, dragging: boolean): void {
  const at = { sourceSeconds: cut.sourceStart + seconds, segmentId: cut.id };
  playhead.seek(secondsOf(editor.get().clip!, at), { dragging });
}

export interface CaptionHandlers {
  onPick: (captionId: string) => void;
  onOpen: (captionId: string) => void;
  onEdgePress: (event: PointerEvent<HTMLElement>, captionId: string, edge: Edge) => void;
}

export function createCaptionHandlers(facts: RefObject<GestureFacts>): CaptionHandlers {
  return {
    onPick(captionId) {
      const found = lineWith(captionId);
      if (!found) return;
      editor.pick({ captionId, cutId: null, layerId: null, stagePick: null });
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
      const rate = axis.spans.find(({ segmentId }) => segmentId === cut.id)?.rate ?? 1;
      const from = cut.sourceStart + line.fromSeconds;
      const to = cut.sourceStart + line.toSeconds;
      let changed = false;
      playhead.pause();
      startDrag(event, scroller, {
        scrolls: 'x',
        onMove({ deltaPx }) {
          const by = (deltaPx / pxPerSecond) * rate;
          const times =
            edge === 'start'
              ? { from: clamp(from + by, cut.sourceStart, to - MIN_CAPTION_SECONDS), to }
              : { from, to: clamp(to + by, from + MIN_CAPTION_SECONDS, cut.sourceEnd) };
          const command = { type: 'set-caption-times', clipId, captionId, times } as const;
          const key = `caption-times:${clipId}:${captionId}`;
          changed = editor.dispatchCoalesced(command, key, { goesOn: changed, isWhole: true }) || changed;
          // The actual time, because neighbouring lines limit it.
          const now = lineWith(captionId)?.line ?? line;
          goTo(cut, edge === 'start' ? now.fromSeconds : now.toSeconds, true);
        },
        onEnd({ canceled }) {
          if (canceled && changed) editor.undo();
          playhead.endDrag();
        },
      });
    },
  };
}
