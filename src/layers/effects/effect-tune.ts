/** The three settings of an effect: opacity, speed, and whether it repeats. */
import { clamp, finiteNumber } from '#shared/numbers.ts';
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';

const TUNE_OPACITY_MIN = 0.1;
export const TUNE_RATE_MIN = 0.5;
export const TUNE_RATE_MAX = 2;

/** Duration in seconds of effects that happen once, at normal speed. Other effects last or repeat on their own. */
export const EFFECT_LAPS: Readonly<Partial<Record<OverlayEffect, number>>> = {
  flash: 1,
  burst: 1,
  anger: 0.8,
  sweat: 1.2,
  'heart-burst': 1.4,
  'star-burst': 1.4,
  'paint-splash': 1.4,
  'star-eyes': 1.2,
  exclaim: 1,
  freeze: 1.2,
};

export interface Tune {
  opacity: number;
  rate: number;
  loop: boolean;
}

export function tuneOf({ opacity, rate, loop }: Partial<Record<keyof Tune, unknown>>): Tune {
  return {
    opacity: clamp(finiteNumber(opacity) ?? 1, TUNE_OPACITY_MIN, 1),
    rate: clamp(finiteNumber(rate) ?? 1, TUNE_RATE_MIN, TUNE_RATE_MAX),
    loop: loop === true,
  };
}
