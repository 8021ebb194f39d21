// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { lookForFaces } from '#ui/features/stage/picture/known-faces.ts';
import { AutoPlaceButton } from './auto-place-button.tsx';

vi.mock('#ui/features/stage/picture/known-faces.ts', async (original) => ({
  ...(await original<object>()),
  lookForFaces: vi.fn<typeof lookForFaces>(),
}));
vi.mock('./auto-title.ts', () => {
  const title = { x: 10, y: 10, w: 80, h: 10, start: 0, end: 1, lines: 1 };
  return { textRectsOf: async () => ({ playRes: { x: 100, y: 100 }, title, captions: [] }) };
});

test('a title that was moved while a place was searched stays, and no other place is told', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const clipId = 'clip';
  const segments = [{ id: 'a', sourceStart: 0, sourceEnd: 5 }];
  const project = edited(
    sampleProject,
    { type: 'add-clip', clipId, title: '', segments },
    { type: 'set-title', clipId, title: { line1: '제목' } },
  );
  editor.open(project, clipId);
  const title = () => editor.get().clip!.design.title!;
  const place = document.createElement('div');
  const root = createRoot(place);
  await act(() => root.render(<AutoPlaceButton title={title()} />));
  vi.mocked(lookForFaces).mockImplementation(async () => {
    editor.dispatch({ type: 'set-title', clipId, title: { offsetY: 33 } });
    return null;
  });
  await act(async () => place.querySelector('button')!.click());
  await act(() => root.render(<AutoPlaceButton title={title()} />));
  expect(title().offsetY).toBe(33);
  expect(place.querySelector('[role=status]')?.textContent).toBe(TITLE_TEXTS.autoLeft);
});
