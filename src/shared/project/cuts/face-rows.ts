// The face positions that are stored with a cut. Rows are the points of a path with straight lines between them: [t,
// cx, cy, h, …extra], in source seconds and shares of the frame. Gaps mark times without a visible face. When a cut has
// two persons, their rows and gaps are mixed in one list and must be separated before use.
import type { SourceSeconds } from '../../clocks.ts';
import { clamp, roundTo } from '../../numbers.ts';
import { patched } from '../checks/fields.ts';
import type { Patch } from '../edit-commands.ts';
import { MAX_TRACK_ROWS } from '../editor-limits.ts';
import { roundSeconds, type Segment, type SegmentTracks } from '../project-types.ts';

export type SourceRange = readonly [start: SourceSeconds, end: SourceSeconds];

/** A face that is missing for longer than this makes a gap. A track also counts for this long beyond its ends. */
export const TRACK_GAP_SECONDS = 0.3;
const SAME_TIME = 1e-6;
const PEOPLE = [0, 1];

/** The face at a moment as [cx, cy, h]; null when none is known. */
export function trackValueAt(
  rows: readonly (readonly number[])[] | undefined,
  time: SourceSeconds,
  gaps: readonly (readonly number[])[] = [],
): [number, number, number] | null {
  const first = rows?.[0];
  const last = rows?.at(-1);
  if (!rows || !first || !last || !Number.isFinite(time)) return null;
  for (const [start, end] of gaps as [number, number][]) {
    const atEdge = Math.abs(time - start) <= SAME_TIME || Math.abs(time - end) <= SAME_TIME;
    if (atEdge ? !hasRowAt(rows, time) : time > start && time < end) return null;
  }
  if (time < first[0]! - TRACK_GAP_SECONDS - 1e-9 || time > last[0]! + TRACK_GAP_SECONDS + 1e-9) return null;
  const next = rows.findIndex((row) => row[0]! >= time);
  const after = next < 0 ? last : rows[next]!;
  const before = next > 0 ? rows[next - 1]! : after;
  const share = (time - before[0]!) / (after[0]! - before[0]! || 1);
  const at = (column: number) =>
    next > 0 ? before[column]! + share * (after[column]! - before[column]!) : after[column]!;
  return [at(1), at(2), at(3)];
}

function hasRowAt(rows: readonly (readonly number[])[], time: number): boolean {
  return rows.some((row) => Math.abs(row[0]! - time) <= SAME_TIME);
}

export interface Track {
  rows: number[][];
  gaps: number[][];
}

/** The rows of the shot that is seen at a moment. No face moves from its place in one shot to that in the next. */
function rowsInShot(rows: number[][], time: SourceSeconds, shots: readonly SourceSeconds[]): number[][] {
  const shotOf = (moment: SourceSeconds) => shots.filter((shot) => shot <= moment).length;
  return rows.filter(([t]) => shotOf(t!) === shotOf(time));
}

/** Fits the track of one face to the new range of its cut. */
export function cutTrack(
  rows: number[][],
  gaps: number[][],
  from: SourceRange,
  to: SourceRange,
  shots: readonly SourceSeconds[] = [],
): Track {
  const [start, end] = to;
  if (Math.abs(start - from[0]) < 1e-9 && Math.abs(end - from[1]) < 1e-9) {
    return { rows: [...rows], gaps: [...gaps] };
  }
  const kept = rows.filter((row) => row[0]! >= start && row[0]! < end);
  for (const edge of [start, roundSeconds(end - 0.001)]) {
    if (edge < from[0] || edge > from[1] || hasRowAt(kept, edge)) continue;
    // Where a face goes on in a straight line from one shot to the next, no row is near.
    const near = rowsInShot(rows, edge, shots);
    const isNear = near.some(([time]) => Math.abs(time! - edge) <= 2 * TRACK_GAP_SECONDS);
    const value = trackValueAt(isNear ? near : rows, edge, gaps);
    if (value)
      kept.push([edge, ...value.map((number) => roundTo(number, 3)), ...nearest(rows, edge).slice(4)]);
  }
  kept.sort((one, other) => one[0]! - other[0]!);
  const outside = [
    [start, Math.min(from[0], end)],
    [Math.max(from[1], start), end],
  ];
  return { rows: kept, gaps: joinGaps([...gaps, ...outside], kept, to) };
}

function nearest(rows: number[][], time: number): number[] {
  return rows.reduce((best, row) => (Math.abs(row[0]! - time) < Math.abs(best[0]! - time) ? row : best));
}

/** Cuts gaps to the range and joins those that touch, unless a face was seen exactly between them. */
function joinGaps(gaps: number[][], rows: number[][], [from, to]: SourceRange): number[][] {
  const joined: number[][] = [];
  const inside = gaps
    .map(([start, end]) => [clamp(start!, from, to), clamp(end!, from, to)] as const)
    .filter(([start, end]) => end > start)
    .sort((one, other) => one[0] - other[0]);
  for (const [start, end] of inside) {
    const last = joined.at(-1);
    const meets = last && (start < last[1]! || (start === last[1] && !hasRowAt(rows, start)));
    if (meets) last[1] = Math.max(last[1]!, end);
    else joined.push([start, end]);
  }
  return joined;
}

