import { expect, it } from 'vitest';
import { fadeIn, tween } from '../kit/board.ts';
import { built, photo, scene } from '../testing/plans.ts';
import { valuesAt } from '../testing/values-at.ts';
import { createMoments, pictureAt } from './moments.ts';

it('holds values before and after a tween, steps on the moment, and lets the later of two govern', () => {
  const tweens = [tween('a', 'x', [10, 20], 2, 2, 'linear'), tween('a', 'x', [0, 4], 1, 4, 'linear')];
  tweens.push(fadeIn('a', 1, 0.7, 'power2.out'), tween('a', 'visible', [0, 1], 3, 0));
  const at = (t: number) => valuesAt(tweens, t).get('a');
  expect(at(0.5)).toEqual({ x: 0, opacity: 0, visible: 0 });
  expect(at(1.35)!.opacity).toBeCloseTo(0.875);
  expect(at(2.999)!.visible).toBe(0);
  expect(at(3)).toEqual({ x: 15, opacity: 1, visible: 1 });
  expect(at(4.5)!.x).toBe(20);
});

it('counts the stills of a clip without gap or repeat, and holds the first and the last', () => {
  const node = {
    key: 'a',
    tag: 'img' as const,
    style: {},
    frames: { pattern: 'f-%04d.jpg', count: 90, start: 4 },
  };
  const shown = Array.from({ length: 94 }, (_, index) =>
    pictureAt(node, Number(((118 + index) / 30).toFixed(6))),
  );
  const numbers = [1, 1, ...Array.from({ length: 90 }, (_, index) => index + 1), 90, 90];
  expect(shown).toEqual(numbers.map((number) => `f-${String(number).padStart(4, '0')}.jpg`));
});

it('calls two frames equal only when nothing that can be seen has changed', () => {
  const moving = photo({ to: { scale: 1.1, x: 0.5, y: 0.5 } });
  const { areEqual } = createMoments(
    built([scene('single', 0, { media: [moving] }), scene('quote', 3)], {}, { total: 10 }),
  );
  expect(areEqual(1, 1.033)).toBe(false);
  expect(areEqual(6, 6.033)).toBe(true);
  expect(areEqual(8, 8.033)).toBe(false);
});
