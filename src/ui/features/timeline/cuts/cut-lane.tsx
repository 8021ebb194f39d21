import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { type AxisSpan, axisToSource, type TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { trimmedRanges } from '#editing/cuts/length-meter.ts';
import { bandCut, type PauseBand } from '#editing/cuts/pause-batch.ts';
import type { SourceStretch } from '#editing/script/script-cuts.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Clip, Segment, SourceSpan } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { actions, pauses, usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { TransitionPicker } from '#ui/features/transitions/transition-picker.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { UnusedSource } from '../add-cut/unused-source.tsx';
import { CUT_TEXTS, PAUSE_TEXTS } from '../ko-timeline.ts';
import { TimelineThumbs } from '../media/timeline-thumbs.tsx';
import { TimelineWave } from '../media/timeline-wave.tsx';
import { bandNarrow, PRESSABLE_PX } from '../scale/timeline-layout.ts';
import type { Scale } from '../scale/use-scale.ts';
import styles from '../timeline.module.css';
import { gesture, useReadyShares } from '../timeline-store.ts';
import { CutBlock } from './cut-block.tsx';
import { createCutHandlers } from './cut-gestures.ts';
import { PauseBandsRow } from './pause-bands-row.tsx';
import { TransitionMarks } from './transition-marks.tsx';

export function CutLane({ clip, axis, scale, facts }: LaneProps) {
  const cutId = usePickedId('cut');
  const cutsLocked = useEditor((state) => state.cutsLocked);
  const [{ onBandPress, ...cutHandlers }] = useState(() => createCutHandlers(facts));
  const { pxPerSecond } = scale;

  const [joint, setJoint] = useState<string | null>(null);
  const mark = useRef<HTMLElement>(null);
  const openTransition = useCallback((cutId: string, pressed: HTMLElement) => {
    mark.current = pressed;
    editor.pick({ kind: 'transition', id: cutId });
    setJoint((open) => (open === cutId ? null : cutId));
  }, []);
  const closeTransition = useCallback(() => setJoint(null), []);
  useEffect(() => actions.provide({ transition: () => openAtPlayhead(openTransition) }), [openTransition]);

  const rotate = clip.design.rotate ?? 0;
  const seen = useMemo(() => spansSeen(axis, scale), [axis, scale]);
  const placeOf = useMemo(() => placesOn(seen), [seen]);
  const placed = seen.map((span) => ({ span, from: span.axisStart, to: span.axisEnd }));
  const { wide, bands } = bandNarrow(placed, scale, PRESSABLE_PX);
  const blocks = new Set(wide.map(({ span }) => span.segmentId)).add(cutId ?? '');
  /** The axis from before a drag. With the current one, the pictures of later cuts would change constantly. */
  const pictured = useRef(axis);
  if (!gesture.get().trim) pictured.current = axis;
  const toSource = (seconds: number) => axisToSource(pictured.current, seconds).sourceSeconds;
  return (
    <div className={classes(styles.cuts, cutsLocked && styles.locked)}>
      {axis.kind === 'output' ? <Preparation /> : <UnusedSource axis={axis} scale={scale} />}
      <TimelineWave spans={seen} scale={scale} />
      <ol>
        {bands.map(({ from, to }, place) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: a band is its place
            key={place}
            className={styles.cutBand}
            style={{ transform: `translateX(${from * pxPerSecond}px)`, width: (to - from) * pxPerSecond }}
            title={CUT_TEXTS.band}
            onPointerDown={onBandPress}
          >
            <TimelineThumbs
              zoom={scale}
              scrollLeftPx={from * pxPerSecond}
              viewportPx={(to - from) * pxPerSecond}
              rotate={rotate}
              toSource={toSource}
            />
          </li>
        ))}
        {axis.spans.map((span, place) => {
          const cut = clip.segments[place]!;
          if (!blocks.has(cut.id)) return null;
          const left = span.axisStart * pxPerSecond;
          // Rounded, because tiny numerical differences would render cuts that only move.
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
                rotate={rotate}
                {...cutHandlers}
              />
            </li>
          );
        })}
      </ol>
      <Trimmed clip={clip} scale={scale} place={placeOf} />
      <Pauses scale={scale} place={placeOf} />
      {axis.kind === 'output' && !cutsLocked && (
        <TransitionMarks cuts={clip.segments} axis={axis} scale={scale} onOpen={openTransition} />
      )}
      {joint &&
        createPortal(
          // The picker is rendered outside the timeline, which would react to its presses.
          <div onPointerDown={(event) => event.stopPropagation()}>
            <TransitionPicker anchor={mark} cutId={joint} onClose={closeTransition} />
          </div>,
          document.body,
        )}
    </div>
  );
}

