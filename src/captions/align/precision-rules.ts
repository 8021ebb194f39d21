// Applies aligned word times to a render. Cues can only start later, and cuts can only become shorter.
import { looseNumber, roundTo } from '#shared/numbers.ts';
import type { CutCaption, RenderCaption } from '#shared/render/caption-types.ts';
import type { PrecisionWord } from '#shared/render/render-payload.ts';
import type { PlanSegment, PrecisionCutAdjustment } from '#shared/render/render-types.ts';
import { shiftCaptionWords } from '#timing/segment-trim.ts';
import { normalizeWord } from './caption-align-core.ts';

/**
 * Limits for moving a cue. Values exactly on a limit pass, so a shift of 0.5 seconds is enough.
 */
const RULE = { minShiftSeconds: 0.5, minConfidence: 0.6, minRemainingSeconds: 0.5 } as const;
/**
 * Limits for moving the edges of a cut. The lead and tail are the sound kept before the first word
 * and after the last one.
 */
const CUT_RULE = {
  leadSeconds: 0.15,
  tailSeconds: 0.25,
  minShiftSeconds: 0.2,
  maxShiftSeconds: 3,
  minConfidence: 0.6,
  maxWordSeconds: 1.5,
} as const;
/** The least that remains of a cut, and of its first caption. */
const MIN_LEFT_SECONDS = 0.5;

interface Decision {
  start: number;
  applied: boolean;
  reason: string;
}

/**
 * Rounding comes before the comparisons because floating-point noise would otherwise decide cases
 * on a limit: 2.3 - 1.8 computes to slightly less than 0.5.
 */
const r3 = (seconds: number) => roundTo(seconds, 3);
/**
 * Trimming keeps a leading space from adding an empty first word, which would move every position
 * by one. Blank text still gives one empty string, never an empty list.
 */
const wordsOf = (text: string) => text.trim().split(/\s+/);
const kept = (start: number, reason: string): Decision => ({ start, applied: false, reason });

/**
 * Finds the aligned word by its caption and its position there. A word that was retyped never gets the time of its
 * neighbour.
 */
export function pickAlignedWordById(
  words: readonly PrecisionWord[],
  { captionId, wordIndex, text }: { captionId?: string | null; wordIndex: number; text: string },
): PrecisionWord | null {
  if (!captionId || !Number.isInteger(wordIndex)) return null;
  const word = words.find((each) => each.captionId === captionId && each.wordIndex === wordIndex);
  // The position alone isn't enough: after an edit it can hold another word, so the texts must
  // also agree once normalized.
  return word && normalizeWord(word.text) === normalizeWord(text) ? word : null;
}

function isPartlyAligned({ alignedChars }: PrecisionWord): boolean {
  // A word without this count isn't held back by it. With one, "1/2" is partial and "1/1" is
  // complete.
  if (!alignedChars) return false;
  const [aligned, all] = alignedChars.split('/');
  return Number(aligned) !== Number(all);
}

/**
 * Expects the word's start on the same clock as the cue. The checks run in a fixed order, and the
 * first that fails gives the reason, so reordering them changes what is reported for a word with
 * several problems.
 */
function decidePrecisionStart(aStart: number, aEnd: number, word: PrecisionWord): Decision {
  if (word.unknownChars) return kept(aStart, 'unknown-chars');
  if (isPartlyAligned(word)) return kept(aStart, 'partial-alignment');
  const shift = r3(word.start - aStart);
  if (shift < RULE.minShiftSeconds) return kept(aStart, shift < 0 ? 'earlier-than-a' : 'small-shift');
  // Written as a negated `>=` so that a confidence of NaN is refused too. A missing one counts as
  // 0.
  if (!((word.confidence ?? 0) >= RULE.minConfidence)) return kept(aStart, 'low-confidence');
  if (r3(aEnd - word.start) < RULE.minRemainingSeconds) return kept(aStart, 'too-little-remaining');
  return { start: r3(word.start), applied: true, reason: 'applied' };
}

/** Moves a cue's start to its first word when it would appear clearly too early. Times are seconds of the film. */
export function applyPrecisionToCue(cue: {
  cueStart: number;
  cueEnd: number;
  cueText: string;
  caption: Partial<RenderCaption>;
  precisionWords: readonly PrecisionWord[];
  /** The position of the cue's first word in its caption line. */
  firstWordIndex: number;
}): Decision {
  const { cueStart, cueEnd, caption, precisionWords } = cue;
  if (precisionWords.length === 0) return kept(cueStart, 'no-precision');
  // The distance between the two clocks: a caption at 0 in the film and at 100 in the source gives
  // 100.
  const toSource = looseNumber(caption.sourceStartSeconds) - looseNumber(caption.startSeconds);
  if (!Number.isFinite(toSource)) return kept(cueStart, 'no-source-time');
  const [text] = wordsOf(cue.cueText);
  if (!text) return kept(cueStart, 'no-text');
  const word = pickAlignedWordById(precisionWords, {
    captionId: caption.id,
    wordIndex: cue.firstWordIndex,
    text,
  });
  if (!word) return kept(cueStart, 'no-alignment');
  // Only the start of this copy is moved to film time. Its `end` stays in source time, which does
  // no harm because the decision takes the cue's end instead.
  return decidePrecisionStart(cueStart, cueEnd, { ...word, start: word.start - toSource });
}

