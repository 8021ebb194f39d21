// Chooses which moments of a clip become photos, and the message after saving them.
import { axisToSource, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { CarouselAnswer } from '#exports/carousel/requests.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { CAROUSEL_MAX } from '#shared/render/carousel.ts';
import { playedLines } from '#ui/editor/lines/played-lines.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { CAROUSEL_REASONS, CAROUSEL_TEXTS } from './ko-carousel.ts';

/** Returns evenly spread moments, moved to the middle of a nearby caption where possible. No moment appears twice. */
export function carouselSceneSeconds(clip: Clip, count: number): SourceSeconds[] {
  const length = playedLength(clip);
  if (!(length > 0)) return [];
  const pages = clamp(Math.floor(count), 1, CAROUSEL_MAX);
  const share = length / pages;
  const axis = timelineAxis(clip, 'output');
  const lines = playedLines(clip);
  const middles = lines
    .filter(({ caption }) => !caption.excluded && !caption.hidden && caption.text.trim())
    .map(({ from, to }) => (from + to) / 2);

  const scenes = Array.from({ length: pages }, (_, page) => {
    const target = (page + 0.5) * share;
    const distance = (at: number) => Math.abs(at - target);
    const [nearest = target] = middles.toSorted((one, other) => distance(one) - distance(other));
    const isCutOut = lines.some(({ caption, from, to }) => caption.excluded && from <= target && target < to);
    const at = isCutOut || distance(nearest) <= share / 2 ? nearest : target;
    return roundTo(axisToSource(axis, at).sourceSeconds, 2);
  });
  return [...new Set(scenes)];
}

export function carouselResultLine(answer: CarouselAnswer, total: number) {
  const { count, skipped, first } = answer;
  const parts = answer.ok
    ? [CAROUSEL_TEXTS.done(count), skipped && CAROUSEL_TEXTS.skipped(skipped)]
    : [
        answer.cause ? reasonText(answer.cause) : CAROUSEL_REASONS[answer.reason],
        count && CAROUSEL_TEXTS.partial(count, total),
      ];
  return {
    text: parts.filter(Boolean).join(' · '),
    failed: !answer.ok && answer.reason !== 'cancelled',
    first,
  };
}
