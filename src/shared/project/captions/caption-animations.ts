interface AnimationTraits {
  /**
   * The length of the caption's fade-in, in milliseconds. Animations that show words as they are spoken have none,
   * since it would leave the first word half transparent.
   */
  fadeInMs: number;
  /** The animation draws boxes behind words or lines, so it needs a font with known measures. */
  hasBoxes?: true;
  /** The spoken word is drawn a second time above the caption, where its place can be measured. */
  redrawsWord?: true;
  /**
   * The caption starts this many pixels below its place and rises for this many milliseconds. The renderer accepts one
   * position tag per event, so such a caption has a move tag and no plain position.
   */
  rise?: { px: number; ms: number };
  /** The whole caption grows to this scale for a moment, in percent. Captions rest at 103 %. */
  peakScale?: number;
  /**
   * Set for animations after whose first moments the words rest in their places, so that highlighter boxes can lie
   * behind them. The boxes fade in within this many milliseconds.
   */
  highlighterFadeInMs?: number;
  /** When the spoken word gets the highlight colour: always, or only if the user asks for it. */
  litColor?: 'always' | 'on-request';
}

/** A fade-in so short that it only softens the caption's appearance. */
const SOFT_MS = 18;

/**
 * Every caption animation with its traits, in the order in which the page offers them. The compiler demands a drawing,
 * a name and a sample for each new row.
 */
const TRAITS = {
  none: { fadeInMs: SOFT_MS, highlighterFadeInMs: SOFT_MS },
  karaoke: { fadeInMs: 0, litColor: 'always' },
  pop: { fadeInMs: 0, redrawsWord: true, litColor: 'on-request' },
  box: { fadeInMs: 0, hasBoxes: true, litColor: 'always' },
  bounce: { fadeInMs: 0, redrawsWord: true, litColor: 'on-request' },
  'fade-in': { fadeInMs: 0 },
  neon: { fadeInMs: 0, litColor: 'always' },
  'slide-up': { fadeInMs: SOFT_MS, rise: { px: 30, ms: 150 } },
  'fade-in-group': { fadeInMs: 150, highlighterFadeInMs: 150 },
  'pop-group': { fadeInMs: SOFT_MS, highlighterFadeInMs: 220, peakScale: 112 },
  'slide-up-group': { fadeInMs: SOFT_MS, rise: { px: 30, ms: 150 } },
  'stretch-group': { fadeInMs: SOFT_MS, highlighterFadeInMs: 220 },
  typing: { fadeInMs: 0 },
  'karaoke-bounce': { fadeInMs: 0, redrawsWord: true, litColor: 'always' },
  elevate: { fadeInMs: 0 },
  'highlight-stream': { fadeInMs: 0, hasBoxes: true, litColor: 'always' },
  'box-line': { fadeInMs: SOFT_MS, hasBoxes: true, litColor: 'always' },
  'bounce-group': { fadeInMs: SOFT_MS, peakScale: 118 },
  'elevate-group': { fadeInMs: 150, rise: { px: 60, ms: 260 } },
} as const satisfies Record<string, AnimationTraits>;

export type CaptionAnimation = keyof typeof TRAITS;

export const CAPTION_ANIMATIONS = Object.keys(TRAITS) as CaptionAnimation[];

export const traitsOf = (animation: CaptionAnimation): AnimationTraits => TRAITS[animation];

const withTrait = (trait: keyof AnimationTraits): ReadonlySet<CaptionAnimation> =>
  new Set(CAPTION_ANIMATIONS.filter((name) => trait in TRAITS[name]));

export const BOX_ANIMATIONS = withTrait('hasBoxes');
export const SLIDE_ANIMATIONS = withTrait('rise');
export const OVERLAY_ANIMATIONS = withTrait('redrawsWord');
export const HIGHLIGHT_ANIMATIONS = withTrait('highlighterFadeInMs');
