// Computes the layouts that are chosen with one press, from the people and objects found in the picture.
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { DUAL_FACE_SHARE, shownFace } from '#geometry/render-geometry.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { dualFrameFor } from '#shared/orientation.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  type Design,
  type FaceSummary,
  MAX_VIDEO_ZOOM,
  MIN_SEGMENT_SECONDS,
  type Rotation,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { FACE_Y_IN_WINDOW, framingAround } from '#vision/framing/face-framing.ts';
import { PLACE_NOTES } from './ko-place.ts';

type PlaceKind = 'speaker' | 'talk' | 'product';

interface LayoutResult {
  design: Patch<Design>;
  note: string;
}

export interface PlaceFindings {
  anyFace: boolean;
  /** From left to right in the stored source. */
  people?: readonly FaceSummary[] | null;
  size: Size;
  /** When absent, the crop stays as it is. */
  crop?: SourceCrop | null;
  product?: Partial<LayoutResult>;
  rotate?: Rotation;
  /** True when the clip is mirrored. */
  mirror?: boolean;
}

const CLEARED = {
  dualFrame: null,
  videoZoom: null,
  videoAlignX: null,
  videoAlignY: null,
  faceFollow: null,
  autoLayout: null,
} as const;

/** A face's centre stays at least this share of the cell's width away from the cell's sides. */
const CELL_SIDE_ROOM = 0.44;
/** Largest share of the cell's height that a face may fill. A larger face would come too close to the cell's sides. */
const CELL_LARGEST_FACE = 0.6;

/** Where a face's centre is in its cell, from the top: the title stands above the upper face, captions below the lower. */
const CELL_FACE_Y = { top: 0.7, bottom: 0.22 };

/**
 * Frames a person for one half of a frame of this size. The face comes to its place in the cell, so a face near the
 * source's edge is enlarged until that is possible.
 */
export function personInCell(face: FaceSummary, size: Size, faceY = FACE_Y_IN_WINDOW) {
  const targetAspect = size.width / (size.height / 2);
  const sideRoom = Math.min(face.cx, 1 - face.cx) * positiveOr(face.aspect, DEFAULT_SOURCE_ASPECT);
  const centring = Math.max(
    (CELL_SIDE_ROOM * targetAspect) / sideRoom,
    faceY / face.cy,
    (1 - faceY) / (1 - face.cy),
  );
  const share = Math.max(DUAL_FACE_SHARE, Math.min(CELL_LARGEST_FACE, centring * face.h));
  return framingAround(face, {
    targetAspect,
    faceY,
    zoomFor: (widest) => clamp((widest * share) / face.h, 1, MAX_VIDEO_ZOOM),
  });
}

export function placeLayoutResult(kind: PlaceKind, found: PlaceFindings): LayoutResult {
  const { anyFace, people, size, crop, product, rotate, mirror = false } = found;
  const result = (design: Patch<Design>, note: string) => ({
    design: { ...CLEARED, ...(crop !== undefined && { sourceCrop: crop }), ...design },
    note,
  });
  if (kind === 'product') {
    const design = product?.design && { ...product.design, autoLayout: 'product' };
    return result(design ?? { layout: 'blur-background' }, product?.note ?? PLACE_NOTES.uncut);
  }
  if (kind === 'talk' && people?.length === 2) {
    const [upper, lower] = people.map((person) => shownFace(person, { crop, rotate }));
    const dualFrame = dualFrameFor(
      {
        split: 0.5,
        top: personInCell(upper!, size, CELL_FACE_Y.top),
        bottom: personInCell(lower!, size, CELL_FACE_Y.bottom),
      },
      false,
      mirror,
    );
    const isRightOnTop = upper!.cx > lower!.cx !== mirror;
    return result(
      { layout: 'top-gradient', dualFrame },
      isRightOnTop ? PLACE_NOTES.rightOnTop : PLACE_NOTES.leftOnTop,
    );
  }
  if (!anyFace) return result({ layout: 'blur-background' }, PLACE_NOTES.noFace);
  const note = kind === 'talk' ? PLACE_NOTES.noPair : PLACE_NOTES.follows;
  return result({ layout: 'top-gradient', faceFollow: 'smooth' }, note);
}

/** Splits cuts at changes of the shot, because a moving crop must not glide across such a change. */
export function splitAtShots({ id: clipId, segments }: Clip, newId: () => string): EditCommand[] {
  return segments.flatMap(({ id, sourceStart, sourceEnd, shots = [] }) => {
    const commands: EditCommand[] = [];
    let piece = { id, start: sourceStart };
    for (const shot of shots.filter(Number.isFinite).sort((one, other) => one - other)) {
      if (Math.min(shot - piece.start, sourceEnd - shot) < MIN_SEGMENT_SECONDS) continue;
      const newSegmentId = newId();
      commands.push({
        type: 'split-segment',
        clipId,
        segmentId: piece.id,
        atSourceSeconds: shot,
        newSegmentId,
      });
      piece = { id: newSegmentId, start: shot };
    }
    return commands;
  });
}
