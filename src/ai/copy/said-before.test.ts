import { expect, test } from 'vitest';
import { type CopyPlace, latestOf, saidBefore, wordsIn } from './said-before.ts';

/** A film from a script. The voice of another line has another length, which moves the lines behind it. */
const filmOf = (price: string, { kind = 'titles', times = [0, 3, 6.1] } = {}): CopyPlace => {
  const lines = [
    '유리 텀블러 아직도 모르고 계셨나요?',
    `유리 텀블러 지금 ${price}이에요.`,
    '오늘 바로 시작해요.',
  ];
  const place = { kind, madeFor: price, words: wordsIn(lines.join(' ')) };
  return kind === 'thumbnails' ? { ...place, lines, times } : place;
};
/** What a corrected film gets of an answer for the film before it. */
function followed(answer: Record<string, unknown>, was: CopyPlace, now: CopyPlace) {
  return saidBefore(now)(was, answer) && latestOf(answer, was, now);
}

test.each([
  ['29,900원', '겨우 29,900원!', '겨우 27,900원!'],
  ['29,900원', '가격\n2만 9,900원', '가격\n27,900원'],
  ['29,900원', 'Only ₩29,900 or 29,900 won', 'Only ₩27,900 or 27,900 won'],
  ['29,900원', '29900원', '27900원'],
  ['29,900원', '2만 원대', null],
  ['만 원', '가격\n만 원이면 끝', '가격\n27,900원이면 끝'],
  ['만 원', '만원템', null],
])('a text about a film of %s that says %j says %j after its price was corrected', (price, text, now) => {
  const answer = { titles: [{ line1: text, likes: 29_900 }] };
  const expected = now && { titles: [{ line1: now, likes: 29_900 }] };
  expect(followed(answer, filmOf(price), filmOf('27,900원'))).toEqual(expected);
});

test('a corrected price leaves no text that names another number which is gone as well', () => {
  const [was, now] = [filmOf('세 개 29,900원'), filmOf('네 개 27,900원')];
  expect(followed({ titles: [{ line1: '세 개 29,900원' }] }, was, now)).toBeNull();
});

test('phrases for the thumbnail stay at their scenes, and the chosen music fits, when a film is made anew', () => {
  const thumbnails = [
    { at: 3.5, line1: '단 29,900원', line2: '이 장면' },
    { at: 6.1, line1: '오늘 시작' },
  ];
  const [was, now] = [
    filmOf('29,900원', { kind: 'thumbnails' }),
    filmOf('27,900원', { kind: 'thumbnails', times: [0, 3.25, 6.6] }),
  ];
  expect(followed({ thumbnails }, was, now)).toEqual({
    thumbnails: [
      { at: 3.75, line1: '단 27,900원', line2: '이 장면' },
      { at: 6.6, line1: '오늘 시작' },
    ],
  });

  const music = { fit: true, trackId: 'sea', reason: '29,900원에 어울려요' };
  const [before, after] = ['29,900원', '27,900원'].map((price) => filmOf(price, { kind: 'bgm' }));
  expect(followed(music, before!, after!)).toEqual({ ...music, reason: '27,900원에 어울려요' });
});
