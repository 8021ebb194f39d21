// A second transcription with the dictionary as prompt spells its words correctly, but sometimes drops or repeats whole
// lines. So only the dictionary words are copied from it into the first transcript.
import type { Transcript, TranscriptWord } from '#shared/project/project-types.ts';
import { buildSentences } from '../whisper/whisper-transcript.ts';
import { type AlignStep, alignOps } from '../words/align-chars.ts';
import { normChars, termsFromPrompt } from './whisper-dict-post.ts';

const MIN_GRAFT_TERM_CHARS = 2;
const MAX_GROUP_WORDS = 6;
/** Number of words around a place in which the second transcript must not repeat itself. */
const CONTEXT_WORDS = 5;
const REPEAT = /(.{2,20})\1\1/u;
/** This many equal characters in a row separate two differing places. */
const EQUAL_CHARS_APART = 2;
/**
 * Limits how often a place grows to whole words. Three times is enough when the transcripts split words differently.
 */
const WIDENINGS = 3;

/** Size limit of the alignment table, which takes one byte per cell. */
const MAX_CELLS = 40_000_000;
const PIECE_SECONDS = 300;
const PIECE_SEARCH_SECONDS = 60;

/**
 * Returns the dictionary's words reduced to letters. Words of one letter are left out, because they would match
 * everywhere.
 */
export const graftTerms = (prompt: string): string[] =>
  termsFromPrompt(prompt)
    .map(normChars)
    .filter((chars) => chars.length >= MIN_GRAFT_TERM_CHARS)
    .map((chars) => chars.join(''));

interface CharList {
  chars: string[];
  /** For each character, the index of its word. */
  words: number[];
}

function charsOf(words: readonly TranscriptWord[], firstPlace = 0): CharList {
  const list: CharList = { chars: [], words: [] };
  for (const [place, { text }] of words.entries()) {
    for (const char of normChars(text)) {
      list.chars.push(char);
      list.words.push(firstPlace + place);
    }
  }
  return list;
}

// ── Alignment ───────────────────────────────────────────────────────────────────────────────────────────

/** Returns pauses that both transcripts share, spaced about `pieceSeconds` apart. A long text can be divided there. */
export function cutTimes(
  base: readonly TranscriptWord[],
  dict: readonly TranscriptWord[],
  pieceSeconds = PIECE_SECONDS,
): number[] {
  const reach = Math.min(PIECE_SEARCH_SECONDS, pieceSeconds / 5);
  const pauses = base.slice(1).flatMap((word, place) => {
    const { end } = base[place]!;
    return word.start > end ? { middle: (end + word.start) / 2, length: word.start - end } : [];
  });
  const isInWord = (time: number) => dict.some(({ start, end }) => start < time && end > time);
  const first = base[0]?.start ?? 0;
  const last = base.at(-1)?.end ?? first;
  const cuts: number[] = [];
  for (let target = first + pieceSeconds; target < last - pieceSeconds / 2; target += pieceSeconds) {
    const near = pauses
      .filter(({ middle }) => Math.abs(middle - target) <= reach && middle > (cuts.at(-1) ?? -1))
      .toSorted((one, other) => other.length - one.length);
    const best = near.find(({ middle }) => !isInWord(middle));
    if (best) cuts.push(best.middle);
  }
  return cuts;
}

/** One step of the alignment between words. A side without a word has no index. */
interface WordStep {
  op: AlignStep['op'];
  base: number | null;
  dict: number | null;
}

/** Returns null when a part without a shared pause is too long. */
function alignWords(
  base: readonly TranscriptWord[],
  dict: readonly TranscriptWord[],
  { maxCells, pieceSeconds }: Required<GraftLimits>,
): WordStep[] | null {
  const align = (one: CharList, other: CharList): WordStep[] | null => {
    if ((one.chars.length + 1) * (other.chars.length + 1) > maxCells) return null;
    return alignOps(one.chars, other.chars).map((step) => ({
      op: step.op,
      base: step.one === null ? null : one.words[step.one]!,
      dict: step.other === null ? null : other.words[step.other]!,
    }));
  };
  const whole = align(charsOf(base), charsOf(dict));
  if (whole) return whole;

  const steps: WordStep[] = [];
  const from = { base: 0, dict: 0 };
  for (const cut of [...cutTimes(base, dict, pieceSeconds), Number.POSITIVE_INFINITY]) {
    const takeBefore = (side: 'base' | 'dict', words: readonly TranscriptWord[]) => {
      const begin = from[side];
      while (from[side] < words.length && words[from[side]]!.start < cut) from[side] += 1;
      return charsOf(words.slice(begin, from[side]), begin);
    };
    const piece = align(takeBefore('base', base), takeBefore('dict', dict));
    if (!piece) return null;
    for (const step of piece) steps.push(step);
  }
  return steps;
}

