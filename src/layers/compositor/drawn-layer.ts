/** What the layers have in common that are drawn as subtitles. */

/** Above titles and captions. */
export const TOP_ASS_LAYER = 3;

/** Each event sets its own colours. */
export const LAYER_STYLE_COLOURS = {
  primary: '&H00FFFFFF',
  outlineColour: '&H00000000',
  backColour: '&H00000000',
};

export interface DrawnLayer {
  /** The style lines that its events name. Of two with one name, the first in the document stands. */
  styles: string[];
  events: string[];
  /** Seconds until it has fully come in, where its drawer knows that. */
  settle?: number;
}
