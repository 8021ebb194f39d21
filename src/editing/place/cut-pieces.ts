import type { SourceSeconds } from '#shared/clocks.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';

const MIN_PIECE_SECONDS = 0.5;

interface Piece {
  /** What it was split from. */
  cut: Segment;
  segmentId: string;
  /** It takes what holds here. */
  middle: SourceSeconds;
}

/** Splits a clip's cuts at the edges, but leaves no piece too short to be seen. */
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

/** A focus that nobody has set by hand. */
export const autoFocus = (clipId: string, segmentId: string, focus: Segment['focus']): EditCommand => ({
  type: 'set-segment-focus',
  clipId,
  segmentId,
  focus: focus ?? null,
  auto: Boolean(focus),
});
