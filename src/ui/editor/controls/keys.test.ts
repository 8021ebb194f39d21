/*
 * Tests how key presses find controls, how shortcut labels are read and written, and which
 * elements keep the keys for typing. The controls come from three real features, so a changed
 * shortcut there can fail a test here.
 */
import { expect, test } from 'vitest';
import { editor } from '#ui/editor/project/editor-store.ts';
import { feature as stage } from '#ui/features/stage/stage.feature.ts';
import { feature as timeline } from '#ui/features/timeline/timeline.feature.ts';
import { feature as workspace } from '#ui/features/workspace/workspace.feature.ts';
import { registered, registerFeatures } from '#ui/places/register.ts';
import { controlOfKey, keyLabel, parseShortcutLabel, takesTyping } from './keys.ts';

// Has to run before the tests, which read the controls through `registered`.
registerFeatures([stage, timeline, workspace]);

/**
 * `held` lists the modifier signs, with `^` for Ctrl: `'^⇧'` sets `ctrlKey` and `shiftKey`.
 */
const press = (key: string, code: string, held = '') => ({
  key,
  code,
  shiftKey: held.includes('⇧'),
  metaKey: held.includes('⌘'),
  ctrlKey: held.includes('^'),
  altKey: held.includes('⌥'),
});

test('keys mean the same on every system and while Korean is typed', () => {
  // Something picked in a film that another test has left open would keep the keys that cut.
  editor.close();
  // Each row is a press, whether the system is a Mac, and the expected control. Letters match by
  // `code`, so ‘ㄴ’ and `Process` on `KeyS` still split. Ctrl+Z on a Mac finds nothing, as Ctrl is
  // not the command key there. `+` matches although Shift is held, whereas Shift+S does not.
  const cases: [ReturnType<typeof press>, boolean, string | null][] = [
    [press('s', 'KeyS'), true, 'splitCut'],
    [press('ㄴ', 'KeyS'), false, 'splitCut'],
    [press('Process', 'KeyS'), false, 'splitCut'],
    [press('S', 'KeyS', '⇧'), true, null],
    [press('z', 'KeyZ', '⌘'), true, 'undo'],
    [press('ㅋ', 'KeyZ', '⌘'), true, 'undo'],
    [press('z', 'KeyZ', '^'), true, null],
    [press('z', 'KeyZ', '^'), false, 'undo'],
    [press('Z', 'KeyZ', '^⇧'), false, 'redo'],
    [press('Z', 'KeyZ', '⇧'), false, 'fitClip'],
    [press('+', 'Equal', '⇧'), false, 'zoomIn'],
    [press('ArrowRight', 'ArrowRight', '⇧'), false, 'skipOn'],
    [press('ArrowRight', 'ArrowRight', '⌥'), false, 'moveCutOn'],
  ];
  // The press stands on both sides of the comparison so that a failure shows which row it was.
  for (const [event, isMac, action] of cases)
    expect([event, controlOfKey(registered('controls'), event, isMac)?.id ?? null]).toEqual([event, action]);
  expect([keyLabel('⇧⌘Z', true), keyLabel('⇧⌘Z', false)]).toEqual(['⇧⌘Z', 'Ctrl+Shift+Z']);
});

test('a control has the key of a later one only while it claims it', () => {
  let isPicked = false;
  // `claimsKey` reads the variable at each call, so changing it below is enough.
  const nudge = { id: 'nudge', order: 1, name: '', keys: ['→'], claimsKey: () => isPicked };
  // The first fitting control wins, and `nudge` comes first; while it makes no claim, the search
  // goes on to `frameOn`. The empty code does no harm, since arrows are compared by `key`.
  const meant = () => controlOfKey([nudge, ...registered('controls')], press('ArrowRight', ''), false)?.id;
  expect(meant()).toBe('frameOn');
  isPicked = true;
  expect(meant()).toBe('nudge');
});

test('labels are read, and those that name no key are refused', () => {
  // A letter gets a lower-case `key` and a physical `code`; a named key such as the arrow gets no
  // code. Space between the signs and the name is dropped.
  expect(parseShortcutLabel('⇧⌘K')).toEqual({ key: 'k', code: 'KeyK', shiftKey: true, metaKey: true });
  expect(parseShortcutLabel('⇧ ←')).toEqual({ key: 'ArrowLeft', shiftKey: true });
  // Two letters, a character outside printable ASCII, and a modifier with no key after it.
  expect(['KK', '가', '⌘'].map(parseShortcutLabel)).toEqual([null, null, null]);
});

test('a slider takes no typing, a text field does', () => {
  const input = (type: string) => ({ tagName: 'INPUT', type });
  expect([input('text'), input('search'), { isContentEditable: true }].every(takesTyping)).toBe(true);
  // A missing target counts as an element without properties, so null is no error.
  expect([input('range'), input('checkbox'), { tagName: 'BUTTON' }, null].some(takesTyping)).toBe(false);
});
