import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createProjectChanges } from './change-project.ts';
import { createEditor } from './editor-store.ts';
import { createProjectSaver } from './project-saver.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open() {
  const editor = createEditor();
  editor.open(sampleProject);
  const written: string[] = [];
  const disk = { failure: null as string | null };
  const write = async (project: Project) => {
    if (!disk.failure) written.push(project.clips[0]!.title);
    return disk.failure;
  };
  const drag = { on: false };
  const saver = createProjectSaver({ editor, write, isDragging: () => drag.on });
  const rename = (title: string) => editor.dispatch({ type: 'rename-clip', clipId: 'clip', title });
  return { editor, saver, written, disk, drag, rename };
}

test('a change is on the disk 800 ms later, also while others follow it; a drag is when it ends', async () => {
  const { saver, written, drag, rename } = open();
  for (const title of ['하나', '둘', '셋']) {
    rename(title);
    await vi.advanceTimersByTimeAsync(300);
  }
  expect(written).toEqual(['셋']);
  expect(saver.get()).toEqual({ saved: true, failure: null });
  drag.on = true;
  rename('넷');
  await vi.advanceTimersByTimeAsync(3000);
  expect(written).toEqual(['셋']);
  drag.on = false;
  await vi.advanceTimersByTimeAsync(100);
  rename('다섯');
  void saver.end();
  expect(written).toEqual(['셋', '넷', '다섯']);
});

test('a result that has come for the open project is written at once, together with what was typed', async () => {
  const { editor, written, rename } = open();
  const { changeProject } = createProjectChanges(editor, vi.fn());
  rename('하나');
  await changeProject(sampleProject.id, () => [{ type: 'rename-clip', clipId: 'clip', title: '둘' }]);
  await vi.advanceTimersByTimeAsync(1);
  expect(written).toEqual(['둘']);
});

test('what could not be written stays due, is told and tried again', async () => {
  const { editor, saver, written, disk, rename } = open();
  disk.failure = 'insufficient-disk';
  rename('하나');
  expect(await saver.flush()).toBe(false);
  expect(saver.get()).toEqual({ saved: false, failure: 'insufficient-disk' });
  disk.failure = null;
  await vi.advanceTimersByTimeAsync(2000);
  expect(written).toEqual(['하나']);
  expect(saver.get()).toEqual({ saved: true, failure: null });

  disk.failure = 'space';
  rename('못 쓴 것');
  await saver.flush();
  editor.undo();
  await vi.advanceTimersByTimeAsync(2000);
  expect(saver.get(), 'undone to what the disk holds').toEqual({ saved: true, failure: null });

  // The project is left while the disk still refuses. Its changes must not get lost, nor end up in the next project.
  disk.failure = 'failed';
  rename('둘');
  const lastWrite = saver.end();
  editor.open({ ...sampleProject, id: 'next' });
  rename('다른 작업');
  await vi.advanceTimersByTimeAsync(1000);
  disk.failure = null;
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await lastWrite, written]).toEqual([true, ['하나', '둘']]);
});

test('an undo during a write is written, too', async () => {
  const { editor, saver, written, rename } = open();
  rename('하나');
  const first = saver.flush();
  editor.undo();
  expect(await first).toBe(true);
  expect(written).toEqual(['하나', '바다']);
});
