interface AnimationTraits {
  /** Milliseconds of the caption's opening fade. Words that come with the voice need none: it would leave the first one half drawn. */
  fadeInMs: number;
  /** Draws boxes behind words or lines, so it needs a font whose size was measured. */
  hasBoxes?: true;
  /** The word being read is drawn a second time above the caption, where its place can be measured. */
  redrawsWord?: true;
  /**
   * The whole caption starts this far below its place and takes this long to rise. The renderer honours one position
   * tag per event, and this one is a move, so such a caption never states its place besides.
   */
  rise?: { px: number; ms: number };
  /** Leaves the words in place, so that highlighter boxes can lie behind them. The boxes fade in within this time. */
  highlighterFadeInMs?: number;
  /** The highlight colour marks the word being read, always or when the user asks for it. */
  litColor?: 'always' | 'on-request';
}

/** An opening fade that takes the edge off without being seen as one. */
const SOFT_MS = 18;

/**
 * Every animation that a caption can have, in the order in which the page offers them. The compiler asks for the
 * rest of a new one: its drawing, its name and its sample.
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
  'pop-group': { fadeInMs: SOFT_MS, highlighterFadeInMs: 220 },
  'slide-up-group': { fadeInMs: SOFT_MS, rise: { px: 30, ms: 150 } },
  'stretch-group': { fadeInMs: SOFT_MS, highlighterFadeInMs: 220 },
  typing: { fadeInMs: 0 },
  'karaoke-bounce': { fadeInMs: 0, redrawsWord: true, litColor: 'always' },
  elevate: { fadeInMs: 0 },
  'highlight-stream': { fadeInMs: 0, hasBoxes: true, litColor: 'always' },
  'box-line': { fadeInMs: SOFT_MS, hasBoxes: true, litColor: 'always' },
  'bounce-group': { fadeInMs: SOFT_MS },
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

export function normalizeCaptionAnimation(value: unknown): CaptionAnimation {
  return CAPTION_ANIMATIONS.find((name) => name === value) ?? 'none';
}
