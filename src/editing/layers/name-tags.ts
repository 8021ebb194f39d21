// Places a name tag beside each person: who is in a clip, where their faces show, and where a tag covers nothing.
import type { Box } from '#geometry/crop-framing.ts';
import { nameTagSize, sizeOnFrame } from '#motion/card-sizes.ts';
import { normalizeMotionLines } from '#motion/catalogue.ts';
import { motionDefaultPlace } from '#motion/default-place.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { cutLength } from '#shared/project/cuts/cut-times.ts';
import {
  type Clip,
  clipSpeed,
  type MotionLayer,
  type PersonSeed,
  roundSeconds,
  type Segment,
} from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';

const MAX_PEOPLE = 6;
const SAME_PERSON = { distance: 0.12, ratio: 1.6 };
/**
 * Half the height of a head, divided by the height of the detected face. Hair and chin reach beyond the detected face.
 */
const FACE_BOX = 0.65;
/**
 * Pixels of a frame whose shorter side is 1080. `tip` is the distance between the left edge of an `nt-tail` tag and its
 * tail.
 */
const PIXELS = { tip: 52, gap: 20, side: 44, top: 60 };
const TAG_SECONDS = 3;
const SHORTEST_TAG = 0.5;

const rounded = (share: number) => roundTo(share, 4);

export interface PersonCandidate<Face extends PersonSeed = PersonSeed> {
  key: string;
  segmentIndex: number;
  start: JoinedSeconds;
  face: Face;
}

const isFace = (face?: PersonSeed | null): face is PersonSeed =>
  !!face && Number.isFinite(face.cx) && Number.isFinite(face.cy) && face.h > 0;

const isSamePerson = (one: PersonSeed, other: PersonSeed) =>
  Math.abs(one.cx - other.cx) <= SAME_PERSON.distance &&
  Math.max(one.h, other.h) <= SAME_PERSON.ratio * Math.min(one.h, other.h);

/** Returns the first cut that shows a face in the source's own picture, or the first cut when none does. */
export const anchorCutIndex = ({ segments }: Clip) =>
  Math.max(
    0,
    segments.findIndex(({ angle, face }) => !angle && isFace(face)),
  );

/**
 * `people` are the faces found together in the anchor cut. `shows` tells whether the film shows a face in a cut: where
 * the speaker fills the frame, the other person appears only in later cuts.
 */
export function peopleCandidates<Face extends PersonSeed>(
  clip: Clip,
  people: readonly Face[] = [],
  shows: (cut: Segment, face: PersonSeed) => boolean = () => true,
): PersonCandidate<Face | PersonSeed>[] {
  let end = 0;
  const cuts = clip.segments.map((cut, segmentIndex) => {
    const start = roundSeconds(end);
    end += cutLength(cut, clipSpeed(clip));
    return { segmentIndex, start };
  });
  const anchor = cuts[anchorCutIndex(clip)];
  const together = people.filter(isFace).sort((one, other) => one.cx - other.cx);
  const found: Omit<PersonCandidate, 'key'>[] = [];
  if (anchor && together.length >= 2) found.push(...together.map((face) => ({ ...anchor, face })));
  else {
    for (const [index, { angle, face }] of clip.segments.entries()) {
      if (angle || !isFace(face) || found.some((person) => isSamePerson(person.face, face))) continue;
      found.push({ ...cuts[index]!, face });
    }
  }
  return found.slice(0, MAX_PEOPLE).map((person, index) => {
    const shown = [person, ...cuts].find(({ segmentIndex }) => {
      const cut = clip.segments[segmentIndex]!;
      return !cut.angle && shows(cut, person.face);
    });
    return { ...person, ...shown, key: `p${index}` };
  });
}

/**
 * Returns a row for each person. A typed name keeps its key and its face when the faces are detected again. Names whose
 * face is gone keep a row without a person.
 */
