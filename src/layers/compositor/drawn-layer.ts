/** The subtitle layer above titles and captions. */
export const TOP_ASS_LAYER = 3;

/** Default colours, because each event sets its own. */
export const LAYER_STYLE_COLOURS = {
  primary: '&H00FFFFFF',
  outlineColour: '&H00000000',
  backColour: '&H00000000',
};

export interface DrawnLayer {
  /** The style lines that the events refer to. When two have the same name, the first one in the document is used. */
  styles: string[];
  events: string[];
  /** Seconds until the entrance animation has ended, if known. */
  settle?: number;
}
