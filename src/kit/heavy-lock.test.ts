import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type BackgroundSlot, createHeavyLock, PREEMPTED, YIELDED } from './heavy-lock.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const after = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));
const passing = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** Background work of ten seconds that stops immediately when it is asked to. */
const alignment = (starts: number[]) => (slot: BackgroundSlot) => {
  starts.push(Date.now());
  return new Promise<'aligned' | typeof PREEMPTED>((answer) => {
    const end = setTimeout(() => answer('aligned'), 10_000);
    slot.onPreempt = () => {
      clearTimeout(end);
      answer(PREEMPTED);
    };
  });
};

test("the user's jobs run one at a time in their order, failures included", async () => {
  const lock = createHeavyLock();
  const seen: string[] = [];
  const job = (name: string, fails = false) =>
    lock.withHeavyLock(async () => {
      seen.push(`${name} begins`);
      await after(100);
      seen.push(`${name} ends`);
      if (fails) throw new Error(name);
      return name;
    });
  const failing = expect(job('a', true)).rejects.toThrow('a');
  const last = job('b');
  await passing(200);
  await failing;
  expect(await last).toBe('b');
  expect(seen).toEqual(['a begins', 'a ends', 'b begins', 'b ends']);
});

test('background work that is overtaken in the queue does not begin', async () => {
  const lock = createHeavyLock();
  const first = lock.withHeavyLock(() => after(100));
  const background = lock.withBackgroundLock(() => 'ran');
  const render = lock.withHeavyLock(() => 'rendered');
  await passing(100);
  await first;
  expect(await background).toBe(YIELDED);
  expect(await render).toBe('rendered');
  expect(await lock.withBackgroundLock(() => 'ran')).toBe('ran');
});

test('a render stops background work at once, which tries again after ever longer rests', async () => {
  const lock = createHeavyLock();
  const starts: number[] = [];
  const work = lock.runInBackground({ cancelled: false }, alignment(starts));
  const rests: number[] = [];
  let renderEnded = Date.now();
  for (let renders = 0; renders <= 5; renders++) {
    while (starts.length === renders) await passing(50);
    rests.push(starts.at(-1)! - renderEnded);
    if (renders === 5) break;
    const asked = Date.now();
    await lock.withHeavyLock(() => expect(Date.now()).toBe(asked));
    renderEnded = asked;
  }
  expect(rests).toEqual([2000, 4000, 8000, 16_000, 30_000, 30_000]);
  await passing(10_000);
  expect(await work).toEqual({ answer: 'aligned', preempted: 5 });
});

test('a cancelled run stops waiting', async () => {
  const lock = createHeavyLock();
  const run = { cancelled: false };
  const work = lock.runInBackground(run, async () => 'never');
  await passing(1000);
  run.cancelled = true;
  await passing(250);
  expect(await work).toBeNull();
});
