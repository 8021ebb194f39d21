/** The animations a caption can have, and which of them go together. */
import type { CaptionAnimation } from '#shared/render/caption-types.ts';

/** In the order in which the page offers them. */
export const CAPTION_ANIMATIONS: readonly CaptionAnimation[] = [
  'none',
  'karaoke',
  'pop',
  'box',
  'bounce',
  'fade-in',
  'neon',
  'slide-up',
  'fade-in-group',
  'pop-group',
  'slide-up-group',
  'stretch-group',
  'typing',
  'karaoke-bounce',
  'elevate',
  'highlight-stream',
  'box-line',
  'bounce-group',
  'elevate-group',
];

type AnimationSet = ReadonlySet<CaptionAnimation>;

/** Written with tags on every word. */
export const WORD_ANIMATIONS: AnimationSet = new Set([
  'bounce',
  'fade-in',
  'neon',
  'typing',
  'karaoke-bounce',
  'elevate',
]);

/** One tag group for the whole cue. They ignore word times, so they stay steady where those are estimates. */
export const GROUP_ANIMATIONS: AnimationSet = new Set([
  'fade-in-group',
  'pop-group',
  'slide-up-group',
  'stretch-group',
  'bounce-group',
  'elevate-group',
]);

/** Keep time with the voice. Their events open without a fade, which would leave the first word half drawn. */
export const WORD_TIMED_ANIMATIONS: AnimationSet = new Set([
  'karaoke',
  'pop',
  'box',
  'highlight-stream',
  ...WORD_ANIMATIONS,
]);

/** Draw boxes behind words or lines, so they need a font whose size was measured. */
export const BOX_ANIMATIONS: AnimationSet = new Set(['box', 'highlight-stream', 'box-line']);

/** Move the cue with `\move`. libass honours one position tag per event, so they never carry a `\pos`. */
export const SLIDE_ANIMATIONS: AnimationSet = new Set(['slide-up', 'slide-up-group', 'elevate-group']);

/** Open with a fade long enough to be seen. */
export const OPENING_FADE_ANIMATIONS: AnimationSet = new Set(['fade-in-group', 'elevate-group']);

/** Draw the lit word a second time above the caption, where its place can be measured. */
export const OVERLAY_ANIMATIONS: AnimationSet = new Set(['pop', 'bounce', 'karaoke-bounce']);

/** Leave the words in place, so that highlighter boxes can lie behind them. */
export const HIGHLIGHT_ANIMATIONS: AnimationSet = new Set([
  'none',
  'fade-in-group',
  'pop-group',
  'stretch-group',
]);

export function normalizeCaptionAnimation(value: unknown): CaptionAnimation {
  return CAPTION_ANIMATIONS.find((name) => name === value) ?? 'none';
}
