// Builds the caption lines of a cut: one for each sentence that is heard in it, with the words inside the cut. What the
// user changed in a line (text, pieces, translation, visibility) stays as long as the line keeps its words.
import { changedWords } from '../../changed-words.ts';
import type { SourceSeconds } from '../../clocks.ts';
import { clamp } from '../../numbers.ts';
import { firstIndex } from '../../sorted.ts';
import { same } from '../checks/fields.ts';
import {
  type Caption,
  type Cue,
  roundSeconds,
  type Segment,
  type Transcript,
  type TranscriptSentence,
  type TranscriptWord,
  type WordRange,
} from '../project-types.ts';
import { besideHand, type CutRange, handCaptionsIn } from './hand-captions.ts';

/** Some words come without a length, so a caption line lasts at least this long. */
const SHORTEST_LINE_SECONDS = 0.1;

type CaptionedCut = CutRange & { id: string };
type WordCaption = Caption & { wordStart: number; wordEnd: number };

/** The words that are mostly heard between two moments; null when there are none. */
export function wordsBetween(
  words: readonly TranscriptWord[],
  start: SourceSeconds,
  end: SourceSeconds,
): WordRange | null {
  const middle = (word: TranscriptWord) => (word.start + word.end) / 2;
  const from = firstIndex(words, (word) => middle(word) >= start);
  const to = firstIndex(words, (word) => middle(word) >= end) - 1;
  return from <= to ? { from, to } : null;
}

export function textOfWords(words: readonly TranscriptWord[], { from, to }: WordRange): string {
  // This builds no lists on the way, because it runs for every line of a cut at each move of its front edge.
  let text = '';
  for (let at = Math.max(0, from); at <= to && at < words.length; at++)
    text += at > from ? ` ${words[at]!.text}` : words[at]!.text;
  return text;
}

export function hasWords(caption: Caption): caption is WordCaption {
  return caption.wordStart !== null && caption.wordEnd !== null;
}

/**
 * The lines of a cut whose end moved forward. Lines well before the new end are reused, which saves much time when
 * thousands of pauses are removed from a cut of two hours.
 */
export function captionsUpToEnd(
  transcript: Transcript | undefined,
  cut: CaptionedCut,
  earlier: readonly Caption[],
  options?: LineOptions,
): Caption[] {
  const length = cut.sourceEnd - cut.sourceStart;
  const changed = earlier.findIndex((line) => line.toSeconds >= length);
  const kept = changed < 0 ? earlier.length : changed;
  const last = earlier[kept - 1];
  if (!last || !hasWords(last) || earlier.some((line) => line.hand))
    return buildCaptions(transcript, cut, earlier, options);
  const rest = buildCaptions(transcript, cut, earlier.slice(kept), options, last.wordEnd + 1);
  return kept === earlier.length && rest.length === 0
    ? (earlier as Caption[])
    : [...earlier.slice(0, kept), ...rest];
}

export interface LineOptions {
  /** The cut is one part of a split cut, and the other part has the remaining words. */
  isPart?: boolean;
  /** The words have only got other times, which is no reason to lose anything that the user has written or hidden. */
  isRetimed?: boolean;
}

