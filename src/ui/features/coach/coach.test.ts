import { expect, test } from 'vitest';
import { placeBalloon } from './balloon-place.ts';
import { createCoach } from './coach.ts';

const STEPS = [
  { target: 'a', text: '하나' },
  { target: 'b', text: '둘' },
];

async function offered(answer: unknown = { ok: true, seen: [], off: false }) {
  const told: unknown[] = [];
  const coach = createCoach(() => ({
    async coach(payload) {
      if (!payload) return answer as never;
      told.push(payload);
      throw new Error('the disk is full');
    },
    set: async () => ({}) as never,
  }));
  await coach.read();
  coach.offer('script', STEPS);
  return { coach, told };
}

test.each([
  [['shown', 'ok', 'ok'], [{ panel: 'script' }]],
  [['close', 'close'], [{ panel: 'script' }]],
  [['shown', 'missing', 'missing'], [{ panel: 'script' }]],
  [['shown', 'moved'], [{ panel: 'script' }]],
  [['shown', 'never'], [{ off: true }]],
  [['missing', 'missing'], []],
  [['moved'], []],
] as const)(
  'a tour that ends by %j tells the core %j, and returns only if it told nothing',
  async (events, expected) => {
    const { coach, told } = await offered();
    for (const event of events) coach.onCoachStep(event);
    expect([coach.get().tour, told]).toEqual([null, expected]);
    coach.offer('script', STEPS);
    expect(coach.get().tour !== null).toBe(expected.length === 0);
  },
);

test.each([{ ok: false }, { ok: true, seen: ['script'], off: false }, { ok: true, seen: [], off: true }])(
  'no tour starts when the core answers %j',
  async (answer) => expect((await offered(answer)).coach.get().tour).toBeNull(),
);

const box = (left: number, top: number, right: number, bottom: number) => ({ left, top, right, bottom });
const VIEW = { width: 800, height: 600 };
const SIZE = { width: 200, height: 80 };
const ANCHOR = box(300, 100, 500, 132);

test('a balloon takes the nearest free place, a smaller size where only that fits, and none among text', () => {
  const above = box(0, 0, 800, 132);
  expect(placeBalloon(ANCHOR, [SIZE], [above], VIEW)).toEqual({ top: 136, left: 300, size: 0 });
  const walls = [above, box(0, 0, 320, 600), box(480, 0, 800, 600)];
  expect(placeBalloon(ANCHOR, [SIZE, { width: 120, height: 120 }], walls, VIEW)).toEqual({
    top: 136,
    left: 340,
    size: 1,
  });
  expect(placeBalloon(ANCHOR, [SIZE], walls, VIEW)).toBeNull();
});
