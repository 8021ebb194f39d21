import { expect, test } from 'vitest';
import { EDIT_NOTICES } from '#editing/ko-editing.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { createPlayhead, followClip } from '../playing/playhead.ts';
import { createEditor } from './editor-store.ts';

const split: EditCommand = {
  type: 'split-segment',
  clipId: 'clip',
  segmentId: 'a',
  atSourceSeconds: 2.5,
  newSegmentId: 'a2',
};
const rename: EditCommand = { type: 'rename-clip', clipId: 'clip', title: '파도' };

test('all that one press does is one step, and two presses are two, however fast', () => {
  const editor = createEditor(() => 1000);
  editor.open(sampleProject);
  editor.dispatchAll([split, rename]);
  editor.dispatch({ type: 'set-cold-open', clipId: 'clip', segmentId: 'b' });
  editor.undo();
  expect(editor.get().clip).toMatchObject({ title: '파도', segments: { length: 3 } });
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
  expect(editor.dispatch({ ...rename, title: '바다' } as EditCommand)).toBe(false);
});

test('picks fall away with what they named, and a step back shows the clip that it changed', () => {
  const editor = createEditor();
  editor.open(edited(sampleProject, { type: 'add-clip', clipId: 'other', title: '산' }));
  editor.dispatch(split);
  editor.pick({ kind: 'cut', id: 'a2' });
  editor.dispatch({ type: 'rename-clip', clipId: 'clip', title: '파도' });
  expect(editor.get().picked).toEqual({ kind: 'cut', id: 'a2' });
  editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId: 'a2' });
  expect(editor.get().picked).toBeNull();
  editor.openClip('other');
  // What comes by itself meanwhile is no change that undo takes back.
  editor.amend({ type: 'set-clip-exported', clipId: 'other', exportedAt: '2026-01-02T00:00:00.000Z' });
  editor.undo();
  expect(editor.get().clip?.id).toBe('clip');
});

