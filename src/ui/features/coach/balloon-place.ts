// Places a balloon so that it covers no text or controls. All values are page pixels.
import type { Box, PopoverPlacement as Place, Size } from '#ui/kit/popups/place-popover.ts';

const GAP = 8;

export const meets = (one: Box, other: Box) =>
  one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top;

const boxAt = ({ top, left }: Place, { width, height }: Size): Box => ({
  top,
  left,
  right: left + width,
  bottom: top + height,
});

const grown = ({ top, left, right, bottom }: Box, by: number): Box => ({
  top: top - by,
  left: left - by,
  right: right + by,
  bottom: bottom + by,
});

function isLower(score: readonly number[], than: readonly number[]): boolean {
  const at = score.findIndex((item, place) => item !== than[place]);
  return at >= 0 && score[at]! < than[at]!;
}

/**
 * Returns the free place nearest to the anchor, with the index of the size that fits there; null when there is none in
 * reach.
 */
export function placeBalloon(
  anchor: Box,
  sizes: readonly Size[],
  obstacles: readonly Box[],
  viewport: Size,
  { reach = 24, step = 4, pad = 4, apart = 0 } = {},
): (Place & { size: number }) | null {
  const all = [...obstacles.map((each) => grown(each, pad)), ...(apart > 0 ? [grown(anchor, apart)] : [])];
  const middle = (anchor.left + anchor.right) / 2;
  let best: { place: Place & { size: number }; score: number[] } | null = null;
  for (const [size, { width, height }] of sizes.entries()) {
    const firstTop = Math.max(GAP, Math.floor(anchor.top - reach - height));
    const lastTop = Math.min(viewport.height - GAP - height, Math.ceil(anchor.bottom + reach));
    const firstLeft = Math.max(GAP, Math.floor(anchor.left - reach - width));
    const lastLeft = Math.min(viewport.width - GAP - width, Math.ceil(anchor.right + reach));
    const searched = { top: firstTop, left: firstLeft, right: lastLeft + width, bottom: lastTop + height };
    const near = all.filter((each) => meets(each, searched));
    for (let top = firstTop; top <= lastTop; top += step) {
      for (let left = firstLeft; left <= lastLeft; left += step) {
        const box = boxAt({ top, left }, { width, height });
        const gap = Math.max(
          0,
          anchor.left - box.right,
          left - anchor.right,
          anchor.top - box.bottom,
          top - anchor.bottom,
        );
        if (gap > reach || near.some((each) => meets(each, box))) continue;
        const score = [Math.ceil(gap), size, Math.abs(left + width / 2 - middle), top];
        if (!best || isLower(score, best.score)) best = { place: { top, left, size }, score };
      }
    }
  }
  return best?.place ?? null;
}

/** Elements that must stay visible although they may contain no text. The stage's canvas shows the video. */
const CONTROLS = 'button, input, select, textarea, main canvas';

export function textObstacles(anchor: Box): Box[] {
  const hasText = (element: Element) =>
    [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());
  const holdsAnchor = ({ top, left, right, bottom }: Box) =>
    top <= anchor.top && left <= anchor.left && right >= anchor.right && bottom >= anchor.bottom;
  return [...document.body.querySelectorAll('*')]
    .filter(
      (element) => (hasText(element) || element.matches(CONTROLS)) && !element.closest('[data-balloon]'),
    )
    .map((element) => element.getBoundingClientRect())
    .filter((box) => box.width > 0 && box.height > 0 && !holdsAnchor(box));
}