/** With `people`, the fifth value of a row is the person, 0 or 1, and more values may follow. */
export function cleanTrackRows(
  value: unknown,
  from: SourceSeconds,
  to: SourceSeconds,
  people = false,
): number[][] {
  if (!Array.isArray(value)) return [];
  const rows: number[][] = [];
  for (const row of value.slice(0, MAX_TRACK_ROWS)) {
    if (!Array.isArray(row) || (people ? row.length < 5 : row.length !== 4)) continue;
    const [t, cx, cy, h, person] = row;
    const placed = [cx, cy, h].every((share) => typeof share === 'number' && share >= 0 && share <= 1);
    if (!placed || h <= 0 || !Number.isFinite(t) || t < from - SAME_TIME || t >= to) continue;
    if (people && !PEOPLE.includes(person)) continue;
    const scores = row.slice(5, 7).filter((score) => Number.isFinite(score));
    rows.push([
      ...[t, cx, cy, h].map((number) => roundTo(number, 3)),
      ...(people ? [person, ...scores.map((score) => roundTo(score, 4))] : []),
    ]);
  }
  return rows;
}

export function cleanTrackGaps(
  value: unknown,
  from: SourceSeconds,
  to: SourceSeconds,
  people = false,
): number[][] {
  if (!Array.isArray(value)) return [];
  return value
    .slice(0, MAX_TRACK_ROWS)
    .filter((gap) => Array.isArray(gap) && Number.isFinite(gap[0]) && Number.isFinite(gap[1]))
    .filter((gap) => !people || PEOPLE.includes(gap[2]))
    .map(([start, end, person]) => [
      roundSeconds(clamp(start, from, to)),
      roundSeconds(clamp(end, from, to)),
      ...(people ? [person] : []),
    ])
    .filter(([start, end]) => end > start)
    .sort(byTimeAndPerson(2));
}

function byTimeAndPerson(personColumn: number): (one: number[], other: number[]) => number {
  return (one, other) => one[0]! - other[0]! || (one[personColumn] ?? 0) - (other[personColumn] ?? 0);
}

/** Applies a function to the rows and gaps of each person, and mixes the results again. */
export function eachPerson(handle: (person: number) => Track): Track {
  const tracks = PEOPLE.map(handle);
  return {
    rows: tracks.flatMap((track) => track.rows).sort(byTimeAndPerson(4)),
    gaps: tracks
      .flatMap((track, person) => track.gaps.map(([start, end]) => [start!, end!, person]))
      .sort(byTimeAndPerson(2)),
  };
}

export function trackOfPerson(tracks: SegmentTracks, person: number): Track {
  return {
    rows: (tracks.faceTrackPeople ?? []).filter((row) => row[4] === person),
    gaps: (tracks.faceTrackPeopleGaps ?? []).filter((gap) => gap[2] === person),
  };
}

/** Removes everything that a search for faces has found in a cut. */
export const NO_FACES = {
  face: null,
  faceTrack: null,
  faceTrackGaps: null,
  faceTrackPeople: null,
  faceTrackPeopleGaps: null,
  shots: null,
  faceAngle: null,
} as const satisfies Patch<Segment>;

/** Faces in the picture of a second camera have no place in another picture. */
export const withOwnFaces = (cut: Segment): Segment =>
  cut.faceAngle && cut.faceAngle !== cut.angle ? patched(cut, NO_FACES) : cut;

type TrackedRange = SegmentTracks & { sourceStart: SourceSeconds; sourceEnd: SourceSeconds };

/** The face fields of a cut for its new range. Absent fields stay absent. */
export function cutSegmentTracks(
  segment: TrackedRange,
  start: SourceSeconds,
  end: SourceSeconds,
): SegmentTracks {
  const from: SourceRange = [segment.sourceStart, segment.sourceEnd];
  const to: SourceRange = [roundSeconds(start), roundSeconds(end)];
  const tracks: SegmentTracks = {};
  if (segment.faceTrack) {
    const { rows, gaps } = cutTrack(segment.faceTrack, segment.faceTrackGaps ?? [], from, to, segment.shots);
    tracks.faceTrack = cleanTrackRows(rows, ...to);
    tracks.faceTrackGaps = cleanTrackGaps(gaps, ...to);
  }
  if (segment.faceTrackPeople) {
    const { rows, gaps } = eachPerson((person) => {
      const track = trackOfPerson(segment, person);
      return cutTrack(track.rows, track.gaps, from, to, segment.shots);
    });
    tracks.faceTrackPeople = cleanTrackRows(rows, ...to, true);
    tracks.faceTrackPeopleGaps = cleanTrackGaps(gaps, ...to, true);
  }
  if (segment.shots) tracks.shots = segment.shots.filter((shot) => shot > to[0] && shot < to[1]);
  return tracks;
}

/** The face fields of two cuts that are joined. A field that one of them lacks is dropped. */
export function joinSegmentTracks(first: TrackedRange, second: TrackedRange): SegmentTracks {
  const range: SourceRange = [
    Math.min(first.sourceStart, second.sourceStart),
    Math.max(first.sourceEnd, second.sourceEnd),
  ];
  const between = [first.sourceEnd, second.sourceStart];
  const join = (one: Track, other: Track): Track => {
    const rows = [...one.rows, ...other.rows].sort((row, next) => row[0]! - next[0]!);
    return { rows, gaps: joinGaps([...one.gaps, ...other.gaps, between], rows, range) };
  };
  const tracks: SegmentTracks = {};
  if (first.faceTrack && second.faceTrack) {
    const { rows, gaps } = join(
      { rows: first.faceTrack, gaps: first.faceTrackGaps ?? [] },
      { rows: second.faceTrack, gaps: second.faceTrackGaps ?? [] },
    );
    tracks.faceTrack = rows;
    tracks.faceTrackGaps = gaps;
  }
  if (first.faceTrackPeople && second.faceTrackPeople) {
    const { rows, gaps } = eachPerson((person) =>
      join(trackOfPerson(first, person), trackOfPerson(second, person)),
    );
    tracks.faceTrackPeople = rows;
    tracks.faceTrackPeopleGaps = gaps;
  }
  if (first.shots && second.shots) tracks.shots = [...first.shots, ...second.shots].sort((a, b) => a - b);
  return tracks;
}