/**
 * Also narrows the type, so that callers can calculate with `end`. A null word fails the first
 * check.
 */
function isTrustworthyWord(word: PrecisionWord | null): word is PrecisionWord & { end: number } {
  if (word?.end === undefined || word.unknownChars || isPartlyAligned(word)) return false;
  return (word.confidence ?? 0) >= CUT_RULE.minConfidence;
}

/**
 * The seconds count inward, so a target outside the present edge is negative and fails the lower
 * limit.
 */
const isWorthMoving = (seconds: number) =>
  r3(seconds) >= CUT_RULE.minShiftSeconds && r3(seconds) <= CUT_RULE.maxShiftSeconds;

/**
 * Returns the very same object when nothing moves. The caller compares identities to decide
 * whether to report a change.
 */
function tightened(cut: PlanSegment, words: readonly PrecisionWord[]): PlanSegment {
  // Excluded captions don't choose the edges, but they stay in the list and are moved with the
  // others below.
  const spoken = cut.captions.filter((_, index) => !cut.excludedCaptionIndexes?.includes(index));
  const [opening, closing] = [spoken[0], spoken.at(-1)];
  if (cut.boundaryEditedByUser || !opening || !closing) return cut;
  const wordAt = ({ id, text }: CutCaption, wordIndex: number) =>
    pickAlignedWordById(words, { captionId: id, wordIndex, text: wordsOf(text)[wordIndex]! });
  const first = wordAt(opening, 0);
  const last = wordAt(closing, wordsOf(closing.text).length - 1);

  let { startSeconds, endSeconds } = cut;
  let openingStart: number | null = null;
  if (isTrustworthyWord(first)) {
    const target = r3(first.start - CUT_RULE.leadSeconds);
    if (isWorthMoving(target - startSeconds) && target < endSeconds - MIN_LEFT_SECONDS) {
      startSeconds = target;
      openingStart = r3(first.start - target);
    }
  }
  // A last word that lasts longer than 1.5 seconds isn't used, since its end decides where the cut
  // stops.
  if (isTrustworthyWord(last) && r3(last.end - last.start) <= CUT_RULE.maxWordSeconds) {
    const target = r3(last.end + CUT_RULE.tailSeconds);
    // Measured against the start that may just have moved, so this step has to follow the one
    // above. Otherwise both edges together could leave less than the minimum.
    if (isWorthMoving(endSeconds - target) && target > startSeconds + MIN_LEFT_SECONDS) endSeconds = target;
  }
  if (startSeconds === cut.startSeconds && endSeconds === cut.endSeconds) return cut;

  // Caption times count from the start of the cut. Taking this off keeps each on the same moment
  // of sound.
  const delta = startSeconds - cut.startSeconds;
  const durationSeconds = r3(endSeconds - startSeconds);
  // Captions that now lie before the start are kept with zero length instead of removed, because
  // `excludedCaptionIndexes` refers to positions in this list.
  const captions = cut.captions.map((caption) => {
    const carried = r3(caption.startSeconds - delta);
    const end = r3(caption.endSeconds - delta);
    // The opening caption waits for its word, normally 0.15 seconds in, but gives way when little
    // of it would remain: with an end at 0.6 it starts at 0.1.
    const start =
      caption === opening && openingStart !== null
        ? Math.min(openingStart, Math.max(0, r3(end - MIN_LEFT_SECONDS)))
        : Math.max(0, carried);
    const moved = {
      ...caption,
      startSeconds: start,
      endSeconds: Math.min(durationSeconds, Math.max(0, end)),
    };
    // Word times count from their caption's start, so they must make up for any difference between
    // the start it got and the one it would have been carried to. A caption carried to -0.5 and
    // held at 0 has its words moved back by 0.5.
    return shiftCaptionWords(moved, start - carried);
  });
  return { ...cut, startSeconds, endSeconds, durationSeconds, captions };
}

/** Moves the edges of cuts closer to their first and last words. Captions keep their times relative to the sound. */
export function adjustSegmentBoundariesWithPrecision(
  cuts: readonly PlanSegment[],
  precisionWords: readonly PrecisionWord[],
): { segments: PlanSegment[]; changes: PrecisionCutAdjustment[] } {
  const changes: PrecisionCutAdjustment[] = [];
  if (precisionWords.length === 0) return { segments: [...cuts], changes };
  const segments = cuts.map((cut) => {
    const next = tightened(cut, precisionWords);
    if (next !== cut) {
      changes.push({
        segmentId: cut.id,
        startFrom: cut.startSeconds,
        startTo: next.startSeconds,
        endFrom: cut.endSeconds,
        endTo: next.endSeconds,
        reason: 'precision-first-last-word',
      });
    }
    return next;
  });
  return { segments, changes };
}
