import { expect, test } from 'vitest';
import { planOf } from '../testing.ts';
import { templateLayers } from './template-motion.ts';

/** Returns the texts that the film shows: the price, after "<" the old price that is struck out, and what costs that. */
function shown(text: string, label: string, isTyped = false): string[] {
  const plan = planOf([{ text, card: { kind: 'price', label, isTyped } }], 'product');
  return templateLayers(plan, [{ start: 0, end: 6, voiceAt: 0.1, voiceSeconds: 5.8 }], 'm').map((layer) =>
    layer.kind === 'motion' ? layer.lines.join(' < ') : (layer as { text: string }).text.replace('\n', ' '),
  );
}

test.each([
  ['떡볶이 5,000원', '5,000원', '떡볶이'],
  ['진공 텀블러 39,000원 → 19,900원', '19,900원 < 39,000원', '진공 텀블러'],
  ['1,480만 원 ▶ 1,430만 원', '1,430만 원 < 1,480만 원'],
  ['전세 3억 5천만 원', '3억 5천만 원', '전세'],
  ['후기 3만 개 29,900원', '29,900원', '후기 3만 개'],
  ['9,900원부터', '9,900원부터'],
  // All that isn't one price or its cut stays as the script has written it.
  ...[
    '39,000원 → 19,900원 (49%)',
    '19,900원 (정가 39,000원)',
    'S 39,000원 / M 29,000원',
    '2인 50,000원 → 1인 20,000원',
    '이사 30만 원 → 20~25만 원',
    '2~3만 원',
    '만 원짜리 양말 세 켤레',
    '만 원도 안 하는 접시',
    '$29.90',
  ].map((label) => [label, label]),
])('the card %s shows %s and the name %s', (label, ...texts) => {
  expect(shown('지금 만나 보세요', label)).toEqual(texts);
});

test.each([
  ['원래 12만 8천 원인데요, 오늘만 8만 9천 원에 드려요', '89,000원', ['89,000원']],
  ['정가 39,000원, 지금 주문하면 29,000원이에요', '39,000원', []],
  ['정가 39,000원, 지금 주문하면 29,000원이에요', '39,000원 → 29,000원', ['39,000원', '29,000원 < 39,000원']],
  ['어른 15,000원, 아이는 지금 8,000원', '어른 15,000원', ['15,000원', '어른']],
  ['오늘 주문하면 49,000원, 5,000원 쿠폰도 드려요', '49,000원', []],
])('%s, with the card %s, shows %j', (line, label, texts) => {
  expect(shown(line, label)).toEqual(texts);
  expect(shown(line, label, true), 'a price that the user has typed').not.toEqual([]);
});

test('the price that the user has typed is shown, whatever cards the script has besides', () => {
  const cards = [{ label: '쿠키 2,000원' }, { label: '라떼 5,800원', isTyped: true }];
  const plan = planOf(
    cards.map((card) => ({ card: { kind: 'price', ...card } })),
    'product',
  );
  const scenes = [0, 4].map((start) => ({ start, end: start + 4, voiceAt: start, voiceSeconds: 4 }));
  expect(templateLayers(plan, scenes, 'm')).toMatchObject([
    { lines: ['5,800원'], from: 4 },
    { text: '라떼' },
  ]);
});
