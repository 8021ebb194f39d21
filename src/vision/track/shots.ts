// Finds changes of the camera inside a cut, so that no crop glides across them.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import { TRACK_GAP_SECONDS } from '#shared/project/cuts/face-rows.ts';
import { MIN_SEGMENT_SECONDS } from '#shared/project/project-types.ts';
import { distance, FACE_JUMP, type Face, facesOf, heightRatio, least } from './face-follow.ts';
import type { SampledCut } from './face-track.ts';

/** This many samples before and after a jump must not contain the face of the other side. */
const FACE_JUMP_WINDOW = 12;
const MIN_SHOT_SECONDS = 1;

/** Finds changes that the picture's score misses, such as those between two cameras in one room. */
function faceShots({ samples, times }: SampledCut): SourceSeconds[] {
  const frames = samples.map((sample) => facesOf(sample));
  const shows = (known: Face) => (faces: Face[]) =>
    faces.some(
      (face) =>
        distance(face, known) < Math.max(0.04, 0.6 * Math.max(face.h, known.h)) &&
        heightRatio(face, known) < 1.4,
    );
  const { hold } = FACE_JUMP;
  return times.flatMap((time, at) => {
    if (at < hold || at + hold > frames.length || time - times[at - 1]! > TRACK_GAP_SECONDS) return [];
    const [before, after] = [frames[at - 1]!, frames[at]!].map((faces) => least(faces, ({ h }) => -h));
    if (!before || !after) return [];
    const isJump =
      (distance(before, after) > FACE_JUMP.distance || heightRatio(before, after) > FACE_JUMP.ratio) &&
      frames.slice(at - hold, at).every(shows(before)) &&
      frames.slice(at, at + hold).every(shows(after)) &&
      !frames.slice(Math.max(0, at - FACE_JUMP_WINDOW), at).some(shows(after)) &&
      !frames.slice(at, at + FACE_JUMP_WINDOW).some(shows(before));
    return isJump ? roundTo((times[at - 1]! + time) / 2, 3) : [];
  });
}

/**
 * `scenes` are based on the picture's score and exact to the frame, so they are preferred to a nearby jump of a face.
 * Of several close changes, the first one counts. Only the first and the last shot may be shorter than a second.
 */
export function shotsIn(cut: SampledCut, scenes: readonly SourceSeconds[]): SourceSeconds[] {
  const jumps = faceShots(cut).filter((jump) =>
    scenes.every((scene) => Math.abs(scene - jump) > MIN_SHOT_SECONDS),
  );
  const shots: SourceSeconds[] = [];
  for (const time of [...scenes, ...jumps].sort((one, other) => one - other)) {
    const sinceLast = time - (shots.at(-1) ?? Number.NEGATIVE_INFINITY);
    const toEdge = Math.min(time - cut.from, cut.to - time);
    if (sinceLast >= MIN_SHOT_SECONDS && toEdge >= MIN_SEGMENT_SECONDS) shots.push(time);
  }
  return shots;
}
