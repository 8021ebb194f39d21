/**
 * Exports the style functions that all drawers share, so that every motion has the same style. Each function returns
 * tags or a path, or writes events into the kit `k`. Entrances record their end with `k.entered`. Lengths are pixels of
 * the frame unless a comment says units, and `px` is a font size.
 */

export { bigTextWidth } from '../kit/font-widths.ts';
export { clipRect, during, inFrame, moveTag, NO_FADE } from '../kit/motion-kit.ts';
export { type Pair, polygon, rectPath, scalePath, times, whole } from '../kit/paths.ts';
export { cutToWidth } from '../kit/texts.ts';
export * from './bars.ts';
export * from './big-text.ts';
export * from './cards.ts';
export * from './counts.ts';
export * from './glides.ts';
export * from './keyframes.ts';
export * from './labels.ts';
export * from './looks.ts';
export * from './patterns.ts';
export * from './scatter.ts';
export * from './scene-materials.ts';
export * from './set-props.ts';
export * from './strokes.ts';
export * from './text.ts';
