/**
 * Computes the crop of each cut, set by hand or following a face. Faces are stored in the source's stored coordinates
 * and converted to displayed ones here. Those found in a second camera's picture aren't converted.
 */

import { framingAt, pathWithin } from '#geometry/face-path.ts';
import {
  getFillTargetAspect,
  isFillLayout,
  shownFace,
  shownTrack,
  squareRoomOn,
  trackAspectFallback,
} from '#geometry/render-geometry.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import type { CutFrame, FaceSummary } from '#shared/project/project-types.ts';
import type { RenderCut, RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, FacePath, FramePart, PlanSegment, Size } from '#shared/render/render-types.ts';
import { type FaceBoxShape, framingForFace, withPunchIn } from '#vision/framing/face-framing.ts';
import { trackPath } from '#vision/framing/follow-path.ts';
import { easeFromPrevious } from '#vision/framing/path-ease.ts';
import { drawnTitle } from '../title-payload.ts';

type FaceTrackFields = Pick<PlanSegment, 'faceTrack' | 'faceTrackGaps' | 'faceTrackRange'>;

/**
 * Returns a cut's face track and the time range for which it was made. All pieces of a cut have the same track: the
 * window's path is computed for the whole cut, and each piece uses its part.
 */
export function faceTrackFields(cut: RenderCut): FaceTrackFields {
  const { faceTrack, faceTrackGaps = [], sourceStartSeconds: from, sourceEndSeconds: to } = cut;
  return faceTrack && to > from ? { faceTrack, faceTrackGaps, faceTrackRange: [from, to] } : {};
}

type FaceChoices = Pick<
  RenderPayload,
  'speed' | 'faceFollow' | 'faceZoomMax' | 'sourceCrop' | 'rotate' | 'layout' | 'title' | 'videoCard'
>;

/** Returns the settings that determine which part of the source a cut shows. */
function shownOptions(cut: PlanSegment, { sourceCrop, rotate }: FaceChoices) {
  return cut.faceInAngle ? {} : { crop: sourceCrop, rotate, mirror: cut.mirror === true };
}

function boxOf(
  { layout: own }: PlanSegment,
  { layout, title, rotate, videoCard }: FaceChoices,
  renderSize: Size,
): FaceBoxShape {
  const shown = own ?? layout;
  const room = squareRoomOn({
    ...renderSize,
    layout,
    title: drawnTitle(title, rotate),
    videoCard,
  });
  return { fill: isFillLayout(shown), targetAspect: getFillTargetAspect(shown, renderSize, { room }) };
}

/**
 * Returns the framing of every cut, or null for a cut without. The order of the cuts matters. `sourceAspect` is the
 * displayed source's aspect ratio, measured only for rotated sources.
 */
export function computeFaceFramings(
  cuts: readonly PlanSegment[],
  payload: FaceChoices,
  renderSize: Size,
  sourceAspect?: number | null,
): (FaceFraming | null)[] {
  const followed = followedFramings(cuts, payload, renderSize, sourceAspect);
  return cuts.map((cut, index) =>
    cut.frame?.shots ? shotFraming(cut, cut.frame, payload) : (followed[index] ?? null),
  );
}

function followedFramings(
  cuts: readonly PlanSegment[],
  payload: FaceChoices,
  renderSize: Size,
  sourceAspect: number | null | undefined,
): (FaceFraming | null)[] {
  const { faceFollow } = payload;
  if (faceFollow === 'smooth') return smoothFramings(cuts, payload, renderSize, sourceAspect);
  if (faceFollow !== 'track' && faceFollow !== 'punch') return [];
  const framings = cuts.map((cut) => stillFraming(cut, payload, renderSize));
  return faceFollow === 'punch' ? withPunchIn(framings) : framings;
}

/** The framing of a cut in which the camera changes. At each change it jumps to that of the next shot. */
function shotFraming(
  { startSeconds, endSeconds, rate = 1 }: PlanSegment,
  { shots = [], ...first }: CutFrame,
  { speed = 1 }: FaceChoices,
): FaceFraming {
  // A frame of the film shows what plays at its middle. The last part is for rounded times.
  const early = (0.5 * speed * rate) / FINAL_FRAME_RATE - 0.001;
  const keyAt = (t: number, { alignX = 50, alignY = 50 }: FramePart) => ({ t, alignX, alignY, vx: 0, vy: 0 });
  const keys = shots.flatMap((shot, index) => {
    const t = shot.start - early;
    return [keyAt(t, shots[index - 1] ?? first), keyAt(t, shot)];
  });
  const zoom = first.zoom ?? 1;
  const path = pathWithin({ zoom, keys }, startSeconds, endSeconds)!;
  const { alignX, alignY } = path.keys[0]!;
  return { zoom, alignX, alignY, path };
}