test('an arrow key right after a drag is a step of its own, and further ones join it', () => {
  const editor = createEditor(() => 1000);
  editor.open(sampleProject);
  const trimTo = (sourceEnd: number, goesOn?: boolean) =>
    editor.dispatchCoalesced(
      { type: 'trim-segment', clipId: 'clip', segmentId: 'a', sourceStart: 0, sourceEnd },
      'trim',
      { goesOn, isWhole: true },
    );
  trimTo(4.5, false);
  trimTo(4, true);
  trimTo(3.5);
  trimTo(3);
  editor.undo();
  expect(editor.get().clip!.segments[0]!.sourceEnd).toBe(4);
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('undo restores one by one what was changed beside the project, until an edit comes', () => {
  const editor = createEditor();
  editor.open(sampleProject);
  let restored = 0;
  const remove = () => editor.undoBy(() => (restored += 1));
  editor.dispatch(rename);
  remove();
  remove();
  editor.undo();
  editor.undo();
  expect([restored, editor.get().clip!.title]).toEqual([2, '파도']);
  remove();
  editor.dispatch(split);
  editor.undo();
  expect([restored, editor.get().clip!.segments.length]).toEqual([2, 2]);
});

test('where a clip is removed, the next one opens, and behind the last the one before', () => {
  const editor = createEditor();
  const others = ['two', 'three'].map((clipId) => ({ type: 'add-clip', clipId, title: clipId }) as const);
  editor.open(edited(sampleProject, ...others), 'two');
  for (const [removed, next] of [
    ['two', 'three'],
    ['three', 'clip'],
  ] as const) {
    editor.dispatch({ type: 'remove-clip', clipId: removed });
    expect(editor.get().clip?.id).toBe(next);
  }
});

test('a fact holds however far one goes back, and is no step itself', () => {
  const editor = createEditor();
  editor.open(sampleProject);
  editor.dispatch(rename);
  editor.say('바꿨어요', { undo: true });
  editor.amend({ type: 'set-clip-exported', clipId: 'clip', exportedAt: '2026-01-02T00:00:00.000Z' });
  expect(editor.get().notice?.undoes).toBe(editor.get().project);
  editor.undo();
  expect(editor.get().clip).toMatchObject({ title: '바다', exportedAt: '2026-01-02T00:00:00.000Z' });
  expect(editor.get().history.past).toEqual([]);
});

test('what an edit took from a line of the user is told beside what it did', () => {
  const editor = createEditor();
  const own = { type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w0', text: '바다!' } as const;
  editor.open(edited(sampleProject, own));
  editor.dispatch({ ...split, atSourceSeconds: 1 } as EditCommand);
  editor.say('나눴어요', { undo: true });
  expect(editor.get().notice).toMatchObject({
    text: `나눴어요. ${EDIT_NOTICES.reverted(1)}`,
    undoes: editor.get().project,
  });
  editor.say('잠겨 있어요');
  expect(editor.get().notice?.text).toBe('잠겨 있어요');
});

test('a drag of an edge there and back loses nothing on the way, and is no step', () => {
  const editor = createEditor();
  const own = { type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w3', text: '참 좋네요!' } as const;
  const faceTrack = [0, 4].map((time) => [time, 0.5, 0.5, 0.2]);
  const track = { type: 'set-segment-track', clipId: 'clip', segmentId: 'a', faceTrack } as EditCommand;
  editor.open(edited(sampleProject, own, track));
  const { project } = editor.get();
  editor.dispatch(rename);
  editor.undo();
  for (const sourceEnd of [3.4, 2, 5]) {
    const trim = { type: 'trim-segment', clipId: 'clip', segmentId: 'a', sourceStart: 0, sourceEnd } as const;
    editor.dispatchCoalesced(trim, 'edge', { goesOn: sourceEnd !== 3.4, isWhole: true });
  }
  expect([editor.get().project, editor.get().notice]).toEqual([project, null]);
  editor.endDrag({ canceled: false });
  expect(editor.get().history.past).toEqual([]);
  editor.redo();
  expect(editor.get().clip!.title).toBe('파도');
});

test('the playhead stays on its moment while cuts change around it', () => {
  const editor = createEditor();
  const head = createPlayhead();
  editor.open(edited(sampleProject, { type: 'add-clip', clipId: 'other', title: '산' }));
  const unfollow = followClip(editor, head);
  head.seek(7);
  const cases: [EditCommand, number][] = [
    [{ type: 'trim-segment', clipId: 'clip', segmentId: 'a', sourceStart: 2, sourceEnd: 5 }, 5],
    [{ type: 'set-design', clipId: 'clip', design: { speed: 2 } }, 2.5],
    [{ type: 'move-segment', clipId: 'clip', segmentId: 'b', toIndex: 0 }, 1],
  ];
  for (const [command, seconds] of cases) {
    editor.dispatch(command);
    expect(head.get().seconds).toBeCloseTo(seconds, 3);
  }
  const { jumps } = head.get();
  editor.dispatch(rename);
  expect(head.get().jumps).toBe(jumps);
  head.play();
  editor.openClip('other');
  expect(head.get()).toMatchObject({ seconds: 0, length: 0, playing: false });
  unfollow();
});

test('the playhead stays at its place when its cut is deleted, also in a clip with moved and repeated cuts', () => {
  const editor = createEditor();
  const head = createPlayhead();
  const cuts = { later: [4, 8], copy: [0, 2], first: [0, 4], last: [9, 12] };
  const segments = Object.entries(cuts).map(([id, [sourceStart = 0, sourceEnd = 0]]) => ({
    id,
    sourceStart,
    sourceEnd,
  }));
  editor.open(
    edited({ ...sampleProject, clips: [] }, { type: 'add-clip', clipId: 'clip', title: '', segments }),
  );
  const unfollow = followClip(editor, head);
  for (const [at, segmentId, seconds] of [
    [10.5, 'last', 10],
    [5, 'copy', 4],
    [7.9, 'first', 4],
    [1, 'later', 0],
  ] as const) {
    head.seek(at);
    editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId });
    expect([segmentId, head.get().seconds]).toEqual([segmentId, seconds]);
  }
  unfollow();
});

test('playing shows the film’s cards, but a jump to another moment leaves them out', () => {
  const head = createPlayhead();
  head.settle(10, 0);
  head.setCards(['cover', 'ending']);
  const now = () => {
    const { card, playing, seconds } = head.get();
    return [card, playing, seconds];
  };
  head.play();
  expect(now()).toEqual(['cover', false, 0]);
  head.passCard();
  expect(now()).toEqual([null, true, 0]);
  head.reached(10);
  head.finish();
  expect(now()).toEqual(['ending', false, 10]);
  head.passCard();
  expect(now()).toEqual([null, false, 10]);

  head.toggle();
  expect(now()).toEqual(['cover', false, 0]);
  head.seek(4);
  expect(now()).toEqual([null, true, 4]);
  head.toggle();
  head.play();
  expect(now()).toEqual([null, true, 4]);
  head.seek(0);
  head.pause();
  head.toggle();
  head.toggle();
  expect(now()).toEqual([null, false, 0]);
});