export function personRows<Person extends PersonCandidate>(
  people: readonly Person[],
  typed: Readonly<Record<string, { seed?: PersonSeed }>>,
): { key: string; person?: Person }[] {
  const away = (one: PersonSeed, other: PersonSeed) => Math.hypot(one.cx - other.cx, one.cy - other.cy);
  const named = Object.entries(typed).flatMap(([key, { seed: face }]) => {
    if (!face) return [];
    const alike = people.filter((person) => isSamePerson(person.face, face));
    const [person] = alike.sort((one, other) => away(one.face, face) - away(other.face, face));
    return { key, person };
  });
  const rows = people.map((person) => {
    const { cx, cy, h } = person.face;
    return { key: named.find((each) => each.person === person)?.key ?? `${cx} ${cy} ${h}`, person };
  });
  return [
    ...rows,
    ...named.filter(({ key }) => !rows.some((row) => row.key === key)).map(({ key }) => ({ key })),
  ];
}

/** Shares of the film's frame. */
export type FaceInOutput = Record<'cx' | 'cy' | 'top' | 'chin', number>;

/** Which parts of the source a film draws, and where. `wait` means that the source's size isn't known yet. */
interface DrawnParts {
  kind: 'draw' | 'wait';
  parts: readonly { source: Box; dest: Box }[];
}

/** Null when the film doesn't show the face's centre. */
export function faceInOutput(
  face: PersonSeed,
  { kind, parts }: DrawnParts,
  source: Size,
  output: Size,
): FaceInOutput | null {
  const sides = [source.width, source.height, output.width, output.height];
  if (!isFace(face) || kind !== 'draw' || !sides.every((side) => side > 0)) return null;
  const [px, py] = [face.cx * source.width, face.cy * source.height];
  const part = parts.findLast(
    ({ source: { x, y, w, h } }) => w > 0 && h > 0 && px >= x && px <= x + w && py >= y && py <= y + h,
  );
  if (!part) return null;
  const { source: from, dest } = part;
  const cx = (dest.x + ((px - from.x) * dest.w) / from.w) / output.width;
  const cy = (dest.y + ((py - from.y) * dest.h) / from.h) / output.height;
  if (cx < 0 || cx > 1 || cy < 0 || cy > 1) return null;
  const half = (FACE_BOX * face.h * source.height * dest.h) / from.h / output.height;
  return { cx: rounded(cx), cy: rounded(cy), top: rounded(cy - half), chin: rounded(cy + half) };
}

interface TagPlace extends Point {
  side: 'below' | 'above';
}

const shared = (from: number, size: number, otherFrom: number, otherSize: number) =>
  Math.max(0, Math.min(from + size, otherFrom + otherSize) - Math.max(from, otherFrom));
const overlap = (one: Box, other: Box) =>
  roundTo(shared(one.x, one.w, other.x, other.w) * shared(one.y, one.h, other.y, other.h), 9);

/**
 * Returns the distances that a tag of this size keeps and the places that its corner may take, in shares of the canvas.
 */
function roomFor({ width, height }: Size, canvas: Size) {
  const { width: across, height: down } = sizeOnFrame({ width: 1 / 1080, height: 1 / 1080 }, canvas);
  const within = (margin: number, side: number) => (at: number) =>
    clamp(at, margin, Math.max(margin, 1 - margin - side));
  return {
    tip: PIXELS.tip * across,
    gap: { x: PIXELS.gap * across, y: PIXELS.gap * down },
    heldX: within(PIXELS.side * across, width),
    heldY: within(PIXELS.top * down, height),
  };
}

/** `size` is in shares of the canvas. */
export function nameTagPlace(face: FaceInOutput, size: Size, avoid: readonly Box[], canvas: Size): TagPlace {
  const { tip, gap, heldX, heldY } = roomFor(size, canvas);
  const x = heldX(face.cx - tip);
  const wide = 1.2 * (face.chin - face.cy);
  const head = { x: face.cx - wide / 2, y: face.top, w: wide, h: face.chin - face.top };
  const candidate = (side: TagPlace['side'], wanted: number) => {
    const box = { x, y: heldY(wanted), w: size.width, h: size.height };
    const score = avoid.reduce((sum, other) => sum + overlap(box, other), 2 * overlap(box, head));
    return { side, y: box.y, score, isFree: box.y === wanted && score === 0 };
  };
  const below = candidate('below', face.chin + gap.y);
  const above = candidate('above', face.top - gap.y - size.height);
  const { side, y } =
    [below, above].find(({ isFree }) => isFree) ?? (above.score < below.score ? above : below);
  return { x: rounded(x), y: rounded(y), side };
}

