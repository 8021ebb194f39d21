import { decimalText } from '#shared/numbers.ts';
import { THUMB_SIZES, type ThumbAspect } from '#shared/thumb-rules.ts';

/** Converts to square pixels first, because those of a camcorder are wide. */
const AT_MOST_1280 = "scale=iw*sar:ih,scale='if(gt(iw,ih),min(1280,iw),-2)':'if(gt(iw,ih),-2,min(1280,ih))'";

export type ThumbPictures = ReturnType<typeof createThumbPictures>;

/**
 * Makes the frame that is sent to the AI, and converts the result to the board's size. Both functions reject on
 * failure.
 */
export function createThumbPictures(ffmpeg: (args: string[]) => Promise<unknown>) {
  return {
    grabFrame: (video: string, second: number, jpeg: string) =>
      ffmpeg([
        ...['-y', '-ss', decimalText(Math.max(0, second)), '-i', video],
        ...['-map', '0:v:0', '-frames:v', '1', '-vf', AT_MOST_1280, '-q:v', '3', jpeg],
      ]),

    toPng(fetched: string, png: string, aspect: ThumbAspect) {
      const size = `${THUMB_SIZES[aspect].width}:${THUMB_SIZES[aspect].height}`;
      const cover = `scale=${size}:force_original_aspect_ratio=increase,crop=${size}`;
      return ffmpeg(['-y', '-i', fetched, '-vf', cover, '-frames:v', '1', '-update', '1', png]);
    },
  };
}
