import type { Drawing, MotionKit } from './motion-kit.ts';
import type { Extent, Pair } from './paths.ts';

interface Fit {
  /** Measures event lines by the rules of this drawer. */
  extent: (events: readonly string[]) => Extent | null;
  /** Distance in units that the first drawing must keep from the frame's edges. */
  margin: number;
  redraws: number;
  /** Point towards which the drawing shrinks. By default it is the layer's position. */
  about?: Pair;
}

const SMALLEST_RATIO = 0.2;

/** Draws, and repeats with a smaller unit while the drawing extends beyond the frame. */
export function drawFitted(k: MotionKit, drawing: Drawing, { extent, margin, redraws, about }: Fit): void {
  const { W, H, U, events } = k;
  const before = events.length;
  function drawAt(scale: number): Extent | null {
    events.length = before;
    drawing({ ...k, U: U * scale });
    return extent(events.slice(before));
  }

  const first = drawAt(1);
  if (!first) return;
  const [x, y] = about ?? [k.X, k.Y];
  const edge = margin * U;
  const ratio = (room: number, reach: number) => (reach > room ? room / Math.max(1, reach) : 1);
  const fit = Math.min(
    ratio(x - edge, x - first.x0),
    ratio(W - edge - x, first.x1 - x),
    ratio(y - edge, y - first.y0),
    ratio(H - edge - y, first.y1 - y),
  );
  if (fit >= 0.999) return;

  // Parts that depend on the frame's size don't shrink with the unit, so one step may not be enough.
  let scale = 0.97 * Math.max(SMALLEST_RATIO, fit);
  for (let count = 0; count < redraws; count += 1) {
    const box = drawAt(scale);
    if (!box || (box.x0 >= 0 && box.y0 >= 0 && box.x1 <= W && box.y1 <= H)) return;
    scale *= 0.88;
  }
}
