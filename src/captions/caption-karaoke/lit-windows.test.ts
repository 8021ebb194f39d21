/*
 * Checks how long a word stays lit, judged by its neighbours, and how that time is cut to its
 * caption event and counted from the event's start in whole centiseconds.
 */
import { expect, test } from 'vitest';
import { clampLitWindow, holdUntilNext, litWindows } from './lit-windows.ts';

test('a word is lit until the next one starts, the last one long enough to be seen', () => {
  const words = [
    { start: 0, end: 0.3 },
    { start: 0.5, end: 0.8 },
    { start: 0.8, end: 0.85 },
  ];
  // The last word starts at 0.8, and 0.12 s more gives 0.92, which the cue's end at 1 still
  // allows. Without a cue end it keeps its own end.
  expect(holdUntilNext(words, { end: 1 }).map((hold) => hold?.end)).toEqual([0.5, 0.8, 0.92]);
  expect(holdUntilNext(words).at(-1)?.end).toBe(0.85);
  const together = [
    { start: 1, end: 1.2 },
    { start: 1, end: 1.4 },
  ];
  expect(holdUntilNext(together)).toEqual([null, { start: 1, end: 1.4 }]);
});

test('times count from the start as the document writes it, and what opens the caption is there at once', () => {
  // A start of 1.234 is stored as 1.23, so an end at 1.5 gives 270 ms; 1.236 is stored as 1.24 and
  // gives 260 ms.
  const cases: [event: [number, number?], hold: [number, number], expected: object | null][] = [
    [[1.234, 3], [1.234, 1.5], { start: 1.23, onMs: 0, offMs: 270, onCs: 0, offCs: 27 }],
    [[1.236, 3], [1.236, 1.5], { start: 1.24, onMs: 0, offMs: 260 }],
    [[1.234, 3], [1.238, 1.6], { onMs: 8, onCs: 1, offMs: 370, offCs: 37 }],
    // Measured from the rounded start in the document, these 16 ms would become 20.9 ms, and the 22 ms below would
    // become 18 ms.
    [[1.2349, 3], [1.2349, 1.2509], null],
    [[1.446, 3], [1.43, 1.468], { onMs: 0, offMs: 18 }],
    [[1.234, 3], [2.5, 3.4], { end: 3, offCs: 177, offMs: 2170 }],
  ];
  for (const [[eventStart, eventEnd], [start, end], expected] of cases) {
    const lit = clampLitWindow({ start, end }, { eventStart, eventEnd });
    if (expected) expect(lit).toMatchObject(expected);
    else expect(lit).toBeNull();
  }
  expect(litWindows([{ start: 1, end: 2 }], { untilEnd: true })[0]!.offMs).toBe(Number.POSITIVE_INFINITY);
});
