// The rows of a clip's script in playing order, one for each sentence. Omitted words are shown struck out at their
// place; long omitted parts are folded.

import { coveredStretches, type ScriptGap } from '#editing/script/script-cuts.ts';
import { tidy } from '#editing/script/speech.ts';
import { changedWords } from '#shared/changed-words.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { hasWords, saidIn, wordsBetween } from '#shared/project/captions/caption-builder.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type {
  Caption,
  Clip,
  Segment,
  Transcript,
  TranscriptWord,
  WordRange,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { playedLines } from '#ui/editor/lines/played-lines.ts';

/** Up to this many consecutive omitted sentences are shown without folding. */
const SHOWN_OUT = 8;

/** A word that can be selected, or several whose text no longer matches what was heard. */
interface ScriptToken {
  text: string;
  /** The words in the transcript; null for a line that the user has added. */
  words: WordRange | null;
}

export interface SaidPart {
  kind: 'said';
  caption: Caption;
  cut: Segment;
  /** The number of the first token, counted through the whole script. */
  first: number;
  count: number;
}

export interface OutPart {
  kind: 'out';
  text: string;
  words: WordRange;
  gap: ScriptGap;
}

export interface ScriptLine {
  kind: 'line';
  key: string;
  /** When the row begins to play; null when all of it is omitted. */
  at: PlayedSeconds | null;
  parts: (SaidPart | OutPart)[];
}

/** A range of hidden sentences, including both ends. */
export interface ScriptFold {
  kind: 'fold';
  key: string;
  from: number;
  to: number;
  place: 'before' | 'between' | 'after';
}

export type ScriptRow = ScriptLine | ScriptFold;

// ── Words to pick ───────────────────────────────────────────────────────────────────────────────────────

