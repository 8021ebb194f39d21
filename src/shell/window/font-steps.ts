import type { Rect, Win } from '#platform/types.ts';
import { clamp } from '#shared/numbers.ts';
import { fitWindow, type Size, WINDOW_MIN } from './window-fit.ts';

/** Sizes at which the whole page is drawn. The size isn't stored separately, because it is the page's zoom. */
export const STEP_ORDER = ['normal', 'large', 'xlarge'] as const;
export type FontStep = (typeof STEP_ORDER)[number];

export const STEPS: Readonly<Record<FontStep, number>> = { normal: 1, large: 1.1, xlarge: 1.2 };

export function isStep(value: unknown): value is FontStep {
  return STEP_ORDER.includes(value as FontStep);
}

/** Returns the size closest to a zoom factor. */
export function stepOf(factor: number): FontStep {
  if (!Number.isFinite(factor)) return 'normal';
  const distance = (step: FontStep) => Math.abs(STEPS[step] - factor);
  return STEP_ORDER.reduce((best, step) => (distance(step) < distance(best) ? step : best));
}

/** Converts the zoom of a stored window, which may be from a version without fixed sizes. */
export function fromZoomLevel(level: number): FontStep {
  if (!(level > 0)) return 'normal';
  return level <= 0.75 ? 'large' : 'xlarge';
}

export function stepBy(step: FontStep, delta: number): FontStep {
  return STEP_ORDER[clamp(STEP_ORDER.indexOf(step) + delta, 0, STEP_ORDER.length - 1)]!;
}

/** Larger text needs a larger window, since the page would otherwise be cut off. */
function minFor(step: FontStep): Size {
  const factor = STEPS[step];
  return { width: Math.round(WINDOW_MIN.width * factor), height: Math.round(WINDOW_MIN.height * factor) };
}

/** The normal size is always allowed. The others are allowed when their smallest window fits the display. */
export function allowedSteps(workArea: Size | null): FontStep[] {
  return STEP_ORDER.filter((step) => {
    const { width, height } = minFor(step);
    return step === 'normal' || (workArea !== null && width <= workArea.width && height <= workArea.height);
  });
}

/** Returns the wanted size, or the largest smaller one that fits. */
export function bestFit(step: FontStep, workArea: Size | null): FontStep {
  const allowed = allowedSteps(workArea).filter(
    (other) => STEP_ORDER.indexOf(other) <= STEP_ORDER.indexOf(step),
  );
  return allowed.at(-1)!;
}

/** Enlarges the window before the text, so that nothing is cut off in between. Returns the size that was applied. */
export function applyStep(win: Win, wanted: FontStep, workArea: Rect | null): FontStep {
  const step = bestFit(wanted, workArea);
  const min = minFor(step);
  win.setMinimumSize(min.width, min.height);
  fitWindow(win, workArea, min);
  win.page.setZoomFactor(STEPS[step]);
  return step;
}
