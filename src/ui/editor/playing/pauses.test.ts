import { expect, test, vi } from 'vitest';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '../project/editor-store.ts';
import { createPauses } from './pauses.ts';

/** Each word of the sample sounds during the first half of its second. */
const levels = Array.from({ length: 600 }, (_, step) => (step % 30 < 15 ? 0.7 : 0));

test('pauses are known once the sound is, those that are switched off stay, and all others go at once', async () => {
  const editor = createEditor();
  editor.open(sampleProject);
  let measured = (_: number[]) => {};
  const read = () =>
    new Promise<{ step: number; levels: number[] }>((done) => {
      measured = (found) => done({ step: LEVEL_STEP_SECONDS, levels: found });
    });
  const pauses = createPauses(editor, () => read as never);
  const unfollow = pauses.follow();
  expect([pauses.get().bands.length, pauses.why()]).toEqual([0, expect.stringContaining('찾고')]);
  measured(levels);
  await vi.waitFor(() => expect(pauses.get().measured).toBe(true));
  expect(pauses.get().bands).toEqual([]);
  pauses.setRule({ overSeconds: 0.4, keepSeconds: 0.1 });
  const { bands } = pauses.get();
  expect(bands.length).toBeGreaterThan(5);

  pauses.toggle(bands[0]!.key);
  pauses.runPauseBatch();
  expect(pauses.get().bands.map(({ key }) => key)).toEqual([bands[0]!.key]);
  expect(pauses.why()).toContain('없어요');
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);

  // A late response for a closed source must not affect the next one.
  const path = '/next.mp4';
  const late = measured;
  editor.open({ ...sampleProject, id: 'next', source: { ...sampleProject.source!, path } });
  late(levels);
  measured([]);
  await vi.waitFor(() => expect(pauses.get().failed).toBe(true));
  expect(pauses.get().bands).toEqual([]);
  unfollow();
});
