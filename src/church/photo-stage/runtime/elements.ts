/** Creates the HTML element for a node. */
import type { NodeSpec } from '../stage-nodes.ts';
import { pageFontFamily } from './font-faces.ts';
import type { Values } from './tween-values.ts';

const IN_PIXELS = new Set(['left', 'top', 'width', 'height', 'fontSize', 'borderRadius']);

/** Resets the styles of the main window, so that they don't change the preview. */
const BASE = 'box-sizing: border-box; margin: 0; padding: 0; max-width: none; max-height: none';

export function styleElement(element: HTMLElement, node: NodeSpec): void {
  element.style.cssText = BASE;
  for (const [name, value] of Object.entries(node.style)) {
    if (value === undefined) continue;
    Object.assign(element.style, {
      [name]: typeof value === 'number' && IN_PIXELS.has(name) ? `${value}px` : value,
    });
  }
  if (node.style.fontFamily) element.style.fontFamily = pageFontFamily(node);
  if (node.cls) element.className = node.cls;
  if (node.text !== undefined) element.textContent = node.text;
  Object.assign(element.dataset, node.data);
  // Boxes that cover the whole board would otherwise catch clicks on texts below them.
  if (node.data?.k) element.style.pointerEvents = 'auto';
}

/** Null hides the element but keeps its place in a line. */
export function showValues({ style }: HTMLElement, values: Values | null): void {
  style.visibility = values ? '' : 'hidden';
  if (!values) return;
  const { opacity, x, y, scale, clipInset } = values;
  if (opacity !== undefined) style.opacity = String(opacity);
  if ((x ?? y ?? scale) !== undefined)
    style.transform = `translate(${x ?? 0}px, ${y ?? 0}px) scale(${scale ?? 1})`;
  if (clipInset !== undefined) style.clipPath = `inset(0 ${100 * clipInset}%)`;
}

const decodings = new WeakMap<HTMLImageElement, Promise<boolean>>();

/** Resolves when the picture can be drawn. Returns whether it could be loaded. */
export function showPicture(image: HTMLImageElement, src: string): Promise<boolean> {
  if (image.getAttribute('src') !== src) {
    image.decoding = 'sync';
    image.src = src;
    // Decoding in advance also fails when the browser's cache is full. The picture is then decoded when it is drawn.
    const isLoaded = () => image.complete && image.naturalWidth > 0;
    decodings.set(image, image.decode().then(isLoaded, isLoaded));
  }
  return decodings.get(image)!;
}
