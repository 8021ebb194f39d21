import { mixAll } from '#audio/mix-all.ts';
import { decimalText, fixedText, roundTo } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';

/** The highest speed at which a voice doesn't sound hurried. */
const DUB_TEMPO_MAX = 1.1;
const MIN_SLOT_SECONDS = 0.05;
const EPSILON = 1e-9;

interface Spoken {
  start: number;
  /** The length of the sound. */
  seconds: number;
}

interface Placed {
  at: number;
  tempo: number;
  /** How many seconds of the line are kept, after speeding it up. */
  keep: number;
}

/**
 * Places dubbed lines one after another. A line that would overlap the next is sped up slightly, and then cut if
 * needed. The last line is played completely.
 */
export function planDubTrack<Line extends Spoken>(lines: readonly Line[], clipEnd: number) {
  const sorted = [...lines].sort((a, b) => a.start - b.start);
  let trimmed = 0;
  const items = sorted.map((line, index): Line & Placed => {
    const { start, seconds } = line;
    const end = sorted[index + 1]?.start ?? Math.max(clipEnd, start + seconds);
    const slot = Math.max(MIN_SLOT_SECONDS, end - start);
    if (seconds <= slot + EPSILON) return { ...line, at: start, tempo: 1, keep: seconds };
    const fits = seconds / DUB_TEMPO_MAX <= slot + EPSILON;
    if (!fits) trimmed += 1;
    return { ...line, at: start, tempo: fits ? roundTo(seconds / slot, 3) : DUB_TEMPO_MAX, keep: slot };
  });
  return { items, trimmed };
}

/** Builds the ffmpeg filter. Each item uses the input with the same position in the list. */
export function dubFilter(items: readonly Placed[]): string {
  const chains = items.map(({ at, tempo, keep }, index) => {
    const delay = Math.round(at * 1000);
    const filters = [
      ...(tempo === 1 ? [] : [`atempo=${decimalText(tempo)}`]),
      `atrim=0:${fixedText(Math.max(MIN_SLOT_SECONDS, keep), 3)}`,
      'asetpts=PTS-STARTPTS',
      'aformat=sample_rates=44100',
      IN_STEREO,
      `adelay=${delay}|${delay}`,
    ];
    return `[${index}:a]${filters.join(',')}[a${index}]`;
  });
  const labels = items.map((_, index) => `[a${index}]`).join('');
  return `${chains.join(';')};${labels}${mixAll(items.length)}[out]`;
}
