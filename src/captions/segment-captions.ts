/**
 * Turns the caption lines of a clip's cuts into the list that a render draws. A line is drawn, silent (speech without a
 * visible caption) or excluded (cut out with picture and sound). When the start of a line moves, its words are shifted
 * back, so that they stay on the sound.
 */

import { clamp } from '#shared/numbers.ts';
import type {
  CaptionedCut,
  CutCaption,
  RenderCandidate,
  RenderCaption,
} from '#shared/render/caption-types.ts';
import type { PayloadCandidate, PayloadCaption } from '#shared/render/render-payload.ts';
import type { SilenceInterval } from '#shared/render/render-types.ts';
import { alignCueCutsToSpeech, shiftCaptionWords } from '#timing/segment-trim.ts';
import { SENTENCE_END } from './caption-chunks.ts';
import { captionLimit } from './caption-limit.ts';
import { normalizeCaptionText } from './caption-lines.ts';
import { buildBodySilenceGaps } from './cue-timing.ts';

/** A line starts at least this long before the end of its cut. */
const START_ROOM_SECONDS = 0.5;
const MIN_LINE_SECONDS = 0.45;
const DEFAULT_LINE_SECONDS = 1;
/** The last line of a cut is joined to the one before it when it is shorter than this. */
const MIN_LAST_LINE_SECONDS = 0.65;
/** Joining it must not show its words earlier than this before they are said. */
const MAX_EARLY_SECONDS = 1;
const MIN_LINE_CUT_SECONDS = 0.35;
const MIN_RENDER_CAPTION_SECONDS = 0.8;
/** The largest gap over which a lyric line continues from one cut to the next. */
const CONTINUE_JOIN_SECONDS = 0.05;
const EPSILON = 1e-9;

const filled = <Item>(list: readonly Item[] | undefined | null): list is readonly Item[] =>
  Array.isArray(list) && list.length > 0;

/** Limits the lines of a cut to its length. Applying it twice changes nothing more. */
export function linesWithin(lines: readonly PayloadCaption[] = [], cutDuration: number): CutCaption[] {
  return lines.flatMap((line, position) => lineWithin(line, position, cutDuration) ?? []);
}

function lineWithin(line: PayloadCaption, position: number, cutDuration: number): CutCaption | null {
  const { startSeconds: received = Number.NaN, id, words: sent, cues, mergedCaptionIds } = line;
  const startSeconds = clamp(received || 0, 0, Math.max(0, cutDuration - START_ROOM_SECONDS));
  const wantedEnd = line.endSeconds || startSeconds + DEFAULT_LINE_SECONDS;
  const endSeconds = Math.min(cutDuration, Math.max(startSeconds + MIN_LINE_SECONDS, wantedEnd));
  if (!(endSeconds > startSeconds)) return null;

  const place = {
    sourceIndex: line.sourceIndex ?? position,
    ...(line.excluded && { excluded: true as const }),
  };
  const text = normalizeCaptionText(line.text);
  if (!text || line.hidden || line.silent) {
    return { startSeconds, endSeconds, text: '', silent: true, ...(id && { id }), ...place };
  }
  const { words } = shiftCaptionWords({ words: sent }, startSeconds - received);
  return {
    startSeconds,
    endSeconds,
    text,
    ...(line.hand && { hand: true as const }),
    ...(id && { id }),
    ...(cues && { cues }),
    ...(words && { words }),
    ...(mergedCaptionIds && { mergedCaptionIds }),
    ...(line.continues && { continues: true as const }),
    ...place,
  };
}

/** Stores on each line whether the user excluded it. Later steps drop lines, so the indexes wouldn't match any more. */
export function markExcludedCaptions(lines: CutCaption[], excluded: readonly number[]): CutCaption[] {
  if (excluded.length === 0) return lines;
  return lines.map((line) => (excluded.includes(line.sourceIndex!) ? { ...line, excluded: true } : line));
}

/**
 * Splits a cut with excluded lines into one cut for each remaining line, without the pauses around the excluded ones. A
 * cut without excluded lines is returned as it is. If all lines are excluded, the list is empty.
 */
export function expandSegmentByIncludedCaptions<Cut extends CaptionedCut>(
  cut: Cut,
  silenceMap: readonly SilenceInterval[],
): Cut[] {
  const lines = alignCueCutsToSpeech(
    linesWithin(cut.captions, cut.durationSeconds),
    cut.startSeconds,
    silenceMap,
  );
  const isExcluded = (line: CutCaption, position: number) =>
    cut.captionsExcludedMarked
      ? line.excluded === true
      : (cut.excludedCaptionIndexes ?? []).includes(position);
  if (!lines.some(isExcluded)) return [cut];

  return lines.flatMap((line, position) => {
    if (isExcluded(line, position)) return [];
    const start = clamp(line.startSeconds, 0, cut.durationSeconds);
    const end = clamp(line.endSeconds, start, cut.durationSeconds);
    const duration = end - start;
    if (duration <= MIN_LINE_CUT_SECONDS + EPSILON) return [];
    const { text, cues, words, id, sourceIndex, silent } = line;
    const only: CutCaption = {
      startSeconds: 0,
      endSeconds: duration,
      text,
      ...(cues && { cues }),
      ...(words && { words }),
      ...(id && { id }),
      sourceIndex,
      ...(silent && { silent }),
    };
    return {
      ...cut,
      id: `${cut.id}-cue-${position + 1}`,
      startSeconds: cut.startSeconds + start,
      endSeconds: cut.startSeconds + end,
      durationSeconds: duration,
      text,
      captions: [only],
      excludedCaptionIndexes: [],
    };
  });
}

/**
 * Joins a very short last line to the one before it, unless that one ends a sentence or the user set the cues of either.
 */
