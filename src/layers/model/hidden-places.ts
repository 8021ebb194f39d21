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
  /** The places that it hides one after another. */
  way: PicturePlace[];
}

const isAlike = (one: number, other: number) => one <= other * ALIKE && other <= one * ALIKE;

const follows = (place: PicturePlace, { way, w, h, strength }: HiddenBox) =>
  Math.abs(place.start - way.at(-1)!.end) <= SLACK_SECONDS &&
  isAlike(place.w, w) &&
  isAlike(place.h, h) &&
  isAlike(place.strength, strength);

/** Joins the places of one mosaic that follow each other, as under a crop that glides. */
function boxesOf(places: readonly PicturePlace[]): HiddenBox[] {
  const boxes: HiddenBox[] = [];
  for (const place of places.toSorted((one, other) => one.start - other.start)) {
    const { start: from, end: to, w, h, strength } = place;
    const box = boxes.find((earlier) => follows(place, earlier));
    if (!box) {
      boxes.push({ from, to, w, h, strength, way: [place] });
      continue;
    }
    box.way.push(place);
    box.to = to;
    box.w = Math.max(box.w, w);
    box.h = Math.max(box.h, h);
    box.strength = Math.max(box.strength, strength);
  }
  return boxes;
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
      return boxesOf(places.filter((place) => place.angle === angle && place.end > start));
    })
    .map((box) => ({
      ...box,
      from: box.from <= start + SLACK_SECONDS ? Number.NEGATIVE_INFINITY : box.from - SLACK_SECONDS,
      to: box.from < end && box.to >= end - SLACK_SECONDS ? Number.POSITIVE_INFINITY : box.to + SLACK_SECONDS,
    }));
}

/** The way of a box's left upper corner: where it is at `start`, and how far it moves in each second until `end`. */
export function cornersOf({ w, h, way }: HiddenBox) {
  return way.map(({ start, end, dx = 0, dy = 0, ...place }) => ({
    start,
    end,
    // The box may be larger than this place.
    x: place.x - (w - place.w) / 2,
    y: place.y - (h - place.h) / 2,
    dx: dx && dx / (end - start),
    dy: dy && dy / (end - start),
  }));
}

/** Where a box is at a moment; null when it isn't there. */
export function hiddenAt(box: HiddenBox, second: SourceSeconds): Box | null {
  const { from, to, w, h } = box;
  if (second < from || second > to) return null;
  const corners = cornersOf(box);
  const { start, end, x, y, dx, dy } = corners.findLast((corner) => corner.start <= second) ?? corners[0]!;
  const since = clamp(second, start, end) - start;
  return { x: clamp(x + dx * since, 0, 1 - w), y: clamp(y + dy * since, 0, 1 - h), w, h };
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
