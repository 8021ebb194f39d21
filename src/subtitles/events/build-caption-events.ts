/**
 * Turns the caption lines of a clip into the list of timed captions. Films, stills and the stage draw this list; the
 * caption panel and exported subtitle files read it. All times are joined seconds of the clip's body.
 */

import {
  captionSecondsInClip,
  formatCaptionAssText,
  isSourceCaptionSeconds,
  MAX_CAPTION_LEAD_SECONDS,
} from '#ass/ass-text.ts';
import {
  getVisibleCaptionLength,
  normalizeCaptionText,
  shouldPreferSingleLineCaption,
  splitCaptionTextIntoFewestChunks,
  splitCaptionTextIntoRenderChunks,
  wrapEditedCaptionTextForRender,
} from '#captions/caption-chunks.ts';
import {
  CAPTION_EVENT_GAP_SECONDS,
  captionCueEndsAtLineEnd,
  enforceCaptionEventNonOverlap,
  fillCaptionEventGaps,
  finalizeCaptionEventsForAss,
  type Held,
  holdCaptionEventEnds,
  makeRoomAfterShortEvents,
  openWithCaption,
  stabilizeCaptionEvents,
} from '#captions/caption-events.ts';
import { buildWordTimingsFrom } from '#captions/caption-karaoke/word-timings.ts';
import { captionLimit } from '#captions/caption-limit.ts';
import {
  buildCueTimeMapper,
  type CueWindow,
  matchCueWords,
  planWordCueWindows,
  type ResolvedWord,
  resolveLineWords,
} from '#captions/cue-timing.ts';
import { hasHighlight } from '#captions/emphasis-highlight.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, looseNumber } from '#shared/numbers.ts';
import type {
  CaptionCue,
  CaptionEvent,
  CaptionEventOptions,
  EmphasisKeyword,
  KaraokeTiming,
  RenderCaption,
  TimeGap,
  TranslationsById,
  WordTimeSource,
} from '#shared/render/caption-types.ts';
import { getExplicitCues } from './explicit-cues.ts';
import { type PreciseLine, preciseLine } from './precise-cues.ts';

