// Mosaics hide places of the source's picture, before it is framed, cut or blended. So they stay hidden in transitions, in
// repeated scenes and in frames of another shape. Film and stage both read here which places those are.
import type { Box } from '#geometry/crop-framing.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { fillsFrame, isPictureOver } from '#shared/project/layers/layer-kinds.ts';
import type { Layer, PicturePlace } from '#shared/project/project-types.ts';

/** A cut may begin and end between two pictures, so a place is hidden for this much longer on both sides. */
const SLACK_SECONDS = 0.05;
/** Places whose sizes and strengths differ by at most this factor are hidden by one box. */
const ALIKE = 1.15;

interface ShownCut {
  start: SourceSeconds;
  end: SourceSeconds;
  /** The path of the second camera that shows the cut. */
  angle?: string;
}

/** A box of constant size in shares of the source's picture, which is hidden from one moment to another. */
export interface HiddenBox extends Pick<PicturePlace, 'w' | 'h' | 'strength'> {
  from: SourceSeconds;
  to: SourceSeconds;
  /** The way of its left upper corner. */
  steps: { start: SourceSeconds; end: SourceSeconds; x: number; y: number; speedX: number; speedY: number }[];
}

const isAlike = (one: number, other: number) => one <= other * ALIKE && other <= one * ALIKE;

/** Groups the places of one mosaic that follow each other, as under a crop that glides. */
function inSequences(places: readonly PicturePlace[]): PicturePlace[][] {
  const sequences: PicturePlace[][] = [];
  for (const place of places.toSorted((one, other) => one.start - other.start)) {
    const sequence = sequences.find((earlier) => {
      const [first, last] = [earlier[0]!, earlier.at(-1)!];
      return (
        Math.abs(place.start - last.end) <= SLACK_SECONDS &&
        isAlike(place.w, first.w) &&
        isAlike(place.h, first.h) &&
        isAlike(place.strength, first.strength)
      );
    });
    if (sequence) sequence.push(place);
    else sequences.push([place]);
  }
  return sequences;
}

function boxAround(places: readonly PicturePlace[]): HiddenBox {
  const most = (side: 'w' | 'h' | 'strength') => Math.max(...places.map((place) => place[side]));
  const [w, h] = [most('w'), most('h')];
  const steps = places.map(({ start, end, dx = 0, dy = 0, ...place }) => ({
    start,
    end,
    x: place.x - (w - place.w) / 2,
    y: place.y - (h - place.h) / 2,
    speedX: dx && dx / (end - start),
    speedY: dy && dy / (end - start),
  }));
  return { from: steps[0]!.start, to: steps.at(-1)!.end, w, h, strength: most('strength'), steps };
}

/**
 * Returns what is hidden while a cut is shown. What is hidden at its edge stays hidden beside it, since a transition may
 * hold the picture or let it go on.
 */
export function placesHidden(
  layers: readonly Layer[] | null | undefined,
  { start, end, angle }: ShownCut,
): HiddenBox[] {
  return (layers ?? [])
    .flatMap((layer) => {
      const places = (layer.kind === 'blur' && layer.hides) || [];
      return inSequences(
        places.filter((place) => place.angle === angle && place.end > Math.max(start, place.start)),
      );
    })
    .map(boxAround)
    .map((box) => ({
      ...box,
      from: box.from <= start + SLACK_SECONDS ? Number.NEGATIVE_INFINITY : box.from - SLACK_SECONDS,
      to: box.from < end && box.to >= end - SLACK_SECONDS ? Number.POSITIVE_INFINITY : box.to + SLACK_SECONDS,
    }));
}

/** Where a box is at a moment; null when it isn't there. */
export function hiddenAt({ from, to, w, h, steps }: HiddenBox, second: SourceSeconds): Box | null {
  if (second < from || second > to) return null;
  const step = steps.findLast(({ start }) => start <= second) ?? steps[0]!;
  const since = clamp(second, step.start, step.end) - step.start;
  return {
    x: clamp(step.x + step.speedX * since, 0, 1 - w),
    y: clamp(step.y + step.speedY * since, 0, 1 - h),
    w,
    h,
  };
}

/**
 * Returns the layers that are drawn on the frame. A mosaic that hides places of the source is drawn there only while a
 * picture or video lies below it.
 */
export function layersOnFrame<Drawn extends Layer>(layers: readonly Drawn[]): Drawn[] {
  return layers.flatMap((layer, index) => {
    if (layer.kind !== 'blur' || !layer.hides?.length) return layer;
    const spans: Drawn[] = [];
    const below = layers.filter((other, at) => isPictureOver(other) && (at < index || fillsFrame(other)));
    for (const other of below.toSorted((a, b) => a.from - b.from)) {
      const from = Math.max(layer.from, other.from, spans.at(-1)?.to ?? layer.from);
      const to = Math.min(layer.to, other.to);
      if (from < to) spans.push({ ...layer, from, to });
    }
    return spans;
  });
}
