/** Divides a colour level by its alpha. */
const undone = 'min(255,round(x*255/max(y,1)))';

/**
 * Restores the full colours of a half-transparent picture that was drawn on black. The second input has the alpha in
 * all three channels. ffmpeg's `unpremultiply` does this only in older releases. Newer ones ignore pictures whose alpha
 * was merged in.
 */
export const SOLID_COLOURS = `lut2=c0='${undone}':c1='${undone}':c2='${undone}'`;
