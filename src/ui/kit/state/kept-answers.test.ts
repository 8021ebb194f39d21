import { expect, test, vi } from 'vitest';
import { keepAnswer, readAnswers } from './kept-answers.ts';

test('short answers are all kept, and long ones until others need the room', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key), setItem: kept.set.bind(kept) });
  const counts = ['제목', '긴 글'.repeat(2000)].map((answer) => {
    for (let clip = 0; clip < 60; clip += 1) keepAnswer(answer, `clip ${clip}`, answer);
    return Object.keys(readAnswers(answer)).length;
  });
  expect(counts).toEqual([60, 50]);
  vi.unstubAllGlobals();
});
