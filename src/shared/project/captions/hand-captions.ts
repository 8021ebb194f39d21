// Caption lines whose times were set by hand. They keep their place on the source when cuts change, and make room for
// the lines that follow the spoken words.
import type { SourceSeconds } from '../../clocks.ts';
import { MAX_HAND_CAPTIONS, MIN_CAPTION_ROOM_SECONDS, MIN_CAPTION_SECONDS } from '../editor-limits.ts';
import { type Caption, type Clip, roundSeconds, type Segment } from '../project-types.ts';

const SLACK = 1e-9;
/** A comfortable reading speed for Korean subtitles. */
const READING_CHARS_PER_SECOND = 8;

export type CutRange = Pick<Segment, 'sourceStart' | 'sourceEnd'>;
type HandTimes = NonNullable<Caption['hand']>;
type Span = Pick<Caption, 'fromSeconds' | 'toSeconds'>;

const isRange = ({ sourceStart, sourceEnd }: CutRange) => sourceEnd > sourceStart;
const byStart = (one: Span, other: Span) => one.fromSeconds - other.fromSeconds;

export function readingSeconds(text: string): number {
  return text.replace(/\s+/g, '').length / READING_CHARS_PER_SECOND;
}

/** The place of a hand-timed line in a cut; null when it lies outside, or the spoken lines leave no room. */
export function handSpan(hand: HandTimes, cut: CutRange, captions: readonly Caption[]): Span | null {
  if (!isRange(cut) || hand.from < cut.sourceStart || hand.from >= cut.sourceEnd) return null;
  let from = roundSeconds(hand.from - cut.sourceStart);
  let to = roundSeconds(Math.min(hand.to, cut.sourceEnd) - cut.sourceStart);
  const start = from;
  for (const other of captions) {
    if (other.hand || other.toSeconds <= other.fromSeconds) continue;
    if (other.fromSeconds <= start) from = Math.max(from, other.toSeconds);
    else to = Math.min(to, other.fromSeconds);
  }
  return to - from >= MIN_CAPTION_SECONDS - SLACK ? { fromSeconds: from, toSeconds: to } : null;
}

/** The full place of a hand-timed line in a cut, whatever is spoken there. */
function ownSpan(hand: HandTimes, { sourceStart, sourceEnd }: CutRange): Span | null {
  const length = roundSeconds(sourceEnd - sourceStart);
  const from = roundSeconds(hand.from - sourceStart);
  if (from < 0 || from >= length) return null;
  const to = Math.min(length, Math.max(roundSeconds(hand.to - sourceStart), from + MIN_CAPTION_SECONDS));
  return { fromSeconds: Math.max(0, Math.min(from, roundSeconds(to - MIN_CAPTION_SECONDS))), toSeconds: to };
}

/**
 * The hand-timed lines that lie in a cut, moved to their places there. They are shortened for spoken lines beside them.
 * A line that would have no room left keeps its times, and the spoken lines must make room for it.
 */
export function handCaptionsIn(
  captions: readonly Caption[],
  cut: CutRange,
  others: readonly Caption[],
): Caption[] {
  const placed = new Map<string, Caption>();
  for (const caption of captions) {
    if (!caption.hand || placed.has(caption.captionId)) continue;
    const span = handSpan(caption.hand, cut, others) ?? ownSpan(caption.hand, cut);
    if (span) placed.set(caption.captionId, movedTo(span, caption));
  }
  return [...placed.values()].sort(byStart);
}

/** Lets the typed lines that are shown when a cut now starts begin there. Spoken ones follow their words again. */
export const linesFrom = (start: SourceSeconds, captions: readonly Caption[]): Caption[] =>
  captions.map((caption) => {
    const { hand, wordStart } = caption;
    const isShown = hand && hand.from < start && hand.to - start >= MIN_CAPTION_SECONDS - SLACK;
    return isShown && wordStart === null ? { ...caption, hand: { from: start, to: hand.to } } : caption;
  });

/** The spoken line without the time that hand-timed lines need. */
export function besideHand(line: Caption, byHand: readonly Caption[], shortest: number): Caption {
  let { fromSeconds, toSeconds } = line;
  for (const own of byHand) {
    if (own.toSeconds <= fromSeconds || own.fromSeconds >= toSeconds) continue;
    if (own.fromSeconds >= fromSeconds + shortest) toSeconds = own.fromSeconds;
    else
      [fromSeconds, toSeconds] = [own.toSeconds, Math.max(toSeconds, roundSeconds(own.toSeconds + shortest))];
  }
  return fromSeconds === line.fromSeconds && toSeconds === line.toSeconds
    ? line
    : { ...line, fromSeconds, toSeconds };
}

/** The pieces were timed for the old place, so they are dropped. */
function movedTo(span: Span, caption: Caption): Caption {
  if (span.fromSeconds === caption.fromSeconds && span.toSeconds === caption.toSeconds) return caption;
  const { cues, ...rest } = caption;
  return { ...rest, ...span };
}

