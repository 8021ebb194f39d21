import { expect, test } from 'vitest';
import { mentionsOf, menuWordOf } from './shot-notes.ts';

const scriptOf = (...scenes: [text: string, image: string][]) =>
  scenes.map(([text, image]) => ({ text, image, role: 'use' as const }));

test('the menu is the word before the whole price', () => {
  const lines = [
    '아메리카노는 4,500원',
    '갈비찜, 1만 9,900원',
    '차 3,000원',
    '2 3,000원',
    '맛있어요',
    '사과 5,000원',
    '포도는 9,000원',
  ];
  expect(lines.map(menuWordOf)).toEqual(['아메리카노', '갈비찜', null, null, null, '사과', '포도']);
});

test('a second menu at another price points to the scene that shows it', () => {
  const noteOf = (line: string, image = '찌개') =>
    mentionsOf(scriptOf([line, image], ['불고기도 있어요', '식탁'], ['맛있죠', '불고기 한 접시']))[0];
  expect(noteOf('된장찌개 8,000원, 불고기는 12,000원')).toEqual({ mention: { scene: 2, at: 0.52 } });
  expect(noteOf('된장찌개 8,000원, 불고기는 1만 8,000원')?.mention?.scene).toBe(2);
  expect(noteOf('된장찌개 3만원, 불고기는 30,000원')).toBeNull();
  expect(noteOf('된장찌개 8,000원, 불고기는 12,000원', '찌개와 불고기')).toBeNull();
});

test('a reel about a place leads with its outside, unless it opens on the place', () => {
  const script = scriptOf(['', '국밥'], ['', '매장 내부'], ['', '반찬'], ['', 'Storefront']);
  expect(mentionsOf(script, 'store')[0]).toEqual({ lead: { scenes: [3, 1] } });
  expect(mentionsOf(script, 'product')[0]).toBeNull();
  expect(mentionsOf(script.slice(1), 'store')[0]).toBeNull();
  expect(mentionsOf(script.slice(1), 'store', 'own-video')[0]).toEqual({ lead: { scenes: [2] } });
  expect(
    mentionsOf(
      script.map(({ text, image }) => ({ text, image })),
      'store',
    )[0],
  ).toBeNull();
});
