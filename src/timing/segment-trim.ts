/**
 * Decides where a cut really begins and ends. Transcript times are later than the speech, so the edges of a cut are
 * moved into the measured pauses before its first and after its last spoken caption. Captions are moved so that they
 * still match the sound. Caption times count from the cut's start, silence times are source seconds.
 */

import { clamp, finiteNumber, roundTo } from '#shared/numbers.ts';
import type { SilenceTrimMode } from '#shared/project/project-types.ts';
import type { LineWord } from '#shared/render/caption-types.ts';
import type { SilenceInterval } from '#shared/render/render-types.ts';
import {
  findSilenceAfter,
  findSilenceAt,
  findSilenceBefore,
  findSpeechOnset,
  pickCutInsideSilence,
  type SilenceMap,
} from './silence-map.ts';

interface SilenceTrimPreset {
  /** Without a silence map: the seconds that are kept before the first caption and after the last one. */
  beforePaddingSeconds: number;
  afterPaddingSeconds: number;
  maxTrimStartSeconds: number;
  maxTrimEndSeconds: number;
  /** How many seconds of the pause remain before the speech, and after it. */
  leadSeconds: number;
  tailSeconds: number;
  maxExpandStartSeconds: number;
  maxExpandEndSeconds: number;
}

export const SILENCE_TRIM_PRESETS: Readonly<Record<'normal' | 'light', Readonly<SilenceTrimPreset>>> = {
  normal: {
    beforePaddingSeconds: 0.25,
    afterPaddingSeconds: 0.4,
    maxTrimStartSeconds: 3.5,
    maxTrimEndSeconds: 3.5,
    leadSeconds: 0.15,
    tailSeconds: 0.3,
    maxExpandStartSeconds: 1.5,
    maxExpandEndSeconds: 1.5,
  },
  light: {
    beforePaddingSeconds: 0.45,
    afterPaddingSeconds: 0.7,
    maxTrimStartSeconds: 2,
    maxTrimEndSeconds: 2.5,
    leadSeconds: 0.28,
    tailSeconds: 0.5,
    maxExpandStartSeconds: 1.2,
    maxExpandEndSeconds: 1.2,
  },
};

/** A caption that began in a pause is moved to this many seconds after the pause. */
const CAPTION_SPEECH_LAG_SECONDS = 0.05;
/** The cut ends at least this long before the next speech begins. */
const TAIL_ONSET_GUARD_SECONDS = 0.05;
/** The most that the start of a piece is moved back. */
const CUE_HEAD_PULL_SECONDS = 0.6;
/** The shortest pause between two sentences. Shorter ones also occur inside words. */
const CUE_SENTENCE_GAP_SECONDS = 0.3;

/**
 * A pause counts as the cut's beginning when it starts at most this long after it, because the map ignores very short
 * sounds.
 */
const HEAD_SPEECH_TOLERANCE_SECONDS = 0.12;
const SILENT_SHARE = 0.8;
const TOUCH_SECONDS = 0.01;
const MIN_TRIMMED_SECONDS = 1;

interface TimedCaption {
  startSeconds: number;
  endSeconds: number;
  /** The user set the times of this caption, and may have placed it in a pause on purpose. */
  hand?: boolean;
  words?: LineWord[];
}

interface TimedCut {
  startSeconds: number;
  durationSeconds: number;
  captions?: readonly TimedCaption[];
}

/** How many seconds a cut may be widened at each end. Undefined means no limit. */
export interface ExpandLimits {
  maxExpandStartSeconds?: number;
  maxExpandEndSeconds?: number;
}

/** How many seconds are removed at each end. A negative value widens the cut. */
interface TrimOffsets {
  trimStartSeconds: number;
  trimEndSeconds: number;
}

interface Range {
  startSeconds: number;
  endSeconds: number;
}

const UNTRIMMED: TrimOffsets = { trimStartSeconds: 0, trimEndSeconds: 0 };

// Compares with a small tolerance, since subtracting source seconds causes rounding errors: a pause from 109 to 109.3
// is slightly shorter than 0.3.
const atLeast = (value: number, limit: number) => value >= limit - 1e-9;
const moreThan = (value: number, limit: number) => value > limit + 1e-9;

