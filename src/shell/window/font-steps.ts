import type { Rect, Win } from '#platform/types.ts';
import { clamp } from '#shared/numbers.ts';
import { fitWindow, type Size, WINDOW_MIN } from './window-fit.ts';

/** How large everything on the page is drawn. The step has no storage of its own: it is the page's zoom. */
export const STEP_ORDER = ['normal', 'large', 'xlarge'] as const;
export type FontStep = (typeof STEP_ORDER)[number];

export const STEPS: Readonly<Record<FontStep, number>> = { normal: 1, large: 1.1, xlarge: 1.2 };

export function isStep(value: unknown): value is FontStep {
  return STEP_ORDER.includes(value as FontStep);
}

/** The step that comes nearest to a zoom factor. */
export function stepOf(factor: number): FontStep {
  if (!Number.isFinite(factor)) return 'normal';
  const distance = (step: FontStep) => Math.abs(STEPS[step] - factor);
  return STEP_ORDER.reduce((best, step) => (distance(step) < distance(best) ? step : best));
}

/** From the zoom of a stored window, which may also come from the time before there were steps. */
export function fromZoomLevel(level: number): FontStep {
  if (!(level > 0)) return 'normal';
  return level <= 0.75 ? 'large' : 'xlarge';
}

export function stepBy(step: FontStep, delta: number): FontStep {
  return STEP_ORDER[clamp(STEP_ORDER.indexOf(step) + delta, 0, STEP_ORDER.length - 1)]!;
}

/** Larger letters need a larger window, or the page would be cut off. */
function minFor(step: FontStep): Size {
  const factor = STEPS[step];
  return { width: Math.round(WINDOW_MIN.width * factor), height: Math.round(WINDOW_MIN.height * factor) };
}

/** The normal step is always allowed, the others where their smallest window has room. */
export function allowedSteps(workArea: Size | null): FontStep[] {
  return STEP_ORDER.filter((step) => {
    const { width, height } = minFor(step);
    return step === 'normal' || (workArea !== null && width <= workArea.width && height <= workArea.height);
  });
}

/** The wanted step, or the largest one below it that has room. */
export function bestFit(step: FontStep, workArea: Size | null): FontStep {
  const allowed = allowedSteps(workArea).filter(
    (other) => STEP_ORDER.indexOf(other) <= STEP_ORDER.indexOf(step),
  );
  return allowed.at(-1)!;
}

/** The window grows before its letters do, so that nothing is cut off in between. Answers the step it took. */
export function applyStep(win: Win, wanted: FontStep, workArea: Rect | null, save: () => void): FontStep {
  const step = bestFit(wanted, workArea);
  const min = minFor(step);
  win.setMinimumSize(min.width, min.height);
  fitWindow(win, workArea, min);
  win.page.setZoomFactor(STEPS[step]);
  save();
  return step;
}
