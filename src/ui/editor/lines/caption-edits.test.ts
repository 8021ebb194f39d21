import { expect, test, vi } from 'vitest';
import { wordSpots } from '#editing/script/dictionary-hints.ts';
import type { DictionaryEntry } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '../project/editor-store.ts';
import { createCaptionEdits } from './caption-edits.ts';

test('typed words are one step, and a word corrected the same way in two videos goes into the dictionary', async () => {
  const editor = createEditor();
  editor.open(sampleProject);
  let shared: DictionaryEntry[] = [];
  const answer = async (entries: DictionaryEntry[]) => {
    shared = entries;
    return { ok: true as const, entries };
  };
  const dictionary = {
    list: () => answer(shared),
    add: (entry: DictionaryEntry) => answer([...shared.filter(({ from }) => from !== entry.from), entry]),
    remove: (word: { from: string }) => answer(shared.filter(({ from }) => from !== word.from)),
  };
  const { apply, replace } = createCaptionEdits(editor, () => dictionary);
  const line = () => editor.get().clip!.segments[0]!.captions[0]!;
  const type = (text: string) => apply('clip', [{ hit: { caption: line() }, text }]);

  expect(type('어제는 산에 왔어요')).toBe(true);
  expect(editor.get().history.past).toEqual([sampleProject]);
  expect(editor.get().project.transcript!.words[1]!.text).toBe('산에');
  editor.undo();
  type('오늘은 산에 왔어요');
  expect(editor.get().project.dictionary).toEqual([]);
  const source = { ...sampleProject.source!, fingerprint: 'other' };
  editor.open({ ...sampleProject, id: 'other', source });
  type('오늘은 산에 왔어요');
  expect(editor.get().project.dictionary).toMatchObject([{ from: '바다에', to: '산에' }]);
  expect(editor.get().notice?.undoes).toBe(editor.get().project);
  await vi.waitFor(() => expect(shared).toMatchObject([{ from: '바다에', to: '산에' }]));
  editor.undo();
  await vi.waitFor(() => expect(shared).toEqual([]));
  // A word that the user has put there himself outlasts the learned one.
  const own = { from: '바다에', to: '바닷가에', addedAt: '' };
  shared = [own];
  editor.redo();
  await vi.waitFor(() => expect(editor.get().notice?.text).toContain('바닷가에'));
  editor.undo();
  await new Promise((done) => setTimeout(done));
  expect(shared).toEqual([own]);
  shared = [];
  vi.spyOn(dictionary, 'add').mockRejectedValue(new Error('ENOSPC'));
  editor.redo();
  await vi.waitFor(() => expect(editor.get().notice?.text).toContain('저장하지 못했'));
  editor.undo();
  expect(line().text).toBe('오늘은 산에 왔어요');
  expect(type('오늘은 산에 왔어요')).toBe(false);

  // The copied clip contains the same words, one of them in a line that the user has edited.
  editor.dispatch({ type: 'duplicate-clip', clipId: 'clip', newClipId: 'copy', title: '' });
  const texts = () =>
    editor
      .get()
      .project.clips.flatMap(({ segments }) =>
        segments.flatMap(({ captions }) => captions.map(({ text }) => text)),
      );
  const captionId = editor.get().project.clips[1]!.segments[0]!.captions[1]!.captionId;
  editor.dispatch({ type: 'edit-caption-text', clipId: 'copy', captionId, text: '산에 산 사람' });
  const before = texts();
  const find = (word: string) => wordSpots(editor.get().project.clips, word);
  expect(find('산').length).toBe(4);
  replace(find('산'), '산', '산들');
  expect(texts()).toEqual(before.map((text) => text.replaceAll('산', '산들')));
  editor.undo();
  expect(texts()).toEqual(before);
  replace(find('산').slice(-1), '산', '강');
  expect(texts().filter((text) => text.includes('강'))).toEqual(['산에 강 사람']);

  // A film made from a script says what its user wants, which is no matter of spelling.
  const scratch = { template: 'product', ai: true, scenes: [] };
  for (const id of ['film', 'other-feel']) {
    editor.open({ ...sampleProject, id, source: { ...sampleProject.source!, scratch } });
    type('내일은 바다에 왔어요');
    expect(editor.get().project.dictionary).toEqual([]);
  }
});
