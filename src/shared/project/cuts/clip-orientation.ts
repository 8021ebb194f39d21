// Rotates and mirrors a clip. Positions that the user set by hand move along, so that the same part of the picture
// stays visible.

import { alignFor, normalizeRotate, rotatedAlign, segmentMirrored } from '../../orientation.ts';
import { cleanFrame } from '../checks/design-normalize.ts';
import type { Clip, Design, FramePart, Rotation, Segment } from '../project-types.ts';

type HandFrames = { frame?: FramePart; dualTop?: FramePart };

/** Applies `move` to each hand-set window of a cut. */
function movedFrames(segment: Segment, move: (part: FramePart) => FramePart): HandFrames {
  return {
    ...(segment.frame && { frame: move(segment.frame) }),
    ...(segment.dualTop && { dualTop: move(segment.dualTop) }),
  };
}

/** Applies `move` to the hand-set position of the clip's video. An absent align means the centre. */
function movedDesign(design: Design, move: (part: FramePart) => FramePart): Design {
  const { videoAlignX, videoAlignY, ...rest } = design;
  const moved = move({
    ...(videoAlignX !== undefined && { alignX: videoAlignX }),
    ...(videoAlignY !== undefined && { alignY: videoAlignY }),
  });
  return {
    ...rest,
    ...(moved.alignX !== undefined && { videoAlignX: moved.alignX }),
    ...(moved.alignY !== undefined && { videoAlignY: moved.alignY }),
    ...(design.dualFrame && {
      dualFrame: {
        ...design.dualFrame,
        top: move(design.dualFrame.top),
        bottom: move(design.dualFrame.bottom),
      },
    }),
  };
}

export function turnClip(clip: Clip, wanted: Rotation): Clip {
  const added = (wanted - normalizeRotate(clip.design.rotate) + 360) % 360;
  if (added === 0) return clip;
  const { rotate, ...design } = movedDesign(clip.design, (part) =>
    rotatedAlign(part, added, clip.design.mirror === true),
  );
  return {
    ...clip,
    design: wanted === 0 ? design : { ...design, rotate: wanted },
    segments: clip.segments.map((segment) => {
      if (!segment.frame && !segment.dualTop) return segment;
      const mirrored = segmentMirrored(segment.mirror, clip.design.mirror);
      return { ...segment, ...movedFrames(segment, (part) => rotatedAlign(part, added, mirrored)) };
    }),
  };
}

const flipped = (part: FramePart) => alignFor(part, false, true);

/** Mirrors the whole clip, or one cut of it. */
export function mirrorClip(clip: Clip, wanted: boolean, segmentId?: string): Clip {
  const shown = (segment: Segment) => segmentMirrored(segment.mirror, clip.design.mirror);
  if (segmentId !== undefined) {
    const segments = clip.segments.map((segment) =>
      segment.id === segmentId && shown(segment) !== wanted ? mirrorCut(clip, segment, wanted) : segment,
    );
    return { ...clip, segments };
  }
  const segments = clip.segments.map((segment) => {
    const { mirror, ...rest } = segment;
    if (shown(segment) !== wanted) return { ...rest, ...movedFrames(segment, flipped) };
    return mirror === undefined ? segment : rest;
  });
  if ((clip.design.mirror === true) === wanted) return { ...clip, segments };
  const { mirror, ...design } = movedDesign(clip.design, flipped);
  return { ...clip, segments, design: wanted ? { ...design, mirror: true } : design };
}

function mirrorCut(clip: Clip, segment: Segment, wanted: boolean): Segment {
  const { mirror, ...rest } = segment;
  const turned = { ...rest, ...movedFrames(segment, flipped) };
  if (!segment.frame && !segment.dualTop) {
    const frame = frameOfMirroredCut(clip.design, segment);
    if (frame) turned.frame = frame;
  }
  return wanted === (clip.design.mirror === true) ? turned : { ...turned, mirror: wanted };
}

/**
 * The window that a mirrored cut needs when the clip is zoomed to one side. It keeps the same part of the picture
 * visible.
 */
function frameOfMirroredCut(design: Design, segment: Segment): FramePart | null {
  const { videoZoom = 1, videoAlignX = 50, videoAlignY, dualFrame, faceFollow } = design;
  const followsFace = faceFollow !== undefined && (segment.face || segment.faceTrack);
  if (videoZoom <= 1 || dualFrame || videoAlignX === 50 || followsFace) return null;
  return cleanFrame({ zoom: videoZoom, alignX: 100 - videoAlignX, alignY: videoAlignY });
}