function stabilizeSegmentFinalCaptionCue(lines: CutCaption[], cutDuration: number): CutCaption[] {
  const [previous, last] = lines.slice(-2);
  if (!previous || !last) return lines;
  if (last.endSeconds - last.startSeconds >= MIN_LAST_LINE_SECONDS - EPSILON) return lines;
  if (SENTENCE_END.test(previous.text)) return lines;
  if (last.startSeconds - previous.startSeconds > MAX_EARLY_SECONDS) return lines;
  if ([previous, last].some((line) => line.silent || filled(line.cues))) return lines;

  const { words: previousWords, ...rest } = previous;
  const lastWords = shiftCaptionWords(last, previous.startSeconds - last.startSeconds).words;
  const joined: CutCaption = {
    ...rest,
    endSeconds: Math.min(cutDuration, Math.max(previous.endSeconds, last.endSeconds)),
    text: normalizeCaptionText(`${previous.text} ${last.text}`),
    ...(previousWords && lastWords && { words: [...previousWords, ...lastWords] }),
    ...(previous.id && last.id && { mergedCaptionIds: [previous.id, last.id] }),
  };
  return [...lines.slice(0, -2), joined];
}

/** The lines of a cut that are drawn. The cut's own text is used only when it has no lines at all. */
export function getRenderableSegmentCaptions(
  cut: Pick<CaptionedCut, 'durationSeconds' | 'captions' | 'text'>,
): CutCaption[] {
  const duration = Math.max(0, cut.durationSeconds);
  const lines = linesWithin(cut.captions, duration);
  const text = normalizeCaptionText(cut.text);
  if (lines.length === 0 && text) {
    return [{ startSeconds: 0, endSeconds: Math.max(DEFAULT_LINE_SECONDS, duration), text }];
  }
  return stabilizeSegmentFinalCaptionCue(lines, duration).filter((line) => !line.silent);
}

/** The drawn lines of all cuts, with their times on the clip's body. */
export function buildRenderCaptionsFromSegments(
  cuts: readonly CaptionedCut[],
  { withSourceTimes = false }: { withSourceTimes?: boolean } = {},
): RenderCaption[] {
  const captions: RenderCaption[] = [];
  let offset = 0;
  cuts.forEach((cut, position) => {
    const rate = cut.rate && cut.rate > 0 ? cut.rate : 1;
    for (const line of getRenderableSegmentCaptions(cut)) {
      const start = Math.max(0, line.startSeconds);
      const end = Math.min(
        cut.durationSeconds,
        Math.max(line.endSeconds, line.startSeconds + MIN_RENDER_CAPTION_SECONDS),
      );
      const sourceEndSeconds = cut.startSeconds + end * rate;
      const last = captions.at(-1);
      if (last && continuesCaption(line, last, offset)) {
        last.endSeconds = offset + end;
        if (withSourceTimes) last.sourceEndSeconds = sourceEndSeconds;
        delete last.words;
        continue;
      }
      captions.push({
        startSeconds: offset + start,
        endSeconds: offset + end,
        text: line.text,
        id: line.id ?? (line.sourceIndex === undefined ? null : `${position}:${line.sourceIndex}`),
        ...(line.cues && { cues: line.cues }),
        ...(line.words && { words: line.words }),
        ...(line.mergedCaptionIds && { mergedCaptionIds: line.mergedCaptionIds }),
        ...(withSourceTimes && { sourceStartSeconds: cut.startSeconds + start * rate, sourceEndSeconds }),
      });
    }
    offset += cut.durationSeconds;
  });
  return captions;
}

/**
 * Whether a lyric line continues the caption of the previous cut, so that one caption stays visible across the change.
 */
function continuesCaption(line: CutCaption, last: RenderCaption, offset: number): boolean {
  return (
    line.continues === true &&
    line.startSeconds <= CONTINUE_JOIN_SECONDS &&
    last.text === line.text &&
    !last.cues &&
    !line.cues &&
    last.endSeconds >= offset - CONTINUE_JOIN_SECONDS
  );
}

/**
 * The candidate from which the subtitle document is written: as the page sent it, with the captions and times of the
 * plan's final cuts.
 */
export function buildRenderCandidate(
  candidate: PayloadCandidate,
  cuts: readonly CaptionedCut[],
  silenceMap: readonly SilenceInterval[] | null = null,
  options: { withSourceTimes?: boolean } = {},
): RenderCandidate {
  const captions = buildRenderCaptionsFromSegments(cuts, options);
  const durationSeconds = getSegmentsDuration(cuts);
  const limit = captionLimit(durationSeconds);
  return {
    ...candidate,
    speechGaps: buildBodySilenceGaps(cuts, silenceMap),
    startSeconds: cuts[0]?.startSeconds ?? candidate.startSeconds,
    endSeconds: cuts.at(-1)?.endSeconds ?? candidate.endSeconds,
    durationSeconds,
    captions: captions.length > 0 ? captions.slice(0, limit) : (candidate.captions ?? []),
    ...(captions.length > limit && { captionsCut: true }),
  };
}

export function getSegmentsDuration(cuts: readonly Pick<CaptionedCut, 'durationSeconds'>[]): number {
  return cuts.reduce((sum, cut) => sum + cut.durationSeconds, 0);
}

/**
 * Whether the clip has a list of caption lines, which may be empty when nobody speaks. Clips of older projects have no
 * such list, and show their hook as a caption instead.
 */
export function hasCaptionLines(candidate: {
  segments?: readonly { captions?: readonly unknown[] }[];
  captions?: readonly unknown[];
}): boolean {
  return (candidate.segments ?? []).some((cut) => cut.captions) || filled(candidate.captions);
}