const getSilenceTrimOptions = (mode: SilenceTrimMode): Readonly<SilenceTrimPreset> | null =>
  mode === 'off' ? null : SILENCE_TRIM_PRESETS[mode];

/**
 * Two neighbouring cuts each get half of the gap between them, so that they never play the same sound twice. A
 * neighbour from another part of the source sets no limit.
 */
export function getNeighborExpandLimits(
  startSeconds: number,
  endSeconds: number,
  previous?: Range | null,
  next?: Range | null,
): ExpandLimits {
  const start = finiteNumber(startSeconds);
  const end = finiteNumber(endSeconds);
  const previousEnd = finiteNumber(previous?.endSeconds);
  const nextStart = finiteNumber(next?.startSeconds);
  const limits: ExpandLimits = {};
  if (previous && start !== null && previousEnd !== null && !(previous.startSeconds >= start)) {
    limits.maxExpandStartSeconds = Math.max(0, (start - previousEnd) / 2);
  }
  if (next && end !== null && nextStart !== null && !(next.endSeconds <= end)) {
    limits.maxExpandEndSeconds = Math.max(0, (nextStart - end) / 2);
  }
  return limits;
}

function capExpand(allowance: number, limit: number | undefined): number {
  return Math.max(0, Math.min(allowance, finiteNumber(limit) ?? allowance));
}

/**
 * The captions during which there is sound. If none has any, the silence map may be wrong, and all captions are kept.
 */
export function getAudibleCaptions<Caption extends TimedCaption>(
  captions: readonly Caption[] | undefined,
  cutStartSeconds: number,
  silenceMap: SilenceMap,
): readonly Caption[] {
  if (!captions || captions.length === 0 || silenceMap.length === 0) return captions ?? [];
  const audible = captions.filter((caption) => {
    if (caption.hand) return true;
    const start = cutStartSeconds + caption.startSeconds;
    const end = cutStartSeconds + caption.endSeconds;
    if (!(end > start) || !Number.isFinite(end - start)) return false;
    let silent = 0;
    for (const silence of silenceMap) {
      if (silence.startSeconds >= end) break;
      silent += Math.max(0, Math.min(end, silence.endSeconds) - Math.max(start, silence.startSeconds));
    }
    return !atLeast(silent / (end - start), SILENT_SHARE);
  });
  return audible.length > 0 ? audible : captions;
}

/** Moves a caption that begins in a pause to the start of the speech. It never moves one to an earlier time. */
export function easeCaptionsIntoSpeech<Caption extends TimedCaption>(
  captions: readonly Caption[],
  cutStartSeconds: number,
  silenceMap: SilenceMap,
): readonly Caption[] {
  if (captions.length === 0 || silenceMap.length === 0 || !Number.isFinite(cutStartSeconds)) return captions;
  return captions.map((caption, index) => {
    const { startSeconds, endSeconds } = caption;
    if (caption.hand || !Number.isFinite(startSeconds) || !Number.isFinite(endSeconds)) return caption;
    const silence = findSilenceAt(silenceMap, cutStartSeconds + startSeconds);
    if (!silence) return caption;
    const wanted = silence.endSeconds + CAPTION_SPEECH_LAG_SECONDS - cutStartSeconds;
    const nextStart = captions[index + 1]?.startSeconds;
    const ceiling = Math.min(endSeconds - 0.3, Number.isFinite(nextStart) ? nextStart! - 0.2 : Infinity);
    if (!moreThan(wanted, startSeconds + 0.02) || moreThan(wanted, ceiling)) return caption;
    return moveCaptionStart(caption, wanted);
  });
}

/** The earliest start and the latest end of the captions. */
function getCaptionBounds(captions: readonly TimedCaption[] | undefined): Range | null {
  const starts = (captions ?? []).map((caption) => caption.startSeconds).filter(Number.isFinite);
  const ends = (captions ?? []).map((caption) => caption.endSeconds).filter(Number.isFinite);
  if (starts.length === 0 || ends.length === 0) return null;
  return { startSeconds: Math.min(...starts), endSeconds: Math.max(...ends) };
}

/** The pause joined with the pauses that follow it without a gap. */
function joinTouchingSilence(map: SilenceMap, silence: SilenceInterval): SilenceInterval {
  const joined = { ...silence };
  for (const { startSeconds, endSeconds } of map) {
    if (moreThan(startSeconds, joined.endSeconds + TOUCH_SECONDS)) break;
    const touches =
      startSeconds >= joined.startSeconds && atLeast(startSeconds, joined.endSeconds - TOUCH_SECONDS);
    if (touches && endSeconds > joined.endSeconds) joined.endSeconds = endSeconds;
  }
  return joined;
}

