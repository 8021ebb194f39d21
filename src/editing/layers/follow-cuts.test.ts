import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { followCuts } from './follow-cuts.ts';

const clipId = 'clip';
/** Spans of the whole clip, of its two cuts, and of two moments in the second cut. */
const SPANS = { whole: [0, 10], a: [0, 5], b: [5, 10], one: [6, 8], late: [8, 9] } as const;
const hook: EditCommand[] = [
  { type: 'add-segment', clipId, segmentId: 'hook', sourceStart: 6, sourceEnd: 8, like: 'b' },
  { type: 'set-cold-open', clipId, segmentId: 'hook', teaser: true },
];
const cut = (fromSourceSeconds: number, toSourceSeconds: number, segmentId = 'a'): EditCommand => ({
  type: 'delete-word-range',
  clipId,
  segmentId,
  fromSourceSeconds,
  toSourceSeconds,
  newSegmentId: `${segmentId}2`,
});
const trim = (sourceStart: number, sourceEnd: number, segmentId = 'a'): EditCommand => ({
  type: 'trim-segment',
  clipId,
  segmentId,
  sourceStart,
  sourceEnd,
});

function open() {
  const editor = createEditor(() => 0);
  editor.follow(followCuts);
  editor.open(
    edited(
      sampleProject,
      ...Object.entries(SPANS).map(([id, [from, to]]): EditCommand => {
        return { type: 'add-layer', clipId, layer: { id, kind: 'text', text: id, from, to, x: 0, y: 0 } };
      }),
      { type: 'set-design', clipId, design: { narration: { path: '/n.mp3', from: 6, volume: 1 } } },
    ),
  );
  const spans = () => {
    const { layers = [], narration } = editor.get().clip!.design;
    return {
      ...Object.fromEntries(layers.map(({ id, from, to }) => [id, [from, to]])),
      voice: narration?.from,
    };
  };
  return { editor, spans };
}

test.each<[string, EditCommand[], object]>([
  ['a pause goes', [cut(2, 3)], { whole: [0, 9], a: [0, 4], b: [4, 9], one: [5, 7], voice: 5 }],
  ['pauses go at once', [cut(6, 7, 'b'), cut(7.8, 8.2, 'b2')], { b: [5, 8.6], late: [6.8, 7.6] }],
  ['the start goes', [trim(2, 5)], { whole: [0, 8], a: [0, 3], b: [3, 8], one: [4, 6], voice: 4 }],
  ['little of a cut stays', [trim(0, 1)], { whole: [0, 6], a: [0, 1], b: [1, 6], one: [2, 4], voice: 2 }],
  ['the end goes', [trim(5, 7, 'b')], { whole: [0, 7], a: [0, 5], b: [5, 7], one: [6, 7], voice: 6 }],
  ['a scene goes from the end', [trim(5, 5.5, 'b')], { whole: [0, 5.5], one: [6, 8], voice: 6 }],
  ['a cut gets longer', [trim(5, 12, 'b')], { whole: [0, 12], a: [0, 5], b: [5, 12], one: [6, 8], voice: 6 }],
  ['a cut goes', [{ type: 'remove-segment', clipId, segmentId: 'a' }], { b: [0, 5], one: [1, 3], voice: 1 }],
  [
    'a cut moves',
    [{ type: 'move-segment', clipId, segmentId: 'b', toIndex: 0 }],
    { whole: [0, 10], a: [5, 10], b: [0, 5], one: [1, 3], voice: 1 },
  ],
  [
    'a cut plays faster',
    [{ type: 'set-segment-speed', clipId, segmentId: 'a', speed: 2 }],
    { whole: [0, 7.5], a: [0, 2.5], b: [2.5, 7.5], one: [3.5, 5.5], voice: 3.5 },
  ],
  ['a hook comes', hook, { whole: [0, 12], a: [2, 7], b: [7, 12], one: [8, 10], voice: 8 }],
])('elements and narration stay on their scenes when %s', (_, commands, after) => {
  const { editor, spans } = open();
  editor.dispatchAll(commands);
  expect(spans()).toMatchObject(after);
  editor.undo();
  expect(spans()).toEqual({ ...SPANS, voice: 6 });
});

test('elements come back with what was taken from their scene, until the user times them', () => {
  const { editor, spans } = open();
  for (const each of [trim(5, 6.5, 'b'), trim(5, 7.5, 'b'), trim(5, 10, 'b')]) editor.dispatch(each);
  expect(spans()).toEqual({ ...SPANS, voice: 6 });
  editor.dispatch(trim(5, 7, 'b'));
  editor.dispatch({ type: 'update-layer', clipId, layerId: 'one', patch: { from: 5.5, to: 6.5 } });
  editor.dispatch(trim(5, 10, 'b'));
  expect(spans()).toMatchObject({ one: [5.5, 6.5] });
});

test('elements stay on their scenes when a part of a split cut goes', () => {
  const { editor, spans } = open();
  const split = { type: 'split-segment', clipId, segmentId: 'b', atSourceSeconds: 5.5, newSegmentId: 'b2' };
  for (const each of [split, { type: 'remove-segment', clipId, segmentId: 'b' }])
    editor.dispatch(each as EditCommand);
  expect(spans()).toMatchObject({ whole: [0, 9.5], b: [5, 9.5], one: [5.5, 7.5], voice: 5.5 });
});

test('a hook that is taken out again and a drag that comes back leave them where they were', () => {
  const { editor, spans } = open();
  editor.dispatchAll(hook);
  editor.dispatch({ type: 'remove-segment', clipId, segmentId: 'hook' });
  expect(spans()).toEqual({ ...SPANS, voice: 6 });
  for (const end of [6, 9, 10])
    editor.dispatchCoalesced(trim(5, end, 'b'), 'drag', { goesOn: end > 6, isWhole: true });
  expect(spans()).toEqual({ ...SPANS, voice: 6 });
});
