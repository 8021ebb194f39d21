// @vitest-environment jsdom
import { act, createRef } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { SubtitleInput } from './subtitle-input.tsx';

test('the screen must stay from the press until the chosen file was taken, refused or not chosen', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const control = createRef<{ open: () => void }>();
  const onChoosing = vi.fn();
  const onTranscript = vi.fn();
  await act(() =>
    root.render(
      <SubtitleInput ref={control} sourceSeconds={10} onChoosing={onChoosing} onTranscript={onTranscript} />,
    ),
  );
  const isHeld = () => onChoosing.mock.lastCall![0];
  const field = place.querySelector('input')!;
  const choose = async (name: string, text: string) => {
    await act(() => control.current!.open());
    expect(isHeld()).toBe(true);
    const file = { name, size: text.length, arrayBuffer: async () => new TextEncoder().encode(text).buffer };
    Object.defineProperty(field, 'files', { configurable: true, value: [file] });
    await act(async () => field.dispatchEvent(new Event('change', { bubbles: true })));
  };

  await act(() => control.current!.open());
  await act(() => field.dispatchEvent(new Event('cancel')));
  expect(isHeld()).toBe(false);

  await choose('a.pdf', 'x');
  expect([isHeld(), onTranscript.mock.calls]).toEqual([true, []]);
  await act(() => place.querySelector<HTMLElement>('[role=alert] button:last-child')!.click());
  expect(isHeld()).toBe(false);

  await choose('a.srt', '1\n00:00:00,000 --> 00:00:09,000\n안녕하세요\n');
  expect([isHeld(), onTranscript.mock.calls.length]).toEqual([false, 1]);
  await act(() => root.unmount());
  vi.unstubAllGlobals();
});
