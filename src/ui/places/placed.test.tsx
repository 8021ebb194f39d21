// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { Placed } from './placed.tsx';

test('files that are dropped while a screen loads are given to this screen, and to no later one', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot(document.createElement('div'));
  onTestFinished(() => act(async () => root.unmount()));
  const taken: string[] = [];
  const taker = (name: string) => () => {
    useFileDrop((files) => taken.push(`${name}: ${files.map((file) => file.name)}`));
    return null;
  };
  /** Shows a screen, and drops a file before that has loaded. */
  async function open(id: string, Screen: () => null) {
    let arrive = (_: () => null) => {};
    const view = new Promise<() => null>((resolve) => (arrive = resolve));
    await act(async () => root.render(<Placed id={id} view={() => view} props={{}} failure="panel" />));
    const dataTransfer = { types: ['Files'], files: [new File([], `${id}.jpg`)] };
    const drop = Object.assign(new Event('drop', { bubbles: true, cancelable: true }), { dataTransfer });
    act(() => void document.dispatchEvent(drop));
    await act(async () => arrive(Screen));
  }
  await open('one', taker('one'));
  await open('plain', () => null);
  await open('two', taker('two'));
  expect(taken).toEqual(['one: one.jpg', 'two: two.jpg']);
});
