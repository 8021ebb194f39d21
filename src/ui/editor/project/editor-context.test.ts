import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { restoreEditorContext } from './editor-context.ts';

const project = edited(
  { ...sampleProject, clips: [] },
  {
    type: 'add-clip',
    clipId: 'clip',
    title: '',
    segments: [
      { id: 'late', sourceStart: 6, sourceEnd: 8 },
      { id: 'early', sourceStart: 2, sourceEnd: 4 },
    ],
  },
);
const saved = { clipId: 'clip', playhead: 3, tab: 'title' };

test.each([
  [{}, saved],
  [{ playhead: 1.98 }, { ...saved, playhead: 2 }],
  [{ playhead: 4 }, { ...saved, playhead: 6 }],
  [{ playhead: 1e9 }, { ...saved, playhead: 6 }],
  [{ tab: 'gone' }, { ...saved, tab: null }],
  [{ clipId: 'gone' }, null],
  [{ playhead: '3' }, null],
])('a place saved with %j opens as %j', (change, expected) => {
  expect(restoreEditorContext(project, { ...saved, ...change }, ['script', 'title'])).toEqual(expected);
});
