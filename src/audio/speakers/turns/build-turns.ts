// Converts labels with known people to turns that cover a range without gaps.
import { roundTo } from '#shared/numbers.ts';
import { inMilliseconds, lengthOf, type Range, SLACK, type TimedWord } from '../ranges.ts';
import type { Who } from './mouths.ts';
import type { Label } from './pair-speakers.ts';

// Seconds.
const MIN_TURN = 1.5;
export const MAX_UNLABELED_GAP = 3;
const SNAP_REACH = 1;

export interface SpeakerTurn extends Range {
  who: Who;
}

interface Draft extends SpeakerTurn {
  /** Set when the turn fills a part without labels. */
  isGap?: true;
  /** Set when the turn stays, however short it is. */
  isKept?: true;
}

function namedTurns(labels: readonly Label[], range: Range): Label[] {
  const turns: Label[] = [];
  for (const { name, ...label } of labels) {
    const [from, to] = [Math.max(range.from, label.from), Math.min(range.to, label.to)];
    const open = turns.at(-1);
    if (open?.name === name && from - open.to <= MAX_UNLABELED_GAP + SLACK) open.to = Math.max(open.to, to);
    else turns.push({ from, to, name });
  }
  return turns;
}

function covering(spoken: readonly SpeakerTurn[], range: Range): Draft[] {
  const turns: Draft[] = [];
  let cursor = range.from;
  const fillUpTo = (to: number) => {
    if (to - cursor > MAX_UNLABELED_GAP + SLACK) turns.push({ from: cursor, to, who: 'both', isGap: true });
  };
  for (const turn of spoken) {
    fillUpTo(turn.from);
    turns.push({ ...turn });
    cursor = Math.max(cursor, turn.to);
  }
  fillUpTo(range.to);
  let from = range.from;
  for (const [index, turn] of turns.entries()) {
    const next = turns[index + 1];
    const meeting = next && (turn.isGap || next.isGap ? next.from : roundTo((turn.to + next.from) / 2, 3));
    // Labels may overlap, but turns must be in order.
    turn.to = Math.max(from, meeting ?? range.to);
    turn.from = from;
    from = turn.to;
  }
  return turns;
}

function merged(turns: readonly Draft[]): Draft[] {
  const result: Draft[] = [];
  for (const turn of turns) {
    const last = result.at(-1);
    if (last?.who === turn.who) last.to = turn.to;
    else result.push(turn);
  }
  return result;
}

/** Moves changes of the picture to gaps between words, so that they don't happen within one. */
function snapTurnsToGaps(turns: readonly Draft[], words: readonly TimedWord[]): void {
  const pauses = words
    .toSorted((one, other) => one.start - other.start)
    .flatMap(({ start }, index, sorted) => {
      const before = sorted[index - 1];
      return before && start > before.end ? [roundTo((before.end + start) / 2, 3)] : [];
    });
  for (let index = 1; index < turns.length; index++) {
    const [before, turn] = [turns[index - 1]!, turns[index]!];
    const distance = (pause: number) => roundTo(Math.abs(pause - turn.from), 9);
    const [nearest] = pauses
      .filter((pause) => pause > before.from && pause < turn.to && distance(pause) <= SNAP_REACH)
      .sort((one, other) => distance(one) - distance(other));
    if (nearest === undefined) continue;
    before.to = nearest;
    turn.from = nearest;
  }
}

function withoutShortTurns(all: Draft[], guardsEdges: boolean): Draft[] {
  let turns = all;
  while (turns.length > 1) {
    const [short] = turns
      .filter((turn) => !turn.isKept && lengthOf(turn) < MIN_TURN - SLACK)
      .sort((one, other) => roundTo(lengthOf(one) - lengthOf(other), 9));
    if (!short) break;
    const index = turns.indexOf(short);
    const neighbour = turns[index === 0 ? 1 : index - 1]!;
    const isAtEdge = index === 0 || index === turns.length - 1;
    if (guardsEdges && isAtEdge && short.who !== 'both' && neighbour.who !== 'both') {
      short.who = 'both';
      short.isKept = true;
      continue;
    }
    if (index === 0) neighbour.from = short.from;
    else neighbour.to = short.to;
    turns = merged(turns.toSpliced(index, 1));
  }
  return turns;
}

interface TurnRules {
  range: Range;
  words: readonly TimedWord[];
  whoSpeaks(turn: Label): Who;
  /** When set, a short first or last turn shows both people instead of possibly the wrong one. */
  guardsEdges?: boolean;
}

export function buildTurns(labels: readonly Label[], rules: TurnRules): SpeakerTurn[] {
  const { range, words, whoSpeaks, guardsEdges = false } = rules;
  const spoken = namedTurns(labels, range).map((turn) => ({
    from: turn.from,
    to: turn.to,
    who: whoSpeaks(turn),
  }));
  const turns = merged(covering(spoken, range));
  snapTurnsToGaps(turns, words);
  return withoutShortTurns(turns, guardsEdges).map((turn) => ({ ...inMilliseconds(turn), who: turn.who }));
}
