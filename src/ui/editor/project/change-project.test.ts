import { expect, onTestFinished, test, vi } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { pageLosses } from './activity.ts';
import { createProjectChanges, projectTurn } from './change-project.ts';
import { createEditor } from './editor-store.ts';
import { keepHistory, takeHistory } from './kept-histories.ts';

// Another test in the same process may have registered features, whose rules would run here.
registerFeatures([]);

const rename = (title: string): EditCommand => ({ type: 'rename-clip', clipId: 'clip', title });
const titleOf = (project: Project) => project.clips[0]!.title;

function setUp() {
  let stored: Project | null = sampleProject;
  const files = {
    load: vi.fn(async () => (stored ? { ok: true, project: structuredClone(stored) } : { ok: false })),
    save: vi.fn(async ({ project }: { project: unknown }) => {
      stored = project as Project;
      return { ok: true };
    }),
  };
  const editor = createEditor();
  const { changeProject: change, amendProject: amend } = createProjectChanges(editor, () => files as never);
  return { editor, change, amend, files, read: () => stored!, remove: () => (stored = null) };
}

test('a result reaches its project as it is now, open, closed or opened meanwhile', async () => {
  const { editor, change, amend, files, read, remove } = setUp();
  const add = (word: string) =>
    change(sampleProject.id, (project) => [rename(`${titleOf(project)} ${word}`)]);

  // Another test in the same process may have stopped the keeping of histories, which goes on when a project is opened.
  takeHistory(sampleProject);
  editor.open(sampleProject);
  editor.dispatch(rename('바다'));
  expect(await add('하나')).toBe('placed');
  expect(titleOf(editor.get().project)).toBe('바다 하나');
  const history = editor.get().history;
  keepHistory(history);
  await files.save({ project: history.present });
  editor.close();

  // Two results at once don't overwrite each other.
  await Promise.all([add('둘'), add('셋')]);
  expect(titleOf(read())).toBe('바다 하나 둘 셋');
  // What came by itself is no step, and costs none.
  const { captionId } = sampleProject.clips[0]!.segments[0]!.captions[0]!;
  const entries = [{ captionId, language: 'en', text: 'sea' }];
  await amend(sampleProject.id, () => [{ type: 'set-caption-translations', clipId: 'clip', entries }]);
  editor.resume(takeHistory(read())!.history);
  editor.undo();
  expect(titleOf(editor.get().project)).toBe('바다 하나 둘');
  expect(editor.get().clip!.segments[0]!.captions[0]!.translation?.text).toBe('sea');
  editor.close();

  // The project opens while the change waits for its turn.
  const opening = projectTurn(async () => editor.open(read()));
  const adding = add('넷');
  await opening;
  await adding;
  expect([titleOf(editor.get().project), titleOf(read())]).toEqual(['바다 하나 둘 셋 넷', '바다 하나 둘 셋']);
  editor.close();

  expect(await change(sampleProject.id, () => null)).toBe('unfit');
  remove();
  expect(await add('여섯')).toBe('gone');
});

test('what was undone can be redone after a result has come, open or closed', async () => {
  const { editor, change, files, read } = setUp();
  const voice = (path: string) => {
    const narration = { path, from: 0, volume: 1 };
    return change(sampleProject.id, () => [{ type: 'set-design', clipId: 'clip', design: { narration } }]);
  };
  takeHistory(sampleProject);
  editor.open(sampleProject);
  for (const title of ['파도', '산']) editor.dispatch(rename(title));
  editor.undo();
  editor.undo();
  await voice('/one.mp3');
  editor.redo();
  expect(editor.get().clip).toMatchObject({ title: '파도', design: { narration: { path: '/one.mp3' } } });

  const { history } = editor.get();
  keepHistory(history);
  await files.save({ project: history.present });
  editor.close();
  await voice('/two.mp3');
  editor.resume(takeHistory(read())!.history);
  editor.redo();
  expect(editor.get().clip).toMatchObject({ title: '산', design: { narration: { path: '/two.mp3' } } });
});

test('a full disk delays a result, and the question before quitting knows of it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { change, files, read } = setUp();
  for (let tries = 0; tries < 9; tries += 1) files.save.mockRejectedValueOnce(new Error('ENOSPC'));
  expect(await change(sampleProject.id, () => [rename('번역')])).toBe('waiting');
  expect(pageLosses()).toEqual(['unsaved']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(titleOf(read())).toBe('바다');
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect([titleOf(read()), pageLosses()]).toEqual(['번역', []]);
});
