import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { type Picked, selectionTarget } from './picked.ts';

test('the keys act on what is picked, as far as it is there', () => {
  const titled = edited(sampleProject, {
    type: 'set-title',
    clipId: 'clip',
    title: { mode: 'fixed', line1: '바다' },
  });
  const target = (picked: Picked | null, project = sampleProject) =>
    selectionTarget(project.clips[0], picked, { playhead: 3.2 });
  expect(target({ kind: 'shown-caption' })).toEqual({ kind: 'caption', id: 'a-w3' });
  expect(target({ kind: 'title' }, titled)).toEqual({ kind: 'title' });
  expect(target({ kind: 'cut', id: 'b' })).toEqual({ kind: 'cut', id: 'b' });
  expect([target({ kind: 'title' }), target({ kind: 'layer', id: 'gone' }), target(null)]).toEqual([
    null,
    null,
    null,
  ]);
});
