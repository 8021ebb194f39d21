// Caption lines whose times were set by hand. They keep their place on the source when cuts change, and make room for
// the lines that follow the spoken words.
import type { SourceSeconds } from '../../clocks.ts';
import { clamp } from '../../numbers.ts';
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
export function freeCaptionSpan(
  segment: Segment,
  time: SourceSeconds,
  text = '',
  scale = 1,
): HandTimes | null {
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
  const wanted = Math.max(MIN_CAPTION_SECONDS, readingSeconds(text) * (scale > 0 ? scale : 1));
  const to = Math.min(Math.max(time, left) + wanted, right);
  const from = Math.min(Math.max(time, left), Math.max(left, to - MIN_CAPTION_SECONDS));
  return { from: roundSeconds(from), to: roundSeconds(to) };
}

/** Splits a line between two words, as close as possible to `share` of its letters. */
export function splitLineAt(text: string, share: number): [string, string] {
  const words = text.split(/\s+/).filter(Boolean);
  if (words.length < 2) return [words[0] ?? '', words[0] ?? ''];
  const wanted = Number.isFinite(share) ? clamp(share, 0, 1) : 0.5;
  const letters = words.join('').length;
  let before = 0;
  let best = { distance: Infinity, count: 1 };
  for (let count = 1; count < words.length; count++) {
    before += words[count - 1]!.length;
    const distance = Math.abs(before / letters - wanted);
    if (distance < best.distance) best = { distance, count };
  }
  return [words.slice(0, best.count).join(' '), words.slice(best.count).join(' ')];
}

/** Splits a sung line together with its cut. The rest of the line moves into the second part. */
export function splitLyricWithCut(
  clip: Clip,
  whole: Segment,
  head: Segment,
  tail: Segment,
): [Segment, Segment] {
  const at = tail.sourceStart;
  const lyric = whole.captions.find(({ lyric, hand }) => lyric && hand && hand.from < at && at < hand.to);
  const hand = lyric?.hand;
  const unchanged: [Segment, Segment] = [head, tail];
  if (!hand || hand.to - at < MIN_CAPTION_SECONDS - SLACK) return unchanged;

  const captions = clip.segments.flatMap((segment) => segment.captions);
  const moves = at - hand.from < MIN_CAPTION_SECONDS - SLACK;
  if (!moves && captions.filter((caption) => caption.hand).length >= MAX_HAND_CAPTIONS) return unchanged;
  const [headText, tailText] = moves
    ? ['', lyric.text]
    : splitLineAt(lyric.text, (at - hand.from) / (hand.to - hand.from));

  const tailHand = { from: roundSeconds(at), to: hand.to };
  const span = handSpan(tailHand, tail, tail.captions);
  if (!span) return unchanged;
  const { cues, ...rest } = lyric;
  const captionId = `${tail.id.replaceAll('#', '').slice(0, 56)}-lyric`;
  const line = { ...rest, captionId, text: tailText, hand: tailHand, ...span };

  const kept = head.captions.flatMap((caption) => {
    if (caption.captionId !== lyric.captionId) return [caption];
    const { cues, ...rest } = caption;
    return moves ? [] : [{ ...rest, text: headText, hand: { from: hand.from, to: roundSeconds(at) } }];
  });
  return [
    { ...head, captions: kept },
    { ...tail, captions: [...tail.captions, line].sort(byStart) },
  ];
}
