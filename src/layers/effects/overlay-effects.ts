/** Plays an effect for a given time: at its speed, with repetitions, and within the limit of events. */
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';
import { effectLine, type Recipe, type Scene } from './effect-drawing.ts';
import { EFFECT_LAPS, type Tune } from './effect-tune.ts';
import { PARTICLE_RECIPES } from './particle-recipes.ts';
import { POINT_RECIPES } from './point-recipes.ts';
import { SCREEN_RECIPES } from './screen-recipes.ts';
import { seededRandom } from './seeded-random.ts';

/** Keeps the subtitle document of a long effect small. */
const MAX_EVENTS = 260;
const SHORTEST_LAP_SECONDS = 0.1;

const RECIPES: Record<OverlayEffect, Recipe> = { ...PARTICLE_RECIPES, ...POINT_RECIPES, ...SCREEN_RECIPES };

export type EffectSetting = Omit<Scene, 'random' | 'maxEvents'> & { seed: number };

/** A faster effect needs more events for the same time. */
export const maxEventsAt = (rate: number) => Math.ceil(MAX_EVENTS * Math.max(1, rate));

/** Transitions without times last as long as their event, so they need no change. */
function scaleTagTimes(text: string, rate: number): string {
  const scaled = (ms: string) => Math.round(Number(ms) / rate);
  return text
    .replace(/\\t\((\d+),(\d+),/g, (_, from: string, to: string) => {
      const least = Number(to) > Number(from) ? scaled(from) + 1 : 0;
      return `\\t(${scaled(from)},${Math.max(least, scaled(to))},`;
    })
    .replace(/\\fad\((\d+),(\d+)\)/g, (_, fadeIn, fadeOut) => `\\fad(${scaled(fadeIn)},${scaled(fadeOut)})`);
}

/** At another speed, the effect is built for a proportionally longer time and then played faster. */
function buildEffect(effect: OverlayEffect, setting: EffectSetting, rate: number): string[] {
  const { from, seed } = setting;
  const tuned = rate !== 1;
  const to = tuned ? from + (setting.to - from) * rate : setting.to;
  const played = (second: number) => (tuned ? from + (second - from) / rate : second);
  return RECIPES[effect]({ ...setting, to, random: seededRandom(seed), maxEvents: maxEventsAt(rate) }).map(
    ({ start = from, end = to, text }) =>
      effectLine(played(start), played(end), tuned ? scaleTagTimes(text, rate) : text),
  );
}

export function overlayEvents(effect: OverlayEffect, setting: EffectSetting, { rate, loop }: Tune): string[] {
  const { from, to } = setting;
  const maxEvents = maxEventsAt(rate);
  const lap = loop ? (EFFECT_LAPS[effect] ?? 0) / rate : 0;
  if (lap === 0 || to - from <= lap) return buildEffect(effect, setting, rate).slice(0, maxEvents);
  const events: string[] = [];
  for (let start = from; start < to - SHORTEST_LAP_SECONDS && events.length < maxEvents; start += lap) {
    events.push(...buildEffect(effect, { ...setting, from: start, to: Math.min(to, start + lap) }, rate));
  }
  return events.slice(0, maxEvents);
}
