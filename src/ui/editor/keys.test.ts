import { expect, test } from 'vitest';
import { actionOf, keyLabel, parseShortcutLabel, takesTyping } from './keys.ts';

const press = (key: string, code: string, held = '') => ({
  key,
  code,
  shiftKey: held.includes('⇧'),
  metaKey: held.includes('⌘'),
  ctrlKey: held.includes('^'),
  altKey: held.includes('⌥'),
});

test('keys mean the same on every system and while Korean is typed', () => {
  const cases: [ReturnType<typeof press>, boolean, string | null][] = [
    [press('s', 'KeyS'), true, 'split'],
    [press('ㄴ', 'KeyS'), false, 'split'],
    [press('Process', 'KeyS'), false, 'split'],
    [press('S', 'KeyS', '⇧'), true, null],
    [press('z', 'KeyZ', '⌘'), true, 'undo'],
    [press('ㅋ', 'KeyZ', '⌘'), true, 'undo'],
    [press('z', 'KeyZ', '^'), true, null],
    [press('z', 'KeyZ', '^'), false, 'undo'],
    [press('Z', 'KeyZ', '^⇧'), false, 'redo'],
    [press('Z', 'KeyZ', '⇧'), false, 'zoom-fit'],
    [press('+', 'Equal', '⇧'), false, 'zoom-in'],
    [press('ArrowRight', 'ArrowRight', '⇧'), false, 'second-on'],
    [press('ArrowRight', 'ArrowRight', '⌥'), false, null],
  ];
  for (const [event, isMac, action] of cases)
    expect([event, actionOf(event, isMac)]).toEqual([event, action]);
  expect([keyLabel('redo', true), keyLabel('redo', false)]).toEqual(['⇧⌘Z', 'Ctrl+Shift+Z']);
});

test('labels are read, and those that name no key are refused', () => {
  expect(parseShortcutLabel('⇧⌘K')).toEqual({ key: 'k', code: 'KeyK', shiftKey: true, metaKey: true });
  expect(parseShortcutLabel('⇧ ←')).toEqual({ key: 'ArrowLeft', shiftKey: true });
  expect(['KK', '가', '⌘'].map(parseShortcutLabel)).toEqual([null, null, null]);
});

test('a slider takes no typing, a text field does', () => {
  const input = (type: string) => ({ tagName: 'INPUT', type });
  expect([input('text'), input('search'), { isContentEditable: true }].every(takesTyping)).toBe(true);
  expect([input('range'), input('checkbox'), { tagName: 'BUTTON' }, null].some(takesTyping)).toBe(false);
});
