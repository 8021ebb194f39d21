import { afterEach, expect, test, vi } from 'vitest';
import { captionThumb } from './caption-surface.ts';

afterEach(() => void vi.unstubAllGlobals());

/** A fake canvas that records what was drawn on it. */
function tellingCanvas() {
  let drawn = '';
  const canvas = {
    toDataURL: () => drawn,
    getContext: () => ({
      canvas,
      drawImage(_: unknown, ...numbers: number[]) {
        drawn = numbers.join(' ');
      },
    }),
  };
  return canvas;
}

test.each([
  [{ x: 0, y: 1500, w: 1080, h: 100 }, '0 746 540 58 0 0 300 32'],
  [{ x: 113, y: 108, w: 74, h: 24 }, '50 50 50 20 0 0 50 20'],
  [{ x: 1090, y: 100, w: 50, h: 50 }, null],
])('the small picture of %j is padded, kept inside the frame and never enlarged', (box, expected) => {
  vi.stubGlobal('document', { createElement: tellingCanvas });
  const surface = { width: 540, height: 960 } as HTMLCanvasElement;
  expect(captionThumb(surface, box, { x: 1080, y: 1920 })).toBe(expected);
});
