import {
  COMIC_EFFECTS,
  type LayerEffect,
  LINE_EFFECTS,
  PARTICLE_EFFECTS,
  SCREEN_EFFECTS,
} from '#shared/project/looks/effect-catalogue.ts';

export type EffectGroup = 'lines' | 'particles' | 'comic' | 'screen';

export const EFFECT_GROUPS: Record<EffectGroup, readonly LayerEffect[]> = {
  lines: LINE_EFFECTS,
  particles: PARTICLE_EFFECTS,
  comic: COMIC_EFFECTS,
  screen: SCREEN_EFFECTS,
};

const TELLING: Partial<Record<LayerEffect, number>> = {
  flash: 0.25,
  glitch: 0.05,
  rainbow: 1.2,
  smoke: 1.4,
  bokeh: 1.2,
  'energy-ring': 0.7,
  zzz: 1.4,
};

/** The second at which an effect's preview looks most typical. It is used for the icon and the still. */
export const tellingSecond = (effect: LayerEffect) => TELLING[effect] ?? 0.5;
