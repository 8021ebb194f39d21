// Makes cuts from the server's list of who is featured when. Each one shows a window around the featured person or
// group.
import { cutPieces } from '#editing/place/cut-pieces.ts';
import { textRoomOf } from '#editing/place/text-room.ts';
import { getFillTargetAspect } from '#geometry/aspects.ts';
import {
  croppedAspect,
  geometryFor,
  isFillLayout,
  mirroredSourceCrop,
  normalizeSegmentLayout,
  rotatedAspect,
  rotatedBox,
  sourceWindowRect,
} from '#geometry/render-geometry.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { segmentMirrored } from '#shared/orientation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  type FramePart,
  newId,
  type Segment,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import { alignPercent } from '#vision/framing/face-framing.ts';
import type { FocusMoment } from '../requests.ts';

/** More zoom would look blurred when a stage is filmed from the back of the hall. */
const MAX_ZOOM = { person: 2.4, group: 1.6 };
/** Largest share of the window that the featured box may fill. */
const BOX_SHARE = 0.8;

function frameOn({ shot, box }: FocusMoment, clip: Clip, cut: Segment, aspect: number): FramePart | null {
  if (shot === 'wide' || !box) return null;
  const [top, left, bottom, right] = box;
  if (bottom <= top || right <= left) return null;
  const { design } = clip;
  const { rotate, mirror, sourceCrop = null } = design;
  const shown = (stored: SourceCrop | null) => {
    const turned = rotatedBox(stored, rotate);
    return segmentMirrored(cut.mirror, mirror) ? mirroredSourceCrop(turned) : turned;
  };
  const whole = { x: 0, y: 0, w: 1, h: 1 };
  const bare = shown(sourceCrop) ?? whole;
  const { x, y, w, h } =
    shown({ x: left / 1000, y: top / 1000, w: (right - left) / 1000, h: (bottom - top) / 1000 }) ?? whole;
  const layout = normalizeSegmentLayout(design.layout, cut.layout).layout ?? design.layout;
  const size = geometryFor(design.aspect).renderSize;
  const widest = sourceWindowRect(
    {},
    {
      sourceAspect: croppedAspect(rotatedAspect(aspect, rotate), bare),
      targetAspect: isFillLayout(layout)
        ? getFillTargetAspect(layout, size, { room: textRoomOf(clip) })
        : undefined,
    },
  );
  const fitting = BOX_SHARE * Math.min((widest.w * bare.w) / w, (widest.h * bare.h) / h);
  const zoom = roundTo(clamp(fitting, 1, MAX_ZOOM[shot]), 2);
  return {
    zoom,
    alignX: alignPercent((x + w / 2 - bare.x) / bare.w, widest.w / zoom),
    alignY: alignPercent((y + h / 2 - bare.y) / bare.h, widest.h / zoom),
  };
}

/**
 * `aspect` is the source's width divided by its height. The boxes belong to the source's picture, so cuts of other
 * cameras stay unchanged.
 */
export function focusCommands(clip: Clip, moments: readonly FocusMoment[], aspect: number): EditCommand[] {
  const own = { ...clip, segments: clip.segments.filter(({ angle }) => !angle) };
  const edges = moments.flatMap(({ start, end }) => [start, end]);
  const { splits, pieces } = cutPieces(own, edges, newId);
  const frames = pieces.flatMap(({ cut, segmentId, middle }): EditCommand[] => {
    const moment = moments.find(({ start, end }) => start <= middle && middle < end);
    if (!moment) return [];
    const frame = frameOn(moment, clip, cut, aspect);
    return [{ type: 'set-segment-frame', clipId: clip.id, segmentId, frame }];
  });
  return [...splits, ...frames];
}
