/** Small photos and clips for tests and benchmarks, and what a film has made of them. */
import sharp from 'sharp';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';

/** The frames of `numberedClip` in which its sound begins a beep. */
export const BEEP_EVERY = 30;
const BITS = 10;

/** Each frame shows its number as upright bars, and a beep begins with every thirtieth. */
export function numberedClip(path: string, seconds: number, ...output: string[]): string {
  const bars = `color=s=${BITS}x2:r=30:d=${seconds},format=gray,geq=lum='255*bitand(1,floor(N/pow(2,X)))'`;
  const beeps = `aevalsrc='0.5*sin(2*PI*880*t)*lt(mod(t,1),0.2)':s=48000:d=${seconds}`;
  ffmpeg(
    ...['-f', 'lavfi', '-i', bars, '-f', 'lavfi', '-i', beeps],
    ...['-vf', 'scale=180:320:flags=neighbor,setsar=1,format=yuv420p', ...output, path],
  );
  return path;
}

/** The numbers in the frames of a film, or of a pattern of pictures, that such a clip fills from side to side. */
export function numbersOf(path: string): number[] {
  const strip = `crop=iw:4:0:ih/2,scale=${BITS}:1:flags=area,format=gray`;
  const bars = ffmpeg('-i', path, '-vf', strip, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-');
  return Array.from({ length: bars.length / BITS }, (_, frame) =>
    bars
      .subarray(frame * BITS, (frame + 1) * BITS)
      .reduce((number, bar, bit) => number + Number(bar > 110) * 2 ** bit, 0),
  );
}

/** Red, green and blue around a point of a film's frame, as its tags say. */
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

/** By how much two colours differ in the channel where they differ most. */
export const apart = (one: readonly number[], other: readonly number[]) =>
  Math.max(...other.map((value, channel) => Math.abs(value - one[channel]!)));

/** As a browser reads the picture. */
export const pixelOf = async (picture: string | Uint8Array, left: number, top: number) => [
  ...(await sharp(picture).extract({ left, top, width: 1, height: 1 }).raw().toBuffer()),
];
