/** The functions of the caption animations that the subtitle writer and the page use. */
export {
  buildRiseTag,
  formatCueAnimation,
  shouldPinCaptionPosition,
} from './cue-animation.ts';
export { emphasisRanges } from './cue-text.ts';
export { wordBoxWindows } from './lit-windows.ts';
export {
  BOX_RADIUS,
  type BoxRect,
  buildWordBoxes,
  lineBoxesOf,
  roundedRectPath,
  toBoxStyleColor,
} from './word-layout.ts';
export { formatWordOverlays, planWordOverlays, type WordOverlayPlan } from './word-overlays.ts';
export { CUE_FADE_OUT_MS, getCuePrefixFade, opensFilm } from './word-texts.ts';
export { tokenizeCueWords } from './word-timings.ts';
