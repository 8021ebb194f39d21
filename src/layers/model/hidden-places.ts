// Mosaics hide places of the source's picture, before it is framed, cut or blended. So they stay hidden in transitions, in
// repeated scenes and in frames of another shape. Film and stage both read here which places those are.
import type { SourceSeconds } from '#shared/clocks.ts';
import { isPictureOver } from '#shared/project/layers/layer-kinds.ts';
import type { Layer, PicturePlace } from '#shared/project/project-types.ts';

/** A cut may begin and end between two pictures, so a place is hidden for this much longer on both sides. */
const SLACK_SECONDS = 0.05;
/** A transition shows at most this much of the source before or after its cut. */
const BESIDE_CUT_SECONDS = 10;

interface ShownCut {
  start: SourceSeconds;
  end: SourceSeconds;
  /** The second camera that shows the cut. */
  angle?: string;
}

/** Returns the places that are hidden while a cut is shown. What is hidden at its edge stays hidden beside it. */
export function placesHidden(
  layers: readonly Layer[] | null | undefined,
  { start, end, angle }: ShownCut,
): PicturePlace[] {
  const places = (layers ?? []).flatMap((layer) => (layer.kind === 'blur' && layer.hides) || []);
  return places
    .filter((place) => place.angle === angle)
    .map((place) => ({
      ...place,
      start: place.start - (place.start <= start + SLACK_SECONDS ? BESIDE_CUT_SECONDS : SLACK_SECONDS),
      end: place.end + (place.end >= end - SLACK_SECONDS ? BESIDE_CUT_SECONDS : SLACK_SECONDS),
    }))
    .filter((place) => place.start < end + BESIDE_CUT_SECONDS && place.end > start - BESIDE_CUT_SECONDS);
}

/**
 * A mosaic that hides places of the source is drawn on the frame only while a picture or video lies below it there, from
 * the first one to the last.
 */
export function mosaicsOnFrame(layers: readonly Layer[]): Layer[] {
  return layers.flatMap((layer, index): Layer[] => {
    if (layer.kind !== 'blur' || !layer.hides?.length) return [layer];
    const { from, to } = layer;
    const below = layers
      .slice(0, index)
      .filter((other) => isPictureOver(other) && other.from < to && other.to > from);
    if (below.length === 0) return [];
    return [
      {
        ...layer,
        from: Math.max(from, Math.min(...below.map((other) => other.from))),
        to: Math.min(to, Math.max(...below.map((other) => other.to))),
      },
    ];
  });
}
