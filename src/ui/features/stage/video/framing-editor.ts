// What a gesture on the picture changes: the clip's framing, one cut's own, or one of two frames.
import { shownFace } from '#geometry/render-geometry.ts';
import { alignFor, alignXFor } from '#shared/orientation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, FramePart, Segment } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import type { StagePart, StageScene } from '../live-stage.ts';
import { frameCommandFor, type SourceWindow } from '../stage-keys.ts';

export type DualCell = 'top' | 'bottom';

export interface FramingEditor {
  /** As it is seen, and so is the face. */
  frame: FramePart;
  face: { cx: number; cy: number } | null;
  /** Tells its undo steps from those of other framings. */
  keyBase: string;
  commandFor(frame: FramePart): EditCommand;
}

type Shown = Pick<StageScene, 'mirrored' | 'faceFraming' | 'otherCamera'>;

/** A cut that is framed by itself, by hand or by its face, would not show a change of the clip's framing. */
export const framingVariantOf = (cut: Segment, { faceFraming }: Shown) =>
  cut.frame || faceFraming ? 'cut' : 'clip';

/** Null for a cut that can't be framed: two frames have a framing each, and a second camera none of its own. */
export function framingEditorProps(
  { id: clipId, design }: Clip,
  cut: Segment,
  variant: 'cut' | 'clip',
  { mirrored, faceFraming, otherCamera }: Shown,
): FramingEditor | null {
  if (design.dualFrame || (otherCamera && variant === 'cut')) return null;
  const { videoZoom = 1, videoAlignX = 50, videoAlignY = 50, sourceCrop, rotate } = design;
  const mirrors = { shown: mirrored, clip: design.mirror === true };
  const ofClip = {
    zoom: videoZoom,
    alignX: alignXFor(videoAlignX, mirrors.clip, mirrored),
    alignY: videoAlignY,
  };
  const { zoom, alignX, alignY } = (variant === 'cut' && (cut.frame ?? faceFraming)) || ofClip;
  return {
    frame: { zoom, alignX, alignY },
    face: shownFace(cut.face, { crop: sourceCrop, rotate, mirror: mirrored }) ?? null,
    keyBase: variant === 'cut' ? `videoFrame:${clipId}:${cut.id}` : `videoFrame:${clipId}`,
    commandFor: (frame) => frameCommandFor(clipId, cut.id, variant, frame, mirrors),
  };
}

/** One of two frames. The upper one is the cut's own where it has one. */
export function dualEditorProps(
  { id: clipId, design }: Clip,
  cut: Segment,
  cell: DualCell,
  { mirrored }: Pick<Shown, 'mirrored'>,
): FramingEditor | null {
  const { dualFrame, mirror = false } = design;
  if (!dualFrame) return null;
  const own = cell === 'top' ? cut.dualTop : undefined;
  return {
    frame: own ?? alignFor(dualFrame[cell], mirror, mirrored),
    face: null,
    keyBase: `dual:${cell}:${clipId}`,
    commandFor: (frame) =>
      own
        ? { type: 'set-segment-dual-top', clipId, segmentId: cut.id, top: frame }
        : {
            type: 'set-design',
            clipId,
            design: { dualFrame: { ...dualFrame, [cell]: alignFor(frame, mirrored, mirror) } },
          },
  };
}

export function windowOf({ plan: { whole } }: StageScene, { source }: StagePart): SourceWindow {
  return {
    x: (source.x - whole.x) / whole.w,
    y: (source.y - whole.y) / whole.h,
    w: source.w / whole.w,
    h: source.h / whole.h,
  };
}

interface DragStep {
  send(command: EditCommand): void;
  /** Takes back what was sent when the drag was given up. */
  end(how: { canceled: boolean }): void;
}

/** One drag is one undo step, however long the hand rests in it. */
export function beginDragStep(key: string): DragStep {
  let goesOn = false;
  return {
    send(command) {
      if (editor.dispatchCoalesced(command, key, { goesOn })) goesOn = true;
    },
    end({ canceled }) {
      if (canceled && goesOn) editor.undo();
    },
  };
}