/** A line starts at least this long before the end of the body. */
const START_ROOM_SECONDS = 0.5;
const MIN_LINE_SECONDS = 0.6;
const OPEN_LINE_SECONDS = 4;
/** Two lines that start within this time don't shorten each other. Their overlap is resolved later. */
const TOGETHER_SECONDS = 0.45;
const READING_SECONDS = 0.45;
const EDITED_READING_SECONDS = 0.72;
/** A line that has no more time than this gets no caption. */
const MIN_WINDOW_SECONDS = 0.35;
/** A line is shown as one cue when its cues would have less time than this each. */
const CUE_READING_SECONDS = 0.68;
const MIN_CUE_SECONDS = 0.3;
const MIN_SPLIT_CUE_SECONDS = 0.4;
/** Whoever speaks this long after a question answers it, and shares no caption with it. */
const ANSWER_PAUSE_SECONDS = 0.4;
const QUESTION = /[?？]["'”’)]*$/;

export interface CaptionEventBuilderOptions extends CaptionEventOptions {
  /** The silences of the clip's body. */
  speechGaps?: readonly TimeGap<JoinedSeconds>[];
  /** The tags before every emphasised word. */
  emphasisTags?: string;
  /** Called when the clip has more captions than allowed, so that the last ones are left out. */
  onCut?: () => void;
}

interface Clip {
  duration: number;
  clipStart: number;
  clipEnd: number;
}

interface Line {
  id: string | null;
  start: number;
  end: number;
  text: string;
  cues: CaptionCue[] | null;
  words: ResolvedWord[] | null;
  precise: PreciseLine | null;
  mergedCaptionIds: string[] | null;
}

interface TimedCue extends CueWindow {
  text: string;
  index: number;
  /** The number of words in the line before this cue. */
  firstWord: number;
  /** Whether the cue still has the spoken words, so that their times apply. */
  spoken: boolean;
}

export function buildCaptionEvents({
  captions,
  duration,
  clipStart,
  clipEnd,
  layout,
  emphasisKeywords = [],
  options = {},
}: Clip & {
  captions: readonly Partial<RenderCaption>[];
  layout: string | undefined;
  emphasisKeywords?: readonly EmphasisKeyword[];
  options?: CaptionEventBuilderOptions;
}): CaptionEvent[] {
  const lines = readLines(captions, { duration, clipStart, clipEnd }, layout, options);
  const { captionAnimation: mode = 'none' } = options;
  const highlighted = hasHighlight(emphasisKeywords);

  const events = lines.flatMap((line, at) => {
    const window = windowOf(line, lines[at + 1]?.start ?? duration, duration, options);
    if (!window) return [];
    const translation = translationOf(line, options.translationsById);
    const ofLine = timeCues(line, window, layout, options).map(
      (cue): Held<CaptionEvent> => ({
        start: cue.start,
        end: cue.end,
        text: formatCaptionAssText(cue.text, emphasisKeywords, options.emphasisTags),
        ...(mode !== 'none' && { karaoke: karaokeOf(mode, cue, line) }),
        ...(highlighted && { plainText: cue.text }),
        ...(translation && {
          translationText: translation.text,
          translationLanguage: translation.language,
        }),
        captionId: line.id,
        mergedCaptionIds: line.mergedCaptionIds,
        cueFromSeconds: cue.start - window.start,
        cueToSeconds: cue.end - window.start,
        cueIndex: cue.index,
        cueText: cue.text,
      }),
    );
    const last = ofLine.at(-1);
    // The last cue is held after the speech, unless the user moved its end.
    if (last && captionCueEndsAtLineEnd(line.cues, line.end - line.start)) last.holdFromSeconds = line.end;
    return ofLine;
  });

  const stable = stabilizeCaptionEvents(makeRoomAfterShortEvents(events, duration), duration);
  const apart = enforceCaptionEventNonOverlap(stable, duration);
  const all = finalizeCaptionEventsForAss(apart, duration);
  const written = all.slice(0, captionLimit(duration));
  if (written.length < all.length) options.onCut?.();
  // These steps come last, because the earlier ones would shorten the lengthened captions again.
  const held = holdCaptionEventEnds(written, { duration, cutBoundaries: options.cutBoundaries });
  return fillCaptionEventGaps(openWithCaption(held), {
    enabled: options.fillCaptionGaps,
    segmentBoundaries: options.segmentBoundaries,
  });
}

/** The translation of a caption. One that shows two stored lines has both translations. */
function translationOf(
  { id, mergedCaptionIds }: Line,
  translations: TranslationsById | null | undefined,
): TranslationsById[string] | null {
  const found = (mergedCaptionIds ?? [id]).flatMap((own) => translations?.[own ?? ''] ?? []);
  return found[0] ? { ...found[0], text: found.map(({ text }) => text).join(' ') } : null;
}

/** A line's time on the clip. Older projects store source seconds, which are converted; they can't become negative. */
export function captionTimeInClip(value: number, clipStart: number, clipEnd: number): JoinedSeconds {
  const seconds = Math.max(0, value || 0);
  if (isSourceCaptionSeconds(seconds, clipStart, clipEnd)) return seconds - clipStart;
  return Math.min(seconds, Math.max(0.5, clipEnd - clipStart));
}

function readLines(
  captions: readonly Partial<RenderCaption>[],
  { duration, clipStart, clipEnd }: Clip,
  layout: string | undefined,
  options: CaptionEventBuilderOptions,
): Line[] {
  const { captionOffsetSeconds: offset = 0 } = options;
  const place = (value: number) => captionTimeInClip(value, clipStart, clipEnd);
  const sound = (value: number) => captionSecondsInClip(value, clipStart, clipEnd);
  return captions
    .map((caption): Line => {
      const from = looseNumber(caption.startSeconds) + offset;
      const to =
        looseNumber(caption.endSeconds ?? Math.min(duration, place(from) + OPEN_LINE_SECONDS)) + offset;
      const start = Math.min(place(from), Math.max(0, duration - START_ROOM_SECONDS));
      return {
        id: caption.id === undefined || caption.id === null ? null : String(caption.id),
        start,
        end: Math.min(duration, Math.max(place(to), start + MIN_LINE_SECONDS)),
        text: normalizeCaptionText(caption.text),
        cues: getExplicitCues(caption, layout, options),
        // When a line is moved into the clip, its words stay on their sound.
        words: resolveLineWords(caption.words, sound(from), sound(to)),
        precise: preciseLine(caption, options.precisionWords, offset),
        mergedCaptionIds: caption.mergedCaptionIds ?? null,
      };
    })
    .filter((line) => line.text && line.end > line.start)
    .sort((a, b) => a.start - b.start);
}

/**
 * The time in which a line's cues may appear. A short line may start slightly earlier to be readable, but never ends
 * later, because the next line needs its time.
 */
function windowOf(
  line: Line,
  nextStart: number,
  duration: number,
  options: CaptionEventBuilderOptions,
): CueWindow | null {
  let end = Math.min(duration, Math.max(line.end, line.start + MIN_LINE_SECONDS));
  if (nextStart > line.start + TOGETHER_SECONDS) end = Math.min(end, nextStart - CAPTION_EVENT_GAP_SECONDS);
  const reading = options.preserveCaptionCues === true ? EDITED_READING_SECONDS : READING_SECONDS;
  const earliest = Math.max(0, line.start - MAX_CAPTION_LEAD_SECONDS);
  const start = Math.min(line.start, Math.max(earliest, end - reading));
  return end - start > MIN_WINDOW_SECONDS ? { start, end } : null;
}

/** Divides the text of a line where somebody answers: after a question and a pause. */
function turnsOf({ text, words }: Line): string[] {
  if (!words || words.map((word) => word.text).join(' ') !== text.replaceAll('\n', ' ')) return [text];
  const turns = [''];
  for (const [at, word] of words.entries()) {
    turns.push(`${turns.pop()} ${word.text}`.trim());
    const next = words[at + 1];
    if (next && QUESTION.test(word.text) && next.start - word.end >= ANSWER_PAUSE_SECONDS) turns.push('');
  }
  return turns;
}

function cuesOf(
  line: Line,
  seconds: number,
  layout: string | undefined,
  options: CaptionEventBuilderOptions,
) {
  if (line.cues) return line.cues;
  let texts = turnsOf(line).flatMap((turn) => splitCaptionTextIntoRenderChunks(turn, layout, options));
  const isReadable = () => seconds >= CUE_READING_SECONDS * texts.length;
  // Captions of one row have no place for a second one, so fewer of them come first.
  if (texts.length > 2 && !isReadable() && shouldPreferSingleLineCaption(layout, options)) {
    texts = splitCaptionTextIntoFewestChunks(line.text, layout, options);
  }
  if (texts.length > 1 && !isReadable()) {
    const whole = wrapEditedCaptionTextForRender(line.text, layout, options);
    if (getVisibleCaptionLength(whole) >= getVisibleCaptionLength(line.text)) texts = [whole];
  }
  const most = Math.floor(
    (seconds + CAPTION_EVENT_GAP_SECONDS + 1e-9) / (MIN_CUE_SECONDS + CAPTION_EVENT_GAP_SECONDS),
  );
  // Cues that would have no time of their own are shown together, so that no word is lost.
  const together = Math.ceil(texts.length / most);
  return texts.flatMap((_, at): CaptionCue[] => {
    const text = texts.slice(at, at + together).join('\n');
    return at % together === 0 ? [{ text, fromSeconds: null, toSeconds: null }] : [];
  });
}

function timeCues(
  line: Line,
  window: CueWindow,
  layout: string | undefined,
  options: CaptionEventBuilderOptions,
): TimedCue[] {
  const seconds = window.end - window.start;
  const cues = cuesOf(line, seconds, layout, options);
  const byHand = cues.some((cue) => cue.fromSeconds !== null);
  // Cues that the user fixed are shortened when they last longer than their line.
  const scale = seconds / Math.max(seconds, ...cues.map((cue) => cue.toSeconds ?? 0));

  const weights = cues.map((cue) => Math.max(1, getVisibleCaptionLength(cue.text)));
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  const timeAt = buildCueTimeMapper(window.start, window.end, options.speechGaps);

  const firstWords = matchCueWords(
    cues.map((cue) => cue.text),
    line.words,
  );
  const plan =
    firstWords && !byHand
      ? planWordCueWindows({
          startSeconds: window.start,
          endSeconds: window.end,
          firstWordStarts: firstWords.map((word) => line.words![word]!.start),
          gapSeconds: CAPTION_EVENT_GAP_SECONDS,
          maxLeadSeconds: MAX_CAPTION_LEAD_SECONDS,
        })
      : null;

  const timed: TimedCue[] = [];
  let next = window.start;
  let weight = 0;
  let words = 0;
  for (const [index, { text, fromSeconds, toSeconds }] of cues.entries()) {
    const firstWord = words;
    words += text.split(/\s+/).length;
    weight += weights[index]!;
    let start = next;
    let end = window.end;
    if (fromSeconds !== null && toSeconds !== null) {
      start = clamp(window.start + fromSeconds * scale, window.start, window.end);
      end = Math.min(window.end, Math.max(start + MIN_CUE_SECONDS, window.start + toSeconds * scale));
    } else if (plan) {
      ({ start, end } = plan[index]!);
    } else if (index < cues.length - 1) {
      const wanted = timeAt(weight / total) - CAPTION_EVENT_GAP_SECONDS;
      // A short last word would otherwise get too little time to be shown at all.
      const others = (cues.length - 1 - index) * (MIN_CUE_SECONDS + CAPTION_EVENT_GAP_SECONDS);
      const latest = Math.max(start + MIN_CUE_SECONDS, window.end - others);
      end = Math.min(window.end, latest, Math.max(start + MIN_SPLIT_CUE_SECONDS, wanted));
    }
    // The tolerance keeps a rounding error from removing a cue of the shortest length.
    if (end - start < MIN_CUE_SECONDS - 1e-9) continue;
    next = Math.min(window.end, end + CAPTION_EVENT_GAP_SECONDS);
    if (fromSeconds === null && line.precise) start = line.precise.startOf({ text, start, end }, firstWord);
    timed.push({
      text,
      index,
      start,
      end,
      firstWord,
      spoken: firstWords !== null && (byHand || plan !== null),
    });
  }
  return timed;
}

/** When each word of a cue is spoken. Uses the first source that knows every word, or else estimates by word length. */
function karaokeOf(mode: KaraokeTiming['mode'], cue: TimedCue, line: Line): KaraokeTiming {
  const sources: WordTimeSource[] = [];
  if (line.precise) sources.push(line.precise.wordsFrom(cue.firstWord));
  if (cue.spoken) {
    sources.push({
      firstWordIndex: cue.firstWord,
      label: 'transcript',
      lookupAlignedWord: (index, text) => (line.words?.[index]?.text === text ? line.words[index] : null),
    });
  }
  return {
    mode,
    cueText: cue.text,
    words: buildWordTimingsFrom(cue.text, cue.start, cue.end, sources),
  };
}
