// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { COPY_TEXTS as TEXTS } from './ko-copy.ts';

test('another press leaves the titles and opening lines that were paid for before, also after a restart', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  let presses = 0;
  const generate = async ({ kind }: { kind: string }) => {
    const text = `${kind} ${++presses}`;
    return { ok: true, result: { hook: text, titles: [{ line1: '바다', line2: text }] } };
  };
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  // Earlier versions kept a single opening line.
  localStorage.setItem('copy-hook', '{"clip":"hook 0"}');
  const { TitleCopy } = await import('./copy-views.tsx');
  editor.open(sampleProject);
  const place = document.body.appendChild(document.createElement('div'));
  await act(async () => createRoot(place).render(<TitleCopy />));
  const press = (name: string) =>
    act(async () => [...place.querySelectorAll('button')].find((one) => one.textContent === name)!.click());
  for (const name of [TEXTS.askTitles, TEXTS.askTitles, TEXTS.askHook]) await press(name);
  const shown = () => [...place.querySelectorAll('q, li strong')].map(({ textContent }) => textContent);
  expect(shown()).toEqual(['hook 3', 'hook 0', 'titles 2', 'titles 1']);
  expect(JSON.parse(localStorage.getItem('copy-titles')!).clip).toHaveLength(2);
});
