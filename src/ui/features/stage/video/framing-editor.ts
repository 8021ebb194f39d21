// What a gesture on the picture changes: the framing of the clip, of one cut, or of one of two frames.
import { shownFace } from '#geometry/render-geometry.ts';
import { alignFor, alignXFor } from '#shared/orientation.ts';
import { same } from '#shared/project/checks/fields.ts';
import { isFramedByHand } from '#shared/project/cuts/shown-frame.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, FramePart, Segment } from '#shared/project/project-types.ts';
import { changesCut } from '#ui/editor/project/cut-scope.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { knownPeople } from '../picture/known-faces.ts';
import type { StagePart, StageScene } from '../picture/stage-plan.ts';
import { frameCommandFor, type SourceWindow, zoomedFrame } from '../texts/stage-keys.ts';

export type DualCell = 'top' | 'bottom';

export interface FramingEditor {
  /** The framing as displayed, like the face. */
  frame: FramePart;
  /** The application found this framing, so there is nothing to reset. */
  isFound?: boolean;
  face: { cx: number; cy: number } | null;
  /** Distinguishes this framing's undo steps from those of others. */
  keyBase: string;
  commandFor(frame: FramePart): EditCommand;
}

type Shown = Pick<StageScene, 'mirrored' | 'faceFraming' | 'otherCamera'>;

/** A cut with its own framing, set by hand or by its face, ignores changes to the clip's framing. */
export function framingVariantOf(clip: Clip, cut: Segment, { faceFraming, otherCamera }: Shown) {
  const hasOwn = Boolean(cut.frame || (clip.design.faceFollow && faceFraming));
  return (otherCamera ? hasOwn : changesCut(clip, 'framing', hasOwn)) ? 'cut' : 'clip';
}

/**
 * Returns null for a cut that can't be framed here: two frames have separate framings, and a second camera has none.
 */
export function framingEditorProps(
  clip: Clip,
  cut: Segment,
  variant: 'cut' | 'clip',
  { mirrored, faceFraming, otherCamera }: Shown,
): FramingEditor | null {
  const { id: clipId, design } = clip;
  if (design.dualFrame || (otherCamera && variant === 'cut')) return null;
  const { videoZoom = 1, videoAlignX = 50, videoAlignY = 50, sourceCrop, rotate } = design;
  const mirrors = { shown: mirrored, clip: design.mirror === true };
  const ofClip = {
    zoom: videoZoom,
    alignX: alignXFor(videoAlignX, mirrors.clip, mirrored),
    alignY: videoAlignY,
  };
  const own = variant === 'cut' && (cut.frame ?? (design.faceFollow && faceFraming));
  const found = !own && !isFramedByHand(design, cut) && (faceFraming ?? cut.autoFrame);
  const { zoom, alignX, alignY } = own || found || ofClip;
  return {
    frame: { zoom, alignX, alignY },
    isFound: Boolean(found),
    face:
      shownFace(
        knownPeople(editor.get().project, clip, cut).face,
        otherCamera ? {} : { crop: sourceCrop, rotate, mirror: mirrored },
      ) ?? null,
    keyBase: variant === 'cut' ? `videoFrame:${clipId}:${cut.id}` : `videoFrame:${clipId}`,
    commandFor: (frame) => frameCommandFor(clipId, cut.id, variant, frame, mirrors),
  };
}

/** For one of two frames. The upper one uses the cut's own framing if there is one. */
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

let lastZoom: { of: string; from: FramePart; window: SourceWindow; to: FramePart } | null = null;

/**
 * Changes the zoom around the speaker. Zooms in a row count from the framing before the first one. Zooming out to the
 * whole source and in again thus shows the same part.
 */
export function zoomCommand(
  { frame, face, keyBase, commandFor }: FramingEditor,
  window: SourceWindow,
  zoom: number,
): EditCommand {
  const goesOn = lastZoom?.of === keyBase && same(lastZoom.to, frame);
  const start = lastZoom && goesOn ? lastZoom : { of: keyBase, from: frame, window };
  const to = zoomedFrame(start.from, start.window, zoom, face);
  lastZoom = { ...start, to };
  return commandFor(to);
}
