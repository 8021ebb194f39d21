import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { batchRunner, exportAll } from './batch-actions.ts';

test('all clips are made in the size and quality that the menu shows for the open one', async () => {
  const project = edited(
    sampleProject,
    { type: 'duplicate-clip', clipId: 'clip', newClipId: 'other', title: '' },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
    { type: 'set-design', clipId: 'other', design: { videoFidelity: 'high' } },
  );
  editor.open(project, 'clip');
  const ask = vi.spyOn(batchRunner, 'ask').mockResolvedValue();
  await exportAll();
  const designs = ask.mock.lastCall![0].clips.map(({ design }) => design);
  expect(designs.map(({ renderQuality, videoFidelity }) => [renderQuality, videoFidelity])).toEqual([
    ['hd', undefined],
    ['hd', undefined],
  ]);
});
