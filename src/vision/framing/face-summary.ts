// What the samples of a cut say in short: where its face sits, and which two people talk.
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { median, positiveOr, roundTo } from '#shared/numbers.ts';
import type { FaceSummary, PersonSeed } from '#shared/project/project-types.ts';
import type { FaceSample } from '../detect/face-sample.ts';
import {
  distance,
  type Face,
  facesOf,
  heightRatio,
  nearestTo,
  type Person,
  peopleIn,
  reachAround,
  stickyFaces,
  usualPlace,
} from '../track/face-follow.ts';

/** A face that is seen in a smaller share of the frames is not followed. */
export const MIN_SEEN_RATIO = 0.3;
/** About one pixel at 640. */
const STILL_SPREAD = 0.0015;
const PEOPLE_MIN_GAP = 0.18;

interface PeopleLimits {
  /** The least height of a face that counts. */
  minFace: number;
  /** The least share of the frames in which a person must be seen. */
  minSeen: number;
}

export const PEOPLE_LIMITS: PeopleLimits = { minFace: 0.05, minSeen: MIN_SEEN_RATIO };
/** For what a careful search found. */
export const SMALL_FACE_LIMITS: PeopleLimits = { minFace: 0.025, minSeen: 0.2 };

function spread(values: readonly number[]): number {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length);
}

/** A face in a photo or on a title card: a living one always moves by some pixels. */
export const isStill = (faces: readonly PersonSeed[]) =>
  faces.length >= 3 &&
  (['cx', 'cy', 'h'] as const).every((field) => spread(faces.map((face) => face[field])) < STILL_SPREAD);

export const summaryOf = (faces: readonly PersonSeed[], aspect?: number): FaceSummary => ({
  ...usualPlace(faces),
  aspect: roundTo(positiveOr(aspect, DEFAULT_SOURCE_ASPECT), 4),
});

export function summarizeFaces(samples: readonly FaceSample[], aspect?: number): FaceSummary | null {
  const faces = stickyFaces(samples).filter((face) => face !== null);
  return faces.length / samples.length >= MIN_SEEN_RATIO && !isStill(faces) ? summaryOf(faces, aspect) : null;
}

const oftenShows = (count: number, samples: readonly FaceSample[], minFace: number) =>
  samples.filter((sample) => facesOf(sample, minFace).length >= count).length / samples.length >=
  MIN_SEEN_RATIO;

export const manyFacesSeen = (samples: readonly FaceSample[], minFace: number) =>
  oftenShows(2, samples, minFace);

/** The faces on the left and those on the right. They need not be seen at once: close-ups may take turns. */
function twoPeople(frames: readonly Face[][], minSeen: number): Face[][] | null {
  const faces = frames.flat();
  const across = faces.map(({ cx }) => cx).sort((one, other) => one - other);
  let [left = 0, right = 0] = [across[0], across.at(-1)];
  let sides: Face[][] = [];
  for (let pass = 0; pass < 12; pass++) {
    if (pass === 0 && right - left < PEOPLE_MIN_GAP) return null;
    const isLeft = ({ cx }: Face) => Math.abs(cx - left) <= Math.abs(cx - right);
    sides = [faces.filter(isLeft), faces.filter((face) => !isLeft(face))];
    if (sides.some((side) => side.length === 0)) return null;
    [left = 0, right = 0] = sides.map((side) => median(side.map(({ cx }) => cx)));
  }
  const isPerson = (side: Face[]) => {
    const own = new Set(side);
    const seen = frames.filter((frame) => frame.some((face) => own.has(face))).length;
    return seen / frames.length >= minSeen && !isStill(side);
  };
  return right - left >= PEOPLE_MIN_GAP && sides.every(isPerson) ? sides : null;
}

function seededPair(crowd: readonly Person[], seeds: readonly PersonSeed[] = []): Person[] | null {
  const [one, other] = seeds.map((seed) =>
    nearestTo(
      seed,
      crowd.filter((person) => distance(person, seed) <= reachAround(seed)),
    ),
  );
  return one && other && one !== other ? [one, other] : null;
}

/** Those who speak most; without mouth scores those who show most. */
function leadingPair(people: readonly Person[]): Person[] {
  const byMouth = people.some(({ mouth }) => mouth !== undefined);
  const score = ({ mouth = -1, seen, h }: Person) => (byMouth ? mouth : seen * h);
  return people.toSorted((one, other) => score(other) - score(one) || one.cx - other.cx).slice(0, 2);
}

export interface Crowd {
  /** The left one first. */
  people: FaceSummary[] | null;
  /** The rest of a crowded shot. */
  others: PersonSeed[];
}

/** `pair`: the two whom the user chose. */
export function summarizeCrowd(
  samples: readonly FaceSample[],
  aspect: number | undefined,
  { minFace, minSeen }: PeopleLimits = PEOPLE_LIMITS,
  pair?: readonly PersonSeed[],
): Crowd {
  const nobody = { people: null, others: [] };
  if (samples.length < 3) return nobody;
  const crowd = oftenShows(3, samples, minFace)
    ? peopleIn(samples, null, { minFace, minShare: minSeen })
    : [];
  const pictures = crowd.filter(({ faces }) => isStill(faces));
  const living = crowd.filter((person) => !pictures.includes(person));

  const chosen = living.length >= 3 || pictures.length > 0 ? seededPair(crowd, pair) : null;
  const two = (chosen ?? (living.length >= 3 ? leadingPair(living) : null))?.sort(
    (one, other) => one.cx - other.cx,
  );
  if (two) {
    if (two[1]!.cx - two[0]!.cx < PEOPLE_MIN_GAP) return nobody;
    return {
      people: two.map((person) => summaryOf([person], aspect)),
      others: crowd.filter((person) => !two.includes(person)).map(({ cx, cy, h }) => ({ cx, cy, h })),
    };
  }
  const isPicture = (face: Face) =>
    pictures.some(
      (still) => distance(face, still) <= Math.max(0.02, 0.5 * still.h) && heightRatio(face, still) < 1.3,
    );
  const frames = samples.map((sample) => facesOf(sample, minFace).filter((face) => !isPicture(face)));
  return { people: twoPeople(frames, minSeen)?.map((side) => summaryOf(side, aspect)) ?? null, others: [] };
}
