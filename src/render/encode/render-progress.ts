/** Combines the steps of a render into one percentage that never decreases. */
import { clamp } from '#shared/numbers.ts';

export interface RenderProgress {
  percent: number;
  phase: 'body' | 'done';
}

const BODY_END = 0.95;
/** How many characters of ffmpeg's last output are kept, in case a progress report arrives in two parts. */
const TAIL_LENGTH = 600;

export interface RenderProgressReporter {
  /** `fraction` is the progress of encoding the clip, from 0 to 1. */
  body(fraction: number): void;
  finish(): void;
}

export function createRenderProgress(
  onProgress: ((progress: RenderProgress) => void) | undefined,
): RenderProgressReporter {
  let last = -1;
  const send = (fraction: number, phase: RenderProgress['phase']) => {
    const percent = clamp(Math.floor(fraction * 100), 0, 100);
    if (!onProgress || !(percent > last)) return;
    last = percent;
    try {
      onProgress({ percent, phase });
    } catch {
      // The page may have been closed; the render continues.
    }
  };
  return {
    body: (fraction) => send(BODY_END * fraction, 'body'),
    finish: () => send(1, 'done'),
  };
}

/** Returns a function that reads the progress of an encode of `totalSeconds` from ffmpeg's error output. */
export function stderrTimeReader(
  totalSeconds: number,
  onFraction: (fraction: number) => void,
): (chunk: string) => void {
  let tail = '';
  return (chunk) => {
    tail = (tail + chunk).slice(-TAIL_LENGTH);
    const seconds = parseFfmpegTime(tail);
    if (seconds !== null && totalSeconds > 0) onFraction(clamp(seconds / totalSeconds, 0, 1));
  };
}

/** Returns the last `time=` value of a text, in seconds. */
export function parseFfmpegTime(text: string): number | null {
  const last = [...text.matchAll(/time=\s*(\d+):(\d{2}):(\d{2}(?:\.\d+)?)/g)].at(-1);
  return last ? Number(last[1]) * 3600 + Number(last[2]) * 60 + Number(last[3]) : null;
}
