/** The most captions in a short. Longer films get this number for every three minutes. */
const MAX_RENDER_CAPTIONS = 220;
const LONGEST_SHORT_SECONDS = 180;

/** The most caption lines, and also the most caption events, in a clip of this length. */
export function captionLimit(bodySeconds: number): number {
  return Math.ceil(MAX_RENDER_CAPTIONS * Math.max(1, bodySeconds / LONGEST_SHORT_SECONDS));
}
