// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { popupKeyHandler, swallowHeldKeys } from './popup-keys.ts';

function press(type: 'keydown' | 'keyup', key: string, repeat = false) {
  const event = new KeyboardEvent(type, { key, code: key, repeat, cancelable: true, bubbles: true });
  document.body.dispatchEvent(event);
  return event;
}

test('an open popup owns the keyboard, unless another covers it', () => {
  document.body.innerHTML =
    '<button id="behind"></button><div id="box"><button id="a"></button><input id="field" /><button id="b"></button></div>';
  const behind = vi.fn();
  let covered = false;
  const onEscape = vi.fn();
  const handler = popupKeyHandler({
    getBox: () => document.getElementById('box'),
    kind: 'popover',
    onEscape,
    covers: () => covered,
  });
  for (const type of ['keydown', 'keyup']) window.addEventListener(type, handler as EventListener, true);
  document.addEventListener('keydown', behind);

  press('keydown', 'ArrowDown');
  expect(document.activeElement?.id).toBe('a');
  press('keydown', 'ArrowUp');
  expect(document.activeElement?.id).toBe('b');
  expect(press('keydown', 'Enter').defaultPrevented).toBe(false);
  document.getElementById('a')!.focus();
  press('keydown', 'Tab');
  expect(document.activeElement?.id).toBe('field');
  press('keydown', 'Tab');
  expect(document.activeElement?.id).toBe('b');
  // The key went down before the popup opened, so its release must not press a button in the popup.
  expect(press('keyup', ' ').defaultPrevented).toBe(true);
  press('keydown', 'Escape');
  expect(onEscape).toHaveBeenCalledOnce();
  expect(behind).not.toHaveBeenCalled();

  covered = true;
  press('keydown', 'Escape');
  expect(onEscape).toHaveBeenCalledOnce();
  expect(behind).toHaveBeenCalledOnce();
  for (const type of ['keydown', 'keyup']) window.removeEventListener(type, handler as EventListener, true);
});

test('a held Enter is swallowed until it is let go', () => {
  swallowHeldKeys();
  expect(press('keydown', 'Enter', true).defaultPrevented).toBe(true);
  press('keyup', 'Enter');
  expect(press('keydown', 'Enter', true).defaultPrevented).toBe(false);
});
