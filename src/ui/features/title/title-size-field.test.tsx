// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { TitleSizeField } from './title-size-field.tsx';

test('a click selects the number, and a size out of range says so and changes nothing', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.body.appendChild(document.createElement('div'));
  const [onValue, onWrong] = [vi.fn(), vi.fn()];
  await act(() =>
    createRoot(place).render(<TitleSizeField value={145} onValue={onValue} onWrong={onWrong} />),
  );
  const field = place.querySelector('input')!;
  const leaveWith = (text: string) =>
    act(() => {
      field.focus();
      expect([field.selectionStart, field.selectionEnd]).toEqual([0, 3]);
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      field.blur();
    });
  await leaveWith('300');
  expect(onWrong).toHaveBeenLastCalledWith(true);
  expect(onValue).not.toHaveBeenCalled();
  await leaveWith('90');
  expect(onWrong).toHaveBeenLastCalledWith(false);
  expect(onValue).toHaveBeenLastCalledWith(90);
});
