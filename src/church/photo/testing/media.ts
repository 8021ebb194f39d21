/** Makes small photos and clips for tests and benchmarks, and measures films made from them. */
import sharp from 'sharp';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';

/** Number of frames in `numberedClip` between the starts of two beeps. */
export const BEEP_EVERY = 30;
const BITS = 10;

/** Each frame shows its number as vertical bars. A beep starts at every thirtieth frame. */
export function numberedClip(path: string, seconds: number, ...output: string[]): string {
  const bars = `color=s=${BITS}x2:r=30:d=${seconds},format=gray,geq=lum='255*bitand(1,floor(N/pow(2,X)))'`;
  const beeps = `aevalsrc='0.5*sin(2*PI*880*t)*lt(mod(t,1),0.2)':s=48000:d=${seconds}`;
  ffmpeg(
    ...['-f', 'lavfi', '-i', bars, '-f', 'lavfi', '-i', beeps],
    ...['-vf', 'scale=180:320:flags=neighbor,setsar=1,format=yuv420p', ...output, path],
  );
  return path;
}

/** Reads the frame numbers from a film or a series of pictures that such a clip fills from side to side. */
export function numbersOf(path: string): number[] {
  const strip = `crop=iw:4:0:ih/2,scale=${BITS}:1:flags=area,format=gray`;
  const bars = ffmpeg('-i', path, '-vf', strip, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-');
  return Array.from({ length: bars.length / BITS }, (_, frame) =>
    bars
      .subarray(frame * BITS, (frame + 1) * BITS)
      .reduce((number, bar, bit) => number + Number(bar > 110) * 2 ** bit, 0),
  );
}

/** Returns red, green and blue at a point of a film's frame, converted as the film's colour tags state. */
export const colourAt = (path: string, x: number, y: number, second = 0) => [
  ...ffmpeg(
    ...[...(second ? ['-ss', `${second}`] : []), '-i', path, '-frames:v', '1'],
    ...[
      '-vf',
      `scale=flags=accurate_rnd+full_chroma_int,format=rgb24,crop=4:4:${x}:${y},scale=1:1:flags=area`,
    ],
    ...['-f', 'rawvideo', '-'],
  ),
];

/** Returns the largest difference between two colours in any channel. */
export const apart = (one: readonly number[], other: readonly number[]) =>
  Math.max(...other.map((value, channel) => Math.abs(value - one[channel]!)));

/** Reads the pixel as a browser would show it. */
export const pixelOf = async (picture: string | Uint8Array, left: number, top: number) => [
  ...(await sharp(picture).extract({ left, top, width: 1, height: 1 }).raw().toBuffer()),
];
