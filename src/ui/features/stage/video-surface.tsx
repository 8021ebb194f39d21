/*
 * Takes the pointer and the keys on the picture: plain clicks normally, and changes of the framing
 * on the layout tab. Each gesture reads the framing at its start with `shownFraming`, computes a
 * new one from it and sends that through `keep`, to the cut or to the clip. Because moves build on
 * the framing from the start and not on each other, a canceled drag is undone by sending that
 * framing again.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { alignXFor } from '#shared/orientation.ts';
import type { FramePart, Segment } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { momentAt, playhead } from '#ui/editor/playhead.ts';
import { startDrag } from '#ui/kit/drag.ts';
import { useStore } from '#ui/kit/store.ts';
import { STAGE_TEXTS } from './ko-stage.ts';
import type { LiveStage } from './live-canvas.ts';
import type { StageScene } from './live-stage.ts';
import {
  draggedFrame,
  frameCommandFor,
  nudgeSegmentFrame,
  pulledFrame,
  type SourceWindow,
  snapFrameAlign,
} from './stage-keys.ts';
import { placeOf } from './text-still.tsx';
import styles from './video-surface.module.css';

const CORNERS = ['nw', 'ne', 'sw', 'se'] as const;

/** The picture itself. A click plays it; while its place is being set, it is dragged, pulled at its corners and nudged. */
export function VideoSurface({ live }: { live: LiveStage }) {
  const isPlaced = useEditor((state) => state.tab === 'layout');
  const scene = useStore(live, (view) => (isPlaced ? view.scene : null));
  const press = () => {
    // With something selected, the first click only clears the selection, and the next one plays.
    const { stagePick, layerId } = editor.get();
    if (stagePick || layerId) editor.pick({ stagePick: null, layerId: null });
    else playhead.toggle();
  };
  // Two frames of one source have a framing each, which their panel sets.
  if (scene?.plan.parts.length === 1) return <FramedVideo scene={scene} />;
  // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the play button
  return <div role="presentation" className={styles.surface} onClick={press} />;
}

/** The framing on the stage: the cut's own when it has one, else the clip's; both as they are seen. */
function shownFraming({ mirrored }: StageScene) {
  const { clip } = editor.get();
  if (!clip) return null;
  const { segmentId } = momentAt(clip, playhead.get().seconds);
  const cut = clip.segments.find(({ id }) => id === segmentId);
  if (!cut) return null;
  const { videoZoom, videoAlignX, videoAlignY, mirror } = clip.design;
  const clipMirrored = mirror === true;
  // A cut's own frame is used as it is stored. Only the clip's horizontal align is converted, from
  // the clip's mirroring to the one on the stage.
  const frame: FramePart = cut.frame ?? {
    zoom: videoZoom ?? 1,
    alignX: alignXFor(videoAlignX ?? 50, clipMirrored, mirrored),
    alignY: videoAlignY ?? 50,
  };
  return { clipId: clip.id, cut, frame, mirrors: { shown: mirrored, clip: clipMirrored } };
}

type Framing = NonNullable<ReturnType<typeof shownFraming>>;

function keep({ clipId, cut, mirrors }: Framing, frame: FramePart, key: string): void {
  // Decided by the cut as it was when the gesture began, so all steps of one gesture change the
  // same place.
  const scope = cut.frame ? 'cut' : 'clip';
  editor.dispatchCoalesced(frameCommandFor(clipId, cut.id, scope, frame, mirrors), key);
}

/**
 * Cuts without a frame of their own change the clip's framing, so they share a key such as
 * `videoZoom:c1`. A cut with its own frame gets `videoZoom:c1:s2`.
 */
const keyOf = (kind: string, clipId: string, { id, frame }: Segment) =>
  frame ? `${kind}:${clipId}:${id}` : `${kind}:${clipId}`;

