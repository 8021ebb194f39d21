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
  type SceneMoment,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';

/** An element that starts or ends this close to a cut's edge is attached to that edge. */
const EDGE_SECONDS = 0.01;

type Edge = 'start' | 'end';
type Span = Pick<Layer, 'from' | 'to' | 'scene'>;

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

const edgeOf = ({ sourceStart, sourceEnd }: Laid, edge: Edge) => (edge === 'start' ? sourceStart : sourceEnd);

const positionIn = (cut: Laid, time: SourceSeconds): JoinedSeconds =>
  cut.at + (clamp(time, cut.sourceStart, cut.sourceEnd) - cut.sourceStart) / cut.rate;

/** Returns a function that moves a span from the old cuts to the moments on the new ones on which it was laid. */
function follower(was: Clip, now: Clip): (span: Span) => Span {
  const [before, after] = [layoutOf(was), layoutOf(now)];
  const { length } = after;

  /** The parts in which a cut goes on. One edit may cut out many pauses, and only the first part keeps the id. */
  const partsOf = new Map<string, Laid[]>();
  let run: Laid[] = [];
  for (const cut of after.cuts) {
    if (before.byId.has(cut.id) || cut.sourceStart < (run.at(-1)?.sourceEnd ?? 0)) run = [];
    run.push(cut);
    partsOf.set(cut.id, run);
  }

  const momentIn = (cut: Laid, time: SourceSeconds, edge: Edge): SceneMoment => {
    const isAtEdge = Math.abs(time - edgeOf(cut, edge)) <= EDGE_SECONDS;
    return { cut: cut.id, ...(!isAtEdge && { time }) };
  };
  const momentAt = (place: JoinedSeconds, edge: Edge): SceneMoment => {
    const reach = edge === 'start' ? place + EDGE_SECONDS : place - EDGE_SECONDS;
    const cut = before.cuts[Math.max(0, firstIndex(before.cuts, ({ at }) => at > reach) - 1)]!;
    const time = clamp(cut.sourceStart + (place - cut.at) * cut.rate, cut.sourceStart, cut.sourceEnd);
    return momentIn(cut, time, edge);
  };

  /** Returns where a moment is now, and the moment to follow from now on. */
  const follow = (moment: SceneMoment, edge: Edge): [JoinedSeconds, SceneMoment] => {
    const cut = before.byId.get(moment.cut)!;
    const parts = partsOf.get(cut.id) ?? [];
    const [own] = parts;
    const cutWith = (time: SourceSeconds) => {
      const shows = (other: Laid | undefined) =>
        other && other.sourceStart <= time && time <= other.sourceEnd;
      // After a split or when a neighbour took it over, another cut shows the moment. One that showed it before the edit is
      // only a copy and doesn't count.
      return (
        parts.find(shows) ?? after.cuts.find((other) => shows(other) && !shows(before.byId.get(other.id)))
      );
    };
    const time = moment.time ?? edgeOf(cut, edge);
    const within = edge === 'start' ? time + EDGE_SECONDS : time - EDGE_SECONDS;
    // A moment that was cut out waits at the edge next to it.
    const beside =
      edge === 'start'
        ? (parts.find(({ sourceStart }) => sourceStart > within) ?? parts.at(-1))
        : (parts.findLast(({ sourceEnd }) => sourceEnd < within) ?? own);
    const heir = cutWith(within) ?? cutWith(clamp(within, cut.sourceStart, cut.sourceEnd)) ?? beside;
    if (heir) {
      const now = heir === own ? moment : momentIn(heir, time, edge);
      return [positionIn(heir, now.time ?? edgeOf(heir, edge)), now];
    }
    const next = before.cuts.slice(before.cuts.indexOf(cut) + 1).find(({ id }) => after.byId.has(id));
    return [next ? after.byId.get(next.id)!.at : length, moment];
  };

  return ({ from, to, scene }) => {
    if (from <= EDGE_SECONDS && to >= before.length - EDGE_SECONDS)
      return { from: 0, to: roundSeconds(length) };
    const isKnown =
      scene?.from === from &&
      scene.to === to &&
      before.byId.has(scene.start.cut) &&
      before.byId.has(scene.end.cut);
    const { start, end, seconds } = isKnown
      ? scene
      : {
          start: momentAt(from, 'start'),
          end: momentAt(Math.min(to, before.length), 'end'),
          seconds: to - from,
        };
    const [startPlace, startNow] = follow(start, 'start');
    const [endPlace, endNow] = follow(end, 'end');
    // Elements behind the clip's end stay there until their scene comes back.
    const found = startPlace < length - EDGE_SECONDS ? startPlace : Math.max(from, length);
    const shown = endPlace - found;
    // What covers whole cuts is as long as these. Anything else keeps its length when little of its scenes is left.
    const coversCuts = start.time === undefined && end.time === undefined;
    const least = coversCuts ? EDGE_SECONDS : (to - from) / 2;
    // So it does when other scenes came between its own, or when its parts changed places.
    const isTogether = shown >= least && (start.cut === end.cut || shown <= 2 * seconds);
    const lasts = isTogether && found < length ? Math.max(shown, MIN_LAYER_SECONDS) : to - from;
    const own = { from: roundSeconds(found), to: roundSeconds(found + lasts) };
    return { ...own, scene: { ...own, start: startNow, end: endNow, seconds } };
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
    const { layers = [], narration } = clip.design;
    if (!was || was.segments === clip.segments || (layers.length === 0 && !narration)) return [];
    if (clip.segments.length === 0 || was.segments.length === 0 || hasSameCuts(was, clip)) return [];

    const spanOf = follower(was, clip);
    const moved = layers.map((layer) => {
      const { id, from, to, pinned } = layer;
      const earlier = was.design.layers?.find((other) => other.id === id);
      // The edit itself may have moved the element already, as a new opening does.
      const isPlaced = earlier?.from !== from || earlier.to !== to;
      return isPlaced || pinned ? layer : { ...layer, ...spanOf(layer) };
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
