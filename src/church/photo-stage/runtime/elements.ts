/** A node as an element of the page. */
import type { NodeSpec } from '../stage-nodes.ts';
import { pageFontFamily } from './font-faces.ts';
import type { Values } from './tween-values.ts';

const IN_PIXELS = new Set(['left', 'top', 'width', 'height', 'fontSize', 'borderRadius']);

/** The main window has a style sheet of its own, and the preview must not take from it. */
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
  // Boxes over the whole board would take the clicks that are meant for a text below them.
  if (node.data?.k) element.style.pointerEvents = 'auto';
}

/** Null hides the element, and keeps its place in a line. */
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

/** Answers whether the picture could be loaded, once it can be drawn. */
export function showPicture(image: HTMLImageElement, src: string): Promise<boolean> {
  if (image.getAttribute('src') !== src) {
    image.decoding = 'sync';
    image.src = src;
    // Decoding ahead also fails when the browser's cache is full. Such a picture is decoded as it is drawn.
    const isLoaded = () => image.complete && image.naturalWidth > 0;
    decodings.set(image, image.decode().then(isLoaded, isLoaded));
  }
  return decodings.get(image)!;
}
