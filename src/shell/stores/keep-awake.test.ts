import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createKeepAwake, type KeepAwake } from './keep-awake.ts';

let running: Set<number>;
let lines: string[];
let awake: KeepAwake;
const stayAwake = vi.fn(() => {
  const id = running.size;
  running.add(id);
  return () => void running.delete(id);
});
beforeEach(() => {
  vi.useFakeTimers();
  running = new Set();
  lines = [];
  awake = createKeepAwake(stayAwake, (line) => lines.push(line));
});
afterEach(() => {
  vi.useRealTimers();
});

test('one blocker serves all holds and ends with the last', async () => {
  const release = awake.hold('download');
  const failing = awake.during('render', async () => {
    expect(awake.count()).toBe(2);
    throw new Error('no');
  });
  release();
  release();
  expect(running.size).toBe(1);
  await expect(failing).rejects.toThrow('no');
  expect(running.size).toBe(0);
  expect(lines).toEqual(['keep-awake on 1 download', 'keep-awake off 0 render']);
  expect(() => awake.hold('sleep' as never)).toThrow(new TypeError('keep-awake: 모르는 까닭 sleep'));
  expect(awake.count()).toBe(0);
});

test('a forgotten hold ends after three hours, all holds at quit', () => {
  awake.hold('transcribe');
  vi.advanceTimersByTime(3 * 3_600_000 - 1);
  expect(running.size).toBe(1);
  vi.advanceTimersByTime(1);
  expect(running.size).toBe(0);

  awake.hold('intake');
  awake.stopAll();
  awake.stopAll();
  expect(running.size).toBe(0);
  expect(lines.slice(2)).toEqual(['keep-awake on 1 intake', 'keep-awake off 0 quit']);
});

test('a system without a blocker holds up nothing', async () => {
  stayAwake.mockImplementationOnce(() => {
    throw new Error('unsupported');
  });
  expect(await awake.during('recommend', () => awake.count())).toBe(1);
  expect(lines).toEqual([]);
});
