// On Windows, some graphics drivers copy the pictures of their own video decoder black onto a canvas. Then the stage
// shows the core's stills instead.
import type { SourceSeconds } from '#shared/clocks.ts';
import { createCoreStills } from '#ui/kit/films/core-stills.ts';
import { createProbe, meanLuma } from './stage-diagnostics.ts';

const PAUSE_MS = 500;
/** A still must be brighter than this, from 0 to 255, to prove that the video isn't black itself. */
const DARK = 8;
/** Smaller canvases aren't drawn by the graphics card. */
const COPY_SIZE = 512;

/** `onBlack` is called when the pictures of the open video arrive black. */
export function createBlackCheck(onBlack: () => void) {
  const probe = createProbe();
  const copy = new OffscreenCanvas(COPY_SIZE, COPY_SIZE).getContext('2d');
  let file = '';
  let isSettled = false;
  let lookedAt = 0;
  const stills = createCoreStills((still) => {
    if (isSettled || !still) return;
    const luma = meanLuma(still, probe);
    still.close();
    if (typeof luma !== 'number' || luma <= DARK) return;
    isSettled = true;
    onBlack();
  });

  return {
    look(video: HTMLVideoElement, url: string, at: SourceSeconds): void {
      if (url !== file) {
        file = url;
        isSettled = false;
      }
      if (isSettled || !copy || performance.now() - lookedAt < PAUSE_MS) return;
      lookedAt = performance.now();
      copy.drawImage(video, 0, 0, COPY_SIZE, COPY_SIZE);
      if (meanLuma(copy.canvas, probe) === 0) stills.show({ url, at, mostPixels: COPY_SIZE });
      else isSettled = true;
    },
    end: stills.stop,
  };
}
