import { expect, test } from 'vitest';
import { backTo, cameBehind, hereBefore, stillComing, tooLate } from './ko-earlier.ts';

test('each sentence takes the particles of its word', () => {
  expect([backTo('대본'), backTo('글'), stillComing('번역'), hereBefore('추천'), tooLate('그림')]).toEqual([
    '이전 대본으로',
    '이전 글로',
    '전에 맡긴 번역을 기다리고 있어요. 오면 저절로 들어가요',
    '전에 받은 추천이에요. 한 번 더 누르면 새로 만들어요',
    '그림은 하루가 지나서 받을 수 없어요',
  ]);
  expect(cameBehind('가사')).toBe('전에 맡긴 가사가 왔어요. 「이전 가사로」를 누르면 나와요');
});
