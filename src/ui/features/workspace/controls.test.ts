import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { controlOfKey } from '#ui/editor/controls/keys.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { followClip, playhead as head } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { feature as stage } from '#ui/features/stage/stage.feature.ts';
import { feature as timeline } from '#ui/features/timeline/timeline.feature.ts';
import { registered, registerFeatures } from '#ui/places/register.ts';
import { feature as workspace } from './workspace.feature.ts';

registerFeatures([stage, timeline, workspace]);
followClip(editor, head);

const cuts = () => editor.get().clip!.segments.map((cut) => [cut.sourceStart, cut.sourceEnd]);

function open(project = sampleProject) {
  editor.close();
  editor.open(project);
}

test('cut tools work where the playhead stands, and the playhead stays on its picture', () => {
  open();
  head.seek(2);
  actions.run('splitCut');
  expect(cuts()).toEqual([
    [0, 2],
    [2, 5],
    [5, 10],
  ]);
  head.seek(3);
  actions.run('trimBefore');
  expect(cuts()).toEqual([
    [0, 2],
    [3, 5],
    [5, 10],
  ]);
  expect(head.get().seconds).toBe(2);
  head.seek(2.7);
  actions.run('trimAfter');
  expect(cuts()).toEqual([
    [0, 2],
    [3, 3.7],
    [5, 10],
  ]);
  // The playhead is too close to an edge to split: nothing happens, and the tool explains why.
  head.seek(0.2);
  expect(actions.why('splitCut')).toBeTruthy();
  actions.run('splitCut');
  expect(cuts()).toHaveLength(3);
  for (let step = 0; step < 3; step++) editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('the second time a scene plays, the tools cut that time', () => {
  open(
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
  head.seek(place === 0 ? 2 : 12);
  actions.run('trimAfter');
  expect(cuts()[place]).toEqual([0, 2]);
  expect(cuts()).toHaveLength(3);
});

test('delete takes what is picked, never the last cut', () => {
  open();
  expect(actions.why('removePick')).toBeTruthy();
  editor.pick({ kind: 'cut', id: 'a' });
  actions.run('removePick');
  expect(cuts()).toEqual([[5, 10]]);
  editor.pick({ kind: 'cut', id: 'b' });
  actions.run('removePick');
  expect(cuts()).toEqual([[5, 10]]);
  editor.pick({ kind: 'shown-caption' });
  actions.run('removePick');
  expect(editor.get().clip!.segments[0]!.captions[0]!.hidden).toBe(true);
});

test('the keys that cut the film rest while something over the film is picked', () => {
  open(edited(sampleProject, { type: 'set-title', clipId: 'clip', title: { mode: 'fixed', line1: '바다' } }));
  const press = { key: 's', code: 'KeyS', shiftKey: false, metaKey: false, ctrlKey: false, altKey: false };
  const meant = () => {
    const control = controlOfKey(registered('controls'), press, false)!;
    return [control.id, actions.why(control.id) !== null];
  };
  head.seek(2);
  expect(meant()).toEqual(['splitCut', false]);
  editor.pick({ kind: 'title' });
  expect(meant()).toEqual(['keptCutKeys', true]);
  editor.pick({ kind: 'cut', id: 'a' });
  expect(meant()).toEqual(['splitCut', false]);
});

test('up and down go from cut to cut', () => {
  open();
  head.seek(6);
  const after = (action: 'cutBack' | 'cutOn') => {
    actions.run(action);
    return head.get().seconds;
  };
  expect([after('cutBack'), after('cutBack'), after('cutOn'), after('cutOn')]).toEqual([5, 0, 5, 10]);
});
