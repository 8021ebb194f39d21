import type { KeyboardEvent, PointerEvent, RefObject } from 'react';
import { type AxisSpan, type TimelineAxis, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { trimEdgeTo } from '#editing/cuts/cut-commands.ts';
import {
  dragTrimEdge,
  type Edge,
  snapCandidates,
  type TrimAnswer,
  trimBounds,
  trimCommand,
  trimHintWord,
  trimKey,
} from '#editing/cuts/trim-drag.ts';
import { same } from '#shared/project/checks/fields.ts';
import { roundSeconds, type Segment } from '#shared/project/project-types.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { bookmarks } from '../marks/bookmarks.ts';
import { shiftOf } from '../scale/use-scale.ts';
import { gesture } from '../timeline-store.ts';
import type { CutHandlers } from './cut-block.tsx';
import { moveCut } from './cut-controls.ts';

const FRAME_SECONDS = 1 / 30;
const ON_EDGE_SECONDS = 0.005;

export interface GestureFacts {
  axis: TimelineAxis;
  pxPerSecond: number;
  snap: boolean;
  scroller: HTMLElement;
  track: HTMLElement;
}

const spanOf = ({ spans }: TimelineAxis, id: string) => spans.find(({ segmentId }) => segmentId === id);
const cutNow = (id: string) => editor.get().clip?.segments.find((cut) => cut.id === id);

function showEdge(segmentId: string, edge: Edge, dragging: boolean): void {
  const { clip } = editor.get();
  const cut = cutNow(segmentId);
  if (!clip || !cut) return;
  // Only the last cut has an end of its own. The end of any other is the same position as the start of the next cut.
  const last = cut === clip.segments.at(-1) ? cut.sourceEnd : cut.sourceEnd - FRAME_SECONDS;
  const sourceSeconds = edge === 'start' ? cut.sourceStart : last;
  playhead.seek(secondsOf(clip, { sourceSeconds, segmentId }), { dragging });
}

function candidatesFor(cut: Segment) {
  const { clip, project } = editor.get();
  const { sentences = [], words = [] } = project.transcript ?? {};
  return snapCandidates(sentences, clip?.segments ?? [], cut.id, { words, bookmarks: bookmarks.get().times });
}

export function createCutHandlers(
  facts: RefObject<GestureFacts>,
): CutHandlers & { onBandPress: (event: PointerEvent<HTMLElement>) => void } {
  const onEdgePress = (event: PointerEvent<HTMLElement>, cut: Segment, edge: Edge) => {
    event.stopPropagation();
    const { project, cutsLocked, clip } = editor.get();
    if (cutsLocked || !clip) return;
    const { axis, pxPerSecond, scroller, track } = facts.current;
    const view = axis.kind;
    const sourceSeconds = project.source?.durationSeconds || Number.POSITIVE_INFINITY;
    const bounds = trimBounds(clip.segments, cut, view, sourceSeconds);
    const candidates = candidatesFor(cut);
    const before = spanOf(axis, cut.id)!;
    const zoom = { pxPerSecond: pxPerSecond / before.rate };
    const lengthOf = ({ axisStart, axisEnd }: AxisSpan) => axisEnd - axisStart;
    const step = beginDragStep(trimKey(clip.id, cut.id), { isWhole: true });
    let last: TrimAnswer | undefined;
    editor.pick({ kind: 'cut', id: cut.id });
    playhead.pause();

    startDrag(event, scroller, {
      scrolls: 'x',
      onMove({ deltaPx, shiftKey }) {
        const snap = facts.current.snap !== shiftKey;
        const answer = dragTrimEdge(cut, edge, deltaPx, zoom, bounds, candidates, { snap, sourceSeconds });
        // While an edge is snapped or at its limit, many pointer moves have the same result.
        if (same(answer, last)) return;
        last = answer;
        step.send(trimCommand(editor.get().clip!, cut, answer, view));
        const now = editor.get().clip!;
        const span = spanOf(timelineAxis(now, view), cut.id)!;
        // In the view of the playing clip, a cut begins where the previous one ends. So its front edge stays in place,
        // and everything before it moves with the pointer instead.
        const shift = view === 'output' && edge === 'start' ? lengthOf(before) - lengthOf(span) : 0;
        track.style.translate = `${shift * pxPerSecond}px`;
        gesture.set({
          trim: {
            edge,
            snapped: answer.snapped,
            stop: answer.stop,
            x: (edge === 'start' ? span.axisStart : span.axisEnd) * pxPerSecond,
            length: lengthOf(span),
            change: roundSeconds(lengthOf(span) - lengthOf(before)),
            word: trimHintWord(
              project.transcript?.words ?? [],
              edge === 'start' ? answer.sourceStart : answer.sourceEnd,
              edge,
              answer,
            ),
          },
        });
        showEdge(cut.id, edge, true);
      },
      onEnd(end) {
        gesture.set({ trim: null });
        slideBack(track, scroller);
        step.end(end);
        playhead.endDrag();
      },
    });
  };

  const onEdgeKey = (event: KeyboardEvent<HTMLElement>, cut: Segment, edge: Edge) => {
    const direction = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    const { project, cutsLocked, clip } = editor.get();
    if (!direction || cutsLocked || !clip) return;
    event.preventDefault();
    event.stopPropagation();
    const { kind: view } = facts.current.axis;
    const time = edge === 'start' ? cut.sourceStart : cut.sourceEnd;
    const candidates = event.shiftKey ? [] : candidatesFor(cut);
    const next =
      direction > 0
        ? candidates.find(({ seconds }) => seconds > time + ON_EDGE_SECONDS)
        : candidates.findLast(({ seconds }) => seconds < time - ON_EDGE_SECONDS);
    const sourceSeconds = project.source?.durationSeconds ?? 0;
    const bounds = trimBounds(clip.segments, cut, view, sourceSeconds);
    const range = trimEdgeTo(
      cut,
      edge,
      next?.seconds ?? time + direction * FRAME_SECONDS,
      sourceSeconds,
      bounds,
    );
    if (!range) return;
    const command = trimCommand(clip, cut, range, view);
    if (editor.dispatchCoalesced(command, trimKey(clip.id, cut.id), { isWhole: true }))
      showEdge(cut.id, edge, false);
  };

  /** A click selects the cut and moves the playhead there. A drag moves the cut to another place. */
  const onPress = (event: PointerEvent<HTMLElement>, cut: Segment) => {
    event.stopPropagation();
    const { clip, cutsLocked } = editor.get();
    const { axis, pxPerSecond, scroller } = facts.current;
    const block = event.currentTarget.parentElement!;
    const own = spanOf(axis, cut.id);
    const pressedAt = event.clientX - block.getBoundingClientRect().left;
    if (!clip || !own) return;
    const canMove = axis.kind === 'output' && clip.segments.length > 1 && !cutsLocked;
    const others = axis.spans.filter((span) => span !== own);
    const place = axis.spans.indexOf(own);
    let toIndex = place;

    startDrag(event, scroller, {
      scrolls: 'x',
      onMove({ deltaPx }) {
        if (!canMove) return;
        const pointer = own.axisStart + (pressedAt + deltaPx) / pxPerSecond;
        toIndex = others.filter(({ axisStart, axisEnd }) => (axisStart + axisEnd) / 2 < pointer).length;
        const drop = toIndex === 0 ? 0 : others[toIndex - 1]!.axisEnd;
        block.style.translate = `${deltaPx}px`;
        block.dataset.lifted = '';
        gesture.set({
          dropX: toIndex === place ? null : drop * pxPerSecond,
          lifted: { cutId: cut.id, byPx: deltaPx },
        });
      },
      onEnd({ moved, canceled }) {
        block.style.translate = '';
        delete block.dataset.lifted;
        gesture.set({ dropX: null, lifted: null });
        if (canceled) return;
        editor.pick({ kind: 'cut', id: cut.id });
        if (!moved) playhead.seek(headAt(axis, own.axisStart + pressedAt / pxPerSecond, cut.id));
        else if (toIndex !== place) moveCut(cut, toIndex);
      },
    });
  };

  /** Selects the cut under the pointer. The track itself moves the playhead. */
  const onBandPress = ({ clientX }: PointerEvent<HTMLElement>) => {
    const { axis, pxPerSecond, track } = facts.current;
    const at = (clientX - track.getBoundingClientRect().left) / pxPerSecond;
    const pressed = axis.spans.find(({ axisStart, axisEnd }) => axisStart <= at && at < axisEnd);
    if (pressed) editor.pick({ kind: 'cut', id: pressed.segmentId });
  };

  const onKey = (event: KeyboardEvent<HTMLElement>, cut: Segment) => {
    const isMove = event.altKey && event.key.startsWith('Arrow');
    if (event.key !== 'Enter' && !isMove) return;
    editor.pick({ kind: 'cut', id: cut.id });
    // The editor's own shortcuts move the selected cut, wherever the focus is.
    if (isMove) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return { onPress, onBandPress, onKey, onEdgePress, onEdgeKey };
}

/** Converts a position on the axis to played seconds. */
export function headAt(axis: TimelineAxis, position: number, segmentId?: string): number {
  const { clip } = editor.get();
  if (!clip || axis.kind === 'output') return position;
  return secondsOf(clip, { sourceSeconds: position, segmentId: segmentId ?? null });
}

/**
 * After a drag, scrolls so that the visible part stays in place. Only the distance that can't be scrolled is animated.
 */
function slideBack(track: HTMLElement, scroller: HTMLElement): void {
  const shift = shiftOf(track);
  const before = scroller.scrollLeft;
  track.style.translate = '';
  scroller.scrollLeft = before - shift;
  const rest = shift + scroller.scrollLeft - before;
  if (Math.abs(rest) >= 1 && !matchMedia('(prefers-reduced-motion: reduce)').matches)
    track.animate([{ translate: `${rest}px` }, { translate: '0px' }], { duration: 180, easing: 'ease-out' });
}