/** Words that were corrected to more or fewer ones are one token: 4만 원이에요 where 3만 5천 원이에요 was heard. */
export function tokensOf(
  { caption }: Pick<SaidPart, 'caption'>,
  transcript: Transcript | undefined,
): ScriptToken[] {
  if (!transcript || !hasWords(caption)) return [{ text: caption.text, words: null }];
  const { wordStart, wordEnd } = caption;
  const heard = transcript.words.slice(wordStart, wordEnd + 1).map(({ text }) => text);
  const own = tidy(caption.text).split(' ');
  const oneByOne = (words: readonly string[], first: number) =>
    words.map((text, place) => ({ text, words: { from: first + place, to: first + place } }));
  if (own.length === heard.length) return oneByOne(own, wordStart);
  // A word that was corrected to two, such as 안 돼요, is still one.
  if (tidy(heard.join(' ')) === own.join(' ')) return oneByOne(heard, wordStart);
  const { head, tail, old, next } = changedWords(heard, own);
  if (!old.length || !next.length) return [{ text: caption.text, words: { from: wordStart, to: wordEnd } }];
  return [
    ...oneByOne(own.slice(0, head), wordStart),
    { text: next.join(' '), words: { from: wordStart + head, to: wordEnd - tail } },
    ...oneByOne(own.slice(own.length - tail), wordEnd - tail + 1),
  ];
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────

/** The sentences of a clip's script that the user has seen, including both ends. */
interface ScriptView {
  /** From the first to the last sentence that the clip has contained since it was opened. */
  reach: WordRange | null;
  /** Whether an omitted sentence is shown anyway. */
  isOpen: (sentence: number) => boolean;
}

export function scriptRows(
  clip: Clip,
  transcript: Transcript | undefined,
  { reach, isOpen }: ScriptView,
): ScriptRow[] {
  const { words = [], sentences = [] } = transcript ?? {};
  const rows: ScriptRow[] = [];
  let last: { line: ScriptLine; sentence: number; word: number } | null = null;

  const sentenceOf = (word: number) => firstIndex(sentences, ({ wordEnd }) => wordEnd >= word);
  /** A part that directly continues the previous row belongs to the same sentence, so it joins that row. */
  const add = (part: SaidPart | OutPart, range: WordRange | null, at: PlayedSeconds | null) => {
    const sentence = range ? sentenceOf(range.from) : -1;
    if (range && last?.sentence === sentence && last.word + 1 === range.from) {
      last.line.parts.push(part);
      last.line.at ??= at;
      last.word = range.to;
      return;
    }
    const key = part.kind === 'said' ? part.caption.captionId : `out-${part.words.from}`;
    const line: ScriptLine = { kind: 'line', key, at, parts: [part] };
    rows.push(line);
    last = range && { line, sentence, word: range.to };
  };

  const addGap = (gap: ScriptGap | undefined) => {
    if (!gap) return;
    const from = sentenceOf(gap.words.from);
    const to = Math.min(sentenceOf(gap.words.to), sentences.length - 1);
    const inner = gap.before !== null && gap.after !== null;
    const seen = inner
      ? { from, to }
      : reach && { from: Math.max(from, reach.from), to: Math.min(to, reach.to) };
    const isShort = seen !== null && seen.to - seen.from < SHOWN_OUT;
    for (let place = from; place <= to; place++) {
      const sentence = sentences[place]!;
      const { wordStart, wordEnd } = sentence;
      const own = { from: Math.max(wordStart, gap.words.from), to: Math.min(wordEnd, gap.words.to) };
      const isPart = own.from > wordStart || own.to < wordEnd;
      if (isPart || isOpen(place) || (isShort && seen.from <= place && place <= seen.to)) {
        add({ kind: 'out', text: saidIn(sentence, words, own), words: own, gap }, own, null);
        continue;
      }
      last = null;
      const before = rows.at(-1);
      if (before?.kind === 'fold' && before.to === place - 1) before.to = place;
      else {
        const side = inner ? 'between' : gap.after ? 'before' : 'after';
        rows.push({ kind: 'fold', key: `fold-${place}`, from: place, to: place, place: side });
      }
    }
  };

  const gaps = new Map(gapsOf(clip, words).map((gap) => [gap.before?.id, gap]));
  addGap(gaps.get(undefined));
  let tokens = 0;
  let place = 0;
  const lines = playedLines(clip);
  for (const cut of clip.segments) {
    for (; lines[place]?.cut === cut; place++) {
      const { caption, from } = lines[place]!;
      const count = tokensOf({ caption }, transcript).length;
      const range = hasWords(caption) ? { from: caption.wordStart, to: caption.wordEnd } : null;
      add({ kind: 'said', caption, cut, first: tokens, count }, range, from);
      tokens += count;
    }
    addGap(gaps.get(cut.id));
  }
  return rows;
}

/** Returns the parts of the source that the clip omits, with their words. */
function gapsOf(clip: Clip, words: readonly TranscriptWord[]): ScriptGap[] {
  const cuts = new Map(clip.segments.map((cut) => [cut.id, cut]));
  const covered = coveredStretches(cutSpans(clip));
  return [...covered, null].flatMap((next, place) => {
    const earlier = covered[place - 1];
    const from = earlier?.to ?? 0;
    const to = next?.from ?? Number.POSITIVE_INFINITY;
    const said = wordsBetween(words, from, to);
    if (!said) return [];
    const before = earlier?.cuts.find(({ sourceEnd }) => sourceEnd === from);
    const after = next?.cuts[0];
    return {
      from,
      to,
      words: said,
      before: cuts.get(before?.id ?? '') ?? null,
      after: cuts.get(after?.id ?? '') ?? null,
    };
  });
}

/** Extends the range of known sentences by those that the clip contains now. */
export function grownReach(
  clip: Clip,
  transcript: Transcript | undefined,
  earlier: WordRange | null,
): WordRange | null {
  const held = clip.segments.flatMap(({ captions }) => [captions[0], captions.at(-1)]).filter(isSpoken);
  if (!transcript || held.length === 0) return earlier;
  const sentenceOf = (word: number) => firstIndex(transcript.sentences, ({ wordEnd }) => wordEnd >= word);
  const from = sentenceOf(Math.min(...held.map((line) => line.wordStart)));
  const to = sentenceOf(Math.max(...held.map((line) => line.wordEnd)));
  if (earlier && earlier.from <= from && earlier.to >= to) return earlier;
  return { from: Math.min(from, earlier?.from ?? from), to: Math.max(to, earlier?.to ?? to) };
}

const isSpoken = (line: Caption | undefined) => line !== undefined && hasWords(line);