/** Opens the choice of a transition for the current cut, or for the second one if the first is current. */
function openAtPlayhead(open: (cutId: string, anchor: HTMLElement) => void): void {
  const { clip, cutId } = actions.facts();
  const place = clip!.segments.findIndex(({ id }) => id === cutId);
  const { id, sourceStart } = clip!.segments[Math.max(1, place)]!;
  playhead.seek(secondsOf(clip!, { sourceSeconds: sourceStart, segmentId: id }));
  editor.pick({ kind: 'cut', id });
  // A cut outside the view is rendered only after it was selected.
  requestAnimationFrame(() => {
    const block = document.querySelector<HTMLElement>(`[data-cut="${id}"]`);
    if (block) open(id, block);
  });
}

/** A cut that once overlapped another may have been moved away since. */
const overlapsOther = ({ segments }: Clip, cut: Segment) =>
  segments.some(
    (other) => other !== cut && other.sourceStart < cut.sourceEnd && other.sourceEnd > cut.sourceStart,
  );

type PlaceOf = (stretch: SourceStretch) => { start: number; end: number }[];

/**
 * Returns a function that finds where a part of the source is shown. It checks only nearby spans, because there may be
 * hundreds.
 */
function placesOn(spans: readonly AxisSpan[]): PlaceOf {
  const inOrder = spans.toSorted((one, other) => one.sourceStart - other.sourceStart);
  const longest = Math.max(0, ...spans.map(({ sourceStart, sourceEnd }) => sourceEnd - sourceStart));
  return ({ from, to }) => {
    const first = firstIndex(inOrder, ({ sourceStart }) => sourceStart > from - longest);
    const next = firstIndex(inOrder, ({ sourceStart }) => sourceStart >= to);
    return inOrder
      .slice(first, next)
      .filter(({ sourceEnd }) => sourceEnd > from)
      .map(({ sourceStart, sourceEnd, axisStart, rate }) => {
        const at = (time: number) => axisStart + (time - sourceStart) / rate;
        return { start: at(Math.max(from, sourceStart)), end: at(Math.min(to, sourceEnd)) };
      })
      .sort((one, other) => one.start - other.start);
  };
}

const spansSeen = ({ spans }: TimelineAxis, { from, to }: Scale) =>
  spans.filter(({ axisStart, axisEnd }) => axisEnd > from && axisStart < to);

interface OnCutsProps {
  scale: Scale;
  place: PlaceOf;
}

/** Marks what the export removes automatically, without changing the cuts. */
function Trimmed({ clip, scale, place }: OnCutsProps & { clip: Clip }) {
  const plan = useStore(lengthPlan, (state) => state.plan);
  const ranges = useMemo(() => (plan ? trimmedRanges(cutSpans(clip), plan) : []), [clip, plan]);
  if (ranges.length === 0) return null;
  const { pxPerSecond } = scale;
  // A long clip has thousands of these parts, which are invisible when zoomed out.
  const isSeen = ({ start, end }: SourceSpan) => (end - start) * pxPerSecond >= 1;
  return (
    <div className={styles.trimmed} aria-hidden="true">
      {ranges
        .filter(isSeen)
        .flatMap(({ start: from, end: to }) =>
          place({ from, to }).map(({ start, end }) => (
            <span key={start} style={{ left: start * pxPerSecond, width: (end - start) * pxPerSecond }} />
          )),
        )}
    </div>
  );
}

const lockOf = (band: PauseBand) =>
  editor.get().cutsLocked ? OFF_TEXTS.cutsLocked : bandCut(band) ? null : PAUSE_TEXTS.loud;

function Pauses({ scale, place }: OnCutsProps) {
  const bands = usePauses((state) => state.bands);
  const off = usePauses((state) => state.off);
  return (
    <PauseBandsRow
      bands={bands}
      offKeys={off}
      zoom={scale}
      place={place}
      onToggle={pauses.toggle}
      lockOf={lockOf}
    />
  );
}

const Preparation = memo(function Preparation() {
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
});