/** How much to trim, measured with the silence map. Null when that isn't possible. */
function getMeasuredTrimOffsets(
  cut: TimedCut,
  mode: SilenceTrimMode,
  silenceMap: SilenceMap,
  limits: ExpandLimits = {},
): TrimOffsets | null {
  const preset = getSilenceTrimOptions(mode);
  const { startSeconds: start, durationSeconds: duration } = cut;
  if (!preset || silenceMap.length === 0 || !Number.isFinite(start)) return null;
  if (!(duration > 0) || !Number.isFinite(duration)) return null;
  const audible = getAudibleCaptions(cut.captions, start, silenceMap);
  const bounds = getCaptionBounds(easeCaptionsIntoSpeech(audible, start, silenceMap));
  if (!bounds) return null;

  const end = start + duration;
  // A cut that ends in a pause is widened only within it, because the next words don't belong to the cut.
  const pauseEnd = findSilenceAt(silenceMap, end)?.endSeconds ?? Infinity;
  const endAllowance = Math.min(preset.maxExpandEndSeconds, pauseEnd - TAIL_ONSET_GUARD_SECONDS - end);
  const headRoom = capExpand(preset.maxExpandStartSeconds, limits.maxExpandStartSeconds);
  const tailRoom = capExpand(endAllowance, limits.maxExpandEndSeconds);
  const onset = findSpeechOnset(silenceMap, start + bounds.startSeconds);
  const head = Math.max(0 - start, headTrim(start, onset, headRoom, preset, silenceMap));
  const tail = tailTrim(end, start + bounds.endSeconds, tailRoom, preset, silenceMap);
  if (!atLeast(duration - head - tail, MIN_TRIMMED_SECONDS)) return { ...UNTRIMMED };
  return { trimStartSeconds: head, trimEndSeconds: tail };
}

function headTrim(
  cutStart: number,
  onset: number,
  room: number,
  { leadSeconds, maxTrimStartSeconds }: SilenceTrimPreset,
  map: SilenceMap,
): number {
  const gap = findSilenceBefore(map, onset, maxTrimStartSeconds + room);
  if (!gap) return 0;
  const cutPoint = pickCutInsideSilence(gap, leadSeconds);
  const touchesStart = !moreThan(gap.startSeconds, cutStart + HEAD_SPEECH_TOLERANCE_SECONDS);
  if (cutPoint <= cutStart || touchesStart) {
    const trim = clamp(cutPoint - cutStart, 0 - room, maxTrimStartSeconds);
    return endsInSpeech(map, trim, cutStart + trim) ? 0 : trim;
  }
  // Someone may be speaking between the cut's start and this pause, because transcripts often place the start of a
  // sentence too late. So only a pause in which the cut itself begins is shortened.
  const opening = findSilenceAt(map, cutStart);
  return opening ? clamp(pickCutInsideSilence(opening, leadSeconds) - cutStart, 0, maxTrimStartSeconds) : 0;
}

function tailTrim(
  cutEnd: number,
  lastOffset: number,
  room: number,
  { tailSeconds, maxTrimEndSeconds }: SilenceTrimPreset,
  map: SilenceMap,
): number {
  // Transcripts often stretch the last word of a sentence into the pause after it.
  const holding = findSilenceAt(map, lastOffset);
  const held = holding && joinTouchingSilence(map, holding);
  const gap =
    held && atLeast(held.endSeconds - held.startSeconds, CUE_SENTENCE_GAP_SECONDS)
      ? held
      : findSilenceAfter(map, lastOffset, maxTrimEndSeconds + room);
  if (!gap) return 0;
  const cutPoint = Math.max(
    gap.startSeconds,
    Math.min(gap.endSeconds - TAIL_ONSET_GUARD_SECONDS, gap.startSeconds + tailSeconds),
  );
  const trim = clamp(cutEnd - cutPoint, 0 - room, maxTrimEndSeconds);
  return endsInSpeech(map, trim, cutEnd - trim) ? 0 : trim;
}

