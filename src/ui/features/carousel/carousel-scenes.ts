// Chooses which moments of a clip become photos, and the message after saving them.
import { axisToSource, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { CarouselAnswer } from '#exports/carousel/requests.ts';
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { Clip } from '#shared/project/project-types.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import { CAROUSEL_MAX } from '#shared/render/carousel.ts';
import { playedLines } from '#ui/editor/lines/played-lines.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { CAROUSEL_REASONS, CAROUSEL_TEXTS } from './ko-carousel.ts';

interface Shown {
  from: PlayedSeconds;
  to: PlayedSeconds;
}

/** A long caption is shown in several rows, one after another. Without `rows`, each caption counts as one. */
function shownCaptions(clip: Clip, rows: readonly CaptionRow[] | undefined): Shown[] {
  return playedLines(clip).flatMap(({ caption, from, to }): Shown[] => {
    if (caption.excluded || caption.hidden || !caption.text.trim()) return [];
    if (!rows) return [{ from, to }];
    const rate = (to - from) / (caption.toSeconds - caption.fromSeconds);
    return rows
      .filter(({ captionId }) => captionId === caption.captionId)
      .map((row) => ({ from: from + row.fromSeconds * rate, to: from + row.toSeconds * rate }));
  });
}

/**
 * Returns evenly spread moments, moved to the middle of a nearby caption where possible. No moment appears twice, and no
 * caption is shown on two photos.
 */
export function carouselSceneSeconds(
  clip: Clip,
  count: number,
  rows?: readonly CaptionRow[],
): SourceSeconds[] {
  const length = playedLength(clip);
  if (!(length > 0)) return [];
  const pages = clamp(Math.floor(count), 1, CAROUSEL_MAX);
  const share = length / pages;
  const axis = timelineAxis(clip, 'output');
  const shown = shownCaptions(clip, rows);
  const cutOut = playedLines(clip).filter(({ caption }) => caption.excluded);
  const middle = ({ from, to }: Shown) => (from + to) / 2;

  const scenes = Array.from({ length: pages }, (_, page) => {
    const target = (page + 0.5) * share;
    const distance = (caption: Shown) => Math.abs(middle(caption) - target);
    const isAt = ({ from, to }: Shown) => from <= target && target < to;
    const nearest = shown.toSorted((one, other) => distance(one) - distance(other))[0];
    const isNear = nearest && (distance(nearest) <= share / 2 || cutOut.some(isAt));
    const caption = isNear ? nearest : shown.find(isAt);
    return roundTo(axisToSource(axis, caption ? middle(caption) : target).sourceSeconds, 2);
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
