// Elements and narration stay on their scenes when cuts are trimmed, taken out, moved or brought back. They lie on the
// joined cuts, so each such edit would else leave all that comes later beside its scene.
import { type JoinedSeconds, joinedFromPlayed, playedFromJoined } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { type CutSpan, cutSpans, joinedLength, spanLength } from '#shared/project/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { same } from '#shared/project/fields.ts';
import {
  type Clip,
  clipSpeed,
  type Design,
  type Layer,
  type Project,
  roundSeconds,
} from '#shared/project/project-types.ts';

/** So near to the edge of a cut, an element is meant to begin or end with it. */
const EDGE_SECONDS = 0.01;

type Edge = 'start' | 'end';
type Span = Pick<Layer, 'from' | 'to'>;

interface Laid extends CutSpan {
  at: JoinedSeconds;
}

function laid(clip: Clip): Laid[] {
  let at = 0;
  return cutSpans(clip).map((cut) => {
    const own = { ...cut, at };
    at += spanLength(cut);
    return own;
  });
}

/** Tells where a place on the joined cuts lies once these are others. */
function follower(was: Clip, now: Clip) {
  const [before, after] = [laid(was), laid(now)];
  const length = joinedLength(now);
  const oldLength = joinedLength(was);

  const follow = (place: JoinedSeconds, edge: Edge): JoinedSeconds => {
    const isStart = edge === 'start';
    const index = before.findLastIndex(({ at }) =>
      isStart ? at <= place + EDGE_SECONDS : at < place - EDGE_SECONDS,
    );
    const cut = before[Math.max(0, index)]!;
    const time = clamp(cut.sourceStart + (place - cut.at) * (cut.rate ?? 1), cut.sourceStart, cut.sourceEnd);
    const positionIn = (other: Laid, moment: number) =>
      other.at + (clamp(moment, other.sourceStart, other.sourceEnd) - other.sourceStart) / (other.rate ?? 1);
    const shows = (other: Laid | undefined) =>
      other !== undefined &&
      (isStart
        ? other.sourceStart <= time && time < other.sourceEnd
        : other.sourceStart < time && time <= other.sourceEnd);

    const own = after.find(({ id }) => id === cut.id);
    // A cut that got longer takes along what began or ended with it.
    if (own && isStart && time - cut.sourceStart <= EDGE_SECONDS && own.sourceStart <= time) return own.at;
    if (own && !isStart && cut.sourceEnd - time <= EDGE_SECONDS && own.sourceEnd >= time)
      return positionIn(own, own.sourceEnd);
    if (shows(own)) return positionIn(own!, time);
    // Split off, or taken over by a neighbour. Another cut that showed the same all along is only a copy.
    const heir = after.find((other) => shows(other) && !shows(before.find(({ id }) => id === other.id)));
    if (heir) return positionIn(heir, time);
    if (own) return positionIn(own, time);
    const next = before.slice(index + 1).flatMap(({ id }) => after.find((other) => other.id === id) ?? [])[0];
    return next?.at ?? length;
  };

  return {
    spanOf({ from, to }: Span): Span {
      // What lies behind the clip's end waits there until its scene comes back.
      if (from >= oldLength - EDGE_SECONDS) return { from, to };
      const endsWithClip = to >= oldLength - EDGE_SECONDS;
      if (from <= EDGE_SECONDS && endsWithClip) return { from: 0, to: roundSeconds(length) };
      const own = to - from;
      const start = follow(from, 'start');
      if (start >= length - EDGE_SECONDS)
        return { from: Math.max(from, length), to: Math.max(from, length) + own };
      const end = follow(Math.min(to, oldLength), 'end');
      const isCutOff = end >= length - EDGE_SECONDS && !endsWithClip;
      // Where little is left of its scenes, or others came between them, it keeps its length.
      const isWhole = !isCutOff && end - start >= own / 2 && end - start <= own * 2;
      return { from: roundSeconds(start), to: roundSeconds(isWhole ? end : start + own) };
    },
  };
}

/**
 * What an edit of the cuts must change in the elements and the narration of their clips. `start`: the project before
 * the whole step, so that a drag that comes back leaves everything where it was.
 */
export function followCuts(before: Project, after: Project, start: Project): EditCommand[] {
  return after.clips.flatMap((clip): EditCommand[] => {
    const [last, was] = [before, start].map(({ clips }) => clips.find(({ id }) => id === clip.id));
    const { layers = [], narration, subtitleCover } = clip.design;
    if (!last || !was || last.segments === clip.segments || (layers.length === 0 && !narration)) return [];
    if (clip.segments.length === 0 || was.segments.length === 0 || same(cutSpans(last), cutSpans(clip)))
      return [];

    const follow = follower(was, clip);
    const layerIn = ({ design }: Clip, id: string) => design.layers?.find((layer) => layer.id === id);
    const moved = layers.map((layer) => {
      const [own, first] = [layerIn(last, layer.id), layerIn(was, layer.id)];
      const isPlaced = layer.pinned || subtitleCover?.layers.includes(layer.id) || !own || !first;
      // The edit itself may have moved it already, as a new opening does.
      return isPlaced || own.from !== layer.from || own.to !== layer.to
        ? layer
        : { ...layer, ...follow.spanOf(first) };
    });
    const design: Partial<Design> = {};
    if (!same(moved, layers)) design.layers = moved;
    const told = was.design.narration;
    if (narration && told && told.from > 0 && last.design.narration === narration) {
      const { from: at } = follow.spanOf({ from: joinedFromPlayed(told.from, clipSpeed(was)), to: Infinity });
      const from = roundSeconds(playedFromJoined(at, clipSpeed(clip)));
      if (from !== narration.from) design.narration = { ...narration, from };
    }
    return Object.keys(design).length > 0 ? [{ type: 'set-design', clipId: clip.id, design }] : [];
  });
}
