// Corrects framings when the source's black bars are cropped differently. Framings are measured without the bars, so
// each is converted to keep showing the same part.

import { getFillTargetAspect } from '#geometry/aspects.ts';
import {
  croppedAspect,
  dualHeights,
  geometryFor,
  isFillLayout,
  mirroredSourceCrop,
  normalizeSegmentLayout,
  rotatedAspect,
  rotatedBox,
  sourceWindowRect,
} from '#geometry/render-geometry.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { normalizeSourceCrop, segmentMirrored } from '#shared/orientation.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  type DualFrame,
  type FramePart,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import { alignPercent } from '#vision/framing/face-framing.ts';
import { textRoomOf } from './text-room.ts';

const WHOLE: SourceCrop = { x: 0, y: 0, w: 1, h: 1 };

interface CropChange {
  from: SourceCrop | null;
  to: SourceCrop | null;
  sourceAspect: number;
  /** Width divided by height. When absent, the window has the shape of the source. */
  targetAspect?: number;
}

function reframeForCrop(frame: FramePart, { from, to, sourceAspect, targetAspect }: CropChange): FramePart {
  const [before, after] = [from ?? WHOLE, to ?? WHOLE];
  const seen = sourceWindowRect(frame, { sourceAspect: croppedAspect(sourceAspect, from), targetAspect });
  const widest = sourceWindowRect({}, { sourceAspect: croppedAspect(sourceAspect, to), targetAspect });
  const cx = (before.x + (seen.x + seen.w / 2) * before.w - after.x) / after.w;
  const cy = (before.y + (seen.y + seen.h / 2) * before.h - after.y) / after.h;
  const zoom = roundTo(clamp((widest.w * after.w) / (seen.w * before.w), MIN_VIDEO_ZOOM, MAX_VIDEO_ZOOM), 2);
  return { zoom, alignX: alignPercent(cx, widest.w / zoom), alignY: alignPercent(cy, widest.h / zoom) };
}

/** Returns the commands for the framings of the cuts, and for the clip's two frames if it has them. */
export function reframeAfterSourceCrop(
  clip: Clip,
  crop: SourceCrop | null,
  storedAspect: number | null,
): { commands: EditCommand[]; dualFrame?: DualFrame } {
  const { id: clipId, design, segments } = clip;
  const [from, to] = [normalizeSourceCrop(design.sourceCrop), normalizeSourceCrop(crop)];
  if (same(from, to) || !(storedAspect && storedAspect > 0)) return { commands: [] };
  const { rotate, dualFrame } = design;
  const size = geometryFor(design.aspect).renderSize;
  const room = textRoomOf(clip);

  const reframed = (frame: FramePart, ownMirror: boolean | undefined, targetAspect?: number) => {
    const shown = (box: SourceCrop | null) => {
      const turned = rotatedBox(box, rotate);
      return segmentMirrored(ownMirror, design.mirror) ? mirroredSourceCrop(turned) : turned;
    };
    const sourceAspect = rotatedAspect(storedAspect, rotate);
    return reframeForCrop(frame, { from: shown(from), to: shown(to), sourceAspect, targetAspect });
  };

  const heights = dualFrame && dualHeights(size.height, dualFrame);
  const commands: EditCommand[] = [];
  for (const { id: segmentId, frame, dualTop, mirror, angle, layout: own } of segments) {
    if (angle) continue;
    const layout = normalizeSegmentLayout(design.layout, own).layout ?? design.layout;
    const target = isFillLayout(layout) ? getFillTargetAspect(layout, size, { room }) : undefined;
    if (frame)
      commands.push({ type: 'set-segment-frame', clipId, segmentId, frame: reframed(frame, mirror, target) });
    if (heights && dualTop) {
      const top = reframed(dualTop, mirror, size.width / heights.top);
      commands.push({ type: 'set-segment-dual-top', clipId, segmentId, top });
    }
  }
  if (!heights) return { commands };
  const cell = (name: 'top' | 'bottom') => reframed(dualFrame[name], undefined, size.width / heights[name]);
  return { commands, dualFrame: { split: dualFrame.split, top: cell('top'), bottom: cell('bottom') } };
}
