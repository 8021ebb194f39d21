// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { MotionLayer, TextLayer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { MotionSettings } from './motion-settings.tsx';

test("another price typed on a film's own card leaves it where it stands, below its name", async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const clipId = 'clip';
  const at = { x: 0.5, y: 0.62 };
  const time = { from: 0, to: 3 };
  const price: MotionLayer = {
    ...{ id: 'film-motion', ...time, kind: 'motion', template: 'price-tag', theme: 'white' },
    ...{ ...at, lines: ['29,000원'], still: true, found: { at, wanted: at } },
  };
  const name: TextLayer = {
    ...{ id: 'film-motion-name', ...time, kind: 'text', text: '텀블러' },
    ...{ x: 0.5, y: 0.545, size: 68, align: 'center' },
  };
  const project = edited(
    sampleProject,
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'a', sourceStart: 0, sourceEnd: 5 }] },
    ...[price, name].map((layer) => ({ type: 'add-layer', clipId, layer }) as const),
  );
  editor.open(project, clipId);
  const place = document.createElement('div');
  await act(() => createRoot(place).render(<MotionSettings layer={price} />));
  await act(() => {
    const field = place.querySelector('textarea')!;
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, '28,000원');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  expect(editor.get().clip!.design.layers![0]).toMatchObject({ lines: ['28,000원'], ...at });
});
