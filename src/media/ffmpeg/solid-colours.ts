/** A level times its alpha, divided by that alpha. */
const undone = 'min(255,round(x*255/max(y,1)))';

/**
 * Takes a picture that was drawn half-clear on black, and its alpha in all three colours, and gives the solid colours.
 * `unpremultiply` does so only in older releases of ffmpeg; newer ones do nothing where the alpha was merged in.
 */
export const SOLID_COLOURS = `lut2=c0='${undone}':c1='${undone}':c2='${undone}'`;
