import type { TransitionState } from '#editing/cuts/cut-transitions.ts';
import { clamp } from '#shared/numbers.ts';
import { type FreezeTransition, isFreezeTransition, ZOOM_AMOUNT } from '#timing/segment-transitions.ts';
import { fitSurface, type Surface } from './draw-plan.ts';

/** The target contains the new picture. `amount` falls from 1 (only the old picture) to 0. */
type Blend = (target: Surface, old: HTMLCanvasElement, amount: number, scratch: Surface) => void;

const smooth = (from: number, to: number, value: number) => {
  const share = clamp((value - from) / (to - from), 0, 1);
  return share * share * (3 - 2 * share);
};

const fade: Blend = (target, old, amount) => {
  target.globalAlpha = amount;
  target.drawImage(old, 0, 0);
  target.globalAlpha = 1;
};

/**
 * The old picture moves out to one side, and the new one follows. Positions aren't rounded to whole pixels, because the
 * export is larger than the stage.
 */
const slide =
  (across: number, down: number): Blend =>
  (target, old, amount) => {
    const { canvas } = target;
    const [dx, dy] = [across * canvas.width, down * canvas.height];
    target.drawImage(canvas, -dx * amount, -dy * amount);
    target.drawImage(old, dx * (1 - amount), dy * (1 - amount));
  };

/** The old picture stays in place and shrinks towards one side. */
const wipe =
  (across: number, down: number): Blend =>
  (target, old, amount) => {
    const { width, height } = old;
    const w = across ? Math.round(width * amount) : width;
    const h = down ? Math.round(height * amount) : height;
    const [x, y] = [across > 0 ? width - w : 0, down > 0 ? height - h : 0];
    if (w > 0 && h > 0) target.drawImage(old, x, y, w, h, x, y, w, h);
  };

const STOPS = 24;

/** Draws the old picture with a gradient mask; `weightAt` returns the mask's values. */
const masked =
  (
    gradientOf: (scratch: Surface, width: number, height: number) => CanvasGradient,
    weightAt: (share: number, amount: number) => number,
  ): Blend =>
  (target, old, amount, scratch) => {
    const { width, height } = old;
    fitSurface(scratch, width, height);
    scratch.globalCompositeOperation = 'copy';
    scratch.drawImage(old, 0, 0);
    const mask = gradientOf(scratch, width, height);
    for (let stop = 0; stop <= STOPS; stop += 1) {
      const weight = smooth(0, 1, weightAt(stop / STOPS, amount));
      mask.addColorStop(stop / STOPS, `rgb(0 0 0 / ${weight.toFixed(3)})`);
    }
    scratch.globalCompositeOperation = 'destination-in';
    scratch.fillStyle = mask;
    scratch.fillRect(0, 0, width, height);
    target.drawImage(scratch.canvas, 0, 0);
  };

const BLUR_STEPS = 8;

/** Blurs horizontally: each pixel becomes the average of those to its right, as far as the picture goes. */
function blurAcross(target: Surface, reach: number, scratch: Surface): void {
  const { canvas } = target;
  fitSurface(scratch, canvas.width, canvas.height);
  scratch.globalCompositeOperation = 'copy';
  // The first pass fills the gaps between the copies of the second, which would otherwise be visible as stripes.
  for (const distance of [reach / BLUR_STEPS, reach]) {
    scratch.drawImage(canvas, 0, 0);
    for (let step = 1; step < BLUR_STEPS; step += 1) {
      target.globalAlpha = 1 / (step + 1);
      target.drawImage(scratch.canvas, (-distance * step) / BLUR_STEPS, 0);
    }
    target.globalAlpha = 1;
  }
}

function drawSquares(target: Surface, size: number, scratch: Surface): void {
  const { width, height } = target.canvas;
  const [columns, rows] = [Math.ceil(width / size), Math.ceil(height / size)];
  fitSurface(scratch, columns, rows);
  scratch.globalCompositeOperation = 'copy';
  scratch.imageSmoothingEnabled = false;
  scratch.drawImage(target.canvas, 0, 0, width / size, height / size);
  scratch.imageSmoothingEnabled = true;
  target.imageSmoothingEnabled = false;
  target.drawImage(scratch.canvas, 0, 0, columns * size, rows * size);
  target.imageSmoothingEnabled = true;
}

const BLENDS: Readonly<Record<FreezeTransition, Blend>> = {
  dissolve: fade,
  'move-dissolve': fade,
  'slide-left': slide(-1, 0),
  'slide-right': slide(1, 0),
  'slide-up': slide(0, -1),
  'slide-down': slide(0, 1),
  'wipe-left': wipe(-1, 0),
  'wipe-right': wipe(1, 0),
  'wipe-up': wipe(0, -1),
  'wipe-down': wipe(0, 1),
  circle: masked(
    (scratch, width, height) => {
      const [x, y] = [width / 2, height / 2];
      return scratch.createRadialGradient(x, y, 0, x, y, Math.hypot(x, y));
    },
    (share, amount) => share + (amount - 0.5) * 3,
  ),
  clock: masked(
    (scratch, width, height) => scratch.createConicGradient(-Math.PI / 2, width / 2, height / 2),
    (share, amount) => 1 - Math.PI * (1 - 2 * share - (amount - 0.5) * 2.5),
  ),
  blur(target, old, amount, scratch) {
    fade(target, old, amount, scratch);
    blurAcross(target, (old.width / 2) * (1 - Math.abs(2 * amount - 1)), scratch);
  },
  pixel(target, old, amount, scratch) {
    fade(target, old, amount, scratch);
    const size = (Math.min(old.width, old.height) * Math.ceil(50 * Math.min(amount, 1 - amount))) / 500;
    if (size > 1) drawSquares(target, size, scratch);
  },
  'cross-zoom'(target, old, amount) {
    const { width, height } = old;
    const seen = Math.max(1 / width, smooth(0.5, 1, amount));
    const [w, h] = [width * seen, height * seen];
    target.globalAlpha = smooth(0, 0.5, amount);
    target.drawImage(old, (width - w) / 2, (height - h) / 2, w, h, 0, 0, width, height);
    target.globalAlpha = 1;
  },
  flip(target, old, amount, scratch) {
    const { width, height } = old;
    fitSurface(scratch, width, height);
    scratch.globalCompositeOperation = 'copy';
    scratch.drawImage(amount > 0.5 ? old : target.canvas, 0, 0);
    const w = width * Math.abs(2 * amount - 1);
    target.fillStyle = 'black';
    target.fillRect(0, 0, width, height);
    target.drawImage(scratch.canvas, (width - w) / 2, 0, w, height);
  },
};

/** `old` is the last picture of the previous cut. While it is missing, the new picture is shown alone. */
export function drawTransition(
  target: Surface,
  old: HTMLCanvasElement | null,
  { kind, amount }: TransitionState,
  scratch: Surface,
): void {
  const { canvas } = target;
  const { width, height } = canvas;
  if (isFreezeTransition(kind)) {
    if (old) BLENDS[kind](target, old, amount, scratch);
  } else if (kind === 'zoom') {
    const scale = 1 + ZOOM_AMOUNT * amount;
    const [w, h] = [width * scale, height * scale];
    target.drawImage(canvas, (width - w) / 2, (height - h) / 2, w, h);
  } else {
    target.globalAlpha = clamp(amount, 0, 1);
    target.fillStyle = kind === 'flash' ? 'white' : 'black';
    target.fillRect(0, 0, width, height);
    target.globalAlpha = 1;
  }
}
