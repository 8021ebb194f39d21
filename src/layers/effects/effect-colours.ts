import type { LayerEffect } from '#shared/project/looks/effect-catalogue.ts';
import type { HexColor } from '#shared/project/project-types.ts';

/** The effects whose colour can be chosen, with their default colours. All others always keep their own colours. */
export const EFFECT_COLORS: Readonly<Partial<Record<LayerEffect, HexColor>>> = {
  'focus-lines': '#ffffff',
  'speed-lines': '#ffffff',
  hearts: '#ff4d6d',
  notes: '#ffffff',
  stars: '#ffe066',
  sparkles: '#ffffff',
  'ink-drops': '#7b2cbf',
  butterflies: '#ff9f1c',
  burst: '#ffd23f',
  shock: '#ffffff',
  anger: '#ff3b30',
  zzz: '#ffffff',
  dizzy: '#ffe066',
  'heart-burst': '#ff4d6d',
  'star-burst': '#ffd23f',
  'star-eyes': '#ffe066',
  question: '#ffffff',
  exclaim: '#ff3b30',
  flash: '#ffffff',
  sunbeam: '#fff4c2',
  electric: '#9bf6ff',
  'energy-ring': '#7df9ff',
  'paint-splash': '#ff4d6d',
  'light-sweep': '#ffffff',
};
