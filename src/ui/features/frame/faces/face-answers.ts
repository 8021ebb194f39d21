import type { OkAnswer } from '#shared/answer.ts';
import { MAX_FACE_CUTS } from '#shared/limits.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { CameraAngle, Clip, FaceSummary } from '#shared/project/project-types.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { MIN_SEEN_RATIO, summaryOf } from '#vision/framing/face-summary.ts';
import type { TrackedFaces } from '#vision/requests.ts';
import { expandTrack, faceOfRow } from '#vision/track/face-track.ts';
import { FACE_TEXTS } from '../ko-frame.ts';

type Found = Pick<TrackedFaces, 'faces' | 'people'> & Partial<TrackedFaces>;

/**
 * Searches groups of cuts one after the other, in several requests for a long group, and merges the results. `ask`
 * receives the number of cuts already done. When a request fails, earlier results are returned as partial.
 */
export async function inBatches<Cut, Answer extends Found>(
  groups: readonly (readonly Cut[])[],
  ask: (batch: Cut[], before: number) => Promise<OkAnswer<Answer>>,
): Promise<OkAnswer<Answer>> {
  const [first = [], ...others] = groups.flatMap((cuts) =>
    Array.from({ length: Math.ceil(cuts.length / MAX_FACE_CUTS) }, (_, batch) =>
      cuts.slice(batch * MAX_FACE_CUTS, (batch + 1) * MAX_FACE_CUTS),
    ),
  );
  let all = await ask(first, 0);
  let before = first.length;
  for (const batch of others) {
    if (!all.ok || all.cancelled) break;
    const next = await ask(batch, before);
    before += batch.length;
    if (!next.ok) return { ...all, partial: true };
    all = {
      ...next,
      faces: { ...all.faces, ...next.faces },
      tracks: { ...all.tracks, ...next.tracks },
      people: all.people ?? next.people,
      many: all.many || next.many,
      partial: all.partial || next.partial,
    };
  }
  return all;
}

export function faceFailureText(reason: string | undefined, otherwise: string): string {
  if (reason === 'insufficient-disk') return reasonText(reason);
  const texts: Record<string, string> = {
    busy: FACE_TEXTS.busy,
    unsupported: FACE_TEXTS.unsupported,
    'no-model': FACE_TEXTS.noModel,
  };
  return texts[reason ?? ''] ?? otherwise;
}

const later = (by: number, times: number, rows: number[][] | null | undefined) =>
  rows?.map((row) => row.map((value, column) => (column < times ? value + by : value)));

/**
 * Converts an answer about a second camera's video to the times of the source. People are left out, because their places
 * in the other picture tell nothing about the source's.
 */
export function inSourceTime<Answer extends TrackedFaces>(answer: Answer, { offset }: CameraAngle): Answer {
  const tracks = Object.entries(answer.tracks).map(([id, track]) => [
    id,
    {
      ...track,
      faceTrack: later(-offset, 1, track.faceTrack),
      faceTrackGaps: later(-offset, 2, track.faceTrackGaps),
      faceTrackPeople: null,
      faceTrackPeopleGaps: null,
      shots: track.shots?.map((shot) => shot - offset),
      range: track.range.map((edge) => edge - offset),
    },
  ]);
  return { ...answer, tracks: Object.fromEntries(tracks), people: null, many: false };
}

/** `cameraOf` returns the second camera in whose picture a cut's faces were found. */
export function trackCommands(
  clipId: string,
  { faces, tracks }: TrackedFaces,
  cameraOf: (cutId: string) => CameraAngle | undefined,
): EditCommand[] {
  return [
    { type: 'set-segment-faces', clipId, faces },
    ...Object.entries(tracks).map(
      ([segmentId, track]): EditCommand => ({
        type: 'set-segment-track',
        clipId,
        segmentId,
        faceTrack: track.faceTrack,
        faceTrackGaps: track.faceTrackGaps,
        faceTrackPeople: track.faceTrackPeople ?? undefined,
        faceTrackPeopleGaps: track.faceTrackPeopleGaps ?? undefined,
        shots: track.shots,
        range: track.range,
        faceAngle: cameraOf(segmentId)?.id,
      }),
    ),
  ];
}

/**
 * After a cut is split at its camera changes, its pieces share one face position. Gives each piece its own, which is
 * used when the crop doesn't move.
 */
export function facesOfPieces({ id: clipId, segments }: Clip, splits: readonly EditCommand[]): EditCommand {
  const ids = splits.flatMap((split) =>
    split.type === 'split-segment' ? [split.segmentId, split.newSegmentId] : [],
  );
  const faces: Record<string, FaceSummary | null> = {};
  for (const { id, face, faceTrack = [], faceTrackGaps = [], sourceStart, sourceEnd } of segments) {
    if (!face || !ids.includes(id)) continue;
    const entries = expandTrack({ rows: faceTrack, gaps: faceTrackGaps }, sourceStart, sourceEnd);
    const seen = entries.filter((row) => row !== null).map(faceOfRow);
    faces[id] =
      seen.length / entries.length >= MIN_SEEN_RATIO ? { ...face, ...summaryOf(seen, face.aspect) } : null;
  }
  return { type: 'set-segment-faces', clipId, faces };
}
