/** Draws subtitle documents for tests with ffmpeg and the built-in fonts, as films do, and finds the visible pixels. */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { copyFonts } from '../../../scripts/fonts.mjs';

/**
 * `plainDocument` writes this size as its script resolution whatever frame is drawn, so with
 * another frame the text is scaled.
 */
const WIDTH = 1080;
const HEIGHT = 1920;

/**
 * Pixel bounds, with `x1` and `y1` just past the last bright pixel, so `x1 - x0` is the width.
 */
export interface Ink {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** `fontsDir` contains the built-in fonts. `inkAt` returns the bounds of all bright pixels at each moment. */
export async function createTextDrawing(frame: PlayRes = { x: WIDTH, y: HEIGHT }) {
  // ffmpeg runs inside this folder, so the filter can use short relative names that need no
  // escaping.
  const folder = mkdtempSync(join(tmpdir(), 'drawn-text-'));
  const fontsDir = join(folder, 'fonts');
  await copyFonts(fontsDir);
  return {
    fontsDir,
    inkAt(document: string, seconds: readonly number[]): Ink[] {
      writeFileSync(join(folder, 'text.ass'), document);
      // Builds nested conditions from the last moment to the first: [0.5, 2] becomes
      // if(eq(N,0),0.5,if(eq(N,1),2,0)), where N is the frame's number.
      const times = seconds.reduceRight((rest, time, at) => `if(eq(N,${at}),${time},${rest})`, '0');
      // The timestamps must be set before `ass`, which draws what is visible at the frame's time.
      // With a timebase of 1/1000, 0.5 seconds becomes 500. The final gray format leaves one byte
      // for each pixel.
      const filter = `settb=1/1000,setpts='(${times})/TB',ass=text.ass:fontsdir=fonts,format=gray`;
      const source = `color=black:s=${frame.x}x${frame.y}:r=1:d=${seconds.length},format=gbrp`;
      // Passthrough keeps the frames as they are. Otherwise ffmpeg could repeat or drop some to
      // even out the irregular times.
      const { stdout, stderr } = spawnSync(
        'ffmpeg',
        [
          '-loglevel',
          'error',
          '-f',
          'lavfi',
          '-i',
          source,
          '-vf',
          filter,
          '-fps_mode',
          'passthrough',
          '-f',
          'rawvideo',
          '-',
        ],
        { cwd: folder, maxBuffer: 2 ** 30 },
      );
      const size = frame.x * frame.y;
      if (stdout.length !== size * seconds.length) throw new Error(`frames are missing: ${stderr}`);
      return seconds.map((_, at) => inkOf(stdout.subarray(at * size, (at + 1) * size), frame));
    },
    close: () => rmSync(folder, { recursive: true }),
  };
}

function inkOf(frame: Uint8Array, { x: width, y: height }: PlayRes): Ink {
  const ink = { x0: width, y0: height, x1: 0, y1: 0 };
  // In a dark frame the search starts at -1, finds nothing bright, and leaves the starting bounds,
  // where `x0` is greater than `x1`.
  for (let at = frame.findIndex(isBright); at < frame.length; at += 1) {
    if (!isBright(frame[at]!)) continue;
    const x = at % width;
    const y = Math.floor(at / width);
    ink.x0 = Math.min(ink.x0, x);
    ink.x1 = Math.max(ink.x1, x + 1);
    ink.y0 = Math.min(ink.y0, y);
    // Pixels are visited row by row, so the latest bright one is also the lowest.
    ink.y1 = y + 1;
  }
  return ink;
}

const isBright = (pixel: number) => pixel >= 128;

/** A document with one style and one line for each event, in white text without outline and shadow. */
export function plainDocument(
  style: { font: string; size: number; bold: number; spacing?: number },
  events: string[],
): string {
  // The events are inserted as they are, so each must be a complete line in the order of the last
  // Format. WrapStyle 2 turns off automatic wrapping, so a long line stays on one row.
  return `[Script Info]
ScriptType: v4.00+
PlayResX: ${WIDTH}
PlayResY: ${HEIGHT}
WrapStyle: 2
[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, Bold, Spacing, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV
Style: Default,${style.font},${style.size},&H00FFFFFF,${style.bold},${style.spacing ?? 0},1,0,0,2,80,80,200
[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text
${events.join('\n')}
`;
}
