import type { SourceSeconds } from '#shared/clocks.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';

const MIN_PIECE_SECONDS = 0.5;

interface Piece {
  /** The cut that this piece was split from. */
  cut: Segment;
  segmentId: string;
  /** The middle of the piece. The focus or place that holds at this moment is used for the whole piece. */
  middle: SourceSeconds;
}

/** Splits a clip's cuts at the given edges, but makes no piece too short to be seen. */
export function cutPieces(
  { id: clipId, segments }: Clip,
  edges: readonly SourceSeconds[],
  newId: () => string,
) {
  const splits: EditCommand[] = [];
  const pieces: Piece[] = [];
  const sorted = edges.toSorted((one, other) => one - other);
  for (const cut of segments) {
    let [segmentId, start] = [cut.id, cut.sourceStart];
    for (const edge of sorted) {
      if (Math.min(edge - start, cut.sourceEnd - edge) < MIN_PIECE_SECONDS) continue;
      const newSegmentId = newId();
      splits.push({ type: 'split-segment', clipId, segmentId, atSourceSeconds: edge, newSegmentId });
      pieces.push({ cut, segmentId, middle: (start + edge) / 2 });
      [segmentId, start] = [newSegmentId, edge];
    }
    pieces.push({ cut, segmentId, middle: (start + cut.sourceEnd) / 2 });
  }
  return { splits, pieces };
}

/** Sets a focus and marks it as automatic, so that it never counts as the user's own choice. */
export const autoFocus = (clipId: string, segmentId: string, focus: Segment['focus']): EditCommand => ({
  type: 'set-segment-focus',
  clipId,
  segmentId,
  focus: focus ?? null,
  auto: Boolean(focus),
});
