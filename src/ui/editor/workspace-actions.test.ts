/*
 * Runs the editor's actions against real editor and playhead stores, with stubs for exporting and
 * for batch pauses. Each test opens a project, places the playhead, runs actions by name and reads
 * the clip's cuts back as pairs of source seconds. The sample clip starts as two cuts, 0 to 5 and
 * 5 to 10.
 */
import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from './editor-store.ts';
import { createPlayhead, followClip } from './playhead.ts';
import { createWorkspaceActions } from './workspace-actions.ts';

/**
 * followClip is connected after the project opens and before any action runs, so the playhead
 * knows the clip that the tests seek in.
 */
function open(project = sampleProject) {
  const editor = createEditor();
  const head = createPlayhead();
  editor.open(project);
  followClip(editor, head);
  const make = {
    get: () => ({ running: null, waiting: null, failure: null, finished: null, preview: null }),
    exportOneClip: async () => {},
    renderFullPreview: async () => {},
  };
  const actions = createWorkspaceActions(editor, head, make, { why: () => null, runPauseBatch: () => {} });
  const cuts = () => editor.get().clip!.segments.map((cut) => [cut.sourceStart, cut.sourceEnd]);
  return { editor, head, actions, cuts };
}

test('cut tools work where the playhead stands, and the playhead stays on its picture', () => {
  const { editor, head, actions, cuts } = open();
  head.seek(2);
  actions.run('split');
  expect(cuts()).toEqual([
    [0, 2],
    [2, 5],
    [5, 10],
  ]);
  head.seek(3);
  actions.run('trim-before');
  expect(cuts()).toEqual([
    [0, 2],
    [3, 5],
    [5, 10],
  ]);
  // The picture at source second 3 now comes right after the 2 seconds of the first cut.
  expect(head.get().seconds).toBe(2);
  // 2.7 lies 0.7 into the cut that starts at 3, hence the new end of 3.7.
  head.seek(2.7);
  actions.run('trim-after');
  expect(cuts()).toEqual([
    [0, 2],
    [3, 3.7],
    [5, 10],
  ]);
  // Too near to an edge: nothing happens, and the tool says why.
  head.seek(0.2);
  expect(actions.why('split')).toBeTruthy();
  actions.run('split');
  expect(cuts()).toHaveLength(3);
  // Three undos for three edits: the refused split must not have added a step.
  for (let step = 0; step < 3; step++) editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('the second time a scene plays, the tools cut that time', () => {
  const { head, actions, cuts } = open(
    edited(sampleProject, {
      type: 'add-segment',
      clipId: 'clip',
      segmentId: 'again',
      sourceStart: 0,
      sourceEnd: 4,
      repeat: true,
    }),
  );
  const place = cuts().findLastIndex(([start]) => start === 0);
  // A repeat placed last starts at 10, so 12 is again 2 seconds into the scene.
  head.seek(place === 0 ? 2 : 12);
  actions.run('trim-after');
  expect(cuts()[place]).toEqual([0, 2]);
  expect(cuts()).toHaveLength(3);
});

test('delete takes what is picked, never the last cut', () => {
  const { editor, actions, cuts } = open();
  expect(actions.why('remove')).toBeTruthy();
  editor.pick({ cutId: 'a' });
  actions.run('remove');
  expect(cuts()).toEqual([[5, 10]]);
  editor.pick({ cutId: 'b' });
  actions.run('remove');
  expect(cuts()).toEqual([[5, 10]]);
  editor.pick({ stagePick: 'caption' });
  actions.run('remove');
  expect(editor.get().clip!.segments[0]!.captions[0]!.hidden).toBe(true);
});

test('up and down go from cut to cut', () => {
  const { head, actions } = open();
  head.seek(6);
  const after = (action: 'cut-back' | 'cut-on') => {
    actions.run(action);
    return head.get().seconds;
  };
  // From 6, back goes to the start of the same cut at 5, then to 0. On from 5 finds no later start
  // and lands on the clip's end at 10.
  expect([after('cut-back'), after('cut-back'), after('cut-on'), after('cut-on')]).toEqual([5, 0, 5, 10]);
});
