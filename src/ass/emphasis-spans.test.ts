import { expect, test } from 'vitest';
import { expandToWordBoundary, splitEmphasisSpans } from './emphasis-spans.ts';

const plain = (text: string) => ({ text, color: null });

test('a match colours the whole word it stands in, every time it occurs', () => {
  const sky = [{ text: '하늘', color: 'yellow' }];
  expect(splitEmphasisSpans('하늘에게 푸른하늘 묻는다', sky, 'caption')).toEqual([
    { text: '하늘에게', color: 'yellow' },
    plain(' '),
    { text: '푸른하늘', color: 'yellow' },
    plain(' 묻는다'),
  ]);
  expect(expandToWordBoundary('가 나다라\n마', 3, 4)).toEqual({ from: 2, to: 5 });
});

test('a phrase wins over a word of it, and the first match of a word keeps it', () => {
  const keywords = [
    { text: '바다', color: 'blue' },
    { text: '푸른 바다', color: 'yellow' },
    { text: ' 가자', color: 'green' },
  ];
  expect(splitEmphasisSpans('푸른 바다로 가자 바다', keywords, 'caption')).toEqual([
    { text: '푸른 바다로', color: 'yellow' },
    plain(' 가자 '),
    { text: '바다', color: 'blue' },
  ]);
});

test('a phrase keeps its colour when the line breaks in it', () => {
  expect(
    splitEmphasisSpans('정말 중요한\n이야기를', [{ text: '중요한 이야기', color: 'blue' }], 'caption'),
  ).toEqual([
    plain('정말 '),
    { text: '중요한', color: 'blue' },
    plain('\n'),
    { text: '이야기를', color: 'blue' },
  ]);
});

test('keywords that are off, meant for the other text or beyond the tenth take no part', () => {
  const others = Array.from({ length: 9 }, (_, index) => ({ text: `없는말${index}`, color: 'blue' }));
  const text = '첫째 둘째 셋째와 넷째';
  const keywords = [
    { text: '첫째', color: 'blue', enabled: false },
    { text: '둘째', color: 'blue', applyTo: 'title' as const },
    ...others,
    { text: '넷째', color: 'blue' },
    { text: '셋째와', color: 'blue' },
  ];
  expect(splitEmphasisSpans(text, keywords, 'caption')).toEqual([
    plain('첫째 둘째 셋째와 '),
    { text: '넷째', color: 'blue' },
  ]);
  expect(splitEmphasisSpans('', keywords, 'caption')).toEqual([]);
  expect(splitEmphasisSpans('  ', [{ text: ' ', color: 'blue' }], 'caption')).toEqual([plain('  ')]);
  expect(splitEmphasisSpans(text, undefined, 'caption')).toEqual([plain(text)]);
});

test('only title words carry a size and a font, and only sound ones', () => {
  const keyword = { text: '말', color: 'blue', scale: 1.2, fontPreset: 'jua' };
  expect(splitEmphasisSpans('말', [keyword], 'title')).toEqual([{ ...keyword, text: '말' }]);
  expect(splitEmphasisSpans('말', [keyword], 'caption')).toEqual([{ text: '말', color: 'blue' }]);
  for (const scale of [1, 1.7]) {
    const odd = { ...keyword, scale, fontPreset: 'default' };
    expect(splitEmphasisSpans('말', [odd], 'title')).toEqual([{ text: '말', color: 'blue' }]);
  }
});
