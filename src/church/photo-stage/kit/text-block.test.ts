/*
 * Checks how texts are cut into fragments, wrapped, timed and fitted. The first group calls
 * `splitText` directly, while the second goes through `textBlock` and the verse functions and
 * reads the resulting nodes and tweens. Expected positions and times are exact numbers, so a
 * change to spacing, line height or delays shows up here.
 */
import { describe, expect, it } from 'vitest';
import type { TextUnit } from '../plan/stage-plan.ts';
import { THEME } from '../testing/plans.ts';
import { splitText } from './split-text.ts';
import { textBlock, textWidth, wrap } from './text-block.ts';
import { fitVerse, verseRoom } from './verse-block.ts';

describe('splitText', () => {
  // A lone `\r` counts as a space, not as a line break. The limit counts code points, so `20 𝒜`
  // has length 4 although its last letter takes two UTF-16 units.
  it.each<[unknown, TextUnit, number, string[][]]>([
    ['a bb ccc', 'word', 4, [['a', 'bb'], ['ccc']]],
    ['a abcdefghij b', 'line', 4, [['a'], ['abcdefghij'], ['b']]],
    ['a \t b\rc\r\n\nd', 'line', 20, [['a b c'], ['d']]],
    ['20 𝒜', 'char', 4, [['2', '0', ' ', '𝒜']]],
    [undefined, 'word', 1, []],
  ])('cuts %j into %s fragments', (text, unit, limit, lines) => {
    expect(splitText(text, unit, limit)).toEqual(lines);
  });

  it('refuses Hangul by characters, an unknown unit and a limit that is no count', () => {
    expect(() => splitText('2025 년'.normalize('NFD'), 'char', 9)).toThrow('hangul-char');
    expect(() => splitText('a', 'page' as TextUnit, 9)).toThrow('unit:page');
    expect(() => splitText('a', 'word', 2.5)).toThrow('maxChars:2.5');
  });
});

describe('text blocks', () => {
  const block = { key: 'k', role: 'big', theme: THEME, x: 0, y: 500, width: 900, color: '#000' } as const;

  it('estimates widths and evens lines out', () => {
    expect(textWidth('AB 1', 100, 0.1)).toBeCloseTo(266);
    // Filling greedily could give 9 and 2 characters; the expected lines have 4 and 7.
    expect(wrap('aaaa bbbb cc', 100, 500, 'line')).toEqual([['aaaa'], ['bbbb cc']]);
  });

  it('lets lines enter in turn, up from its anchor and never below the floor of its role', () => {
    const { tweens, last, node } = textBlock({
      ...block,
      text: 'a\nb\nc',
      unit: 'line',
      at: 2,
      size: 10,
      anchor: 'bottom',
    });
    // Lines start 0.16 seconds apart, and the last one ends 0.8 seconds after its start, at 3.12.
    expect(tweens.filter(({ prop }) => prop === 'opacity').map(({ at }) => at)).toEqual([2, 2.16, 2.32]);
    expect(last).toBe(3.12);
    expect(node.style).toMatchObject({ fontSize: 96, top: 171.8 });
  });

  it('shows Hangul by words when characters are asked for', () => {
    const { node, tweens } = textBlock({ ...block, text: '여름 수련회', unit: 'char' });
    const words = node.children![0]!.children!.map(({ text, style }) => [text, style.marginRight]);
    expect(words).toEqual([
      ['여름', '0.3em'],
      ['수련회', undefined],
    ]);
    // Without `at` the block gets no tweens.
    expect(tweens).toEqual([]);
  });

  it('shrinks a verse above the candles, and joins its lines before it runs into them', () => {
    const theme = { ...THEME, decor: { ...THEME.decor, light: 'candle' as const } };
    const room = verseRoom(theme, '16:9', true);
    expect(room.room).toBeCloseTo(394.8);
    // Four lines of 72 pixels at 1.37 take 394.56, just under the 394.8 available. Nine would not
    // fit, so they become one line, which can be larger.
    expect(fitVerse('주\n주\n주\n주', theme, room)).toMatchObject({ size: 72, lines: 4, lead: 1.37 });
    expect(fitVerse('주\n'.repeat(9), theme, room)).toMatchObject({ size: 84, lines: 1, fits: true });
  });
});
