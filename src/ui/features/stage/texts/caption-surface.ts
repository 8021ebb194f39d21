// Stills of the stage's texts. They are shown while a text is dragged or typed, because the subtitle document is late
// then.
import type { PlayRes } from '#shared/render/caption-types.ts';
import type { TextRect } from '#subtitles/stage/stage-text-rects.ts';

export type TextPick = 'title' | 'caption';

export interface SurfaceSnapshot {
  /** Data URL of a picture with all texts except the selected one. */
  still: string;
  /** Data URL of a picture with only the selected text. */
  piece: string;
  /** The selected text's place, in pixels of the document's grid. */
  box: TextRect;
}

const PAD_ACROSS = 18;
const PAD_DOWN = 10;

/** Returns the area to copy for a text. It is slightly larger than the letters, to include outlines and shadows. */
export function selectionBox({ x, y, w, h }: TextRect, playRes: PlayRes): TextRect {
  const left = Math.max(0, x - PAD_ACROSS);
  const top = Math.max(0, y - PAD_DOWN);
  return {
    x: left,
    y: top,
    w: Math.min(playRes.x, x + w + PAD_ACROSS) - left,
    h: Math.min(playRes.y, y + h + PAD_DOWN) - top,
  };
}

function copyOf(
  canvas: HTMLCanvasElement,
  x: number,
  y: number,
  width: number,
  height: number,
  scale = 1,
): CanvasRenderingContext2D {
  const copy = document.createElement('canvas');
  copy.width = Math.max(1, Math.round(width * scale));
  copy.height = Math.max(1, Math.round(height * scale));
  const target = copy.getContext('2d')!;
  target.drawImage(canvas, x, y, width, height, 0, 0, copy.width, copy.height);
  return target;
}

/** Returns null when there is nothing to copy. */
export function captionSurfaceSnapshot(
  canvas: HTMLCanvasElement | null,
  rect: TextRect,
  playRes: PlayRes,
): SurfaceSnapshot | null {
  if (!canvas?.width || !canvas.height) return null;
  try {
    const box = selectionBox(rect, playRes);
    const [across, down] = [canvas.width / playRes.x, canvas.height / playRes.y];
    const area = [box.x * across, box.y * down, box.w * across, box.h * down] as const;
    const still = copyOf(canvas, 0, 0, canvas.width, canvas.height);
    const piece = copyOf(canvas, ...area);
    still.clearRect(...area);
    return { still: still.canvas.toDataURL(), piece: piece.canvas.toDataURL(), box };
  } catch {
    return null;
  }
}

const THUMB = { width: 300, height: 120 };
/** Maximum length of a thumbnail's data URL, which is stored as text with the style. */
const MAX_THUMB_LETTERS = 60_000;

/** Returns a small picture of one text, for the list of saved styles. Null when the text isn't visible. */
export function captionThumb(
  canvas: HTMLCanvasElement | null,
  { x, y, w, h }: TextRect,
  playRes: PlayRes,
): string | null {
  if (!canvas) return null;
  const [padX, padY] = [Math.round(0.012 * playRes.x), Math.round(0.004 * playRes.y)];
  const [across, down] = [canvas.width / playRes.x, canvas.height / playRes.y];
  const [left, top] = [Math.max(0, x - padX) * across, Math.max(0, y - padY) * down];
  const width = Math.min(playRes.x, x + w + padX) * across - left;
  const height = Math.min(playRes.y, y + h + padY) * down - top;
  if (!(width >= 2 && height >= 2)) return null;
  try {
    const scale = Math.min(1, THUMB.width / width, THUMB.height / height);
    const picture = copyOf(canvas, left, top, width, height, scale).canvas.toDataURL();
    return picture.length > MAX_THUMB_LETTERS ? null : picture;
  } catch {
    return null;
  }
}
