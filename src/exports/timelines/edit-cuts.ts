/** A clip's cuts in whole frames, as every editor's timeline gets them, and captions moved onto those frames. */
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, finiteNumber, positiveOr, roundTo } from '#shared/numbers.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { SubtitleCue } from '#subtitles/subtitle-files.ts';

/** A stream that names more has no even rate. */
export const MAX_FPS = 240;
export const RATE_TOLERANCE = 0.005;

export interface FrameRate {
  /** The whole number that documents name. */
  timebase: number;
  /** The real rate is 1000/1001 of it. */
  ntsc: boolean;
  /** By which frames are counted. */
  fps: number;
}

export interface EditCut {
  start: SourceSeconds;
  end: SourceSeconds;
  /** The cut's own speed over the clip's. */
  rate?: number;
}

/** One cut on a timeline. Each begins where the one before ends. */
export interface EditPoint {
  /** Frames of the source: the first one, and the one behind the last. */
  in: number;
  out: number;
  /** Frames of the sequence. */
  start: number;
  end: number;
  /** Absent when it is 1. */
  speed?: number;
}

/** Of "30000/1001" or "29.97"; NaN when it spells no rate. */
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

/** Every cut with its place, also those that round to no frame. */
function placeCuts(cuts: readonly EditCut[], fps: number, clipSpeed: number) {
  let cursor = 0;
  // Sped cuts are rounded on the running total, as in the film: many of them must not add up to a drift.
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

export function editPoints(cuts: readonly EditCut[], fps: number, clipSpeed = 1) {
  const points = placeCuts(cuts, fps, clipSpeed).flatMap(({ point }) => (point.out > point.in ? point : []));
  return { points, totalFrames: points.at(-1)?.end ?? 0 };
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
 * Moves cues from the played body onto the sequence, whose cuts were rounded to frames: each end stays with its
 * picture. The cuts and the rate must be those that the timeline was written with.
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

  /** A cue that ends with a cut stays in it. */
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
