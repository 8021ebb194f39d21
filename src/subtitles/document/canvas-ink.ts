/** Makes colours readable on the light canvas around the video. */

import { assColorHex, getAssColor, hexToAssColor } from '#ass/ass-colour.ts';
import { readableKeywords, readableOnLight } from '#ass/light-ink.ts';
import type { EmphasisKeyword } from '#shared/render/caption-types.ts';

export interface CanvasInk {
  /** Adjusts an ASS style colour. A readable colour is returned unchanged. */
  color: (assColor: string) => string;
  keywords: (keywords: readonly EmphasisKeyword[]) => readonly EmphasisKeyword[];
}

/** `canvas` is the background colour as `#RRGGBB`. */
export function canvasInk(canvas: string): CanvasInk {
  return {
    color: (assColor) => {
      const hex = assColorHex(assColor);
      const readable = hex && readableOnLight(hex, canvas);
      return readable && readable !== hex ? hexToAssColor(readable)! : assColor;
    },
    keywords: (keywords) => readableKeywords(keywords, canvas, (color) => assColorHex(getAssColor(color))),
  };
}
