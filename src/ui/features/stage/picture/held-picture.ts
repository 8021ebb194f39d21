// Keeps picture and texts together during playback. A worker draws the texts, which takes long on a busy computer. The
// stage then leaves pictures out, and holds back the next one until its texts are there.
import { createSurface, fitSurface, type Surface } from './draw-plan.ts';

/** Texts may be this late, so that the picture doesn't stutter where nobody would notice. */
const SLOW_MS = 100;
/** A worker that has failed never answers, so the picture doesn't wait longer. */
const MOST_WAIT_MS = 3000;

export function createHeldPicture(target: Surface) {
  const held = createSurface();
  let isHeld = false;
  let isSlow = false;
  let drawing: { since: number } | null = null;

  const show = () => {
    if (isHeld) target.drawImage(held.canvas, 0, 0);
    isHeld = false;
  };
  return {
    /** Returns the surface for the next picture. */
    surface(): Surface {
      isHeld = isSlow;
      if (!isSlow) return target;
      fitSurface(held, target.canvas.width, target.canvas.height);
      return held;
    },
    /** Whether the texts of an earlier picture are still being drawn. */
    isDrawing: () => drawing !== null,
    /** Whether the next picture has to be left out. */
    isBehind(): boolean {
      if (!drawing) return false;
      const passed = performance.now() - drawing.since;
      if (passed < MOST_WAIT_MS) return isSlow || passed > SLOW_MS;
      drawing = null;
      show();
      return false;
    },
    /** Call this with the texts of the picture that was drawn last. */
    showWith(texts: Promise<unknown>): void {
      const own = { since: performance.now() };
      drawing = own;
      const end = () => {
        if (drawing !== own) return;
        drawing = null;
        isSlow = performance.now() - own.since > SLOW_MS;
        show();
      };
      texts.then(end, end);
    },
    /** Call this when a picture has to appear at once. */
    reset(): void {
      [drawing, isHeld, isSlow] = [null, false, false];
    },
  };
}
