// Decides which face in each frame belongs to whom. Always taking the largest face would make the crop jump between
// people of similar size.
import type { SourceSeconds } from '#shared/clocks.ts';
import { median, roundTo } from '#shared/numbers.ts';
import { TRACK_GAP_SECONDS, type Track } from '#shared/project/cuts/face-rows.ts';
import type { PersonSeed } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { FaceBox, FaceSample } from '../detect/face-sample.ts';
import type { PersonSpot } from '../requests.ts';

export const TRACK_FPS = 4;
/**
 * A face that is farther away, or taller by this ratio, belongs to another person. This must be true for `hold` frames.
 */
export const FACE_JUMP = { distance: 0.08, ratio: 1.35, hold: 3 };
/** Largest movement of a face between two samples, in heights of the face. */
const FOLLOW_STEP = 0.6;
const FOLLOW_STEP_MIN = 0.06;
const FOLLOW_LOST_SECONDS = 1;
const PEOPLE_MAX = 6;

export type Face = FaceBox & PersonSeed;
type Centre = Pick<PersonSeed, 'cx' | 'cy'>;

export const facesOf = ({ faces }: FaceSample, minFace = 0): Face[] =>
  faces
    .filter(({ w, h }) => w > 0 && h > 0 && h >= minFace)
    .map((face) => ({ ...face, cx: face.x + face.w / 2, cy: face.y + face.h / 2 }));

export const distance = (one: Centre, other: Centre) => Math.hypot(one.cx - other.cx, one.cy - other.cy);
export const heightRatio = (one: PersonSeed, other: PersonSeed) =>
  Math.max(one.h, other.h) / Math.min(one.h, other.h);
/** Returns the distance from a person's last position within which the person is still searched. */
export const reachAround = ({ h }: PersonSeed) => Math.max(0.1, 1.2 * h);

/** Returns the first of several equal items. */
export function least<Item>(items: readonly Item[], measure: (item: Item) => number): Item | undefined {
  return items.reduce<Item | undefined>(
    (best, item) => (best === undefined || measure(item) < measure(best) ? item : best),
    undefined,
  );
}

export const nearestTo = <Item extends Centre>(place: Centre, items: readonly Item[]) =>
  least(items, (item) => distance(item, place));

const largest = (faces: readonly Face[]) => least(faces, ({ w, h }) => -w * h);

const couldBe = (known: PersonSeed, reach: number) => (face: Face) =>
  distance(face, known) <= reach && heightRatio(face, known) < FACE_JUMP.ratio;

export function usualPlace(faces: readonly PersonSeed[]): PersonSeed {
  const middle = (field: keyof PersonSeed) => roundTo(median(faces.map((face) => face[field])), 4);
  return { cx: middle('cx'), cy: middle('cy'), h: middle('h') };
}

export const rowOf = (time: SourceSeconds, { cx, cy, h }: PersonSeed) =>
  [time, cx, cy, h].map((value) => roundTo(value, 3));

export function cleanSeed(value: unknown): PersonSeed | null {
  const { cx, cy, h } = asRecord(value) ?? {};
  const isShare = (share: unknown): share is number => typeof share === 'number' && share >= 0 && share <= 1;
  return isShare(cx) && isShare(cy) && isShare(h) && h > 0 ? { cx, cy, h } : null;
}

/** Returns the main face of each sample. It stays the same until another face is clearly larger for a while. */
export function stickyFaces(samples: readonly FaceSample[]): (Face | null)[] {
  let held: Face | undefined;
  let [streak, missing] = [0, 0];
  const hold = (face: Face, outgrown = 0) => {
    [held, streak, missing] = [face, outgrown, 0];
    return face;
  };
  return samples.map((sample, index) => {
    const faces = facesOf(sample);
    if (!held) return faces.length > 0 ? hold(largest(faces)!) : null;
    const reach =
      Math.max(FACE_JUMP.distance, FOLLOW_STEP * held.h) * (1 + Math.min(FACE_JUMP.hold, missing));
    const isSame = couldBe(held, reach);
    const same = nearestTo(held, faces.filter(isSame));
    if (!same) {
      [streak, missing] = [0, missing + 1];
      // Whoever looks away for a moment is soon seen beside the others again.
      const next = samples.slice(index + 1, index + FACE_JUMP.hold).map((later) => facesOf(later));
      const returns = next.some((later) => later.length > 1 && later.some(isSame));
      const waits = faces.length === 0 || returns || (faces.length > 1 && missing < FACE_JUMP.hold);
      return waits ? null : hold(largest(faces)!);
    }
    const rival = largest(faces.filter(({ h }) => h > FACE_JUMP.ratio * same.h));
    if (!rival) return hold(same);
    return streak + 1 >= FACE_JUMP.hold ? hold(rival) : hold(same, streak + 1);
  });
}

/** Returns where more than `between` seconds have no rows. There is one row for each frame that shows the face. */
export function trackGaps(
  rows: readonly number[][],
  from: SourceSeconds,
  to: SourceSeconds,
  between = TRACK_GAP_SECONDS,
): number[][] {
  const times = [roundTo(from, 3), ...rows.map(([time]) => time!), roundTo(to, 3)];
  return times.slice(1).flatMap((end, index) => {
    const isEdge = index === 0 || index === rows.length;
    const longest = rows.length === 0 ? 0 : isEdge ? TRACK_GAP_SECONDS : between;
    return end - times[index]! > longest ? [[times[index]!, end]] : [];
  });
}

