import type { OkAnswer } from '#shared/answer.ts';
import { MAX_FACE_CUTS } from '#shared/limits.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, FaceSummary } from '#shared/project/project-types.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { MIN_SEEN_RATIO, summaryOf } from '#vision/framing/face-summary.ts';
import type { TrackedFaces } from '#vision/requests.ts';
import { expandTrack, faceOfRow } from '#vision/track/face-track.ts';
import { FACE_TEXTS } from '../ko-frame.ts';

type Found = Pick<TrackedFaces, 'faces' | 'people'> & Partial<TrackedFaces>;

/**
 * Splits a request for a long clip into several and merges the results. `ask` receives the share of cuts already done.
 * When a request fails, earlier results are returned as partial.
 */
export async function inBatches<Cut, Answer extends Found>(
  cuts: readonly Cut[],
  ask: (batch: Cut[], before: number) => Promise<OkAnswer<Answer>>,
): Promise<OkAnswer<Answer>> {
  let all = await ask(cuts.slice(0, MAX_FACE_CUTS), 0);
  for (let from = MAX_FACE_CUTS; from < cuts.length && all.ok && !all.cancelled; from += MAX_FACE_CUTS) {
    const next = await ask(cuts.slice(from, from + MAX_FACE_CUTS), from / cuts.length);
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

export function trackCommands(clipId: string, { faces, tracks }: TrackedFaces): EditCommand[] {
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
