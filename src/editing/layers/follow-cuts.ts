// Keeps elements and narration on their scenes when cuts are trimmed, removed, moved or restored. Their times count on
// the joined cuts, so otherwise everything after such an edit would drift off its scene.
import {
  type JoinedSeconds,
  joinedFromPlayed,
  playedFromJoined,
  type SourceSeconds,
} from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { cutRate } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { MIN_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import {
  type Clip,
  clipSpeed,
  type Design,
  type Layer,
  type Project,
  roundSeconds,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';

/** An element that starts or ends this close to a cut's edge is attached to that edge. */
const EDGE_SECONDS = 0.01;

type Edge = 'start' | 'end';
type Span = Pick<Layer, 'from' | 'to'>;

interface Laid {
  id: string;
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  rate: number;
  at: JoinedSeconds;
}

interface Layout {
  cuts: Laid[];
  byId: Map<string, Laid>;
  length: JoinedSeconds;
}

/** Cached, because a drag compares each move with the same clip from its start. */
const layouts = new WeakMap<Clip, Layout>();

function layoutOf(clip: Clip): Layout {
  const known = layouts.get(clip);
  if (known) return known;
  const speed = clipSpeed(clip);
  let length = 0;
  const cuts = clip.segments.map((cut) => {
    const { id, sourceStart, sourceEnd } = cut;
    const rate = cutRate(cut, speed);
    const at = length;
    length += (sourceEnd - sourceStart) / rate;
    return { id, sourceStart, sourceEnd, rate, at };
  });
  const layout = { cuts, byId: new Map(cuts.map((cut) => [cut.id, cut])), length };
  layouts.set(clip, layout);
  return layout;
}

export const hasSameCuts = (one: Clip, other: Clip): boolean =>
  clipSpeed(one) === clipSpeed(other) &&
  one.segments.length === other.segments.length &&
  one.segments.every((cut, place) => {
    const { id, sourceStart, sourceEnd, speed } = other.segments[place]!;
    return (
      cut.id === id && cut.sourceStart === sourceStart && cut.sourceEnd === sourceEnd && cut.speed === speed
    );
  });

/** Returns a function that maps a span on the old cuts to its place on the new ones. */
function follower(was: Clip, now: Clip): (span: Span) => Span {
  const [before, after] = [layoutOf(was), layoutOf(now)];
  const [oldLength, length] = [before.length, after.length];

  const follow = (place: JoinedSeconds, edge: Edge): JoinedSeconds => {
    const isStart = edge === 'start';
    const reach = isStart ? place + EDGE_SECONDS : place - EDGE_SECONDS;
    const index = Math.max(0, firstIndex(before.cuts, ({ at }) => at > reach) - 1);
    const cut = before.cuts[index]!;
    const time = clamp(cut.sourceStart + (place - cut.at) * cut.rate, cut.sourceStart, cut.sourceEnd);
    const positionIn = (other: Laid, moment: number) =>
      other.at + (clamp(moment, other.sourceStart, other.sourceEnd) - other.sourceStart) / other.rate;
    const shows = (other: Laid | undefined) =>
      other !== undefined &&
      (isStart
        ? other.sourceStart <= time && time < other.sourceEnd
        : other.sourceStart < time && time <= other.sourceEnd);

    const own = after.byId.get(cut.id);
    // When a cut gets longer, elements attached to its edge move with the edge.
    if (own && isStart && time - cut.sourceStart <= EDGE_SECONDS && own.sourceStart <= time) return own.at;
    if (own && !isStart && cut.sourceEnd - time <= EDGE_SECONDS && own.sourceEnd >= time)
      return positionIn(own, own.sourceEnd);
    if (shows(own)) return positionIn(own!, time);
    // The moment moved to a new cut, after a split or when a neighbour took it over. A cut that showed the same moment
    // before the edit is only a copy and doesn't count.
    const heir = after.cuts.find((other) => shows(other) && !shows(before.byId.get(other.id)));
    if (heir) return positionIn(heir, time);
    if (own) return positionIn(own, time);
    const next = before.cuts.slice(index + 1).find(({ id }) => after.byId.has(id));
    return next ? after.byId.get(next.id)!.at : length;
  };

  return ({ from, to }) => {
    // Elements behind the clip's end stay there until their scene comes back.
    if (from >= oldLength - EDGE_SECONDS) return { from, to };
    const endsWithClip = to >= oldLength - EDGE_SECONDS;
    if (from <= EDGE_SECONDS && endsWithClip) return { from: 0, to: roundSeconds(length) };
    const own = to - from;
    const start = follow(from, 'start');
    if (start >= length - EDGE_SECONDS)
      return { from: Math.max(from, length), to: Math.max(from, length) + own };
    const end = follow(Math.min(to, oldLength), 'end');
    const isCutOff = end >= length - EDGE_SECONDS && !endsWithClip;
    const meetsCut = (place: number) => before.cuts.some(({ at }) => Math.abs(at - place) <= EDGE_SECONDS);
    const coversCuts = meetsCut(from) && (endsWithClip || meetsCut(to));
    // An element keeps its length when little of its scenes is left, or when other scenes came between them.
    const least = coversCuts ? MIN_LAYER_SECONDS : own / 2;
    const isWhole = !isCutOff && end - start >= least && end - start <= own * 2;
    return { from: roundSeconds(start), to: roundSeconds(isWhole ? end : start + own) };
  };
}

/** Moves elements that were made for the cuts of `was` to the scenes of `now`. Those whose scene is gone are left out. */
export function onScenesOf<Element extends Span>(now: Clip, was: Clip, elements: readonly Element[]) {
  if (now.segments.length === 0 || was.segments.length === 0) return [];
  if (hasSameCuts(was, now)) return [...elements];
  const [before, after] = [layoutOf(was).cuts, layoutOf(now).cuts];
  const isShown = ({ from }: Span) => {
    const cut = before.findLast(({ at }) => at <= from + EDGE_SECONDS)!;
    const time = cut.sourceStart + (from - cut.at) * cut.rate + EDGE_SECONDS;
    return after.some(({ sourceStart, sourceEnd }) => sourceStart <= time && time < sourceEnd);
  };
  const spanOf = follower(was, now);
  return elements.filter(isShown).map((element) => ({ ...element, ...spanOf(element) }));
}

/** Returns the commands that move elements and narration after an edit of the cuts. */
export function followCuts(before: Project, after: Project): EditCommand[] {
  return after.clips.flatMap((clip): EditCommand[] => {
    const was = before.clips.find(({ id }) => id === clip.id);
    const { layers = [], narration, subtitleCover } = clip.design;
    if (!was || was.segments === clip.segments || (layers.length === 0 && !narration)) return [];
    if (clip.segments.length === 0 || was.segments.length === 0 || hasSameCuts(was, clip)) return [];

    const spanOf = follower(was, clip);
    const moved = layers.map((layer) => {
      const { id, from, to, pinned } = layer;
      const earlier = was.design.layers?.find((other) => other.id === id);
      // The edit itself may have moved the element already, as a new opening does.
      const isPlaced = earlier?.from !== from || earlier.to !== to;
      const isLaidAgain = subtitleCover?.band && subtitleCover.layers.includes(id);
      return isPlaced || pinned || isLaidAgain ? layer : { ...layer, ...spanOf(layer) };
    });
    const design: Partial<Design> = {};
    if (!same(moved, layers)) design.layers = moved;
    if (narration && narration.from > 0 && narration === was.design.narration) {
      const { from: at } = spanOf({ from: joinedFromPlayed(narration.from, clipSpeed(was)), to: Infinity });
      const from = roundSeconds(playedFromJoined(at, clipSpeed(clip)));
      if (from !== narration.from) design.narration = { ...narration, from };
    }
    return Object.keys(design).length > 0 ? [{ type: 'set-design', clipId: clip.id, design }] : [];
  });
}
