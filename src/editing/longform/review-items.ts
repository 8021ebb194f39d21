// Lists what the user should still check in a long cut: things to cut out, and texts to add to the picture.
import type { SourceSeconds } from '#shared/clocks.ts';
import { lettersOf } from '#shared/letters.ts';
import { hasWords, textOfWords } from '#shared/project/captions/caption-builder.ts';
import { type CutSpan, cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Clip, Transcript, TranscriptWord } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { numberPhrases } from '../layers/number-phrases.ts';
import type { ReviewText } from '../layers/review-layers.ts';
import { shownChapters } from '../script/caption-lines.ts';
import { speechSafeDeletion } from '../script/safe-deletion.ts';
import type { SourceStretch } from '../script/script-cuts.ts';
import { isFiller } from '../script/speech.ts';
import { REVIEW_PAUSE } from './ko-longform.ts';

const LONG_PAUSE_SECONDS = 2;
const PAUSE_SIDE_SECONDS = 0.25;
const MIN_RETAKE_LETTERS = 5;
/** Numbers closer together than this would crowd the picture. */
const POINT_SPACING_SECONDS = 15;
const CHAPTER_SHOW_SECONDS = 4;

interface ReviewEdit {
  key: string;
  /** `repeat` is a word said twice. `retake` is a sentence that the speaker starts again. */
  kind: 'filler' | 'repeat' | 'retake' | 'pause';
  at: SourceSeconds;
  text: string;
  /** The stretch that would be cut out. */
  range: SourceStretch;
}

export type ReviewItem = ReviewEdit | (ReviewText & { key: string });

export const isReviewEdit = (item: ReviewItem): item is ReviewEdit => 'range' in item;

const keyOf = (kind: string, from: number, to: number) => `${kind}:${from.toFixed(2)}-${to.toFixed(2)}`;

const editOf = (kind: ReviewEdit['kind'], text: string, from: number, to: number): ReviewEdit => ({
  key: keyOf(kind, from, to),
  kind,
  at: from,
  text,
  range: { from, to },
});

const within = <Item extends { start: number }>(
  items: readonly Item[],
  { sourceStart, sourceEnd }: CutSpan,
) =>
  items.slice(
    firstIndex(items, ({ start }) => start >= sourceStart),
    firstIndex(items, ({ start }) => start >= sourceEnd),
  );

function wordEdits(said: readonly TranscriptWord[], offersFillers: boolean, language: string): ReviewEdit[] {
  return said.flatMap(({ text, start, end }, place) => {
    const next = said[place + 1];
    if (isFiller(text, language)) {
      return offersFillers ? editOf('filler', next ? `${text} ${next.text}` : text, start, end) : [];
    }
    if (!next) return [];
    if (next.start - end >= LONG_PAUSE_SECONDS) {
      return editOf(
        'pause',
        REVIEW_PAUSE(next.start - end),
        end + PAUSE_SIDE_SECONDS,
        next.start - PAUSE_SIDE_SECONDS,
      );
    }
    const isRepeated = lettersOf(text) !== '' && lettersOf(text) === lettersOf(next.text);
    return isRepeated ? editOf('repeat', `${text} ${next.text}`, start, next.start) : [];
  });
}

function retakes({ sentences }: Transcript): ReviewEdit[] {
  return sentences.flatMap(({ text, start, end }, place) => {
    const letters = lettersOf(text);
    const isBegunAgain =
      letters.length >= MIN_RETAKE_LETTERS && lettersOf(sentences[place + 1]?.text ?? '').startsWith(letters);
    return isBegunAgain ? editOf('retake', text, start, end) : [];
  });
}

function points(said: readonly TranscriptWord[]): ReviewItem[] {
  let free = Number.NEGATIVE_INFINITY;
  return numberPhrases(said).flatMap(({ text, start, end }) => {
    if (start < free) return [];
    free = start + POINT_SPACING_SECONDS;
    return { key: keyOf('point', start, end), kind: 'point' as const, at: start, text };
  });
}

/** Leaves out the words of lines that say something else by now, such as another price. */
function stillShown(said: readonly TranscriptWord[], { segments }: Clip, words: readonly TranscriptWord[]) {
  const rewritten = segments
    .flatMap(({ captions }) => captions.filter(hasWords))
    .filter(({ text, wordStart: from, wordEnd: to }) => text !== textOfWords(words, { from, to }));
  return said.filter(({ index }) =>
    rewritten.every(({ wordStart, wordEnd }) => index < wordStart || index > wordEnd),
  );
}

/**
 * Returns the open items in order of time. Leaves out what the user has already decided, and edits that would remove
 * other words.
 */
export function reviewItems(clip: Clip, transcript: Transcript): ReviewItem[] {
  const { words, language } = transcript;
  const { fillers = true, numbers = true, chapters = true } = clip.plan?.suggest ?? {};
  const cuts = cutSpans(clip).filter((_, place) => !clip.segments[place]!.coldOpen);
  const said = cuts.map((cut) => within(words, cut));
  const edits = [...said.flatMap((own) => wordEdits(own, fillers, language)), ...retakes(transcript)];
  const headings = shownChapters(clip).map(
    ({ key, title, start }): ReviewItem => ({
      key,
      kind: 'chapter',
      at: start,
      text: title,
      show: CHAPTER_SHOW_SECONDS,
    }),
  );
  const items = [
    ...(chapters ? headings : []),
    ...edits.filter(({ range }) => speechSafeDeletion(clip.id, cuts, range, words, () => '')),
    ...(numbers
      ? points(stillShown(said.flat(), clip, words).sort((one, other) => one.start - other.start))
      : []),
  ];
  const dealtWith = new Set(clip.reviewSkip);
  return items
    .filter(({ key }) => !dealtWith.has(key) && dealtWith.add(key))
    .sort((one, other) => one.at - other.at);
}