// ── Places where the transcripts differ ───────────────────────────────────────────────────────────────────

/** Indexes of the words that replace one another in the two transcripts. */
interface Group {
  base: Set<number>;
  dict: Set<number>;
}

function groupsOf(steps: readonly WordStep[]): Group[] {
  const groups: Group[] = [];
  let open: Group | null = null;
  let equal = 0;
  for (const { op, base, dict } of steps) {
    equal = op === '=' ? equal + 1 : 0;
    if (equal >= EQUAL_CHARS_APART) open = null;
    if (op === '=') continue;
    if (!open) {
      open = { base: new Set(), dict: new Set() };
      groups.push(open);
    }
    if (base !== null) open.base.add(base);
    if (dict !== null) open.dict.add(dict);
  }
  return groups;
}

/** Extends the groups until they contain whole words on both sides. */
function widenGroups(groups: readonly Group[], steps: readonly WordStep[]): void {
  const toDict = new Map<number, Set<number>>();
  const toBase = new Map<number, Set<number>>();
  const link = (links: Map<number, Set<number>>, from: number, to: number) => {
    const known = links.get(from);
    if (known) known.add(to);
    else links.set(from, new Set([to]));
  };
  for (const { base, dict } of steps) {
    if (base === null || dict === null) continue;
    link(toDict, base, dict);
    link(toBase, dict, base);
  }
  const widen = (side: Set<number>, other: Set<number>, links: Map<number, Set<number>>) => {
    for (const place of other) for (const linked of links.get(place) ?? []) side.add(linked);
  };
  for (const group of groups) {
    for (let round = 0; round < WIDENINGS; round++) {
      widen(group.base, group.dict, toBase);
      widen(group.dict, group.base, toDict);
    }
  }
}

interface GraftLimits {
  maxCells?: number;
  pieceSeconds?: number;
}

/**
 * Copies words from the second transcript where only that one contains a dictionary term. Returns the same array when
 * there are none.
 */
export function graftWords(
  base: TranscriptWord[],
  dict: readonly TranscriptWord[],
  terms: readonly string[],
  { maxCells = MAX_CELLS, pieceSeconds = PIECE_SECONDS }: GraftLimits = {},
): { words: TranscriptWord[]; swaps: number } {
  const unchanged = { words: base, swaps: 0 };
  if (base.length === 0 || dict.length === 0 || terms.length === 0) return unchanged;
  const steps = alignWords(base, dict, { maxCells, pieceSeconds });
  if (!steps) return unchanged;
  const groups = groupsOf(steps);
  widenGroups(groups, steps);

  const lettersAt = (words: readonly TranscriptWord[], places: readonly number[]) =>
    places.flatMap((place) => normChars(words[place]!.text));
  const sorted = (places: ReadonlySet<number>) => [...places].sort((one, other) => one - other);
  /** The first word of a replaced group maps to the new words, the others to an empty list. */
  const replacements = new Map<number, TranscriptWord[]>();
  let swaps = 0;
  for (const group of groups) {
    if (group.base.size === 0 || group.dict.size === 0 || group.base.size > MAX_GROUP_WORDS) continue;
    const [basePlaces, dictPlaces] = [sorted(group.base), sorted(group.dict)];
    if (basePlaces.some((place) => replacements.has(place))) continue;
    const [before, after] = [lettersAt(base, basePlaces), lettersAt(dict, dictPlaces)];
    if (after.length > before.length * 1.5 + 4) continue;
    const [baseText, dictText] = [before.join(''), after.join('')];
    if (!terms.some((term) => dictText.includes(term) && !baseText.includes(term))) continue;
    const context = dict.slice(
      Math.max(0, dictPlaces[0]! - CONTEXT_WORDS),
      dictPlaces.at(-1)! + CONTEXT_WORDS + 1,
    );
    if (REPEAT.test(context.flatMap(({ text }) => normChars(text)).join(''))) continue;
    for (const place of basePlaces) replacements.set(place, []);
    replacements.set(
      basePlaces[0]!,
      dictPlaces.map((place) => dict[place]!),
    );
    swaps += 1;
  }
  if (swaps === 0) return unchanged;
  const words = base
    .flatMap((word, place) => replacements.get(place) ?? word)
    .map((word, index) => ({ ...word, index }));
  return { words, swaps };
}

/** Returns the first transcript with dictionary words from the second, or the same object when nothing changes. */
export function applyDictGraft(
  base: Transcript,
  dict: Transcript,
  prompt: string,
): { transcript: Transcript; swaps: number } {
  const { words, swaps } = graftWords(base.words, dict.words, graftTerms(prompt));
  if (swaps === 0) return { transcript: base, swaps };
  return { transcript: { ...base, words, sentences: buildSentences(words) }, swaps };
}