function FramedVideo({ scene }: { scene: StageScene }) {
  const box = useRef<HTMLDivElement>(null);
  const { frame, whole, parts } = scene.plan;
  const { source, dest } = parts[0]!;
  // The visible part as shares of the whole source: with `whole` at 0 and 1920 wide, a source part
  // at x 480 with width 960 gives x 0.25 and w 0.5.
  const window: SourceWindow = {
    x: (source.x - whole.x) / whole.w,
    y: (source.y - whole.y) / whole.h,
    w: source.w / whole.w,
    h: source.h / whole.h,
  };

  const pan = (event: PointerEvent<HTMLElement>) => {
    const framing = shownFraming(scene);
    if (!framing) return;
    const { clientX, clientY, currentTarget } = event;
    const { width, height } = box.current!.getBoundingClientRect();
    // The tolerance absorbs rounding. With the whole source visible there is nothing to move, so
    // the drag only ends with a hint to zoom first.
    const isWhole = window.w > 0.999 && window.h > 0.999;
    const key = keyOf('videoAlign', framing.clipId, framing.cut);
    startDrag(event, currentTarget, {
      onMove(to) {
        if (isWhole) return;
        // Screen pixels become a share of the source: 40 pixels on a box 400 wide with half the
        // source visible give 0.1 × 0.5 = 0.05.
        const dx = ((to.clientX - clientX) / width) * window.w;
        const dy = ((to.clientY - clientY) / height) * window.h;
        const { alignX = 50, alignY = 50, zoom } = draggedFrame(framing.frame, window, dx, dy);
        // Shift skips the snapping, but the values are still rounded to whole numbers.
        const snapped = to.shiftKey
          ? { alignX: Math.round(alignX), alignY: Math.round(alignY) }
          : snapFrameAlign({ alignX: Math.round(alignX), alignY: Math.round(alignY) }, window, null);
        keep(framing, { zoom, alignX: snapped.alignX, alignY: snapped.alignY }, key);
      },
      onEnd({ moved, canceled }) {
        if (isWhole && moved) editor.say(STAGE_TEXTS.zoomFirst);
        if (canceled && !isWhole) keep(framing, framing.frame, key);
      },
    });
  };

  const pull = (event: PointerEvent<HTMLElement>) => {
    const framing = shownFraming(scene);
    if (!framing) return;
    // The corners lie inside the box, whose own handler would otherwise start a pan as well.
    event.stopPropagation();
    const { left, top, width, height } = box.current!.getBoundingClientRect();
    // Distance from the middle of the box, so all four corners behave alike. At the corner of a
    // box of 300 by 400 it is 250.
    const reach = (at: { clientX: number; clientY: number }) =>
      Math.hypot(at.clientX - left - width / 2, at.clientY - top - height / 2);
    const from = reach(event);
    const key = keyOf('videoZoom', framing.clipId, framing.cut);
    startDrag(event, event.currentTarget, {
      onMove: (to) => keep(framing, pulledFrame(framing.frame, from, reach(to)), key),
      onEnd: ({ canceled }) => canceled && keep(framing, framing.frame, key),
    });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const framing = shownFraming(scene);
    // Combinations with these keys are left to other handlers.
    if (!framing || event.metaKey || event.ctrlKey || event.altKey) return;
    const frame = nudgeSegmentFrame(framing.frame, window, event.key, event.shiftKey);
    if (!frame) return;
    event.preventDefault();
    event.stopPropagation();
    // At a limit the same framing object can come back. The key is then still consumed, but
    // nothing is dispatched.
    if (frame !== framing.frame) keep(framing, frame, keyOf('videoKeys', framing.clipId, framing.cut));
  };

  return (
    <div
      ref={box}
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture
      tabIndex={0}
      aria-label={`${STAGE_TEXTS.frame}. ${STAGE_TEXTS.frameKeys}`}
      title={STAGE_TEXTS.frameKeys}
      className={styles.framed}
      style={placeOf(dest, { x: frame.width, y: frame.height })}
      onPointerDown={pan}
      onKeyDown={onKeyDown}
    >
      {CORNERS.map((corner) => (
        <span
          key={corner}
          role="presentation"
          className={styles.corner}
          data-corner={corner}
          title={STAGE_TEXTS.corner}
          onPointerDown={pull}
        />
      ))}
    </div>
  );
}
