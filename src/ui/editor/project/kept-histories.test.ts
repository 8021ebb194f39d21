import { beforeEach, expect, test } from 'vitest';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { startHistory } from './edit-history.ts';
import { createEditor } from './editor-store.ts';
import {
  dropHistory,
  forgetHistories,
  keepHistory,
  keptHistories,
  takeHistory,
  videosToUndo,
} from './kept-histories.ts';

const rename = (title: string): EditCommand => ({ type: 'rename-clip', clipId: 'clip', title });
const film: EditCommand = {
  type: 'set-clip-exported',
  clipId: 'clip',
  exportedAt: '2026-01-02T00:00:00.000Z',
  exportedDigest: 'digest',
};

/** Returns the project as it is read from the disk after a save. */
const stored = (project: Project) =>
  normalizeProject(JSON.parse(JSON.stringify({ ...project, updatedAt: '2026-01-02T00:00:00.000Z' })))!;

/** Edits a project, closes it, and returns what was saved. */
function leave(id = sampleProject.id) {
  const editor = createEditor();
  editor.open({ ...sampleProject, id });
  editor.dispatch(rename('파도'));
  editor.dispatch(rename('산'));
  editor.undo();
  const { history, project } = editor.get();
  keepHistory(history);
  editor.close();
  return { editor, project };
}

beforeEach(() => {
  forgetHistories();
  // Opening a project ends the forgetting.
  takeHistory(sampleProject);
});

test('who comes back can undo and redo, also after a film was made of the closed project', () => {
  const { editor, project } = leave();
  const { history, noted } = takeHistory(stored(edited(project, film)))!;
  editor.resume(history);
  for (const command of noted) editor.amend(command);
  editor.redo();
  expect(editor.get().clip).toMatchObject({ title: '산', exportedDigest: 'digest' });
  editor.undo();
  editor.undo();
  expect(editor.get().clip).toMatchObject({ title: '바다', exportedDigest: 'digest' });
});

test('a project that was changed elsewhere starts anew', () => {
  const { project } = leave();
  expect(takeHistory(stored(edited(project, film, rename('숲'))))).toBeNull();
  expect(takeHistory(stored(project)), 'and stays so').toBeNull();
});

test('only the last three histories stay, and none while the window is hidden', () => {
  for (const id of ['one', 'two', 'three', 'four', 'two']) leave(id);
  keepHistory(startHistory({ ...sampleProject, id: 'unedited' }));
  expect(keptHistories().map(({ present }) => present.id)).toEqual(['three', 'four', 'two']);
  forgetHistories();
  leave();
  expect(keptHistories()).toEqual([]);
});

test('a video that undo can bring back is still needed, until its project is deleted', () => {
  const editor = createEditor();
  editor.open(sampleProject);
  const source = { ...sampleProject.source!, path: '/library/redrawn.mp4' };
  editor.dispatch({ type: 'set-source', source });
  keepHistory(editor.get().history);
  editor.close();
  expect(videosToUndo()).toEqual([sampleProject.source!.path, source.path]);
  dropHistory(sampleProject.id);
  expect(videosToUndo()).toEqual([]);
});