/**
 * Whether widening the cut would end inside speech. Such a cut isn't widened, since it would then begin or end in the
 * middle of a word.
 */
const endsInSpeech = (map: SilenceMap, trim: number, edge: number) =>
  trim < 0 && findSilenceAt(map, edge) === null;

/**
 * How much to trim from a cut. It is measured when the source has a silence map, or else estimated from the captions.
 */
export function getCaptionTrimOffsets(
  cut: TimedCut,
  mode: SilenceTrimMode,
  silenceMap: SilenceMap,
  limits: ExpandLimits = {},
): TrimOffsets {
  const measured = getMeasuredTrimOffsets(cut, mode, silenceMap, limits);
  if (measured) return measured;
  const preset = getSilenceTrimOptions(mode);
  const bounds = getCaptionBounds(cut.captions);
  const duration = cut.durationSeconds;
  if (!preset || !bounds || !(duration > 0) || !Number.isFinite(duration)) return { ...UNTRIMMED };
  const head = clamp(bounds.startSeconds - preset.beforePaddingSeconds, 0, preset.maxTrimStartSeconds);
  const tail = clamp(duration - bounds.endSeconds - preset.afterPaddingSeconds, 0, preset.maxTrimEndSeconds);
  if (!atLeast(duration - head - tail, MIN_TRIMMED_SECONDS)) return { ...UNTRIMMED };
  return { trimStartSeconds: head, trimEndSeconds: tail };
}

/** The nearest earlier pause that is long enough to separate two sentences. */
export function findSentenceGapBefore(map: SilenceMap, seconds: number, windowSeconds: number) {
  let nearest: SilenceInterval | null = null;
  for (const silence of map) {
    const { startSeconds, endSeconds } = silence;
    if (startSeconds > seconds) break;
    const near = endSeconds <= seconds + 0.001 && atLeast(endSeconds, seconds - windowSeconds);
    if (near && atLeast(endSeconds - startSeconds, CUE_SENTENCE_GAP_SECONDS - 0.005)) nearest = silence;
  }
  return nearest;
}

/**
 * Moves the starts of caption lines back to the pause before their sentence. A cut with removed lines plays one piece
 * for each remaining line, and a piece with a late start would begin in the middle of a word. Starts never move to a
 * later time.
 */
export function alignCueCutsToSpeech<Caption extends TimedCaption>(
  captions: readonly Caption[],
  cutStartSeconds: number,
  silenceMap: SilenceMap,
): readonly Caption[] {
  if (captions.length === 0 || silenceMap.length === 0 || !Number.isFinite(cutStartSeconds)) return captions;
  return captions.map((caption, index) => {
    const start = caption.startSeconds;
    const at = cutStartSeconds + start;
    if (!Number.isFinite(start) || findSilenceAt(silenceMap, at)) return caption;
    const gap = findSentenceGapBefore(silenceMap, at, CUE_HEAD_PULL_SECONDS);
    if (!gap) return caption;
    // The limit is the start of the previous line. Its end can't be used, because it is wrong whenever this line starts
    // too late.
    const floor = Math.max(0, finiteNumber(captions[index - 1]?.startSeconds) ?? 0);
    const wanted = gap.endSeconds - cutStartSeconds;
    if (!moreThan(wanted, floor) || atLeast(wanted, start - 0.01)) return caption;
    return moveCaptionStart(caption, wanted);
  });
}

function moveCaptionStart<Caption extends TimedCaption>(caption: Caption, startSeconds: number): Caption {
  return { ...shiftCaptionWords(caption, startSeconds - caption.startSeconds), startSeconds };
}

/**
 * Keeps the words of a caption on their sound after the caption's start moved by `shiftSeconds`. Words before the new
 * start get negative times.
 */
export function shiftCaptionWords<Caption extends { words?: LineWord[] }>(
  caption: Caption,
  shiftSeconds: number,
): Caption {
  if (!caption.words || caption.words.length === 0 || shiftSeconds === 0) return caption;
  if (!Number.isFinite(shiftSeconds)) {
    const { words: _lost, ...rest } = caption;
    return rest as Caption;
  }
  const words = caption.words.map(({ text, from, to }) => ({
    text,
    from: roundTo(from - shiftSeconds, 3),
    to: roundTo(to - shiftSeconds, 3),
  }));
  return { ...caption, words };
}
