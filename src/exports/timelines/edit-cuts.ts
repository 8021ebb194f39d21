/** Rounds a clip's cuts to whole frames for other editors, and adjusts the captions to that. */
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, finiteNumber, positiveOr, roundTo } from '#shared/numbers.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { SubtitleCue } from '#subtitles/subtitle-files.ts';

/** The highest frame rate that is accepted. Streams that report more have an irregular rate. */
export const MAX_FPS = 240;
export const RATE_TOLERANCE = 0.005;

export interface FrameRate {
  /** The frame rate as a whole number, as documents write it. */
  timebase: number;
  /** The real frame rate is 1000/1001 of `timebase`. */
  ntsc: boolean;
  /** The exact frame rate. */
  fps: number;
}

export interface EditCut {
  start: SourceSeconds;
  end: SourceSeconds;
  /** The cut's own speed divided by the clip's. */
  rate?: number;
}

/** One cut on a timeline. It begins where the previous one ends. */
export interface EditPoint {
  /** The first frame of the source. `out` is the frame after the last one. */
  in: number;
  out: number;
  /** The first frame on the timeline. `end` is the frame after the last one. */
  start: number;
  end: number;
  /** The cut's speed. Absent when it is 1. */
  speed?: number;
}

/** Reads a frame rate such as "30000/1001" or "29.97"; NaN for an invalid one. */
export function fpsOf(rateText: unknown): number {
  const [frames, seconds] = String(rateText).split('/').map(finiteNumber);
  if (typeof frames === 'number' && seconds && seconds > 0) return frames / seconds;
  return finiteNumber(rateText) ?? Number.NaN;
}

export function frameRateOf(rateText: unknown): FrameRate {
  const rate = fpsOf(rateText);
  if (!(rate > 0 && rate <= MAX_FPS)) return { timebase: 30, ntsc: false, fps: 30 };
  const timebase = Math.max(1, Math.round(rate));
  const isNear = (other: number) => Math.abs(rate - other) <= RATE_TOLERANCE;
  const ntsc = isNear(timebase / 1.001) && !isNear(timebase);
  return { timebase, ntsc, fps: ntsc ? timebase / 1.001 : rate };
}

const factorOf = (value: unknown) => positiveOr(finiteNumber(value), 1);

const cutSpeedOf = ({ rate }: EditCut, clipSpeed: number) => roundTo(factorOf(rate) * factorOf(clipSpeed), 4);

/** All cuts with their places, including those that are too short for a frame. */
function placeCuts<Cut extends EditCut>(cuts: readonly Cut[], fps: number, clipSpeed: number) {
  let cursor = 0;
  // Cuts with another speed are rounded by their running total, as in the film, so that rounding errors don't add up.
  let exact = 0;
  return cuts
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start)
    .map((cut) => {
      const from = Math.max(0, Math.round(cut.start * fps));
      const to = Math.round(cut.end * fps);
      const speed = cutSpeedOf(cut, clipSpeed);
      const start = cursor;
      if (to > from) {
        exact += speed === 1 ? to - from : ((cut.end - cut.start) * fps) / speed;
        cursor += speed === 1 ? to - from : Math.max(1, Math.round(exact) - cursor);
      }
      const point: EditPoint = { in: from, out: to, start, end: cursor, ...(speed !== 1 && { speed }) };
      return { cut, point };
    });
}

/** `placed` also tells which cut each point comes from, since some are too short for one. */
export function editPoints<Cut extends EditCut>(cuts: readonly Cut[], fps: number, clipSpeed = 1) {
  const placed = placeCuts(cuts, fps, clipSpeed).filter(({ point }) => point.out > point.in);
  return { placed, points: placed.map(({ point }) => point), totalFrames: placed.at(-1)?.point.end ?? 0 };
}

function bodyCutsOf(cuts: readonly EditCut[], fps: number, clipSpeed: number) {
  let body = 0;
  return placeCuts(cuts, fps, clipSpeed).map(({ cut, point }) => {
    const rate = factorOf(cut.rate);
    const bodyStart = body;
    body += (cut.end - cut.start) / rate;
    return { sourceStart: cut.start, rate, bodyStart, bodyEnd: body, point };
  });
}

/**
 * Converts caption times from the played clip to the timeline, where cuts are rounded to frames, so that captions stay
 * with their picture. Cuts and frame rate must be those of the written timeline.
 */
export function xmlCaptionCues(
  cues: readonly SubtitleCue[],
  cuts: readonly EditCut[],
  rateText: string,
  clipSpeed = 1,
): SubtitleCue[] {
  const { fps } = frameRateOf(rateText);
  const bodyCuts = bodyCutsOf(cuts, fps, clipSpeed);
  if (bodyCuts.length === 0) return [];

  /** A caption that ends together with a cut belongs to that cut. */
  const sequenceSecondOf = (second: number, isEnd: boolean) => {
    const index = firstIndex(bodyCuts, ({ bodyEnd }) => (isEnd ? second <= bodyEnd : second < bodyEnd));
    const { sourceStart, rate, bodyStart, bodyEnd, point } = bodyCuts[index] ?? bodyCuts.at(-1)!;
    const { speed = 1 } = point;
    const sourceSecond = sourceStart + (clamp(second, bodyStart, bodyEnd) - bodyStart) * rate;
    const frame = point.start + (sourceSecond * fps) / speed - Math.round(point.in / speed);
    return clamp(frame, point.start, point.end) / fps;
  };

  const factor = factorOf(clipSpeed);
  return cues
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start)
    .map(({ start, end, text }) => ({
      start: sequenceSecondOf(start * factor, false),
      end: sequenceSecondOf(end * factor, true),
      text,
    }))
    .filter(({ start, end }) => end - start >= 1 / (2 * fps));
}
