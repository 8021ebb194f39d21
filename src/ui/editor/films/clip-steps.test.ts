import { expect, test, vi } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { registerFeatures } from '#ui/places/register.ts';
import type { ClipsAtWork } from '#ui/places/steps.ts';
import { createEditor } from '../project/editor-store.ts';
import { applyFlowCommands, runRenderSteps } from './clip-steps.ts';

const step = <Step>(order: number, loaded: Step) => ({ id: String(order), order, load: async () => loaded });

/** A test step that adds a letter to the clips' names. */
const marking =
  (letter: string) =>
  ({ project, clipIds }: ClipsAtWork): EditCommand[] =>
    project.clips
      .filter(({ id }) => clipIds.includes(id))
      .map(({ id, title }) => ({ type: 'rename-clip', clipId: id, title: title + letter }));

const NEW_CLIP: EditCommand = {
  type: 'add-clip',
  clipId: 'new',
  title: 'x',
  segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 3 }],
};

test('new clips get the work of all steps in order, as one undo step, and only once', async () => {
  const start = vi.fn();
  registerFeatures([
    { newClipSteps: [step(2, { commands: marking('b'), start })] },
    { newClipSteps: [step(1, { commands: marking('a'), allows: ({ exportNow = false }) => !exportNow })] },
  ]);
  const editor = createEditor();
  editor.open(sampleProject);
  expect(await applyFlowCommands(editor, [NEW_CLIP], { exportNow: true })).toBe(false);
  expect(editor.get().project).toBe(sampleProject);

  const twice = [applyFlowCommands(editor, [NEW_CLIP]), applyFlowCommands(editor, [NEW_CLIP])];
  expect(await Promise.all(twice)).toEqual([true, false]);
  expect(editor.get().project.clips.at(-1)!.title).toBe('xab');
  expect(start).toHaveBeenCalledOnce();
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('a clip that a step holds back from a render reaches no later step', async () => {
  const mark = (letter: string) => (work: ClipsAtWork) => ({ commands: marking(letter)(work) });
  const hold = () => ({ held: { clip: '아직이에요' } });
  registerFeatures([{ renderSteps: [step(1, mark('a')), step(2, hold), step(3, mark('b'))] }]);
  const { project, held } = await runRenderSteps(sampleProject, ['clip']);
  expect(project.clips[0]!.title).toBe(`${sampleProject.clips[0]!.title}a`);
  expect(held).toEqual({ clip: '아직이에요' });
});
