// Finds the places of a transcript that contain given words, without a server.
import type { RecommendRange } from '#ai/recommend/requests.ts';
import { positiveOr } from '#shared/numbers.ts';
import type { TimedLine } from '../../script/caption-lines.ts';
import { clausesWithin, tidy } from '../../script/speech.ts';
import { wholeSentences } from '../../script/whole-sentences.ts';
import { thinnedRanges } from '../asking/avoid-ranges.ts';
import { spokenInOrder } from '../asking/genre-spots.ts';
import { isStopWord, isWeakWord, searchTerms, termsIn } from './search-words.ts';

const MAX_HITS = 3;
const USUAL_SECONDS = 30;
/**
 * Growth stops at the wished length times this, so 30 seconds allow 39. A single sentence longer
 * than that is still returned whole.
 */
const CAP_FACTOR = 1.3;
/**
 * Growth aims at this length, or at the wished one if that is shorter, but the cap or a taken
 * neighbour can stop it earlier.
 */
const SHORTEST_HIT_SECONDS = 15;
const TITLE_CHARS = 26;
const MIN_TITLE_CHARS = 6;
/** A title that is too long is only cut behind a clause or at a space from this character on. */
const MIN_CUT_AT = 12;
const TRAILING = /[\s,.;:!?…-]+$/;

export interface SearchHit extends RecommendRange {
  matched: string[];
  title: string;
}

