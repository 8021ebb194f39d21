/** For tests: creates sources that flash and beep at the same moments, and measures both in the exported video. */
import { execFileSync } from 'node:child_process';

export const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...args], {
    maxBuffer: 2 ** 26,
    stdio: ['ignore', 'pipe', 'inherit'],
  });

/** An ffmpeg expression for a fifth of a second in the middle of each second. */
export const FLASH = 'between(mod(t\\,1)\\,0.499\\,0.699)';

/** Returns the seconds at which flashes begin, and those at which beeps begin. */
export function eventsOf(film: string) {
  const picture = ffmpeg('-i', film, '-vf', 'crop=20:20,scale=1:1,format=gray', '-f', 'rawvideo', '-');
  const sound = ffmpeg('-i', film, '-ac', '1', '-ar', '8000', '-f', 'u8', '-');
  const starts = (values: Buffer, isOn: (value: number) => boolean, rate: number, quiet: number) => {
    const times: number[] = [];
    let last = -Infinity;
    values.forEach((value, index) => {
      if (!isOn(value)) return;
      if (index - last > quiet) times.push(index / rate);
      last = index;
    });
    return times;
  };
  return {
    frames: picture.length,
    flashes: starts(picture, (level) => level > 128, 30, 3),
    beeps: starts(sound, (level) => Math.abs(level - 128) > 12, 8000, 1200),
  };
}