function stillFraming(cut: PlanSegment, payload: FaceChoices, renderSize: Size): FaceFraming | null {
  const face = shownFace(cut.face ?? null, shownOptions(cut, payload));
  const box = boxOf(cut, payload, renderSize);
  return framingForFace(face, { ...box, maxZoom: payload.faceZoomMax });
}

/** A face that is farther away after a cut, as a share of the source, belongs to another shot. */
const SAME_PLACE = 0.04;

/** Whether a cut goes on where another ends, as after a split, so that nobody would notice the cut. */
function continues(cut: PlanSegment, before: PlanSegment): boolean {
  const [last, first] = [before.faceTrack?.at(-1), cut.faceTrack?.[0]];
  if (!last || !first || before.faceTrackRange?.[1] !== cut.faceTrackRange?.[0]) return false;
  const sameLook = (['layout', 'mirror', 'faceInAngle'] as const).every((name) => cut[name] === before[name]);
  return sameLook && [1, 2, 3].every((column) => Math.abs(last[column]! - first[column]!) <= SAME_PLACE);
}

/** Gives cuts that continue each other one common track. Otherwise the window would jump between them. */
function withJoinedTracks(cuts: readonly PlanSegment[]): PlanSegment[] {
  const joined = new Map<number[][], FaceTrackFields>();
  let run: FaceTrackFields | undefined;
  for (const [index, cut] of cuts.entries()) {
    const { faceTrack, faceTrackGaps = [], faceTrackRange } = cut;
    if (!faceTrack || !faceTrackRange || joined.has(faceTrack)) continue;
    const before = cuts[index - 1];
    if (run?.faceTrack && run.faceTrackRange && before && continues(cut, before)) {
      run.faceTrack.push(...faceTrack);
      run.faceTrackGaps?.push(...faceTrackGaps);
      run.faceTrackRange[1] = faceTrackRange[1];
    } else {
      run = {
        faceTrack: [...faceTrack],
        faceTrackGaps: [...faceTrackGaps],
        faceTrackRange: [...faceTrackRange],
      };
    }
    joined.set(faceTrack, run);
  }
  return cuts.map((cut) => ({ ...cut, ...(cut.faceTrack && joined.get(cut.faceTrack)) }));
}

/** Moves the window along the face in each cut, beginning where the previous cut left it. */
function smoothFramings(
  sentCuts: readonly PlanSegment[],
  payload: FaceChoices,
  renderSize: Size,
  sourceAspect: number | null | undefined,
): (FaceFraming | null)[] {
  const cuts = withJoinedTracks(sentCuts);
  const faces = cuts.map((cut) => cut.face ?? null);
  const aspects = faces.map((face) => face?.aspect);
  const fallbackAspect = trackAspectFallback(aspects, payload.sourceCrop, payload.rotate, sourceAspect);
  const storedAspect = aspects.find(Boolean) ?? (sourceAspect || undefined);
  /** Cached paths of whole cuts. The key is the track's array, which all pieces of a cut share. */
  const paths = new Map<number[][], Map<string, FacePath | null>>();

  const pathOf = (cut: PlanSegment, face: FaceSummary | null, box: FaceBoxShape): FacePath | null => {
    const { faceTrack, faceTrackGaps = [], faceTrackRange } = cut;
    if (!faceTrack || !faceTrackRange) return null;
    const shown = shownOptions(cut, payload);
    const hints = { look: face?.look, shot: face?.shot, move: face?.move };
    const ofTrack = paths.get(faceTrack) ?? new Map<string, FacePath | null>();
    paths.set(faceTrack, ofTrack);
    const key = JSON.stringify([box, shown, hints]);
    const known = ofTrack.get(key);
    if (known !== undefined) return known;
    const [from, to] = faceTrackRange;
    const rows = shownTrack(faceTrack, { ...shown, aspect: cut.face?.aspect ?? storedAspect });
    const path = trackPath(
      { faceTrack: rows, faceTrackGaps, from, to, sourceAspect: face?.aspect ?? fallbackAspect },
      { ...box, maxZoom: payload.faceZoomMax, ...hints },
    );
    ofTrack.set(key, path);
    return path;
  };

  const framings = cuts.map((cut) => {
    const box = boxOf(cut, payload, renderSize);
    const face = shownFace(cut.face ?? null, shownOptions(cut, payload));
    const whole = pathOf(cut, face, box);
    const path = whole && pathWithin(whole, cut.startSeconds, Math.max(cut.startSeconds, cut.endSeconds));
    if (!path) return stillFraming(cut, payload, renderSize);
    const { alignX, alignY } = framingAt(path, 0);
    return { zoom: path.zoom, alignX, alignY, path };
  });
  return framings.map((framing, index) =>
    easeFromPrevious(
      framing,
      framings[index - 1],
      cuts[index - 1],
      cuts[index]!,
      faces[index]!,
      boxOf(cuts[index]!, payload, renderSize),
    ),
  );
}
