// Combines two transcriptions. The second has far better word times but can miss whole sentences. So the words of the
// first are kept, and matching words take their times from the second.
import { roundSeconds, type WordRange } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { RetimeDone, RetimedWord, RetimeWindow, RetimeWord } from '../types.ts';

/** Measured word times are late by this many seconds. */
const DTW_LEAD_SECONDS = 0.14;

/** After a difference, the next match is searched within this many words. */
const LOOKAHEAD = 60;
const FAR_LOOKAHEAD = 400;
/** At least this many further words must agree at the match. */
const CONFIRM = 2;
const MAX_PAIR_GAP_SECONDS = 10;
const PATCH_MAX_PAIR_GAP_SECONDS = 4;

/** Unmatched runs of at least this many words or seconds are transcribed again. */
const REPAIR_MIN_WORDS = 4;
const REPAIR_MIN_SECONDS = 2;
const REPAIR_MARGIN_WORDS = 2;
const REPAIR_PAD_SECONDS = 0.5;
const REPAIR_MAX_SECONDS = 90;
/** Seconds added after the last word, because the end of the speech is unknown. */
const REPAIR_OPEN_END_SECONDS = 2;

/** Limits how much is transcribed again, since that takes long. Every source gets a minimum, and long ones get more. */
const repairBudget = (sourceSeconds: number) => ({
  windows: Math.max(8, Math.ceil(sourceSeconds / 120)),
  seconds: Math.max(240, sourceSeconds * 0.1),
});

/** A word may exceed the part in which it was recognised by at most this many seconds. */
const PATCH_SLACK_SECONDS = 0.05;
const PATCH_ANCHOR_SECONDS = 0.5;
const LOOP_MAX_PHRASE = 8;
const LOOP_MIN_REPEATS = 3;
const MAX_GUESSED_SECONDS = 0.6;
/** Word times of the first transcription can be rough, or the same for several words. */
const ROUGH_SECONDS = 0.3;
const EDGE = 1e-9;

/** A word with a measured time. */
export interface TimedWord {
  text: string;
  start: number;
  end: number;
}

/** A part that should be transcribed again: a range of words, both ends included, and its times. */
interface RepairWindow extends WordRange, RetimeWindow {}

/** The words that were recognised in such a part. */
export interface Patch extends RepairWindow {
  timed: readonly TimedWord[];
}

type RetimeResult = Pick<RetimeDone, 'words' | 'matched' | 'total' | 'repaired' | 'patchedRanges'>;

/** For each word, the index of its partner in the other list, or NONE. */
type Pairs = number[];
const NONE = -1;