/** Builds the lines of a cut from the transcript, keeping what the user changed in the earlier lines. */
export function buildCaptions(
  transcript: Transcript | undefined,
  cut: CaptionedCut,
  earlier: readonly Caption[] = [],
  { isPart = false, isRetimed = false }: LineOptions = {},
  firstWord = 0,
): Caption[] {
  const heard = transcript && wordsBetween(transcript.words, cut.sourceStart, cut.sourceEnd);
  const range = { from: Math.max(heard?.from ?? 0, firstWord), to: heard?.to ?? -1 };
  const placedByHand = earlier.flatMap((caption) => {
    if (caption.hand) return caption;
    const isLeft = isRetimed && caption.editedByUser && hasWords(caption) && !hasWordsIn(caption, range);
    return isLeft ? heldInPlace(caption, cut) : [];
  });
  let spoken = spokenLines(earlier, range, isPart, isRetimed);
  const linesBeside = (byHand: readonly Caption[]) =>
    transcript && range.from <= range.to ? wordLines(transcript, cut, range, spoken, byHand) : [];
  let lines = linesBeside(placedByHand);
  let byHand = handCaptionsIn(placedByHand, cut, lines);
  // A hand-timed line replaces the automatic line of its words. If it lies outside of the cut, it becomes automatic
  // again.
  for (let kept = placedByHand.length; byHand.length < kept; ) {
    kept = byHand.length;
    spoken = spokenLines(withoutHand(earlier, byHand), range, isPart, isRetimed);
    lines = linesBeside(byHand);
    byHand = handCaptionsIn(byHand, cut, lines);
  }
  const captions =
    byHand.length === 0
      ? lines
      : [...lines.map((line) => beside(line, byHand, earlier)), ...byHand].sort(
          (one, other) => one.fromSeconds - other.fromSeconds,
        );
  const unchanged =
    captions.length === earlier.length && captions.every((caption, place) => caption === earlier[place]);
  return unchanged ? (earlier as Caption[]) : captions;
}

/** Returns the earlier record when the line is the same as before. */
function beside(line: Caption, byHand: readonly Caption[], earlier: readonly Caption[]): Caption {
  const shown = besideHand(line, byHand, SHORTEST_LINE_SECONDS);
  const before = shown === line ? undefined : earlier.find(({ captionId }) => captionId === line.captionId);
  return same(before, shown) ? before! : shown;
}

/** Removes the hand-set times of lines that lie outside of the cut. */
function withoutHand(captions: readonly Caption[], placed: readonly Caption[]): Caption[] {
  const ids = new Set(placed.map((caption) => caption.captionId));
  return captions.map((caption) => {
    if (!caption.hand || ids.has(caption.captionId)) return caption;
    const { hand, ...rest } = caption;
    return rest;
  });
}

/** The earlier lines that followed their words, and those among them that the user hid or cut out. */
interface SpokenLines {
  byFirstWord: Map<number, WordCaption>;
  hidden: WordCaption[];
  excluded: WordCaption[];
  all: WordCaption[];
  /** Each part of a split cut gets its share of the text that the user wrote, and the whole translation. */
  divided: WordCaption[];
  /** Lines that go on with whatever is left of their words. */
  retimed: WordCaption[];
}

const hasWordsIn = ({ wordStart, wordEnd }: WordCaption, { from, to }: WordRange) =>
  wordEnd >= from && wordStart <= to;

/** A line whose words have left the cut. The user's text stays where it was, as a line with times of its own. */
function heldInPlace({ cues, ...caption }: WordCaption, { sourceStart }: CutRange): Caption {
  const hand = {
    from: roundSeconds(sourceStart + caption.fromSeconds),
    to: roundSeconds(sourceStart + caption.toSeconds),
  };
  return { ...caption, hand, wordStart: null, wordEnd: null };
}

/** Collects the earlier lines that have words in the range. */
function spokenLines(
  captions: readonly Caption[],
  range: WordRange,
  isPart: boolean,
  isRetimed: boolean,
): SpokenLines {
  const lines = captions.filter(
    (caption): caption is WordCaption => hasWords(caption) && !caption.hand && hasWordsIn(caption, range),
  );
  return {
    byFirstWord: new Map(lines.map((line) => [line.wordStart, line])),
    hidden: lines.filter((line) => line.hidden),
    excluded: lines.filter((line) => line.excluded),
    all: lines,
    divided: isPart ? lines : [],
    retimed: isRetimed ? lines : [],
  };
}

type WrittenWords = Pick<WordCaption, 'text' | 'wordStart' | 'wordEnd'>;

