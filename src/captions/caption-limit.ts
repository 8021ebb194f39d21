/** A short has no use for more captions than this; a longer film gets as many for each stretch of that length. */
const MAX_RENDER_CAPTIONS = 220;
const LONGEST_SHORT_SECONDS = 180;

/** How many caption lines, and how many caption events, a body of this length may have. */
export function captionLimit(bodySeconds: number): number {
  return Math.ceil(MAX_RENDER_CAPTIONS * Math.max(1, bodySeconds / LONGEST_SHORT_SECONDS));
}
