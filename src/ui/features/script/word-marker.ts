// The marker behind the spoken word. It is moved directly, so that nothing renders during playback.

export interface MarkerBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

const PADDING = { x: 2, y: 1 };
/** Over longer distances in a line, the marker jumps instead of gliding. */
const GLIDE_PX = 160;

function markerBox(view: HTMLElement, word: Element): MarkerBox {
  const own = word.getBoundingClientRect();
  const frame = view.getBoundingClientRect();
  return {
    x: own.left - frame.left + view.scrollLeft - PADDING.x,
    y: own.top - frame.top + view.scrollTop - PADDING.y,
    w: own.width + 2 * PADDING.x,
    h: own.height + 2 * PADDING.y,
  };
}

const isJump = (from: MarkerBox | null, to: MarkerBox) =>
  !from || Math.abs(from.y - to.y) > 1 || Math.abs(from.x - to.x) > GLIDE_PX;

/**
 * `index` is that of the word among the script's words; negative for none. `force` moves the marker without gliding.
 */
export function moveWordMarker(
  view: HTMLElement | null,
  marker: HTMLElement | null,
  index: number,
  holder: { last: MarkerBox | null },
  force = false,
): void {
  if (!view || !marker) return;
  const word = index < 0 ? null : view.querySelector(`[data-token="${index}"]`);
  const before = view.querySelector('[data-heard]');
  if (before !== word) {
    before?.removeAttribute('data-heard');
    word?.setAttribute('data-heard', '');
  }
  const box = word && markerBox(view, word);
  const { last } = holder;
  holder.last = box;
  if (!box) {
    if (last) marker.style.opacity = '0';
    return;
  }
  const { x, y, w, h } = box;
  if (!force && last && last.x === x && last.y === y && last.w === w && last.h === h) return;
  const jumps = force || isJump(last, box);
  if (jumps) marker.style.transition = 'none';
  marker.style.transform = `translate(${x}px, ${y}px)`;
  marker.style.width = `${w}px`;
  marker.style.height = `${h}px`;
  marker.style.opacity = '1';
  if (!jumps) return;
  // Reading a size applies the styles before gliding is enabled again.
  void marker.offsetWidth;
  marker.style.transition = '';
}
