// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { CutLane } from './cut-lane.tsx';

const CUTS = 300;
const CUT_SECONDS = 1;

afterEach(() => void vi.unstubAllGlobals());

test('hundreds of cuts are one strip from afar, on which each can be picked, and near by only those in view are drawn', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const segments = Array.from({ length: CUTS }, (_, place) => ({
    id: `cut-${place}`,
    sourceStart: 2 * place,
    sourceEnd: 2 * place + CUT_SECONDS,
  }));
  const source = { ...sampleProject.source!, durationSeconds: 2 * CUTS };
  editor.open(
    applyCommand({ ...sampleProject, source }, { type: 'add-clip', clipId: 'long', title: '', segments }),
    'long',
  );
  const clip = editor.get().clip!;
  const axis = timelineAxis(clip, 'output');
  const place = document.createElement('div');
  const root = createRoot(place);
  const show = async (pxPerSecond: number, from: number, to: number) => {
    const [track, scroller] = [place, place];
    const facts = { current: { axis, pxPerSecond, track, scroller, snap: true } };
    const scale = { pxPerSecond, from, to };
    await act(() => root.render(<CutLane key={pxPerSecond} {...{ clip, axis, scale, facts }} />));
    return () => [...place.querySelectorAll('[data-cut]')].map((cut) => cut.getAttribute('data-cut'));
  };

  const fromAfar = await show(2, 0, CUTS);
  expect(fromAfar()).toEqual([]);
  const strips = place.querySelectorAll('li');
  expect(strips).toHaveLength(1);
  const press = new MouseEvent('pointerdown', { bubbles: true, clientX: 2 * 120.5 });
  await act(() => strips[0]!.dispatchEvent(press));
  expect(editor.get().picked).toEqual({ kind: 'cut', id: 'cut-120' });
  expect(fromAfar()).toEqual(['cut-120']);

  await act(() => editor.pick(null));
  const nearBy = await show(100, 200, 203);
  expect(nearBy()).toEqual(['cut-200', 'cut-201', 'cut-202']);
  await act(() => root.unmount());
});