/** What is left of the user's text without words that it has as they were said: of 수업은 4만 원, 4만 원 is left. */
function restOfText(
  { text, wordStart, wordEnd }: WrittenWords,
  words: readonly TranscriptWord[],
  { from, to }: WordRange,
): string | null {
  const before = from > wordStart ? `${textOfWords(words, { from: wordStart, to: from - 1 })} ` : '';
  const after = to < wordEnd ? ` ${textOfWords(words, { from: to + 1, to: wordEnd })}` : '';
  const isLeft =
    text.startsWith(before) && text.endsWith(after) && text.length > before.length + after.length;
  return isLeft ? text.slice(before.length, text.length - after.length) : null;
}

/**
 * The part of the user's text that belongs to some of the line's words; null when the text is too short to be divided.
 */
function shareOfText(
  { text, wordStart, wordEnd }: WrittenWords,
  words: readonly TranscriptWord[],
  { from, to }: WordRange,
): string | null {
  const own = text.split(/\s+/).filter(Boolean);
  const heard = words.slice(wordStart, wordEnd + 1).map((word) => word.text);
  const { head, old, next } = changedWords(heard, own);
  const placeOf = (word: number) => {
    const at = word - wordStart - head;
    if (at <= 0) return head + at;
    if (at >= old.length) return head + next.length + at - old.length;
    return head + Math.round((next.length * at) / old.length);
  };
  const [first, end] = [placeOf(from), placeOf(to + 1)];
  const isForAll = first < end && (first > 0 || from === wordStart) && (end < own.length || to === wordEnd);
  return isForAll ? own.slice(first, end).join(' ') : null;
}

/** What some words of a sentence say, with the figures that the user has corrected. */
export function saidIn(
  sentence: TranscriptSentence,
  words: readonly TranscriptWord[],
  range: WordRange,
): string {
  const corrected = sentence.corrected
    ? (restOfText(sentence, words, range) ?? shareOfText(sentence, words, range))
    : null;
  return corrected ?? textOfWords(words, range);
}

function wordLines(
  { sentences, words }: Transcript,
  cut: CaptionedCut,
  heard: WordRange,
  earlier: SpokenLines,
  byHand: readonly Caption[],
): Caption[] {
  const lines: Caption[] = [];
  const taken = byHand.filter(hasWords);
  const first = firstIndex(sentences, (sentence) => sentence.wordEnd >= heard.from);
  for (let place = first; place < sentences.length; place++) {
    const sentence = sentences[place]!;
    if (sentence.wordStart > heard.to) break;
    const range = {
      from: Math.max(sentence.wordStart, heard.from),
      to: Math.min(sentence.wordEnd, heard.to),
    };
    for (const free of rangesWithout(range, taken))
      lines.push(wordLine(words, cut, free, saidIn(sentence, words, free), earlier));
  }
  return lines;
}

/** The parts of a word range that none of the given lines covers. */
function rangesWithout(range: WordRange, lines: readonly WordCaption[]): WordRange[] {
  let free = [range];
  for (const { wordStart, wordEnd } of lines) {
    free = free
      .flatMap(({ from, to }) => [
        { from, to: Math.min(to, wordStart - 1) },
        { from: Math.max(from, wordEnd + 1), to },
      ])
      .filter(({ from, to }) => from <= to);
  }
  return free;
}

