// Finds lines that could open a clip, and makes the commands that play one first.
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { hasWords } from '#shared/project/captions/caption-builder.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Caption,
  type Clip,
  roundSeconds,
  type Segment,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { type AxisSpan, timelineAxis } from '../cuts/clip-clocks.ts';
import { tidy } from '../script/speech.ts';
import { type HookWhy, hookLineScore, isAlike } from './hook-lines.ts';

const SHORTEST_SECONDS = 1;
const LONGEST_SECONDS = 6;
/** A line that already plays within this time counts as the clip's opening. */
const OPENING_SECONDS = 3;
const PAGE_SIZE = 3;
/** Lines on one page of suggestions are at least this far apart. */
const SPACING_SECONDS = 2;
/** The recommended stretch may grow by this much to contain whole captions. */
const EDGE_ALLOWANCE_SECONDS = 0.6;
const IN_CUT_SECONDS = 0.05;
const OVERLAP_SECONDS = 0.1;
const AI_SCORE = 1000;
/**
 * Limits the work of paging, which compares every line with every other. Nobody turns more pages than these lines fill.
 */
const MOST_LINES = 60;
const EDGE = 1e-6;

export interface HookLine {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  text: string;
  why: HookWhy | 'ai';
  segmentId: string;
  score: number;
  /** The time at which the clip plays this line now. */
  outAt: PlayedSeconds;
}

type Words = readonly TranscriptWord[];

/** Returns the part of a caption that is spoken before a limit. Both times count from the cut's start. */
function captionPartBefore(
  caption: Caption,
  cut: Pick<Segment, 'sourceStart'>,
  limit: number,
  words: Words,
): { to: number; text: string } | null {
  const own = tidy(caption.text).split(' ');
  const said = hasWords(caption) ? words.slice(caption.wordStart, caption.wordEnd + 1) : [];
  const isTimed = said.length > 0 && said.every(({ start, end }) => Number.isFinite(start + end));
  const texts = isTimed && said.length !== own.length ? said.map(({ text }) => text) : own;
  const ends = isTimed ? said.map(({ end }) => end - cut.sourceStart) : endsByLength(caption, own);
  const late = ends.findIndex((end) => end > limit + EDGE);
  const count = late < 0 ? ends.length : late;
  return count > 0 ? { to: ends[count - 1]!, text: texts.slice(0, count).join(' ') } : null;
}

function endsByLength({ fromSeconds, toSeconds }: Caption, texts: readonly string[]): number[] {
  const lengths = texts.map((text) => Math.max(1, [...text].length));
  const perLetter = (toSeconds - fromSeconds) / lengths.reduce((sum, length) => sum + length, 0);
  let end = fromSeconds;
  return lengths.map((length) => {
    end += length * perLetter;
    return end;
  });
}

const isSaid = ({ excluded, text }: Caption) => !excluded && text.trim() !== '';

/** Returns the line that a cut's captions form between two of its times, no longer than a hook may be. */
function lineOf(
  cut: Segment,
  span: AxisSpan,
  captions: readonly Caption[],
  from: number,
  until: number,
  words: Words,
) {
  let to = until;
  let texts = captions.map(({ text }) => text);
  if (to - from > LONGEST_SECONDS + EDGE) {
    const limit = from + LONGEST_SECONDS;
    const whole = captions.filter(({ toSeconds }) => toSeconds <= limit + EDGE);
    const crossing = captions[whole.length];
    const part = crossing && captionPartBefore(crossing, cut, limit, words);
    texts = whole.map(({ text }) => text);
    to = whole.at(-1)?.toSeconds ?? from;
    if (part && part.to > to) {
      texts.push(part.text);
      to = part.to;
    }
  }
  const outAt = roundSeconds(span.axisStart + from / span.rate);
  if (to - from < SHORTEST_SECONDS - EDGE || outAt < OPENING_SECONDS) return null;
  return {
    sourceStart: roundSeconds(cut.sourceStart + from),
    sourceEnd: roundSeconds(cut.sourceStart + to),
    text: tidy(texts.join(' ')),
    segmentId: cut.id,
    outAt,
  };
}

/**
 * Returns the cuts with their playing times. A cold open is skipped, because it only repeats a line from later in the
 * clip.
 */
function bodyOf(clip: Clip) {
  const { spans } = timelineAxis(clip, 'output');
  return clip.segments.flatMap((cut, place) => (cut.coldOpen ? [] : { cut, span: spans[place]! }));
}

