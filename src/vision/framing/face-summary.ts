// Summarises the samples of a cut: where its face is, and which two people talk.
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

/** A face that is visible in a smaller share of the frames isn't followed. */
export const MIN_SEEN_RATIO = 0.3;
/** About one pixel in a frame of 640 pixels. */
const STILL_SPREAD = 0.0015;
const PEOPLE_MIN_GAP = 0.18;

interface PeopleLimits {
  /** Smallest height of a face that counts. */
  minFace: number;
  /** Smallest share of the frames in which a person must be visible. */
  minSeen: number;
}

export const PEOPLE_LIMITS: PeopleLimits = { minFace: 0.05, minSeen: MIN_SEEN_RATIO };
/** Limits for the results of a careful search. */
export const SMALL_FACE_LIMITS: PeopleLimits = { minFace: 0.025, minSeen: 0.2 };

function spread(values: readonly number[]): number {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length);
}

/**
 * Whether the face belongs to a photo or a title card. Living faces move by a few pixels, but in three pictures a speaker
 * may hold still.
 */
export const isStill = (faces: readonly PersonSeed[]) =>
  faces.length > 3 &&
  (['cx', 'cy', 'h'] as const).every((field) => spread(faces.map((face) => face[field])) < STILL_SPREAD);

export const summaryOf = (faces: readonly PersonSeed[], aspect?: number): FaceSummary => ({
  ...usualPlace(faces),
  aspect: roundTo(positiveOr(aspect, DEFAULT_SOURCE_ASPECT), 4),
});

/** The face of a cut's speaker, or with `inPhoto` that of a photo, which counts for no framing. */
export function summarizeFaces(
  samples: readonly FaceSample[],
  aspect?: number,
  { inPhoto = false } = {},
): FaceSummary | null {
  const faces = stickyFaces(samples).filter((face) => face !== null);
  const isSeen = faces.length / samples.length >= MIN_SEEN_RATIO;
  return isSeen && isStill(faces) === inPhoto ? summaryOf(faces, aspect) : null;
}

const oftenShows = (count: number, samples: readonly FaceSample[], minFace: number) =>
  samples.filter((sample) => facesOf(sample, minFace).length >= count).length / samples.length >=
  MIN_SEEN_RATIO;

export const manyFacesSeen = (samples: readonly FaceSample[], minFace: number) =>
  oftenShows(2, samples, minFace);

/**
 * Returns the faces on the left and those on the right. They needn't be visible at the same time, because close-ups may
 * alternate.
 */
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

/** Returns the people who speak most, or without mouth measurements those who are visible most. */
function leadingPair(people: readonly Person[]): Person[] {
  const byMouth = people.some(({ mouth }) => mouth !== undefined);
  const score = ({ mouth = -1, seen, h }: Person) => (byMouth ? mouth : seen * h);
  return people.toSorted((one, other) => score(other) - score(one) || one.cx - other.cx).slice(0, 2);
}

export interface Crowd {
  /** The left person comes first. */
  people: FaceSummary[] | null;
  /** Other people in a crowded shot. */
  others: PersonSeed[];
}

/** `pair` names the two people whom the user chose. */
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
  // Close-ups show people at other places than the shots of both.
  const both = frames.filter((faces) => faces.length >= 2);
  const shown = both.length / frames.length >= MIN_SEEN_RATIO ? both : frames;
  return { people: twoPeople(shown, minSeen)?.map((side) => summaryOf(side, aspect)) ?? null, others: [] };
}