function wordLine(
  words: readonly TranscriptWord[],
  cut: CaptionedCut,
  range: WordRange,
  said: string,
  earlier: SpokenLines,
): Caption {
  const length = roundSeconds(cut.sourceEnd - cut.sourceStart);
  const at = (time: SourceSeconds) => roundSeconds(clamp(time - cut.sourceStart, 0, length));
  const start = Math.min(at(words[range.from]!.start), length - SHORTEST_LINE_SECONDS);
  const fromSeconds = roundSeconds(start);
  const toSeconds = Math.max(at(words[range.to]!.end), roundSeconds(fromSeconds + SHORTEST_LINE_SECONDS));
  const line: Caption = {
    captionId: `${cut.id}-w${range.from}`,
    text: said,
    fromSeconds,
    toSeconds,
    wordStart: range.from,
    wordEnd: range.to,
  };
  const before = earlier.byFirstWord.get(range.from);
  if (before?.wordEnd === range.to) return carried(line, before);
  const same = earlier.retimed.find((other) => hasWordsIn(other, range));
  if (same) return carried(line, { ...same, wordStart: range.from, wordEnd: range.to });
  // The line has other words than before. It stays hidden or cut out only when all of its words were.
  if (rangesWithout(range, earlier.hidden).length === 0) line.hidden = true;
  if (rangesWithout(range, earlier.excluded).length === 0) line.excluded = true;
  const isAround = (own: WordCaption) => own.wordStart <= range.from && range.to <= own.wordEnd;
  const [own, whole] = [earlier.all.find(isAround), earlier.divided.find(isAround)];
  if (whole?.translation) line.translation = { whole: whole.text, ...whole.translation };
  const text =
    own?.editedByUser && (restOfText(own, words, range) ?? (whole ? shareOfText(whole, words, range) : null));
  return text && text !== line.text ? { ...line, text, editedByUser: true } : line;
}

/** The new line with the user's changes to the earlier one. Returns the earlier record when nothing changed. */
function carried(line: Caption, before: Caption): Caption {
  const { fromSeconds, toSeconds } = line;
  // The earlier id stays when it begins with this line's id: `withUniqueIds` may have added a number.
  const captionId = before.captionId.startsWith(line.captionId) ? before.captionId : line.captionId;
  const text = before.editedByUser ? before.text : line.text;
  const stays = fromSeconds === before.fromSeconds && toSeconds === before.toSeconds;
  if (stays && captionId === before.captionId && text === before.text) return before;
  const kept: Caption = { ...before, captionId, fromSeconds, toSeconds, text };
  if (text !== before.text) delete kept.translation;
  if (!before.cues) return kept;
  if (text === before.text) kept.cues = stretchedCues(before.cues, before, line);
  else delete kept.cues;
  return kept;
}

/** Scales the hand-made pieces of a line to its new length. */
function stretchedCues(
  cues: Cue[],
  from: Pick<Caption, 'fromSeconds' | 'toSeconds'>,
  to: Pick<Caption, 'fromSeconds' | 'toSeconds'>,
): Cue[] {
  const before = roundSeconds(from.toSeconds - from.fromSeconds);
  const after = roundSeconds(to.toSeconds - to.fromSeconds);
  if (before === after || before <= 0) return cues;
  const at = (time: number) => roundSeconds((time * after) / before);
  return cues.map((cue) => ({ ...cue, from: at(cue.from), to: at(cue.to) }));
}

/**
 * Makes the caption ids of a clip unique. Two lines can share an id when a hand-timed line left its cut or was copied
 * with it. Hand-timed lines keep their ids, and the others get a number.
 */
export function withUniqueIds(segments: Segment[]): Segment[] {
  if (!segments.some((segment) => segment.captions.some((caption) => caption.hand))) return segments;
  const captions = segments.flatMap((segment) => segment.captions);
  if (new Set(captions.map((caption) => caption.captionId)).size === captions.length) return segments;
  const ids = captions.map((caption) => caption.captionId);
  const taken = new Set<string>();
  const places = [...captions.keys()];
  const byHandFirst = [
    ...places.filter((place) => captions[place]!.hand),
    ...places.filter((place) => !captions[place]!.hand),
  ];
  for (const place of byHandFirst) {
    const own = ids[place]!;
    for (let number = 2; taken.has(ids[place]!); number++) ids[place] = `${own}-${number}`;
    taken.add(ids[place]!);
  }
  let place = 0;
  return segments.map((segment) => ({
    ...segment,
    captions: segment.captions.map((caption) => {
      const captionId = ids[place++]!;
      return captionId === caption.captionId ? caption : { ...caption, captionId };
    }),
  }));
}
