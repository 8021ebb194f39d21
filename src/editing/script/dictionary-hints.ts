// Learns from the user's corrections which words are often misheard, and finds a word in all captions.
import { type Clean, listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import type { Caption, Clip, Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { priceOf } from '#shared/scratch/prices.ts';
import { hasOtherFigures } from './figures.ts';

const MAX_PAIR_CHARS = 30;
const MAX_SEEN = 200;
const MAX_READY = 20;
const MAX_SKIPPED = 500;

interface WordPair {
  wrong: string;
  right: string;
}

interface HintState {
  /** Corrections that were made in one video only, with its fingerprint. */
  seen: (WordPair & { video: string })[];
  /** Pairs that can be added to the dictionary. */
  ready: WordPair[];
  /** Keys of pairs that the user doesn't want. */
  skipped: string[];
}

const pairKey = ({ wrong, right }: WordPair) => `${wrong}\t${right}`;
const sameAs = (pair: WordPair) => (other: WordPair) => pairKey(other) === pairKey(pair);

/** A pair's text is one word with at least two letters, because a single syllable begins too many other words. */
function isPairText(value: string): boolean {
  return value.length <= MAX_PAIR_CHARS && !/\s/.test(value) && /[\p{L}\p{N}].*[\p{L}\p{N}]/u.test(value);
}

const digitsOf = (value: string) => value.replace(/\D/g, '');

/** 27,900원 became 24,900원 in this video, or 월요일 화요일. In another one, the first may be right. */
function isOtherNumber(wrong: string, right: string): boolean {
  if (hasOtherFigures(wrong, right)) return true;
  const [was, is] = [priceOf(wrong), priceOf(right)];
  if (was === null || is === null) return false;
  return was !== is || (/\d/.test(wrong) && /\d/.test(right) && digitsOf(wrong) !== digitsOf(right));
}

/**
 * Records a correction. `ready` is a pair that has now been corrected in a second video. Within one, the user may also have
 * changed a fact, such as the day of an event.
 */
export function noteCorrection(
  state: HintState,
  wrongForm: string,
  rightForm: string,
  video: string,
  knownWrong: readonly string[] = [],
): { state: HintState; ready: WordPair | null } {
  const pair: WordPair = { wrong: wrongForm.trim(), right: rightForm.trim() };
  const { wrong, right } = pair;
  const isNews =
    wrong !== right &&
    isPairText(wrong) &&
    isPairText(right) &&
    !isOtherNumber(wrong, right) &&
    !knownWrong.includes(wrong) &&
    !state.skipped.includes(pairKey(pair)) &&
    !state.ready.some(sameAs(pair));
  if (!isNews) return { state, ready: null };
  const known = state.seen.find(sameAs(pair));
  const seen = state.seen.filter((other) => other !== known);
  if (!known || known.video === video)
    return { state: { ...state, seen: [...seen, { ...pair, video }].slice(-MAX_SEEN) }, ready: null };
  return { state: { ...state, seen, ready: [...state.ready, pair].slice(-MAX_READY) }, ready: pair };
}

const pairText: Clean<string> = text(1, MAX_PAIR_CHARS);
const pair = { wrong: pairText, right: pairText };
const seenPairs = listOf(recordOf({ ...pair, video: text() }, { required: ['wrong', 'right', 'video'] }));
const readyPairs = listOf(recordOf(pair, { required: ['wrong', 'right'] }));
const skippedKeys = listOf(text(1, 2 * MAX_PAIR_CHARS + 1));

/** Reads the stored state, and drops what isn't valid. */
export function readHintState(value: unknown): HintState {
  const { seen, ready, skipped } = asRecord(value) ?? {};
  return {
    seen: seenPairs(seen)?.slice(-MAX_SEEN) ?? [],
    ready: readyPairs(ready)?.slice(-MAX_READY) ?? [],
    skipped: skippedKeys(skipped)?.slice(-MAX_SKIPPED) ?? [],
  };
}

// ── Finding and replacing a word in captions ────────────────────────────────────────────────────────────

/** Korean nouns are followed by particles, so a word is found wherever its letters occur, even inside a longer word. */
function placesOf(line: string, word: string): number[] {
  const places: number[] = [];
  for (let at = word ? line.indexOf(word) : -1; at >= 0; at = line.indexOf(word, at + word.length))
    places.push(at);
  return places;
}

export interface WordSpot {
  clipId: string;
  segmentId: string;
  captionId: string;
  /** How often the word occurs earlier in the same line. */
  occurrence: number;
  at: number;
  text: string;
  /** Positions of the clip, the cut and the line. */
  order: [number, number, number];
}

export function wordSpots(clips: readonly Clip[], word: string): WordSpot[] {
  const spots: WordSpot[] = [];
  for (const [clipPlace, clip] of clips.entries()) {
    for (const [cutPlace, cut] of clip.segments.entries()) {
      for (const [linePlace, line] of cut.captions.entries()) {
        for (const [occurrence, at] of placesOf(line.text, word).entries()) {
          spots.push({
            clipId: clip.id,
            segmentId: cut.id,
            captionId: line.captionId,
            occurrence,
            at,
            text: line.text,
            order: [clipPlace, cutPlace, linePlace],
          });
        }
      }
    }
  }
  return spots;
}

const replacedAt = (line: string, at: number, word: string, replacement: string) =>
  line.slice(0, at) + replacement + line.slice(at + word.length);

/** Replaces one occurrence of a word in a line. Returns the same object when there is no such occurrence. */
export function replaceOccurrence(
  caption: Caption,
  word: string,
  replacement: string,
  occurrence: number,
): Caption {
  const places = placesOf(caption.text, word);
  const at = places[occurrence];
  if (at === undefined) return caption;
  const { cues, ...rest } = caption;
  const next: Caption = {
    ...rest,
    text: replacedAt(caption.text, at, word, replacement),
    editedByUser: true,
  };
  const inCues = cues?.map((cue) => placesOf(cue.text, word));
  // When the word reaches over two pieces of the caption, its occurrences can't be matched, and only the whole text is
  // changed.
  if (!cues || !inCues || inCues.flat().length !== places.length) return next;
  let before = 0;
  next.cues = cues.map((cue, place) => {
    const own = inCues[place]!;
    const hit = own[occurrence - before];
    before += own.length;
    return hit === undefined ? cue : { ...cue, text: replacedAt(cue.text, hit, word, replacement) };
  });
  return next;
}

export type SpotPlace = Pick<WordSpot, 'clipId' | 'captionId' | 'at'>;

function orderOf(project: Project, { clipId, captionId }: SpotPlace): [number, number, number] | null {
  const clipPlace = project.clips.findIndex((clip) => clip.id === clipId);
  const cuts = project.clips[clipPlace]?.segments ?? [];
  const isTarget = (line: Caption) => line.captionId === captionId;
  const cutPlace = cuts.findIndex((cut) => cut.captions.some(isTarget));
  const cut = cuts[cutPlace];
  return cut ? [clipPlace, cutPlace, cut.captions.findIndex(isTarget)] : null;
}

/** Returns the index of the first occurrence at or behind a place. Behind the last one, the search begins again. */
export function nextSpot(project: Project, spots: readonly WordSpot[], from: SpotPlace): number {
  const order = orderOf(project, from);
  if (!order) return 0;
  const comesLater = (spot: WordSpot) => {
    const place = order.findIndex((step, level) => step !== spot.order[level]);
    return place < 0 ? spot.at >= from.at : spot.order[place]! > order[place]!;
  };
  return Math.max(0, spots.findIndex(comesLater));
}
