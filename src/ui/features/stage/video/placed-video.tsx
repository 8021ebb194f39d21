import { type PointerEvent, useState } from 'react';
import {
  type HeldLines,
  heldSize,
  movedPlace,
  NO_LINES,
  type SnapTargets,
  snapCornerResize,
} from '#editing/place/place-drag.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { LAYER_SNAP_PX } from '#shared/project/editor-limits.ts';
import type { VideoPlace } from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { type DragMove, startDrag } from '#ui/kit/pointer/drag.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import type { LiveStage } from '../picture/live-stage.ts';
import type { StageScene } from '../picture/stage-plan.ts';
import { ARROWS } from '../texts/stage-keys.ts';
import styles from './video.module.css';
import { VideoBox } from './video-box.tsx';

/** Movement for one press of an arrow key, as a share of the frame. */
const STEP = { plain: 0.01, shift: 0.05 };
const NO_TARGETS: SnapTargets = { xs: [], ys: [] };

/** Snapping points: the frame's edges and middle, and the edges of the title and the visible caption. */
function targetsOn(live: LiveStage): SnapTargets {
  const { document, caption } = live.get();
  const { textRects, playRes = { x: 1, y: 1 } } = document.captions ?? {};
  const boxes = [textRects?.title, caption].filter((box) => !!box);
  return {
    xs: [0, 0.5, 1],
    ys: [0, 0.5, 1, ...boxes.flatMap(({ y, h }) => [y / playRes.y, (y + h) / playRes.y])],
  };
}

interface DragFacts {
  targets: SnapTargets;
  tolerance: Point;
  /** How far the pointer has moved, in shares of the frame. */
  travel: Point;
}

/** A video that the user can place freely. It snaps unless Shift is pressed. */
export function PlacedVideo({ live, scene }: { live: LiveStage; scene: StageScene }) {
  const [lines, setLines] = useState(NO_LINES);
  const { frame, parts } = scene.plan;
  const { dest } = parts[0]!;
  const size = { w: dest.w / frame.width, h: dest.h / frame.height };
  const clipId = () => editor.get().clip!.id;
  const placeNow = () => editor.get().clip!.design.videoPlace ?? scene.plan.video!.place!;
  const commandFor = (videoPlace: VideoPlace): EditCommand => ({
    type: 'set-design',
    clipId: clipId(),
    design: { videoPlace },
  });

  const drag = (
    event: PointerEvent<HTMLElement>,
    change: (place: VideoPlace, facts: DragFacts, to: DragMove) => { place: VideoPlace; lines: HeldLines },
  ) => {
    const { clientX, clientY, currentTarget } = event;
    const box = currentTarget.closest<HTMLElement>('[role="application"]')!;
    const { width, height } = box.offsetParent!.getBoundingClientRect();
    const tolerance = { x: LAYER_SNAP_PX / width, y: LAYER_SNAP_PX / height };
    const [start, targets] = [placeNow(), targetsOn(live)];
    const step = beginDragStep(`video-place:${clipId()}`);
    startDrag(event, currentTarget, {
      onMove(to) {
        const travel = { x: (to.clientX - clientX) / width, y: (to.clientY - clientY) / height };
        const next = change(start, { targets: to.shiftKey ? NO_TARGETS : targets, tolerance, travel }, to);
        setLines(next.lines);
        step.send(commandFor(next.place));
      },
      onEnd(end) {
        setLines(NO_LINES);
        step.end(end);
      },
    });
  };

  return (
    <>
      <VideoBox
        scene={scene}
        dest={dest}
        label={STAGE_TEXTS.placed}
        tip={STAGE_TEXTS.placedKeys}
        onDrag={(event) =>
          drag(event, (place, { travel, targets, tolerance }) =>
            movedPlace(place, size, travel, targets, tolerance),
          )
        }
        onPull={(event, growth, corner) =>
          drag(event, (place, { targets, tolerance }, to) => {
            const wanted = heldSize(place.size * growth(to));
            const snapped = snapCornerResize(size, place, wanted, { corner, targets, tolerance });
            return { place: { ...place, size: snapped.size }, lines: snapped.lines };
          })
        }
        onKey={(key, shift) => {
          const [across, down] = ARROWS[key] ?? [];
          if (across === undefined || down === undefined) return false;
          const step = shift ? STEP.shift : STEP.plain;
          const travel = { x: across * step, y: down * step };
          const { place } = movedPlace(placeNow(), size, travel, NO_TARGETS, { x: 0, y: 0 });
          editor.dispatchCoalesced(commandFor(place), `video-place-keys:${clipId()}`);
          return true;
        }}
      />
      {lines.x !== null && <span className={styles.line} style={{ left: `${100 * lines.x}%`, width: 1 }} />}
      {lines.y !== null && <span className={styles.line} style={{ top: `${100 * lines.y}%`, height: 1 }} />}
    </>
  );
}
