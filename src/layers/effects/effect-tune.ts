/** The three settings of an effect: opacity, speed, and whether it repeats. */
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';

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