const bare = (word: string) => word.toLowerCase().replace(/[^\p{L}\p{N}']/gu, '');

/**
 * Drops weak words from both ends as long as at least six characters remain, so a title made of
 * weak words alone doesn't vanish.
 */
function trimWeakEnds(title: string): string {
  const words = title.split(' ');
  const isWeak = (word = '') => bare(word) === '' || isStopWord(bare(word)) || isWeakWord(bare(word));
  const leaves = (rest: string[]) => rest.join(' ').length >= MIN_TITLE_CHARS;
  while (isWeak(words[0]) && leaves(words.slice(1))) words.shift();
  while (isWeak(words.at(-1)) && leaves(words.slice(0, -1))) words.pop();
  return words.join(' ').replace(TRAILING, '');
}

/** Shortens a sentence to a title in which the search term can still be seen. */
function hitTitle(sentence: string, term: string): string {
  const all = tidy(sentence).split(' ');
  const telling = all.filter((word) => !isWeakWord(bare(word)));
  let words = telling.length > 0 ? telling : all;
  if (!words.join(' ').slice(0, TITLE_CHARS).toLowerCase().includes(term)) {
    // Starts two words before the first one with the term. If none is found, -1 - 2 is raised to 0
    // and the title starts at the beginning.
    words = words.slice(Math.max(0, words.findIndex((word) => termsIn(word, [term]).length > 0) - 2));
  }
  const title = words.join(' ');
  if (title.length <= TITLE_CHARS) return trimWeakEnds(title);
  const clauses = clausesWithin(title, TITLE_CHARS);
  if (clauses.length >= MIN_CUT_AT && clauses.toLowerCase().includes(term)) return trimWeakEnds(clauses);
  const room = title.slice(0, TITLE_CHARS);
  // With no space from character 12 on, the cut goes through a word at 26 characters.
  const space = room.lastIndexOf(' ');
  return trimWeakEnds((space >= MIN_CUT_AT ? room.slice(0, space) : room).replace(TRAILING, ''));
}

/** Returns the first and the last sentence of the scene around a search result. */
function growHitWindow(
  sentences: readonly TimedLine[],
  hit: number,
  matches: readonly string[][],
  targetSeconds: number,
  cap: number,
  taken: readonly boolean[],
): [first: number, last: number] {
  let [first, last] = [hit, hit];
  // A place before the first or behind the last sentence gives undefined, which isn't false, so
  // this check also keeps the window inside the list.
  const isFree = (place: number) => taken[place] === false;
  const length = (from: number, to: number) => sentences[to]!.end - sentences[from]!.start;
  for (;;) {
    // Reaches over at most one sentence without a match to the next one with a match. Both must be
    // free, or the window would overlap an earlier result.
    const next = [last + 1, last + 2].find((place) => matches[place]?.length);
    if (next === undefined || !isFree(next) || !isFree(last + 1) || length(first, next) > cap) break;
    last = next;
  }
  // The comparison behind each move is always true here and only turns the changed index into a
  // result for the loop below. A refused step changes nothing.
  const growLeft = () => isFree(first - 1) && length(first - 1, last) <= cap && --first >= 0;
  const growRight = () => isFree(last + 1) && length(first, last + 1) <= cap && ++last > 0;
  growLeft();
  growRight();
  // The scene grows forward first, since what follows a word explains it better than what came before.
  while (length(first, last) < Math.min(targetSeconds, SHORTEST_HIT_SECONDS) && (growRight() || growLeft()));
  return [first, last];
}

/**
 * Compares place by place, and the first difference decides. A full tie is no win, so the earlier
 * window stays.
 */
const beats = (rank: number[], other: number[]) =>
  (rank.map((value, place) => value - other[place]!).find((lead) => lead !== 0) ?? 0) > 0;

/** Returns the best places first. No two of them share a sentence. */
export function searchTranscript(
  given: readonly TimedLine[],
  query: string,
  targetSeconds: number,
): SearchHit[] {
  const terms = searchTerms(query);
  const sentences = wholeSentences(spokenInOrder(given));
  const target = positiveOr(targetSeconds, USUAL_SECONDS);
  const matches = sentences.map(({ text }) => termsIn(text, terms));
  const taken = sentences.map(() => false);

  function windowAround(centre: number) {
    const [first, last] = growHitWindow(sentences, centre, matches, target, target * CAP_FACTOR, taken);
    const [start, end] = [sentences[first]!.start, sentences[last]!.end];
    const inside = matches.slice(first, last + 1).filter((found) => found.length > 0);
    const matched = terms.filter((term) => inside.some((found) => found.includes(term)));
    // Distance between the middles of the sentence and the window: 100 to 105 within 95 to 120
    // gives 5, a fifth of the 25 seconds. It only matters in the rank when terms and matching
    // sentences are equal in number.
    const offCentre = Math.abs(sentences[centre]!.start + sentences[centre]!.end - start - end) / 2;
    return {
      first,
      last,
      start,
      end,
      matched,
      rank: [matched.length, inside.length, -offCentre / (end - start), -start],
    };
  }

  const hits: SearchHit[] = [];
  while (hits.length < MAX_HITS) {
    // Windows are built anew in each round, because the range taken by the last result can limit
    // how far the others grow.
    const windows = matches.flatMap((found, place) =>
      found.length > 0 && !taken[place] ? windowAround(place) : [],
    );
    if (windows.length === 0) break;
    const { first, last, start, end, matched } = windows.reduce((best, one) =>
      beats(one.rank, best.rank) ? one : best,
    );
    taken.fill(true, first, last + 1);
    // Always finds one, as the centre of the window has a match. The title comes from the first
    // match, which may lie before the centre.
    const named = matches.findIndex((found, place) => place >= first && found.length > 0);
    hits.push({
      startSeconds: start,
      endSeconds: end,
      matched,
      title: hitTitle(sentences[named]!.text, matches[named]![0]!),
    });
  }
  return hits;
}

const COVERED_SECONDS = 0.5;
const FOCUS_GAP_SECONDS = 20;

/**
 * Returns the ranges where the server should look for a wish. No server call is needed when all of them are proposed
 * already.
 */
export function wishFocus(
  sentences: readonly TimedLine[],
  wish: string,
  avoid: readonly RecommendRange[],
): { call: true; focus: RecommendRange[] } | { call: false } {
  const terms = searchTerms(wish);
  const wished = spokenInOrder(sentences).filter(({ text }) => termsIn(text, terms).length > 0);
  const open = wished.filter(
    ({ start, end }) =>
      !avoid.some(
        (range) => Math.min(end, range.endSeconds) - Math.max(start, range.startSeconds) > COVERED_SECONDS,
      ),
  );
  // Without any match the wish may be meant in other words, so the call is still made, with an
  // empty focus.
  if (wished.length > 0 && open.length === 0) return { call: false };
  const focus: RecommendRange[] = [];
  for (const { start, end } of open) {
    const last = focus.at(-1);
    // Ranges are joined across up to 20 seconds, unless a proposed range reaches into the gap,
    // since joining would put it back into the focus.
    const joins =
      last &&
      start - last.endSeconds <= FOCUS_GAP_SECONDS &&
      !avoid.some((range) => range.startSeconds < start && range.endSeconds > last.endSeconds);
    if (joins) last.endSeconds = Math.max(last.endSeconds, end);
    else focus.push({ startSeconds: start, endSeconds: end });
  }
  return { call: true, focus: thinnedRanges(focus) };
}
