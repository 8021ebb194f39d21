/** The look of the background behind a person, in numbers that export and stage share. */

import { roundTo } from '#shared/numbers.ts';
import type { PersonBlur } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';

export const DEFAULT_PERSON_BLUR: PersonBlur = { amount: 50, mode: 'blur' };

/** A cut's own setting replaces that of the clip, even when it is false. */
export const personBlurFor = (
  ofClip: PersonBlur | undefined,
  ofCut: false | PersonBlur | undefined,
): PersonBlur | null => (ofCut ?? ofClip) || null;

/** Size of the copy that is blurred: half the mask, rounded to even pixels. */
export function blurPlane({ width, height }: Size): Size {
  const halved = (side: number) => Math.max(2, 2 * Math.round(side / 4));
  return { width: halved(width), height: halved(height) };
}

/**
 * Returns the strength of the blur in pixels of the reduced copy. It depends on the shorter side, so that every source
 * looks alike.
 */
export function blurSigma(amount: number, { width, height }: Size): number {
  return roundTo(roundTo((1 + 0.11 * amount) / 360, 6) * Math.min(width, height), 2);
}

/** The share of the brightness that remains. */
export const dimKeep = (amount: number) => roundTo(1 - 0.007 * amount, 3);

export const monoStrength = (amount: number) => roundTo(amount / 100, 2);
