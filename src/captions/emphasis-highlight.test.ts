import { expect, test } from 'vitest';
import { canHighlight, contrastTextColor, highlightBoxes, textKeywordsFor } from './emphasis-highlight.ts';

test('text on a highlighter box is ink or white, whichever reads better', () => {
  expect(
    ['&H0000F5FF', '&H003539E5', '&H00FF0000', '&H00281C14', 'no colour'].map(contrastTextColor),
  ).toEqual(['ink', 'white', 'white', 'white', 'ink']);
  const plain = { text: '가', color: 'green' };
  const keywords = textKeywordsFor([plain, { text: '나', color: '#0000ff', style: 'highlight' }]);
  expect(keywords).toEqual([plain, { text: '나', color: 'white', style: 'highlight' }]);
});

test('boxes are drawn where words stay and nothing covers them', () => {
  const cases: [Parameters<typeof canHighlight>[0], boolean][] = [
    [{ animation: 'stretch-group', hasMetrics: true }, true],
    [{ animation: 'none', hasMetrics: true }, true],
    [{ animation: 'karaoke', hasMetrics: true }, false],
    [{ animation: 'none', borderStyle: 3, hasMetrics: true }, false],
    [{ animation: 'none' }, false],
  ];
  for (const [given, drawn] of cases) expect(canHighlight(given)).toBe(drawn);
});

test('the words of one keyword share a box on each line', () => {
  const text = '가 나\r\n다 라 마';
  const box = (x0: number, y0: number) => ({ x0, y0, x1: x0 + 80, y1: y0 + 60 });
  const boxes = [box(100, 200), box(200, 200), box(100, 300), box(200, 300), box(300, 300)];
  const keywords = [
    { text: '라', color: 'yellow', style: 'highlight' },
    { text: '마', color: 'yellow', style: 'highlight' },
    { text: '가 나\r\n다', color: 'orange', style: 'highlight' },
  ];
  expect(highlightBoxes(text, keywords, boxes, { grow: 4 })).toEqual([
    { color: 'orange', x0: 96, y0: 196, x1: 284, y1: 264 },
    { color: 'orange', x0: 96, y0: 296, x1: 184, y1: 364 },
    { color: 'yellow', x0: 196, y0: 296, x1: 284, y1: 364 },
    { color: 'yellow', x0: 296, y0: 296, x1: 384, y1: 364 },
  ]);
  expect(highlightBoxes(text, [{ text: '라', color: 'yellow' }], boxes)).toEqual([]);
});
