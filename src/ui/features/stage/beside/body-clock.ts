// Converts the playhead's position to the exported clip, from which pauses were removed.
import { sourceToBodySeconds } from '#audio/sfx-mix.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { momentAt, type PlayheadState } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { StageClip } from '#ui/places/stage-parts.ts';

export function piecesOf({ map }: StageClip) {
  return map.spans.map(({ sourceStart, sourceEnd, rate = 1 }, index) => ({
    id: map.ids[index] ?? '',
    startSeconds: sourceStart,
    endSeconds: sourceEnd,
    durationSeconds: (sourceEnd - sourceStart) / rate,
    rate,
  }));
}

/** Returns null for a moment that isn't part of the export. */
export function bodyMoment(pieces: ReturnType<typeof piecesOf>, map: StageTimeMap, head: PlayheadState) {
  const open = editor.get().clip;
  if (!open) return null;
  const { sourceSeconds, segmentId } = momentAt(open, head.seconds);
  const first = pieces.findIndex(({ id }) => parentSegmentId(id) === segmentId);
  const seconds = sourceToBodySeconds(sourceSeconds, pieces, map.playbackSpeed, first);
  return seconds === null ? null : { seconds, sourceSeconds };
}
