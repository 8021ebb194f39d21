// Frames people in layouts that show only a part of the picture. Without this, such a layout shows the middle, however
// far to the side the speaker sits.
import { DEFAULT_SOURCE_ASPECT, sourceWindowRect } from '#geometry/crop-framing.ts';
import { geometryFor, getFillTargetAspect, isFillLayout, shownFace } from '#geometry/render-geometry.ts';
import { positiveOr } from '#shared/numbers.ts';
import { segmentMirrored } from '#shared/orientation.ts';
import { same } from '#shared/project/checks/fields.ts';
import type {
  Clip,
  CutFrame,
  Design,
  FaceSummary,
  FramePart,
  Segment,
} from '#shared/project/project-types.ts';
import { FACE_Y_IN_WINDOW, framingAround } from '#vision/framing/face-framing.ts';
import type { ShotPeople } from '#vision/requests.ts';
import { textRoomOf } from './text-room.ts';

/**
 * How far a face may be from its place before the window moves, in shares of the window. Otherwise the picture would
 * jump a little at every cut of a talk.
 */
const REST = { across: 0.12, down: 0.14 };
/** The room that the heads of two people need beside their faces' centres, in heights of a face. */
const HEAD_SIDES = 1.4;

export interface KnownPeople {
  /** Undefined while the cut hasn't been searched. Such a cut is framed like the one before it from the same camera. */
  face: FaceSummary | null | undefined;
  /** The two people of a conversation. */
  pair?: readonly FaceSummary[] | null;
  /** What an earlier search found for the cut, null for the middle. It holds until the cut has been searched again. */
  earlier?: CutFrame | null;
  /** The cut shows another picture than the one before it, as in a film made of photos. */
  isApart?: boolean;
  /** Who is in each shot, if the camera changes inside the cut. */
  shots?: readonly ShotPeople[];
}

const MIDDLE: FramePart = { zoom: 1, alignX: 50, alignY: 50 };

/** Whether a layout shows only a part of the picture, so that it matters where people are. */
export const showsPart = ({ layout }: Pick<Design, 'layout'>, cut: Segment) =>
  isFillLayout(cut.layout ?? layout);
export const mayFramePeople = ({ design, segments }: Pick<Clip, 'design' | 'segments'>) =>
  segments.some((cut) => showsPart(design, cut));

/** Returns a framing for each cut; null where the middle of the picture is right. */
export function framesForPeople(
  clip: Clip,
  peopleIn: (cut: Segment) => KnownPeople,
): Record<string, CutFrame | null> {
  const { design, segments } = clip;
  const { renderSize } = geometryFor(design.aspect);
  const room = textRoomOf(clip);
  const latest = new Map<string | undefined, { targetAspect: number; mirror: boolean; frame: FramePart }>();
  const framed = segments.map((cut): [string, CutFrame | null] => {
    const layout = cut.layout ?? design.layout;
    const { face: found, pair, earlier, isApart, shots = [] } = peopleIn(cut);
    const stretches = shots.length > 0 ? shots : [{ start: cut.sourceStart, face: found, pair }];
    if (!showsPart(design, cut) || stretches.every(({ face }) => face === null)) return [cut.id, null];
    const targetAspect = getFillTargetAspect(layout, renderSize, { room });
    const mirror = !cut.angle && segmentMirrored(cut.mirror, design.mirror);
    const before = latest.get(cut.angle);
    const isAlike = !isApart && before?.targetAspect === targetAspect && before.mirror === mirror;
    let { frame } = isAlike ? before : { frame: MIDDLE };
    if (shots.length === 0 && !found && earlier !== undefined) frame = earlier ?? MIDDLE;
    const shown = cut.angle ? {} : { crop: design.sourceCrop, rotate: design.rotate, mirror };
    const frames = stretches.map(({ start, face: person, pair: both }) => {
      if (person) {
        const face = shownFace(person, shown);
        const people = both?.map((one) => shownFace(one, shown)) ?? [];
        const aim = { ...face, cx: middleOfBoth(people, targetAspect) ?? face.cx };
        if (!isInPlace(aim, frame, targetAspect))
          frame = framingAround(aim, { targetAspect, zoomFor: () => 1 });
      }
      return { start, frame: person === null ? MIDDLE : frame };
    });
    latest.set(cut.angle, { targetAspect, mirror, frame });
    const [first, ...others] = frames.filter((shot, index) => !same(shot.frame, frames[index - 1]?.frame));
    if (others.length > 0)
      return [
        cut.id,
        { ...first!.frame, shots: others.map((shot) => ({ start: shot.start, ...shot.frame })) },
      ];
    return [cut.id, first!.frame === MIDDLE ? null : first!.frame];
  });
  return Object.fromEntries(framed);
}

const windowAround = ({ aspect }: FaceSummary, frame: FramePart, targetAspect: number) =>
  sourceWindowRect(frame, { sourceAspect: aspect, targetAspect });

/** Undefined when the window is too narrow for both. */
function middleOfBoth([one, other]: readonly FaceSummary[], targetAspect: number): number | undefined {
  if (!one || !other) return undefined;
  const heads = (HEAD_SIDES * (one.h + other.h)) / 2 / positiveOr(one.aspect, DEFAULT_SOURCE_ASPECT);
  const { w } = windowAround(one, MIDDLE, targetAspect);
  return Math.abs(one.cx - other.cx) + heads <= w ? (one.cx + other.cx) / 2 : undefined;
}

function isInPlace(face: FaceSummary, frame: FramePart, targetAspect: number): boolean {
  const { x, y, w, h } = windowAround(face, frame, targetAspect);
  const across = w === 1 || Math.abs((face.cx - x) / w - 0.5) <= REST.across;
  return across && (h === 1 || Math.abs((face.cy - y) / h - FACE_Y_IN_WINDOW) <= REST.down);
}
