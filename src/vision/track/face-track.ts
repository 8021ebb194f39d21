// Makes the rows in which a cut stores its faces. `shared/project/cuts/face-rows` describes how they are read.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import {
  eachPerson,
  TRACK_GAP_SECONDS,
  type Track,
  trackOfPerson,
  trackValueAt,
} from '#shared/project/cuts/face-rows.ts';
import type { PersonSeed, Segment, SegmentTracks } from '#shared/project/project-types.ts';
import type { FaceSample } from '../detect/face-sample.ts';
import type { Crowd } from '../framing/face-summary.ts';
import { facesOf, followTrack, least, rowOf, stickyFaces, TRACK_FPS, trackGaps } from './face-follow.ts';

/** Largest distance between a straight line and a row that is left out, in heights of the face. */
const TRACK_TOLERANCE = 0.15;
const TRACK_HEIGHT_SLACK = 1.6;

/** The samples of one cut with their times. */
export interface SampledCut {
  samples: FaceSample[];
  times: SourceSeconds[];
  from: SourceSeconds;
  to: SourceSeconds;
}

/** Includes the start but not the end, and always at least one time. */
export function trackSampleTimes(from: SourceSeconds, to: SourceSeconds, fps = TRACK_FPS): SourceSeconds[] {
  const length = Math.max(1, Math.ceil((to - from) * fps - 1e-9));
  return Array.from({ length }, (_, index) => roundTo(from + index / fps, 3));
}

export const faceOfRow = ([, cx, cy, h]: readonly number[]): PersonSeed => ({ cx: cx!, cy: cy!, h: h! });

/** Returns the distance from the line relative to the allowed distance. */
function offLine(row: number[], first: number[], last: number[]): number {
  const share = (row[0]! - first[0]!) / (last[0]! - first[0]! || 1);
  const off = (column: number) =>
    Math.abs(row[column]! - first[column]! - share * (last[column]! - first[column]!));
  return Math.max(off(1), off(2), off(3) / TRACK_HEIGHT_SLACK) / (Math.max(0.02, row[3]!) * TRACK_TOLERANCE);
}

/**
 * Keeps only the points at which the movement changes, so that a resting face needs two rows. Lines never cross a gap.
 */
function simplifyRows(rows: readonly number[][]): number[][] {
  const breaksAt = (index: number) =>
    !((rows[index]?.[0] ?? Number.NaN) - (rows[index - 1]?.[0] ?? Number.NaN) <= TRACK_GAP_SECONDS);
  const kept = rows.map((_, index) => breaksAt(index) || breaksAt(index + 1));
  for (let first = 0; first < rows.length - 1; ) {
    const last = kept.indexOf(true, first + 1);
    let worst = { index: -1, off: 1 };
    for (let index = first + 1; index < last; index++) {
      const off = offLine(rows[index]!, rows[first]!, rows[last]!);
      if (off > worst.off) worst = { index, off };
    }
    if (worst.index < 0) first = last;
    else kept[worst.index] = true;
  }
  return rows.filter((_, index) => kept[index]);
}

/** Returns one entry for each sample time, or null where no face is known. */
export function expandTrack(
  { rows, gaps }: Track,
  from: SourceSeconds,
  to: SourceSeconds,
): (number[] | null)[] {
  return trackSampleTimes(from, to).map((time) => {
    const face = trackValueAt(rows, time, gaps);
    return face && [time, ...face.map((value) => roundTo(value, 3))];
  });
}

/** Returns all faces stored in a cut, for each sample time. */
export function facesAtSamples(cut: SegmentTracks & Pick<Segment, 'sourceStart' | 'sourceEnd'>): number[][] {
  const main = { rows: cut.faceTrack ?? [], gaps: cut.faceTrackGaps ?? [] };
  return [main, trackOfPerson(cut, 0), trackOfPerson(cut, 1)]
    .flatMap((track) => expandTrack(track, cut.sourceStart, cut.sourceEnd))
    .filter((row) => row !== null);
}

/** Returns the track of the chosen person, or that of the main face where the person isn't visible. */
export function buildTrack(
  { samples, times, from, to }: SampledCut,
  follow?: PersonSeed,
): Track & { followed: boolean } {
  const chosen = follow && followTrack(samples, times, follow, from, to);
  if (chosen) return { rows: simplifyRows(chosen.rows), gaps: chosen.gaps, followed: true };
  const rows = stickyFaces(samples).flatMap((face, index) => (face ? [rowOf(times[index]!, face)] : []));
  return { rows: simplifyRows(rows), gaps: trackGaps(rows, from, to), followed: false };
}

/** `everyRow` keeps a row for each sample, because the mouth measurements of omitted rows would be lost. */
export function buildPeopleTrack(
  { samples, times, from, to }: SampledCut,
  { people, others }: Crowd,
  { minFace, everyRow }: { minFace: number; everyRow: boolean },
): Track | null {
  if (!people) return null;
  return eachPerson((who) => {
    const aside = ({ cx }: PersonSeed) => Math.abs(cx - people[who]!.cx);
    const reach = Math.min(...[people[1 - who]!, ...others].map(aside)) / 2;
    const rows = samples.flatMap((sample, index) => {
      const face = least(facesOf(sample, minFace), aside);
      if (!face || aside(face) > reach) return [];
      const scores = typeof face.mouth === 'number' ? [face.mouth, face.head ?? []].flat() : [];
      return [[...rowOf(times[index]!, face), who, ...scores.map((score) => roundTo(clamp(score, 0, 1), 4))]];
    });
    return { rows: everyRow ? rows : simplifyRows(rows), gaps: trackGaps(rows, from, to) };
  });
}
