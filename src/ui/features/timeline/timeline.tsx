import { type PointerEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { type AxisSpan, type TimelineAxis, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { bandCut, type PauseBand } from '#editing/cuts/pause-batch.ts';
import type { TimelineView } from '#editing/cuts/trim-drag.ts';
import type { SourceStretch } from '#editing/script/script-cuts.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { OFF_TEXTS } from '#ui/editor/ko-editor.ts';
import { linesOn } from '#ui/editor/played-lines.ts';
import { playhead } from '#ui/editor/playhead.ts';
import { actions, pauses, usePauses } from '#ui/editor/workspace-actions.ts';
import { TransitionPicker } from '#ui/features/transitions/transition-picker.tsx';
import { classes } from '#ui/kit/classes.ts';
import { startDrag } from '#ui/kit/drag.ts';
import { createCaptionHandlers } from './caption-gestures.ts';
import { CaptionLane } from './caption-lane.tsx';
import { CutBlock } from './cut-block.tsx';
import { createCutHandlers, type GestureFacts, headAt } from './cut-gestures.ts';
import { HoverLine } from './hover-line.tsx';
import { PAUSE_TEXTS, TIMELINE_TEXTS } from './ko-timeline.ts';
import { PauseBandsRow } from './pause-bands-row.tsx';
import { PlayheadLine, playheadOn } from './playhead-line.tsx';
import { Ruler } from './ruler.tsx';
import styles from './timeline.module.css';
import { timelineMedia, useCuts, useReadyShares } from './timeline-store.ts';
import { TimelineTools } from './timeline-tools.tsx';
import { TransitionMarks } from './transition-marks.tsx';
import { DropLine, TrimHint } from './trim-hint.tsx';
import { type Scale, TRACK_PAD_PX, useScale } from './use-scale.ts';

const ZOOM_FACTOR = 1.4;

/** The cuts of the open clip, with the tools that cut them. */
export function Timeline() {
  const clip = useCuts();
  const sourceSeconds = useEditor((state) => state.project.source?.durationSeconds ?? 0);
  const cutId = useEditor((state) => state.cutId);
  const cutsLocked = useEditor((state) => state.cutsLocked);
  const [view, setView] = useState<TimelineView>('output');
  const [snap, setSnap] = useState(true);
  const axis = useMemo(() => timelineAxis(clip, view), [clip, view]);
  const lines = useMemo(() => linesOn(clip, axis), [clip, axis]);
  const { scale, scroller, onScroll, zoomBy, showAll } = useScale(axis, sourceSeconds, clip.id);
  const { pxPerSecond } = scale;
  const track = useRef<HTMLDivElement>(null);
  const end = view === 'source' ? sourceSeconds : (axis.spans.at(-1)?.axisEnd ?? 0);

  const facts = useRef<GestureFacts>(null!);
  facts.current = { axis, pxPerSecond, snap, scroller: scroller.current!, track: track.current! };
  const [cutHandlers] = useState(() => createCutHandlers(facts));
  const [captionHandlers] = useState(() => createCaptionHandlers(facts));

  /** Around the playhead, as long as it is seen. */
  const zoomHere = useCallback(
    (factor: number) => {
      const { axis, pxPerSecond, scroller } = facts.current;
      const x = playheadOn(axis) * pxPerSecond + TRACK_PAD_PX - scroller.scrollLeft;
      zoomBy(factor, x >= 0 && x <= scroller.clientWidth ? x : undefined);
    },
    [zoomBy],
  );

  /** The cut whose transition is being chosen. */
  const [joint, setJoint] = useState<string | null>(null);
  const mark = useRef<HTMLElement>(null);
  const openTransition = useCallback((cutId: string, pressed: HTMLElement) => {
    mark.current = pressed;
    editor.pick({ cutId });
    setJoint((open) => (open === cutId ? null : cutId));
  }, []);
  const closeTransition = useCallback(() => setJoint(null), []);

  useEffect(() => timelineMedia.follow(), []);
  useEffect(
    () =>
      actions.provide({
        'zoom-in': () => zoomHere(ZOOM_FACTOR),
        'zoom-out': () => zoomHere(1 / ZOOM_FACTOR),
        'zoom-fit': showAll,
      }),
    [zoomHere, showAll],
  );
  useWheel(scroller, zoomBy);

  const scrub = (event: PointerEvent<HTMLElement>) => {
    const { left } = scroller.current!.getBoundingClientRect();
    const go = (clientX: number) => {
      const x = clientX - left + scroller.current!.scrollLeft - TRACK_PAD_PX;
      playhead.seek(headAt(axis, clamp(x / pxPerSecond, 0, end)), { dragging: true });
    };
    if (event.button !== 0) return;
    go(event.clientX);
    startDrag(event, scroller.current!, {
      onMove: ({ clientX }) => go(clientX),
      onEnd: () => playhead.endDrag(),
    });
  };
  const isSeen = ({ axisStart, axisEnd }: AxisSpan) => axisEnd > scale.from && axisStart < scale.to;
  return (
    <>
      <TimelineTools
        cutCount={clip.segments.length}
        snap={snap}
        onSnap={setSnap}
        view={view}
        onView={setView}
        pxPerSecond={pxPerSecond}
        onZoom={zoomHere}
      />
      <section
        ref={scroller}
        className={styles.scroller}
        aria-label={TIMELINE_TEXTS.name}
        onScroll={onScroll}
      >
        <div
          ref={track}
          className={styles.track}
          style={{ width: end * pxPerSecond, marginInline: TRACK_PAD_PX }}
          onPointerDown={scrub}
        >
          <Ruler scale={scale} end={end} />
          <div className={classes(styles.cuts, cutsLocked && styles.locked)}>
            {view === 'output' && <Preparation />}
            <ol>
              {axis.spans.map((span, place) => {
                const cut = clip.segments[place]!;
                if (!isSeen(span) && cut.id !== cutId) return null;
                const left = span.axisStart * pxPerSecond;
                // Without the dust of computing, which would draw a cut anew that only moves.
                const width = roundTo((span.axisEnd - span.axisStart) * pxPerSecond, 3);
                const seenAt = (seconds: number) => roundTo(clamp(seconds * pxPerSecond - left, 0, width), 3);
                return (
                  <li
                    key={cut.id}
                    className={classes(styles.cut, cut.id === cutId && styles.picked)}
                    style={{ transform: `translateX(${left}px)`, width }}
                    data-cut={cut.id}
                  >
                    <CutBlock
                      cut={cut}
                      place={place + 1}
                      seenFrom={seenAt(scale.from)}
                      seenTo={seenAt(scale.to)}
                      pxPerSecond={pxPerSecond / span.rate}
                      picked={cut.id === cutId}
                      isShownAgain={cut.repeat === true && overlapsOther(clip, cut)}
                      rotate={clip.design.rotate ?? 0}
                      {...cutHandlers}
                    />
                  </li>
                );
              })}
            </ol>
            <Pauses axis={axis} scale={scale} />
            {view === 'output' && !cutsLocked && (
              <TransitionMarks cuts={clip.segments} axis={axis} scale={scale} onOpen={openTransition} />
            )}
          </div>
          <CaptionLane lines={lines} scale={scale} {...captionHandlers} />
          <DropLine />
          <HoverLine scroller={scroller} pxPerSecond={pxPerSecond} end={end} />
          <PlayheadLine axis={axis} pxPerSecond={pxPerSecond} scroller={scroller} />
          <TrimHint />
        </div>
      </section>
      {/* Outside of what is scrubbed and scrolled. */}
      {joint && <TransitionPicker anchor={mark} cutId={joint} onClose={closeTransition} />}
    </>
  );
}

/** A cut that was once dragged over another one may have left it again. */
const overlapsOther = ({ segments }: Clip, cut: Segment) =>
  segments.some(
    (other) => other !== cut && other.sourceStart < cut.sourceEnd && other.sourceEnd > cut.sourceStart,
  );

/** The parts of a stretch of the source that the axis shows. */
function partsOn({ spans }: TimelineAxis, { from, to }: SourceStretch): { start: number; end: number }[] {
  return spans.flatMap(({ sourceStart, sourceEnd, axisStart, rate }) => {
    const start = Math.max(from, sourceStart);
    const end = Math.min(to, sourceEnd);
    const at = (time: number) => axisStart + (time - sourceStart) / rate;
    return end > start ? { start: at(start), end: at(end) } : [];
  });
}

const lockOf = (band: PauseBand) =>
  editor.get().cutsLocked ? OFF_TEXTS.cutsLocked : bandCut(band) ? null : PAUSE_TEXTS.loud;

function Pauses({ axis, scale }: { axis: TimelineAxis; scale: Scale }) {
  const bands = usePauses((state) => state.bands);
  const off = usePauses((state) => state.off);
  const seen = axis.spans.filter(({ axisStart, axisEnd }) => axisEnd > scale.from && axisStart < scale.to);
  const shown = bands.filter(({ from, to }) =>
    seen.some(({ sourceStart, sourceEnd }) => to > sourceStart && from < sourceEnd),
  );
  const place = (stretch: SourceStretch) => partsOn({ ...axis, spans: seen }, stretch);
  return (
    <PauseBandsRow
      bands={shown}
      offKeys={off}
      zoom={scale}
      place={place}
      onToggle={pauses.toggle}
      lockOf={lockOf}
    />
  );
}

/** How far pictures and sound are, while they are being made. */
function Preparation() {
  const ready = useReadyShares();
  if (!ready) return null;
  return (
    <div className={styles.preparation} aria-hidden="true">
      {(['video', 'sound'] as const).map((row) => (
        <div key={row}>
          {ready[row].map(({ from, to }) => (
            <span key={from} style={{ left: `${100 * from}%`, width: `${100 * (to - from)}%` }} />
          ))}
        </div>
      ))}
    </div>
  );
}

/** The wheel moves along the timeline; with Ctrl, as a pinch comes, it zooms where the pointer is. */
function useWheel(
  scroller: React.RefObject<HTMLDivElement | null>,
  zoomBy: (factor: number, anchorPx: number) => void,
): void {
  useEffect(() => {
    const view = scroller.current!;
    const onWheel = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey, metaKey, clientX } = event;
      if (ctrlKey || metaKey) zoomBy(Math.exp(-deltaY / 200), clientX - view.getBoundingClientRect().left);
      else if (Math.abs(deltaY) > Math.abs(deltaX)) view.scrollLeft += deltaY;
      else return;
      event.preventDefault();
    };
    view.addEventListener('wheel', onWheel, { passive: false });
    return () => view.removeEventListener('wheel', onWheel);
  }, [scroller, zoomBy]);
}
