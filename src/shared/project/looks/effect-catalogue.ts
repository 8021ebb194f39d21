// The effects for layers and emphasised captions, in the order in which the picker offers them.

/** Comic effects of flickering lines. */
export const LINE_EFFECTS = ['focus-lines', 'speed-lines'] as const;

/** Particles that fall, rise, drift or twinkle across the frame. */
export const PARTICLE_EFFECTS = [
  'confetti',
  'hearts',
  'petals',
  'snow',
  'rain',
  'bubbles',
  'leaves',
  'notes',
  'balloons',
  'money',
  'stars',
  'sparkles',
  'dust',
  'fireflies',
  'fireworks',
  'smoke-puff',
  'ink-drops',
  'embers',
  'frost',
  'butterflies',
  'coins',
  'feathers',
  'bubble-pop',
] as const;

/** Marks that pop up beside one point. */
export const COMIC_EFFECTS = [
  'burst',
  'shock',
  'sweat',
  'anger',
  'zzz',
  'dizzy',
  'heart-burst',
  'star-burst',
  'star-eyes',
  'question',
  'exclaim',
  'freeze',
] as const;

/** Effects that change the look of the whole frame. */
export const SCREEN_EFFECTS = [
  'vignette',
  'light-leak',
  'bokeh',
  'film',
  'vhs',
  'glitch',
  'scanlines',
  'flash',
  'spotlight',
  'rainbow',
  'sunbeam',
  'lens-flare',
  'smoke',
  'rec',
  'grain',
  'film-burn',
  'electric',
  'energy-ring',
  'paint-splash',
  'frost-frame',
  'fire-bottom',
  'light-sweep',
  'prism',
  'shake-frame',
  'old-paper',
] as const;

const OVERLAY_EFFECTS = [...PARTICLE_EFFECTS, ...COMIC_EFFECTS, ...SCREEN_EFFECTS] as const;
export const LAYER_EFFECTS = [...LINE_EFFECTS, ...OVERLAY_EFFECTS] as const;

const POINT_EFFECTS: ReadonlySet<string> = new Set<LayerEffect>([
  ...COMIC_EFFECTS,
  'focus-lines',
  'spotlight',
  'sunbeam',
  'lens-flare',
  'energy-ring',
  'paint-splash',
]);

/** Whether an effect is drawn around a point that the user can move. All others cover the whole frame. */
export const hasPoint = (effect: LayerEffect): boolean => POINT_EFFECTS.has(effect);

export type OverlayEffect = (typeof OVERLAY_EFFECTS)[number];
export type LayerEffect = (typeof LAYER_EFFECTS)[number];
