// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { LyricSheet } from './lyric-sheet.tsx';

test('lyrics that were being typed when the application ended are in the clip at the next start', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const project = edited(sampleProject, {
    type: 'add-clip',
    clipId: 'song',
    title: '찬양',
    segments: [{ id: 'a', sourceStart: 0, sourceEnd: 5 }],
  });
  let end = () => {};
  const start = async () => {
    await act(() => end());
    editor.open(project, 'song');
    const place = document.body.appendChild(document.createElement('div'));
    const root = createRoot(place);
    end = () => {
      root.unmount();
      place.remove();
    };
    await act(() => root.render(<LyricSheet />));
    return place.querySelector('textarea');
  };
  const lines = () => editor.get().clip!.lyrics?.lines.map(({ text }) => text);

  const field = (await start())!;
  const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!;
  set!.call(field, '주 은혜 놀라워\n나 같은 죄인');
  await act(() => field.dispatchEvent(new Event('input', { bubbles: true })));
  expect(lines()).toBeUndefined();

  expect(await start()).toBeNull();
  expect(lines()).toEqual(['주 은혜 놀라워', '나 같은 죄인']);
  await start();
  expect(lines()).toBeUndefined();

  // Lyrics that come back into a field that was emptied are shown.
  const type = (text: string) => {
    const emptied = document.querySelector('textarea')!;
    set!.call(emptied, text);
    return act(() => emptied.dispatchEvent(new Event('input', { bubbles: true })));
  };
  await type('가');
  await type('');
  const lyrics = { lines: [{ id: 'one', text: '아침 햇살' }] };
  await act(() => void editor.dispatch({ type: 'set-caption-lyrics', clipId: 'song', lyrics, anew: true }));
  expect(document.querySelector('textarea')).toBeNull();
});
