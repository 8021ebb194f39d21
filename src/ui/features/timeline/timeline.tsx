/*
 * Lays out the timeline and ties its parts to one axis and one scale. The axis comes from the
 * clip's cuts and the chosen view, useScale supplies the pixels per second, and the lanes, marks
 * and playhead line are placed by these two. Presses on the track become seeks, the wheel scrolls
 * or zooms, and the toolbar and the zoom actions share one zoom function. While mounted, it also
 * keeps the preparation of pictures and sound following the open clip.
 */
import {
  type MouseEvent,
  memo,
  type PointerEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { TimelineView } from '#editing/cuts/trim-drag.ts';
import type { Picked } from '#editing/picked.ts';
import { clamp } from '#shared/numbers.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { Placed } from '#ui/places/placed.tsx';
import { addCut, closeAddCut } from './add-cut/add-cut-store.ts';
import { type GestureFacts, headAt } from './cuts/cut-gestures.ts';
import { DropLine, TrimHint } from './cuts/trim-hint.tsx';
import { EndHookChip } from './hook/end-hook-chip.tsx';
import { TIMELINE_TEXTS } from './ko-timeline.ts';
import { LaneGrips, Lanes } from './lanes.tsx';
import { BakeProgress } from './marks/bake-progress.tsx';
import { BookmarkFlags } from './marks/bookmark-flags.tsx';
import { loadBookmarks } from './marks/bookmarks.ts';
import { ChapterMarks } from './marks/chapter-marks.tsx';
import { HoverLine } from './scale/hover-line.tsx';
import { PlayheadLine, playheadOn } from './scale/playhead-line.tsx';
import { Ruler } from './scale/ruler.tsx';
import { TRACK_END_PX, TRACK_PAD_PX, useScale } from './scale/use-scale.ts';
import styles from './timeline.module.css';
import { timelineMedia, useCuts } from './timeline-store.ts';
import { TimelineTools } from './timeline-tools.tsx';

const ZOOM_FACTOR = 1.4;

const addCutDialog = async () => (await import('./add-cut/add-cut-dialog.tsx')).AddCutDialog;

const AddCut = memo(function AddCut() {
  const at = useStore(addCut, (state) => state.at);
  // The effect returns closeAddCut as its cleanup, so the dialog doesn't reopen at an old place
  // when the timeline is mounted again.
  useEffect(() => closeAddCut, []);
  return at !== null && <Placed id="add-cut" view={addCutDialog} props={{ at }} failure="line" />;
});

export function Timeline() {
  const clip = useCuts();
  const sourceSeconds = useEditor((state) => state.project.source?.durationSeconds ?? 0);
  const [view, setView] = useState<TimelineView>('output');
  const [snap, setSnap] = useState(true);
  const axis = useMemo(() => timelineAxis(clip, view), [clip, view]);
  const { scale, scroller, onScroll, zoomBy, showAll } = useScale(axis, sourceSeconds, clip.id);
  const { pxPerSecond } = scale;
  const track = useRef<HTMLDivElement>(null);
  // The 0 covers a clip without cuts, for which Math.max of nothing would be -Infinity.
  const end = view === 'source' ? sourceSeconds : Math.max(0, ...axis.spans.map(({ axisEnd }) => axisEnd));

  const facts = useRef<GestureFacts>(null!);
  // Refreshed on every render, so that handlers which stay the same between renders still read the
  // current axis and scale.
  facts.current = { axis, pxPerSecond, snap, scroller: scroller.current!, track: track.current! };

  /** Zooms around the playhead if it is visible. */
  const zoomHere = useCallback(
    (factor: number) => {
      const { axis, pxPerSecond, scroller } = facts.current;
      // Distance of the playhead from the scroller's visible left edge. Outside 0 to clientWidth
      // no anchor is passed, and the choice is left to zoomBy.
      const x = playheadOn(axis) * pxPerSecond + TRACK_PAD_PX - scroller.scrollLeft;
      zoomBy(factor, x >= 0 && x <= scroller.clientWidth ? x : undefined);
    },
    [zoomBy],
  );

  useEffect(() => timelineMedia.follow(), []);
  useEffect(loadBookmarks, []);
  useEffect(
    () =>
      actions.provide({
        zoomIn: () => zoomHere(ZOOM_FACTOR),
        zoomOut: () => zoomHere(1 / ZOOM_FACTOR),
        fitClip: showAll,
      }),
    [zoomHere, showAll],
  );
  useWheel(scroller, zoomBy);

  const scrub = (event: PointerEvent<HTMLElement>) => {
    const { left } = scroller.current!.getBoundingClientRect();
    const go = (clientX: number) => {
      // scrollLeft is read anew for each move, because the drag can scroll the track under the
      // pointer. At 50 px per second, 200 px past the track's start is 4 s on the axis, which
      // headAt turns into a place for the playhead.
      const x = clientX - left + scroller.current!.scrollLeft - TRACK_PAD_PX;
      playhead.seek(headAt(axis, clamp(x / pxPerSecond, 0, end)), { dragging: true });
    };
    if (event.button !== 0) return;
    go(event.clientX);
    startDrag(event, scroller.current!, {
      scrolls: 'x',
      onMove: ({ clientX }) => go(clientX),
      onEnd: () => playhead.endDrag(),
    });
  };
  // A press on something that can't be chosen, such as a pause, lets go of what was chosen before. Otherwise the Delete
  // key would remove that.
  const pickedBefore = useRef<Picked | null>(null);
  // Runs in the capture phase, before a button further in can change the choice. A click by key
  // has detail 0 and no pointer press before it, so the choice is noted at the click instead.
  const notePicked = () => {
    pickedBefore.current = editor.get().picked;
  };
  const letGo = ({ target, currentTarget }: MouseEvent<HTMLElement>) => {
    // React passes events up from portals as well, so a button that belongs to the section only in
    // React's tree is ruled out by `contains`.
    const isPress = currentTarget.contains(target as Node) && (target as Element).closest('button');
    // Runs after the button's own click handler. If that chose something else, `picked` is another
    // value by now and stays.
    if (isPress && editor.get().picked === pickedBefore.current) editor.pick(null);
  };
  return (
    <>
      <TimelineTools
        snap={snap}
        onSnap={setSnap}
        view={view}
        onView={setView}
        pxPerSecond={pxPerSecond}
        onZoom={zoomHere}
      />
      <div className={styles.lanes}>
        <LaneGrips scroller={scroller} />
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: a key press on a button is a click, too */}
        <section
          ref={scroller}
          className={styles.scroller}
          aria-label={TIMELINE_TEXTS.name}
          onScroll={onScroll}
          onPointerDownCapture={notePicked}
          onClickCapture={(event) => event.detail === 0 && notePicked()}
          onClick={letGo}
        >
          <div
            ref={track}
            className={styles.track}
            style={{ width: end * pxPerSecond, marginLeft: TRACK_PAD_PX, marginRight: TRACK_END_PX }}
            onPointerDown={scrub}
          >
            <div className={styles.head}>
              <Ruler scale={scale} end={end} />
              <EndHookChip clip={clip} />
              <BookmarkFlags axis={axis} pxPerSecond={pxPerSecond} />
              <TrimHint />
            </div>
            <Lanes clip={clip} axis={axis} scale={scale} facts={facts} />
            <ChapterMarks axis={axis} pxPerSecond={pxPerSecond} />
            {view === 'output' && <BakeProgress clipId={clip.id} />}
            <DropLine />
            <HoverLine scroller={scroller} pxPerSecond={pxPerSecond} end={end} />
            <PlayheadLine axis={axis} pxPerSecond={pxPerSecond} scroller={scroller} />
          </div>
        </section>
      </div>
      <AddCut />
    </>
  );
}

/**
 * The wheel scrolls along the timeline, or through its lanes when the whole timeline is visible. With Ctrl, which
 * browsers also send for a pinch, it zooms at the pointer.
 */
function useWheel(
  scroller: React.RefObject<HTMLDivElement | null>,
  zoomBy: (factor: number, anchorPx: number) => void,
): void {
  useEffect(() => {
    const view = scroller.current!;
    const onWheel = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey, metaKey, clientX } = event;
      // The exponent turns equal wheel steps into equal factors: a deltaY of -100 gives about
      // 1.65, and 100 gives about 0.61, which undoes it.
      if (ctrlKey || metaKey) zoomBy(Math.exp(-deltaY / 200), clientX - view.getBoundingClientRect().left);
      else if (Math.abs(deltaY) > Math.abs(deltaX) && view.scrollWidth > view.clientWidth)
        view.scrollLeft += deltaY;
      else return;
      event.preventDefault();
    };
    // Registered by hand because React's own wheel listeners are passive, where preventDefault has
    // no effect and the browser would zoom the page as well.
    view.addEventListener('wheel', onWheel, { passive: false });
    return () => view.removeEventListener('wheel', onWheel);
  }, [scroller, zoomBy]);
}
