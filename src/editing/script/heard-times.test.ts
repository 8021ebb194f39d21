import { expect, test } from 'vitest';
import { heardTimes } from './heard-times.ts';
import { transcriptFromLines } from './transcript-tools.ts';

/** A loudness curve of 12 s: loud where the stretches are. */
const levels = (...loud: [from: number, to: number][]) =>
  Array.from({ length: 360 }, (_, bin) =>
    loud.some(([from, to]) => bin / 30 >= from - 1e-9 && bin / 30 < to - 1e-9) ? 0.8 : 0.05,
  );

test('the words of a subtitle line stand where they are heard, with the pauses between them', () => {
  const written = transcriptFromLines([
    { text: '아, 버터요. 그래서 다들 섞으라고 했어요.', start: 1, end: 5 },
    // This line is shown until the next begins, long after it was said.
    { text: '근데 티가 나요.', start: 5, end: 9 },
    { text: '[웃음] 하하하', start: 9, end: 10 },
  ]);
  // The silence at 3.8 s lies inside 섞으라고, and the last line can't be what sounds there.
  const sound = levels([1, 1.2], [1.4, 2.2], [2.6, 3.8], [3.93, 5], [5, 6.5], [9, 9.1]);
  const times = heardTimes(written, sound)!;
  expect(times.map(({ text, start, end }) => `${text} ${start}-${end}`)).toEqual([
    '아, 1-1.2',
    '버터요. 1.367-2.2',
    '그래서 2.567-3.175',
    '다들 3.175-3.581',
    '섞으라고 3.581-4.392',
    '했어요. 4.392-5',
    '근데 5-5.5',
    '티가 5.5-6',
    '나요. 6-6.5',
    '[웃음] 9-9.4',
    '하하하 9.4-10',
  ]);
  const words = written.words.map((word, place) => ({ ...word, ...times[place]! }));
  expect(heardTimes({ ...written, words }, sound)).toBe(null);
  expect(heardTimes({ ...written, timing: 'aligned' }, sound)).toBe(null);
  expect(heardTimes({ ...written, timing: 'kept' }, sound)).toEqual(times);
});

test('a click inside a pause is no word', () => {
  const written = transcriptFromLines([{ text: '바다에 갔어요 그 다음에 왔어요', start: 1, end: 5 }]);
  const times = heardTimes(written, levels([1, 2], [2.3, 2.334], [2.9, 5]))!;
  expect(times.filter(({ start, end }) => start < 2.8 && end > 2)).toEqual([]);
  expect(times.every(({ start, end }) => end - start >= 0.1)).toBe(true);
});

test('a long silence lies between words, wherever in its line it is heard', () => {
  const lines = [
    { text: '남편이 제 마음을 먼저 이야기해', start: 1, end: 7 },
    { text: '그래서 왔어요', start: 7, end: 9 },
  ];
  const silences: [number, number][] = [
    [1.5, 5],
    // The next line is heard a moment before its time.
    [3, 6.95],
    // The lines are silent for most of their time.
    [2, 6.95],
  ];
  for (const [from, to] of silences) {
    const times = heardTimes(transcriptFromLines(lines), levels([1, from], [to, 9]))!;
    expect(times.filter(({ start, end }) => start < to - 0.05 && end > from + 0.05)).toEqual([]);
  }
});
