// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { copyTextOf } from '#editing/copy/copy-requests.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { COPY_TEXTS as TEXTS } from './ko-copy.ts';

test('another press leaves the titles and opening lines of the same script, also after a restart, and no others', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  let presses = 0;
  const wishes: unknown[] = [];
  const generate = async ({ kind, instruction }: { kind: string; instruction: string }) => {
    wishes.push(instruction);
    const text = `${kind} ${++presses}`;
    return { ok: true, result: { hook: text, titles: [{ line1: '바다', line2: text }] } };
  };
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  Element.prototype.scrollIntoView = () => {};
  const script = copyTextOf(sampleProject.clips[0]!);
  localStorage.setItem('copy-hook', JSON.stringify({ clip: { items: ['hook 0'], script } }));
  // The last run asked for these. Only the same wish gets what was lost.
  localStorage.setItem('copy-wishes', '{"titles":"funny"}');
  const { TitleCopy } = await import('./copy-views.tsx');
  editor.open(sampleProject);
  const place = document.body.appendChild(document.createElement('div'));
  await act(async () => createRoot(place).render(<TitleCopy />));
  const press = (name: string) =>
    act(async () => [...place.querySelectorAll('button')].find((one) => one.textContent === name)!.click());
  for (const name of [TEXTS.askTitles, TEXTS.askTitles, TEXTS.askHook]) await press(name);
  const shown = () => [...place.querySelectorAll('q, li strong')].map(({ textContent }) => textContent);
  expect(shown()).toEqual(['hook 3', 'hook 0', 'titles 2', 'titles 1']);
  expect(JSON.parse(localStorage.getItem('copy-titles')!).clip.items).toHaveLength(2);
  const text = '김밥은 3,800원이에요';
  const corrected = { type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w0', text } as const;
  await act(async () => void editor.dispatch(corrected));
  await press(TEXTS.askTitles);
  expect(shown()).toEqual(['hook 3', 'hook 0', 'titles 4']);
  const field = place.querySelector('input')!;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, 'calm');
  await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })));
  expect([wishes, JSON.parse(localStorage.getItem('copy-wishes')!).titles]).toEqual([
    ['funny', 'funny', 'funny', 'funny'],
    'calm',
  ]);
});
