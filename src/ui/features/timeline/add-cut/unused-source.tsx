/*
 * Covers the stretches of the visible source that no cut takes with buttons, leaving out those too
 * narrow to press. The scale gives the visible range, the axis gives the taken spans, and what
 * remains between them becomes the holes. Each hole is filled with stills on a grid that counts
 * from second 0 of the source, and a press opens the dialog at the pressed second.
 */
import type { MouseEvent } from 'react';
import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { gapsIn } from '#editing/cuts/cut-places.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { PRESSABLE_PX } from '../scale/timeline-layout.ts';
import type { Scale } from '../scale/use-scale.ts';
import styles from './add-cut.module.css';
import { openAddCut } from './add-cut-store.ts';
import { ADD_TEXTS } from './ko-add-cut.ts';

/**
 * The width aimed at. Rounding the step to a power of two makes real tiles about 71 to 141 pixels
 * wide: at 40 pixels per second, 2.5 seconds become 2, so a tile is 80 wide.
 */
const TILE_PX = 100;

/** In the source view, shows parts without cuts as dimmed pictures. A press offers to add a cut there. */
export function UnusedSource({ axis, scale }: { axis: TimelineAxis; scale: Scale }) {
  const source = useEditor((state) => state.project.source);
  if (!source) return null;
  const { pxPerSecond, from, to } = scale;
  // Rounded to a power of two, so that most pictures stay when the zoom changes.
  const each = 2 ** Math.round(Math.log2(TILE_PX / pxPerSecond));
  const taken = axis.spans.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd }));
  // The view can reach past the end of the source, and without this limit the empty area there
  // would count as a hole.
  const holes = gapsIn({ start: from, end: Math.min(to, source.durationSeconds) }, taken);
  const isPressable = ({ start, end }: SourceSpan) => (end - start) * pxPerSecond >= PRESSABLE_PX;
  return holes.filter(isPressable).map(({ start, end }) => {
    // Starts at the grid step at or before the hole. For a hole from 5 to 11 with steps of 2, the
    // times are 4, 6, 8 and 10, and the first tile begins left of the button.
    const first = Math.floor(start / each);
    const times = Array.from({ length: Math.ceil(end / each) - first }, (_, place) => (first + place) * each);
    // A click from the keyboard has a `detail` of 0 and no useful pointer position, so it takes
    // the start of the hole.
    const onClick = ({ clientX, currentTarget, detail }: MouseEvent) =>
      openAddCut(
        start + (detail > 0 ? (clientX - currentTarget.getBoundingClientRect().left) / pxPerSecond : 0),
      );
    // The key counts the cuts that start before the hole. The start itself would be a poor key,
    // because it can move with the visible range while scrolling.
    return (
      <button
        key={taken.filter((cut) => cut.start < start).length}
        type="button"
        className={styles.hole}
        style={{ left: start * pxPerSecond, width: (end - start) * pxPerSecond }}
        aria-label={ADD_TEXTS.hole}
        title={ADD_TEXTS.hole}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={onClick}
      >
        {times.map((time) => (
          <span key={time} style={{ left: (time - start) * pxPerSecond, width: each * pxPerSecond }}>
            <VideoStill src={source.playbackUrl} at={time} />
          </span>
        ))}
      </button>
    );
  });
}
