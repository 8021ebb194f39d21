// The caption lines of a cut: one for each sentence that is heard in it, cut to its words. What the user made of a
// line (its text, pieces, translation, and whether it shows) stays as long as the line keeps its words.
import type { SourceSeconds } from '../clocks.ts';
import { clamp } from '../numbers.ts';
import { firstIndex } from '../sorted.ts';
import { type CutRange, handCaptionsIn } from './hand-captions.ts';
import {
  type Caption,
  type Cue,
  roundSeconds,
  type Segment,
  type Transcript,
  type TranscriptWord,
  type WordRange,
} from './project-types.ts';

/** Some words come without a length. */
const SHORTEST_LINE_SECONDS = 0.1;

type CaptionedCut = CutRange & { id: string };
type WordCaption = Caption & { wordStart: number; wordEnd: number };

/** The words of which most is heard between two moments; null when there are none. */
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
  // Without lists in between: it runs for every line of a cut at each move of its front edge.
  let text = '';
  for (let at = Math.max(0, from); at <= to && at < words.length; at++)
    text += at > from ? ` ${words[at]!.text}` : words[at]!.text;
  return text;
}

export function hasWords(caption: Caption): caption is WordCaption {
  return caption.wordStart !== null && caption.wordEnd !== null;
}

/**
 * The lines of a cut that ends earlier than it did. Those that end well before are the same as ever, which matters in a
 * cut of two hours from which two thousand pauses go.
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
  /** The cut is a part of one that was split, and the other part has the rest of its words. */
  isPart?: boolean;
}

/** The lines of a cut, from the transcript and from the lines it had before. */
export function buildCaptions(
  transcript: Transcript | undefined,
  cut: CaptionedCut,
  earlier: readonly Caption[] = [],
  { isPart = false }: LineOptions = {},
  firstWord = 0,
): Caption[] {
  const heard = transcript && wordsBetween(transcript.words, cut.sourceStart, cut.sourceEnd);
  const range = { from: Math.max(heard?.from ?? 0, firstWord), to: heard?.to ?? -1 };
  const placedByHand = earlier.filter((caption) => caption.hand);
  let spoken = spokenLines(earlier, range, isPart);
  const linesBeside = (byHand: readonly Caption[]) =>
    transcript && range.from <= range.to ? wordLines(transcript, cut, range, spoken, byHand) : [];
  let lines = linesBeside(placedByHand);
  let byHand = handCaptionsIn(placedByHand, cut, lines);
  // A hand-timed line stands for its words. Where it has no place any more, it follows them again.
  for (let kept = placedByHand.length; byHand.length < kept; ) {
    kept = byHand.length;
    spoken = spokenLines(withoutHand(earlier, byHand), range, isPart);
    lines = linesBeside(byHand);
    byHand = handCaptionsIn(byHand, cut, lines);
  }
  const captions =
    byHand.length === 0
      ? lines
      : [...lines, ...byHand].sort((one, other) => one.fromSeconds - other.fromSeconds);
  const unchanged =
    captions.length === earlier.length && captions.every((caption, place) => caption === earlier[place]);
  return unchanged ? (earlier as Caption[]) : captions;
}

/** The lines with the times of those taken away that have no place at them. */
function withoutHand(captions: readonly Caption[], placed: readonly Caption[]): Caption[] {
  const ids = new Set(placed.map((caption) => caption.captionId));
  return captions.map((caption) => {
    if (!caption.hand || ids.has(caption.captionId)) return caption;
    const { hand, ...rest } = caption;
    return rest;
  });
}

/** The lines that followed their words, and those of them that the user hid or cut out. */
interface SpokenLines {
  byFirstWord: Map<number, WordCaption>;
  hidden: WordCaption[];
  excluded: WordCaption[];
  /** Those whose texts are divided among the parts of a cut. */
  divided: WordCaption[];
}

/** Those with words in a range: a part of a long cut takes over only its own. */
function spokenLines(captions: readonly Caption[], { from, to }: WordRange, isPart: boolean): SpokenLines {
  const lines = captions.filter(
    (caption): caption is WordCaption =>
      hasWords(caption) && !caption.hand && caption.wordEnd >= from && caption.wordStart <= to,
  );
  return {
    byFirstWord: new Map(lines.map((line) => [line.wordStart, line])),
    hidden: lines.filter((line) => line.hidden),
    excluded: lines.filter((line) => line.excluded),
    divided: isPart ? lines.filter((line) => line.editedByUser) : [],
  };
}

/** The share that some words have of what the user wrote for a line; null where it is too short to be divided. */
function shareOfText({ text, wordStart, wordEnd }: WordCaption, { from, to }: WordRange): string | null {
  const own = text.split(/\s+/).filter(Boolean);
  const placeOf = (word: number) => Math.round((own.length * (word - wordStart)) / (wordEnd + 1 - wordStart));
  const [first, next] = [placeOf(from), placeOf(to + 1)];
  const isForAll = first < next && (first > 0 || from === wordStart) && (next < own.length || to === wordEnd);
  return isForAll ? own.slice(first, next).join(' ') : null;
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
    for (const free of rangesWithout(range, taken)) lines.push(wordLine(words, cut, free, earlier));
  }
  return lines;
}

/** What is left of a range of words beside those of the given lines. */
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
  earlier: SpokenLines,
): Caption {
  const length = roundSeconds(cut.sourceEnd - cut.sourceStart);
  const at = (time: SourceSeconds) => roundSeconds(clamp(time - cut.sourceStart, 0, length));
  const start = Math.min(at(words[range.from]!.start), length - SHORTEST_LINE_SECONDS);
  const fromSeconds = roundSeconds(start);
  const toSeconds = Math.max(at(words[range.to]!.end), roundSeconds(fromSeconds + SHORTEST_LINE_SECONDS));
  const line: Caption = {
    captionId: `${cut.id}-w${range.from}`,
    text: textOfWords(words, range),
    fromSeconds,
    toSeconds,
    wordStart: range.from,
    wordEnd: range.to,
  };
  const before = earlier.byFirstWord.get(range.from);
  if (before?.wordEnd === range.to) return carried(line, before);
  // Other words than before: the line is hidden or cut out only when all of them were.
  if (rangesWithout(range, earlier.hidden).length === 0) line.hidden = true;
  if (rangesWithout(range, earlier.excluded).length === 0) line.excluded = true;
  const whole = earlier.divided.find((own) => own.wordStart <= range.from && range.to <= own.wordEnd);
  const text = whole && shareOfText(whole, range);
  return text && text !== line.text ? { ...line, text, editedByUser: true } : line;
}

/** The line as the user left it; the very record when nothing about it changed. */
function carried(line: Caption, before: Caption): Caption {
  const { fromSeconds, toSeconds } = line;
  // Of the same cut, perhaps with a number behind it that `withUniqueIds` gave it.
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

/** Pieces made by hand keep their share of a line whose length changed. */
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
 * No two lines of a clip may share an id. They would where a line at hand-set times has left its cut, or has been
 * copied with it. Such a line is the user's, so it keeps its id before others do.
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