interface Frame {
  time: SourceSeconds;
  faces: Face[];
}

/** Returns the rows of a person, starting from a frame in which the person is known. */
function walk(anchor: Frame, start: Face, frames: readonly Frame[]): number[][] {
  const rows: number[][] = [];
  let [seen, last, speed] = [anchor, start, { cx: 0, cy: 0 }];
  for (const frame of frames) {
    const dt = frame.time - seen.time;
    const isLost = Math.abs(dt) > FOLLOW_LOST_SECONDS;
    const lead = isLost ? 0 : dt / 2;
    const steps = Math.max(1, Math.round(Math.abs(dt) * TRACK_FPS));
    const reach = Math.min(reachAround(last), Math.max(FOLLOW_STEP_MIN, FOLLOW_STEP * last.h) * steps);
    // If the person isn't detected for a moment, the window must not switch to somebody beside them.
    const isNeighbour = (face: Face) =>
      seen.faces.some((other) => distance(face, other) < distance(face, last));
    const found = nearestTo(
      { cx: last.cx + speed.cx * lead, cy: last.cy + speed.cy * lead },
      frame.faces.filter(couldBe(last, reach)).filter((face) => !isNeighbour(face)),
    );
    if (!found) continue;
    const perSecond = isLost || dt === 0 ? 0 : 1 / dt;
    speed = { cx: (found.cx - last.cx) * perSecond, cy: (found.cy - last.cy) * perSecond };
    [seen, last] = [frame, found];
    rows.push(rowOf(frame.time, found));
  }
  return rows;
}

/**
 * Follows a chosen person through a cut. Returns null when the person isn't in it, for example in a shot of another
 * camera.
 */
export function followTrack(
  samples: readonly FaceSample[],
  times: readonly SourceSeconds[],
  seed: PersonSeed,
  from: SourceSeconds,
  to: SourceSeconds,
): Track | null {
  const frames = samples.map((sample, index) => ({ time: times[index]!, faces: facesOf(sample) }));
  const fits = frames.map(({ faces }) => nearestTo(seed, faces.filter(couldBe(seed, reachAround(seed)))));
  const closest = nearestTo(
    seed,
    fits.filter((fit) => fit !== undefined),
  );
  if (!closest) return null;
  // Uses the first good match instead of the first face, because that may be a neighbour in a frame in which the person
  // was missed.
  const good = distance(closest, seed) + Math.max(0.02, 0.5 * seed.h) + 1e-9;
  const at = fits.findIndex((fit) => fit && distance(fit, seed) <= good);
  const [anchor, start] = [frames[at]!, fits[at]!];
  const rows = [
    ...walk(anchor, start, frames.slice(0, at).reverse()).reverse(),
    rowOf(anchor.time, start),
    ...walk(anchor, start, frames.slice(at + 1)),
  ];
  return { rows, gaps: trackGaps(rows, from, to, FOLLOW_LOST_SECONDS) };
}

export interface Person extends PersonSpot {
  faces: Face[];
}

/** Groups the faces of a cut into people, from left to right. Faces in pictures on the wall are included. */
export function peopleIn(
  samples: readonly FaceSample[],
  times: readonly SourceSeconds[] | null,
  { minFace, max = PEOPLE_MAX, minShare = 0.1 }: { minFace: number; max?: number; minShare?: number },
): Person[] {
  const frames = samples.slice(0, times?.length);
  const groups: (Face & { time: SourceSeconds })[][] = [];
  for (const [index, sample] of frames.entries()) {
    const faces = facesOf(sample, minFace).map((face) => ({ ...face, time: times?.[index] ?? index }));
    const links = faces.flatMap((face) =>
      groups.flatMap((group) => {
        const last = group.at(-1)!;
        const apart = distance(face, last);
        const isNear =
          apart <= Math.max(0.06, 0.9 * Math.max(face.h, last.h)) && heightRatio(face, last) < 1.6;
        return isNear ? { face, group, apart } : [];
      }),
    );
    const taken = new Set<unknown>();
    for (const { face, group } of links.sort((one, other) => one.apart - other.apart)) {
      if (taken.has(face) || taken.has(group)) continue;
      taken.add(face).add(group);
      group.push(face);
    }
    groups.push(...faces.filter((face) => !taken.has(face)).map((face) => [face]));
  }
  return groups
    .filter((faces) => faces.length >= Math.max(2, Math.ceil(minShare * frames.length - 1e-9)))
    .sort((one, other) => other.length - one.length)
    .slice(0, max)
    .map((faces) => {
      const place = usualPlace(faces);
      const mouths = faces.flatMap(({ mouth }) => mouth ?? []);
      const mouth = mouths.reduce((sum, score) => sum + score, 0) / mouths.length;
      const [firstAt, at] = [faces[0]!.time, nearestTo(place, faces)!.time];
      return {
        ...place,
        seen: faces.length,
        firstAt,
        at,
        faces,
        ...(mouth >= 0 && { mouth: roundTo(mouth, 4) }),
      };
    })
    .sort((one, other) => one.cx - other.cx)
    .map((person, id) => ({ id, ...person }));
}
