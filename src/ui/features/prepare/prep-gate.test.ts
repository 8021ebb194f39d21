import { expect, test, vi } from 'vitest';
import { createPrepGate, type PrepOutcome } from './prep-gate.ts';

const items = [{ id: 'a' }, { id: 'b' }];

function setUp({
  strict = false,
  ready = {} as Record<string, boolean>,
  outcome = 'done' as PrepOutcome,
} = {}) {
  const find = vi.fn(async (_: readonly { id: string }[]) => outcome);
  const onNote = vi.fn();
  let isAlive = true;
  const options = { status: async () => ready, find, alive: () => isAlive, strict, onNote };
  const leave = () => {
    isAlive = false;
  };
  return { gate: createPrepGate(() => options), find, onNote, leave };
}

test('only what is missing is prepared, then the work goes on by itself', async () => {
  const { gate, find } = setUp({ ready: { a: true } });
  const passes = vi.fn();
  const resume = async () => passes(await gate.check('run', items, { resume }));
  const held = gate.check('run', items, { resume });
  expect(await gate.check('other', items)).toBe(true);
  expect(await held).toBe(true);
  expect(find).toHaveBeenCalledWith([{ id: 'b' }]);
  gate.settle();
  await vi.waitFor(() => expect(passes).toHaveBeenCalledWith(false));
  expect(find).toHaveBeenCalledTimes(1);
  expect(gate.heldBy()).toBeNull();
});

test('work that needs nothing, or has everything, runs at once', async () => {
  const { gate, find } = setUp({ ready: { a: true, b: true } });
  expect([await gate.check('one', []), await gate.check('two', items)]).toEqual([false, false]);
  expect(find).not.toHaveBeenCalled();
});

test('a preparation that was stopped or failed blocks the work where it must', async () => {
  const cases: [outcome: PrepOutcome, strict: boolean, held: boolean, note: string | undefined][] = [
    ['cancelled', false, true, 'stopped'],
    ['failed', true, true, 'blocked'],
    ['failed', false, false, undefined],
  ];
  for (const [outcome, strict, held, note] of cases) {
    const { gate, onNote } = setUp({ outcome, strict });
    const cancel = vi.fn();
    expect(await gate.check('run', items, { cancel })).toBe(held);
    expect([cancel.mock.calls.length, onNote.mock.calls[0]?.[0]]).toEqual([held ? 1 : 0, note]);
  }
  const { gate, leave, onNote } = setUp({ outcome: 'cancelled' });
  const run = gate.check('run', items);
  leave();
  expect(await run).toBe(true);
  expect(onNote).not.toHaveBeenCalled();
});