/** Returns the line that the recommendation marked as the hook. */
export function aiHookLine(clip: Clip, words: Words): HookLine | null {
  const { start = Number.NaN, end = Number.NaN } = clip.pick?.hookAt ?? {};
  if (!(Number.isFinite(start + end) && end > start)) return null;
  const found = bodyOf(clip).find(
    ({ cut }) => cut.sourceStart - IN_CUT_SECONDS <= start && end <= cut.sourceEnd + IN_CUT_SECONDS,
  );
  if (!found) return null;
  const { cut, span } = found;
  const [wantedFrom, wantedTo] = [start - cut.sourceStart, end - cut.sourceStart];
  const captions = cut.captions.filter(
    (caption) =>
      isSaid(caption) &&
      caption.toSeconds > wantedFrom + OVERLAP_SECONDS &&
      caption.fromSeconds < wantedTo - OVERLAP_SECONDS,
  );
  const [first, last] = [captions[0], captions.at(-1)];
  if (!first || !last) return null;
  const from =
    first.fromSeconds >= wantedFrom - EDGE_ALLOWANCE_SECONDS ? first.fromSeconds : Math.max(0, wantedFrom);
  const to =
    last.toSeconds <= wantedTo + EDGE_ALLOWANCE_SECONDS
      ? last.toSeconds
      : Math.min(wantedTo, cut.sourceEnd - cut.sourceStart);
  const line = lineOf(cut, span, captions, from, to, words);
  return line && { ...line, why: 'ai', score: AI_SCORE };
}

/** Returns the strongest lines first, without the line that opens the clip now. */
export function hookLines(clip: Clip, words: Words): HookLine[] {
  const titles = [clip.title, ...(clip.plan?.chapters ?? []).map(({ title }) => title)];
  const scored = bodyOf(clip).flatMap(({ cut, span }) =>
    cut.captions.filter(isSaid).flatMap((caption): HookLine[] => {
      const line = lineOf(cut, span, [caption], caption.fromSeconds, caption.toSeconds, words);
      const found = line && hookLineScore(line.text, clip.hook, titles);
      return found ? [{ ...line, ...found }] : [];
    }),
  );
  const open = coldOpenOf(clip);
  return [aiHookLine(clip, words) ?? [], scored]
    .flat()
    .filter((line) => !open || !overlaps(line, open))
    .sort((one, other) => other.score - one.score)
    .slice(0, MOST_LINES);
}

type Stretch = Pick<HookLine, 'sourceStart' | 'sourceEnd'>;

const overlaps = (one: Stretch, other: Stretch) =>
  one.sourceStart < other.sourceEnd && other.sourceStart < one.sourceEnd;
const repeats = (one: HookLine, other: HookLine) => overlaps(one, other) || isAlike(one.text, other.text);

/** Divides the lines into pages. Lines on a page come from different places, and none appears on two pages. */
export function hookPages(lines: readonly HookLine[]): HookLine[][] {
  const pages: HookLine[][] = [];
  for (let waiting = lines; waiting.length > 0; ) {
    const page: HookLine[] = [];
    for (const line of waiting) {
      const crowds = page.some(
        (other) => repeats(line, other) || Math.abs(line.outAt - other.outAt) < SPACING_SECONDS,
      );
      if (page.length < PAGE_SIZE && !crowds) page.push(line);
    }
    pages.push(page);
    waiting = waiting.filter((line) => !page.some((other) => line === other || repeats(line, other)));
  }
  return pages;
}

export const coldOpenOf = (clip: Clip): Segment | undefined => clip.segments.find(({ coldOpen }) => coldOpen);

type HookStretch = Stretch & { segmentId?: string };

function openingCommands(
  { id: clipId }: Clip,
  { sourceStart, sourceEnd, segmentId: like }: HookStretch,
  newId: () => string,
): EditCommand[] {
  if (!(Number.isFinite(sourceStart + sourceEnd) && sourceEnd > sourceStart)) return [];
  const segmentId = newId();
  return [
    { type: 'add-segment', clipId, segmentId, sourceStart, sourceEnd, ...(like && { like }) },
    { type: 'set-cold-open', clipId, segmentId, teaser: true },
  ];
}

/** Returns the commands that play a copy of the line first. Returns none when the clip has a cold open already. */
export const coldOpenCommands = (clip: Clip, line: HookStretch, newId: () => string): EditCommand[] =>
  coldOpenOf(clip) ? [] : openingCommands(clip, line, newId);

/** Replaces the clip's cold open with this line. */
export const teaserSwapCommands = (clip: Clip, line: HookStretch, newId: () => string): EditCommand[] =>
  coldOpenOf(clip) ? openingCommands(clip, line, newId) : [];

/** Removes the cold open, including parts that a cut-out pause has split off. */
export const openingRemovalCommands = ({ id: clipId, segments }: Clip): EditCommand[] =>
  segments
    .filter(({ coldOpen, teaser }) => coldOpen || teaser)
    .map(({ id: segmentId }) => ({ type: 'remove-segment', clipId, segmentId }));