interface TagItem {
  face: FaceInOutput;
  size: Size;
  start?: JoinedSeconds;
}

export function placeNameTags(items: readonly TagItem[], avoid: readonly Box[], canvas: Size): TagPlace[] {
  const placed: (Box & Pick<TagItem, 'start'>)[] = [];
  return items.map(({ face, size, start }) => {
    const others = placed.filter(
      (tag) => tag.start === undefined || start === undefined || Math.abs(tag.start - start) < TAG_SECONDS,
    );
    const { x, y, side } = nameTagPlace(face, size, [...avoid, ...others], canvas);
    const { gap, heldX, heldY } = roomFor(size, canvas);
    const box = { x, y, w: size.width, h: size.height };
    const steps: ((hit: Box) => Partial<Point>)[] = [
      (hit) => {
        const beside = face.cx > hit.x + hit.w / 2 ? hit.x + hit.w + gap.x : hit.x - gap.x - box.w;
        return heldX(beside) === beside ? { x: beside } : {};
      },
      (hit) => ({ y: heldY(hit.y + hit.h + gap.y) }),
      (hit) => ({ y: heldY(hit.y - gap.y - box.h) }),
    ];
    for (const step of steps) {
      const hit = others.find((other) => overlap(box, other) > 0);
      if (hit) Object.assign(box, step(hit));
    }
    placed.push({ ...box, start });
    return { x: rounded(box.x), y: rounded(box.y), side };
  });
}

export interface NameCard {
  key: string;
  name: string;
  role: string;
  person?: Pick<PersonCandidate, 'start'>;
  face?: FaceInOutput | null;
  /** True when the tag is already a layer of the clip. */
  added?: boolean;
}

export const waitsForTag = ({ added, name }: NameCard) => !added && name.trim() !== '';

interface TagOptions {
  cards: readonly NameCard[];
  /** Id of a template from the group `names`. */
  look: string;
  theme: string;
  canvas: Size;
  end: JoinedSeconds;
  avoid: readonly Box[];
  playheadOutput: JoinedSeconds;
  /** How many more layers the clip can take. */
  room: number;
  newId: () => string;
}

/** Tags without a face share one default place. Those that show at the same time are stacked. */
function defaultPlaces(tags: readonly { size: Size; start: JoinedSeconds }[], look: string, canvas: Size) {
  const home = motionDefaultPlace(look);
  const placed: (Point & { start: JoinedSeconds })[] = [];
  for (const { size, start } of tags) {
    const { gap, heldY } = roomFor(size, canvas);
    const under = placed.findLast((tag) => Math.abs(tag.start - start) < TAG_SECONDS);
    placed.push({ x: home.x, y: rounded(heldY(under ? under.y - gap.y - size.height : home.y)), start });
  }
  return placed;
}

/** `cut` is the number of cards that found no room. */
export function nameTagLayers(options: TagOptions): { layers: MotionLayer[]; cut: number } {
  const { cards, look, theme, canvas, end, avoid, playheadOutput, room, newId } = options;
  const waiting = cards.filter(waitsForTag);
  const tags = waiting.slice(0, Math.max(0, room)).map(({ name, role, person, face }) => {
    const lines = normalizeMotionLines([name, role], look);
    const start = roundSeconds(Math.max(0, Math.min(person?.start ?? playheadOutput, end - SHORTEST_TAG)));
    return { lines, start, face, size: sizeOnFrame(nameTagSize(look, lines), canvas) };
  });
  const faced = tags.flatMap(({ face, size, start }) => (face ? { face, size, start } : []));
  const atFaces = placeNameTags(faced, avoid, canvas);
  const faceless = tags.filter(({ face }) => !face);
  const atHome = defaultPlaces(faceless, look, canvas);
  const layers = tags.map(({ lines, start, face }) => {
    const place: Point & Partial<TagPlace> = (face ? atFaces : atHome).shift()!;
    const layer: MotionLayer = {
      id: newId(),
      kind: 'motion',
      template: look,
      theme,
      from: start,
      to: roundSeconds(Math.min(end, start + TAG_SECONDS)),
      x: place.x,
      y: place.y,
      lines,
    };
    if (look === 'nt-tail' && place.side === 'above') layer.tail = 'down';
    return layer;
  });
  return { layers, cut: waiting.length - tags.length };
}