/** Widens a range within a cut so that it covers the cut's hand-timed lines. */
export function coverHandCaptions(
  { sourceStart, sourceEnd, captions }: Segment,
  [start, end]: [SourceSeconds, SourceSeconds],
): [SourceSeconds, SourceSeconds] {
  const hands = captions.flatMap(({ hand }) =>
    hand && hand.from >= sourceStart && hand.from < sourceEnd ? hand : [],
  );
  return [
    Math.min(start, ...hands.map(({ from }) => from)),
    Math.max(end, ...hands.map(({ to }) => Math.min(to, sourceEnd))),
  ];
}

/**
 * Returns the times for a new caption line around a moment of a cut, or null when a line is there already or the gap is
 * too small.
 */
export function freeCaptionSpan(segment: Segment, time: SourceSeconds, text = ''): HandTimes | null {
  if (!isRange(segment) || time < segment.sourceStart || time >= segment.sourceEnd) return null;
  let left = segment.sourceStart;
  let right = segment.sourceEnd;
  for (const caption of segment.captions) {
    const from = roundSeconds(segment.sourceStart + caption.fromSeconds);
    const to = roundSeconds(segment.sourceStart + caption.toSeconds);
    if (from <= time && time < to) return null;
    if (to <= time) left = Math.max(left, to);
    else right = Math.min(right, from);
  }
  if (right - left < MIN_CAPTION_ROOM_SECONDS - SLACK) return null;
  const wanted = Math.max(MIN_CAPTION_SECONDS, readingSeconds(text));
  const to = Math.min(Math.max(time, left) + wanted, right);
  const from = Math.min(Math.max(time, left), Math.max(left, to - MIN_CAPTION_SECONDS));
  return { from: roundSeconds(from), to: roundSeconds(to) };
}

/** Names the lyric line that a caption shows, since the next line may have the same text. */
const lyricLineOf = ({ captionId }: Pick<Caption, 'captionId'>) => /lyric-[^-]+-/.exec(captionId)?.[0];

/**
 * The captions of a cut as its two parts need them when it is split. The sound goes on across the split, so a hand-timed
 * line goes on as well: each part shows its whole text for a part of its time, which makes one caption in the film.
 */
export function splitHandLines(clip: Clip, whole: Segment, at: SourceSeconds, tailId: string) {
  const byHand = clip.segments.flatMap(({ captions }) => captions.filter(({ hand }) => hand));
  let room = MAX_HAND_CAPTIONS - byHand.length;
  const head: Caption[] = [];
  const tail: Caption[] = [];
  for (const [place, caption] of whole.captions.entries()) {
    const { cues, hand, ...line } = caption;
    const isCrossed = hand && hand.from < at && hand.to - at >= MIN_CAPTION_SECONDS - SLACK;
    const moves = isCrossed && at - hand.from < MIN_CAPTION_SECONDS - SLACK;
    if (!isCrossed || (!moves && room <= 0)) {
      head.push(caption);
      tail.push(caption);
      continue;
    }
    const ownId = `${tailId.replaceAll('#', '').slice(0, 56)}-${place}-${lyricLineOf(line) ?? ''}lyric`;
    const captionId = moves ? line.captionId : ownId;
    tail.push({ ...line, captionId, hand: { from: at, to: hand.to } });
    if (moves) continue;
    head.push({ ...line, hand: { from: hand.from, to: at } });
    room--;
  }
  return { head, tail };
}

/** Whether a line goes on with the text of another one, from the previous cut. */
export function goesOnWith(caption: Caption, before: Caption): boolean {
  const { text, hand } = caption;
  const [own, other] = [lyricLineOf(caption), lyricLineOf(before)];
  const isOtherLine = own && other && own !== other;
  return hand !== undefined && before.hand?.to === hand.from && before.text === text && !isOtherLine;
}

/** The captions that the film shows as one with the given one, in playing order. */
export function joinedCaptions(
  { segments }: Pick<Clip, 'segments'>,
  isWanted: (caption: Caption) => boolean,
) {
  const place = segments.findIndex(({ captions }) => captions.some(isWanted));
  const first = segments[place]?.captions.find(isWanted);
  if (!first) return [];
  const parts = [{ cut: segments[place]!, caption: first }];
  for (let at = place - 1; at >= 0; at--) {
    const cut = segments[at]!;
    const caption = cut.captions.find((each) => goesOnWith(parts[0]!.caption, each));
    if (!caption) break;
    parts.unshift({ cut, caption });
  }
  for (const cut of segments.slice(place + 1)) {
    const caption = cut.captions.find((each) => goesOnWith(each, parts.at(-1)!.caption));
    if (!caption) break;
    parts.push({ cut, caption });
  }
  return parts;
}
