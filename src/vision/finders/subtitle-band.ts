/** Finds subtitles that are part of the picture: the band in which many frames have lines of text. */

import type { Box } from '#geometry/crop-framing.ts';
import { clamp, finiteNumber, fixedText, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { SubtitleBand } from './requests.ts';
import type { TextSample } from './text-detector.ts';

const TOTAL_SAMPLES = 24;
const SAMPLE_WIDTH = 640;
const MIN_FREQUENCY = 0.2;
const ROWS = 100;
/** The band may include this many rows without text, such as the gap between two lines. */
const MAX_GAP_ROWS = 2;

interface SamplePlan {
  start: number;
  end: number;
  count: number;
}

/** Distributes the samples by length. Every cut gets at least one. */
export function planTextSamples(segments: readonly unknown[]): SamplePlan[] {
  const cuts = segments.flatMap((cut) => {
    const [start, end] = [finiteNumber(asRecord(cut)?.start), finiteNumber(asRecord(cut)?.end)];
    return start !== null && end !== null && end > start ? { start, end } : [];
  });
  const sum = cuts.reduce((total, { start, end }) => total + end - start, 0);
  return cuts.map((cut) => ({
    ...cut,
    count: Math.max(1, Math.round((TOTAL_SAMPLES * (cut.end - cut.start)) / sum)),
  }));
}

export function buildTextFrameArgs(videoPath: string, { start, end, count }: SamplePlan): string[] {
  const from = Math.max(0, start);
  const duration = Math.max(0.1, end - from);
  const rate = clamp((count / duration) * 0.999, 0.05, 8);
  return [
    ...['-v', 'error', '-ss', fixedText(from + Math.min(0.2, duration / 4), 3), '-t', fixedText(duration, 3)],
    ...['-i', videoPath, '-map', '0:v:0', '-vf', `fps=${fixedText(rate, 4)},scale=${SAMPLE_WIDTH}:-2`],
    ...['-frames:v', String(count), '-f', 'image2pipe', '-c:v', 'mjpeg', '-q:v', '5', 'pipe:1'],
  ];
}

/** Smaller boxes are noise. Larger ones are signs or whole screens of text. */
const isLine = ({ y, w, h }: Box) =>
  h >= 0.018 && h <= 0.2 && w >= 0.04 && w <= 1.001 && y >= 0 && y + h <= 1.001;
const holdsRow = ({ y, h }: Box, row: number) =>
  row >= Math.floor(y * ROWS) && row < Math.ceil((y + h) * ROWS);
const isSamePlace = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < 0.01 && Math.abs(one.y - other.y) < 0.01 && Math.abs(one.w - other.w) < 0.015;
const rounded = ({ x, y, w, h }: Box): Box => ({
  x: roundTo(x, 4),
  y: roundTo(y, 4),
  w: roundTo(w, 4),
  h: roundTo(h, 4),
});

export function findSubtitleBand(samples: readonly TextSample[]): SubtitleBand {
  const lines = samples.map(({ boxes }) => boxes.filter(isLine));
  const frames = lines.length;
  const framesWith = (test: (box: Box) => boolean) => lines.filter((boxes) => boxes.some(test)).length;
  // Small boxes that never move are a logo or a watermark. A wide line that never moves may still be a subtitle.
  const statics = (lines.find((boxes) => boxes.length > 0) ?? [])
    .filter(({ w, h }) => w < 0.3 && h < 0.1)
    .filter((logo) => framesWith((box) => isSamePlace(box, logo)) >= Math.max(3, 0.8 * frames))
    .map(rounded);
  const scores = Array.from({ length: ROWS }, (_, row) =>
    statics.some((logo) => holdsRow(logo, row)) ? 0 : framesWith((box) => holdsRow(box, row)) / (frames || 1),
  );
  const peak = Math.max(...scores);
  const found = { frequency: roundTo(peak, 4), frames, statics };
  if (peak < MIN_FREQUENCY) return { band: null, ...found };

  // The second line of subtitles is less frequent than the first.
  const floor = Math.max(MIN_FREQUENCY / 2, peak / 4);
  const edgeFrom = (start: number, step: 1 | -1) => {
    let edge = start;
    for (let row = start; Math.abs(row - edge) <= MAX_GAP_ROWS + 1; row += step)
      if (scores[row]! >= floor) edge = row;
    return edge;
  };
  // The lowest of several equally strong rows is used, because subtitles are usually at the bottom.
  const strongest = scores.lastIndexOf(peak);
  const [y0, y1] = [edgeFrom(strongest, -1) / ROWS, (edgeFrom(strongest, 1) + 1) / ROWS];
  const boxes = lines
    .flat()
    .filter((box) => box.y + box.h > y0 && box.y < y1 && !statics.some((logo) => isSamePlace(box, logo)));
  if (boxes.length === 0) return { band: null, ...found };
  const [left, right] = [Math.min(...boxes.map(({ x }) => x)), Math.max(...boxes.map(({ x, w }) => x + w))];
  const [x0, x1] = right - left > 0.6 ? [0, 1] : [Math.max(0, left - 0.03), Math.min(1, right + 0.03)];
  const top = Math.max(0, Math.min(y0, ...boxes.map(({ y }) => y)) - 0.015);
  const bottom = Math.min(1, Math.max(y1, ...boxes.map(({ y, h }) => y + h)) + 0.015);
  return { band: rounded({ x: x0, y: top, w: x1 - x0, h: bottom - top }), ...found };
}