const MARKS = /[.,!?…"'“”‘’()[\]:;~·]/g;

/** Returns an empty string for a word that consists only of punctuation. */
export const normalize = (text: string): string => text.replace(MARKS, '').trim().toLowerCase();

const baseEnd = ({ start, end }: RetimeWindow) => (end > start ? end : start);

// ── Pairing by text ─────────────────────────────────────────────────────────────────────────────────────

interface PairOptions {
  /** When set, words are only skipped if everything after them matches until the end of both lists. */
  strictEnds?: boolean;
  maxGapSeconds?: number;
}

/** Replaces texts by numbers, because comparing texts takes most of the time in a long search. */
function createTextKeys() {
  const keys = new Map<string, number>([['', 0]]);
  return (words: readonly { text: string }[]) =>
    Int32Array.from(words, ({ text }) => {
      const plain = normalize(text);
      const key = keys.get(plain) ?? keys.size;
      keys.set(plain, key);
      return key;
    });
}

/** Matches the words of two transcriptions in order. Pairs never cross. */
export function pairWords(
  base: readonly Omit<TimedWord, 'end'>[],
  timed: readonly TimedWord[],
  { strictEnds = false, maxGapSeconds = MAX_PAIR_GAP_SECONDS }: PairOptions = {},
): Pairs {
  const pairs = base.map(() => NONE);
  const keysOf = createTextKeys();
  const [baseKeys, timedKeys] = [keysOf(base), keysOf(timed)];
  const isPair = (i: number, j: number) =>
    baseKeys[i] !== 0 &&
    baseKeys[i] === timedKeys[j] &&
    Math.abs(base[i]!.start - timed[j]!.start) <= maxGapSeconds + EDGE;
  const isConfirmed = (i: number, j: number, strict: boolean) => {
    for (let ahead = 1; ahead <= CONFIRM; ahead++) {
      const baseEnds = i + ahead >= base.length;
      const timedEnds = j + ahead >= timed.length;
      if (baseEnds || timedEnds) return !strict || (baseEnds && timedEnds);
      if (baseKeys[i + ahead] !== timedKeys[j + ahead]) return false;
    }
    return true;
  };
  const meetsAt = (i: number, j: number, strict: boolean) =>
    i < base.length && j < timed.length && isPair(i, j) && isConfirmed(i, j, strict);

  let [i, j] = [0, 0];
  while (i < base.length && j < timed.length) {
    if (isPair(i, j)) {
      pairs[i] = j;
      i += 1;
      j += 1;
      continue;
    }
    // When no later match is found, the two words count as one that was recognised differently.
    let next = [i + 1, j + 1] as [number, number];
    for (let distance = 1; distance <= FAR_LOOKAHEAD; distance++) {
      const strict = strictEnds || distance > LOOKAHEAD;
      if (meetsAt(i + distance, j, strict)) next = [i + distance, j];
      else if (meetsAt(i, j + distance, strict)) next = [i, j + distance];
      else continue;
      break;
    }
    [i, j] = next;
  }
  return pairs;
}

const isPaired = (pairs: Pairs, place: number) => pairs[place]! !== NONE;

/** Returns the nearest matched word before an index, or NONE. */
function pairedBefore(pairs: Pairs, place: number): number {
  let before = place - 1;
  while (before >= 0 && !isPaired(pairs, before)) before -= 1;
  return before;
}

/** Returns the nearest matched word after an index, or the number of words when there is none. */
function pairedAfter(pairs: Pairs, place: number): number {
  let after = place + 1;
  while (after < pairs.length && !isPaired(pairs, after)) after += 1;
  return after;
}

// ── Parts that the second transcription missed ────────────────────────────────────────────────────────────

/** Returns long runs of unmatched words, with a few words around them. */
function openRanges(base: readonly RetimeWord[], pairs: Pairs): WordRange[] {
  const ranges: WordRange[] = [];
  for (let from = 0; from < base.length; from++) {
    if (isPaired(pairs, from)) continue;
    const to = pairedAfter(pairs, from) - 1;
    const seconds = baseEnd(base[to]!) - base[from]!.start;
    if (to - from + 1 >= REPAIR_MIN_WORDS || seconds >= REPAIR_MIN_SECONDS - EDGE) {
      const wide = {
        from: Math.max(0, from - REPAIR_MARGIN_WORDS),
        to: Math.min(base.length - 1, to + REPAIR_MARGIN_WORDS),
      };
      const last = ranges.at(-1);
      if (last && wide.from <= last.to + 1) last.to = Math.max(last.to, wide.to);
      else ranges.push(wide);
    }
    from = to;
  }
  return ranges;
}

const latestEnd = (words: readonly RetimeWindow[]) =>
  words.reduce((latest, word) => Math.max(latest, baseEnd(word)), 0);

/** Chooses the parts to transcribe again, within the time budget. */
export function findRepairWindows(
  base: readonly RetimeWord[],
  timed: readonly TimedWord[],
  pairs: Pairs = pairWords(base, timed),
): RepairWindow[] {
  const timedEnd = latestEnd(timed);
  const budget = repairBudget(Math.max(timedEnd, latestEnd(base)));
  const windows: RepairWindow[] = [];
  for (const range of openRanges(base, pairs)) {
    if (windows.length >= budget.windows) break;
    const before = timed[pairs[pairedBefore(pairs, range.from)] ?? NONE];
    const after = timed[pairs[pairedAfter(pairs, range.to)] ?? NONE];
    const start = before ? Math.max(0, before.start - REPAIR_PAD_SECONDS) : 0;
    const end = after
      ? after.end + REPAIR_PAD_SECONDS
      : Math.max(baseEnd(base[range.to]!), timedEnd) + REPAIR_OPEN_END_SECONDS;
    const seconds = end - start;
    // A shorter part later in the list may still fit the budget.
    if (!(seconds > 0) || seconds > REPAIR_MAX_SECONDS || seconds > budget.seconds) continue;
    windows.push({ ...range, start, end });
    budget.seconds -= seconds;
  }
  return windows;
}

// ── Using the new words ───────────────────────────────────────────────────────────────────────────────────

/** Returns the longest subsequence whose times never decrease. */
export function longestNonDecreasing<Item>(items: readonly Item[], timeOf: (item: Item) => number): Item[] {
  /** For each length, the index of the item that ends the best chain. */
  const tails: number[] = [];
  const previous: (number | undefined)[] = [];
  for (const [place, item] of items.entries()) {
    const time = timeOf(item);
    const length = firstIndex(tails, (tail) => timeOf(items[tail]!) > time);
    previous[place] = tails[length - 1];
    tails[length] = place;
  }
  const chain: Item[] = [];
  for (let place = tails.at(-1); place !== undefined; place = previous[place]) chain.push(items[place]!);
  return chain.reverse();
}

/** The index of a word, and that of its newly recognised partner. */
type Candidate = readonly [word: number, heard: number];

/** Drops candidates until the times of all words in and around a range are in order. */
function keepMonotonic(
  pairs: Pairs,
  combined: readonly TimedWord[],
  candidates: readonly Candidate[],
  { from, to }: WordRange,
): readonly Candidate[] {
  const startOf = (place: number) => combined[pairs[place] ?? NONE]?.start;
  const earliest = startOf(pairedBefore(pairs, from)) ?? Number.NEGATIVE_INFINITY;
  const latest = startOf(pairedAfter(pairs, to)) ?? Number.POSITIVE_INFINITY;
  let current = candidates;
  for (;;) {
    const open = new Set(current.map(([word]) => word));
    const fixedAt = (place: number) => (open.has(place) ? undefined : startOf(place));
    const floors = new Map<number, number>();
    let floor = earliest;
    for (let place = from; place <= to; place++) {
      floors.set(place, floor);
      floor = fixedAt(place) ?? floor;
    }
    const ceilings = new Map<number, number>();
    let ceiling = latest;
    for (let place = to; place >= from; place--) {
      ceilings.set(place, ceiling);
      ceiling = fixedAt(place) ?? ceiling;
    }
    const fitting = current.filter(([word, heard]) => {
      const { start } = combined[heard]!;
      return start >= floors.get(word)! && start <= ceilings.get(word)!;
    });
    const chain = longestNonDecreasing(fitting, ([, heard]) => combined[heard]!.start);
    if (chain.length === current.length) return current;
    current = chain;
  }
}

/** Whether a patch gives the surrounding words other times than the second transcription did. */
function anchorsDisagree(
  words: readonly RetimeWord[],
  anchors: readonly { word: number; start: number; side: 'before' | 'after' }[],
  patchPairs: ReadonlyMap<number, number>,
  heard: readonly TimedWord[],
): boolean {
  return anchors.some(({ word, start, side }) => {
    let partner = heard[patchPairs.get(word) ?? NONE];
    const text = normalize(words[word]!.text);
    if (!partner && text !== '') {
      const others = [...patchPairs.values()];
      const isSame = (other: TimedWord) => normalize(other.text) === text;
      partner =
        side === 'before'
          ? heard.slice(0, others[0]).findLast(isSame)
          : heard.slice((others.at(-1) ?? NONE) + 1).find(isSame);
    }
    return partner !== undefined && Math.abs(partner.start - start) > PATCH_ANCHOR_SECONDS + EDGE;
  });
}

/** Whether a word lies within a part, with a small tolerance. */
export const isHeardIn = (word: RetimeWindow, { start, end }: RetimeWindow): boolean =>
  word.start >= start - PATCH_SLACK_SECONDS - EDGE && word.end <= end + PATCH_SLACK_SECONDS + EDGE;

// ── New times ───────────────────────────────────────────────────────────────────────────────────────────

/** Gives words their measured times. Words without a match are spread over the time between their neighbours. */
export function retimeWords(
  words: readonly RetimeWord[],
  timed: readonly TimedWord[],
  patches: readonly Patch[] = [],
): RetimeResult {
  const plain = pairWords(words, timed);
  const pairs = [...plain];
  const combined = [...timed];
  const patchedRanges: WordRange[] = [];
  let repaired = 0;

  for (const patch of patches) {
    const { from, to, timed: heard } = patch;
    // The matched words before and after a patch are included in the comparison. Without them, a repeated word at its
    // edge could be mistaken for its neighbour.
    const before = pairedBefore(plain, from);
    const after = pairedAfter(plain, to);
    const first = Math.max(0, before);
    const slice = words.slice(first, after < words.length ? after + 1 : to + 1);
    const slicePairs = pairWords(slice, heard, {
      strictEnds: true,
      maxGapSeconds: PATCH_MAX_PAIR_GAP_SECONDS,
    });
    const patchPairs = new Map(
      slicePairs.flatMap((place, offset) => (place === NONE ? [] : [[first + offset, place] as const])),
    );
    const anchors = (['before', 'after'] as const).flatMap((side) => {
      const word = side === 'before' ? before : after;
      const partner = timed[plain[word] ?? NONE];
      return partner ? { word, start: partner.start, side } : [];
    });
    if (anchorsDisagree(words, anchors, patchPairs, heard)) continue;

    const candidates = [...patchPairs]
      .filter(([word, place]) => word >= from && word <= to && startsIn(heard[place]!, patch))
      .map(([word, place]) => [word, combined.length + place] as const);
    for (const word of heard) combined.push(word);
    const kept = keepMonotonic(pairs, combined, candidates, patch);
    for (const [word, place] of kept) {
      if (!isPaired(pairs, word)) repaired += 1;
      pairs[word] = place;
    }
    if (kept.some(([word]) => !isPaired(plain, word))) patchedRanges.push({ from, to });
  }

  const partners = pairs.map((place) => combined[place]);
  return {
    words: placeWords(words, partners),
    matched: partners.filter((partner) => partner !== undefined).length,
    total: words.length,
    repaired,
    patchedRanges,
  };
}

const startsIn = ({ start }: TimedWord, window: RetimeWindow) => isHeardIn({ start, end: start }, window);

/** Returns start times for all words: measured ones, and estimates between them. */
function rawStarts(words: readonly RetimeWord[], partners: readonly (TimedWord | undefined)[]): number[] {
  const starts: number[] = [];
  let next = 0;
  for (const [place, { start }] of words.entries()) {
    if (partners[place]) {
      starts.push(partners[place].start);
      continue;
    }
    while (next < words.length && (next < place || !partners[next])) next += 1;
    const following = partners[next]?.start;
    const previous = starts.at(-1);
    if (previous !== undefined && following !== undefined) {
      // Spaced evenly, a word beside a pause would lie in the middle of that pause.
      const before = ROUGH_SECONDS + Math.max(0, start - words[place - 1]!.start);
      const after = ROUGH_SECONDS * (next - place) + Math.max(0, words[next]!.start - start);
      starts.push(previous + ((following - previous) * before) / (before + after));
    } else if (previous !== undefined) {
      starts.push(previous + start - words[place - 1]!.start);
    } else {
      starts.push(following === undefined ? start : following - (words[next]!.start - start));
    }
  }
  return starts;
}

function placeWords(
  words: readonly RetimeWord[],
  partners: readonly (TimedWord | undefined)[],
): RetimedWord[] {
  const starts = rawStarts(words, partners).map((start) => start - DTW_LEAD_SECONDS);
  let floor = 0;
  return words.map(({ index }, place) => {
    const start = roundSeconds(Math.max(floor, starts[place]!));
    floor = start;
    const next = starts[place + 1] ?? Number.POSITIVE_INFINITY;
    const partner = partners[place];
    const end = partner ? partner.end - DTW_LEAD_SECONDS : start + MAX_GUESSED_SECONDS;
    return { index, start, end: roundSeconds(Math.max(start, Math.min(end, next))) };
  });
}

// ── The complete retiming ─────────────────────────────────────────────────────────────────────────────────

/** The computing steps of a retiming, so that callers can run them in a worker process. */
export interface RetimeSteps {
  findRepairWindows(
    words: readonly RetimeWord[],
    timed: readonly TimedWord[],
  ): RepairWindow[] | Promise<RepairWindow[]>;
  retimeWords(
    words: readonly RetimeWord[],
    timed: readonly TimedWord[],
    patches: readonly Patch[],
  ): RetimeResult | Promise<RetimeResult>;
}

interface RepairRequest {
  words: readonly RetimeWord[];
  timed: readonly TimedWord[];
  /** Transcribes a part again. Returns null when that fails. If it throws, the retiming ends. */
  rerun(window: RetimeWindow): Promise<readonly TimedWord[] | null>;
}

/** Measures new word times. Parts that the second transcription missed are transcribed again, one after another. */
export async function retimeWithRepair(
  { words, timed, rerun }: RepairRequest,
  steps: RetimeSteps = { findRepairWindows, retimeWords },
): Promise<RetimeResult & { windows: number }> {
  const windows = await steps.findRepairWindows(words, timed);
  const patches: Patch[] = [];
  for (const window of windows) {
    const heard = await rerun({ start: window.start, end: window.end });
    if (heard) patches.push({ ...window, timed: heard.filter((word) => isHeardIn(word, window)) });
  }
  return { ...(await steps.retimeWords(words, timed, patches)), windows: windows.length };
}

// ── Repetitions ─────────────────────────────────────────────────────────────────────────────────────────

/** Marks words in endless repetitions: phrases that occur at least three times in a row. */
export function repeatLoopMask(words: readonly { text: string }[]): boolean[] {
  const keys = createTextKeys()(words);
  const mask = words.map(() => false);
  for (let phrase = 1; phrase <= LOOP_MAX_PHRASE; phrase++) {
    for (let from = 0; from + LOOP_MIN_REPEATS * phrase <= keys.length; from++) {
      let to = from + phrase;
      while (to < keys.length && keys[to] !== 0 && keys[to] === keys[to - phrase]) to += 1;
      const repeats = Math.floor((to - from) / phrase);
      if (repeats < LOOP_MIN_REPEATS) continue;
      mask.fill(true, from, from + repeats * phrase);
      from += repeats * phrase - 1;
    }
  }
  return mask;
}
