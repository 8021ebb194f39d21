import { expect, test } from 'vitest';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { addCutCommands, type CutPlace, freePartAround, sentenceRangeAt } from './cut-places.ts';
import {
  moveDissolveFallsBack,
  previewShot,
  transitionAt,
  transitionCuts,
  transitionPair,
  transitionSeconds,
} from './cut-transitions.ts';

const clip = sampleProject.clips[0]!;
const at = { clipId: 'clip' };
const ids = () => {
  let last = 0;
  return () => `new-${++last}`;
};

test('a stretch of the source goes where it is put, also into the middle of a cut', () => {
  const add = (place: CutPlace, start = 12, end = 14) => {
    const made = addCutCommands(clip, { start, end }, place, ids()).reduce(applyCommand, sampleProject);
    return made.clips[0]!.segments.map((cut) => [
      cut.sourceStart,
      cut.sourceEnd,
      ...(cut.repeat ? ['again'] : []),
    ]);
  };
  expect(add({ kind: 'end' })).toEqual([
    [0, 5],
    [5, 10],
    [12, 14],
  ]);
  expect(add({ kind: 'at', segmentId: 'a', atSeconds: 2 })).toEqual([
    [0, 2],
    [12, 14],
    [2, 5],
    [5, 10],
  ]);
  expect(add({ kind: 'at', segmentId: 'a', atSeconds: 4.8 })).toEqual([
    [0, 5],
    [12, 14],
    [5, 10],
  ]);
  expect(add({ kind: 'after', segmentId: 'b' }, 9, 12)).toEqual([
    [0, 5],
    [5, 10],
    [9, 12, 'again'],
  ]);
  expect(add({ kind: 'end' }, 12, 12.3)).toHaveLength(2);
});

test('a new cut takes what is said around a moment and not yet in the clip', () => {
  const sentences = [
    { start: 8, end: 12 },
    { start: 14, end: 16 },
  ];
  expect(sentenceRangeAt(12.3, sentences, 20)).toEqual({ start: 8, end: 16, flag: 12.3 });
  expect(sentenceRangeAt(9, sentences, 20)).toEqual({ start: 8, end: 12, flag: 9 });
  expect(sentenceRangeAt(13.8, sentences, 20)).toEqual({ start: 13.8, end: 16, flag: 13.8 });
  expect(freePartAround(clip, { start: 8, end: 12, flag: 9 })).toEqual({ start: 10, end: 12, flag: 9 });
  expect(freePartAround(clip, { start: 1, end: 9 })).toBeNull();
});

test('transitions are as long on the stage as in the film', () => {
  const project = edited(
    sampleProject,
    { type: 'set-segment-transition', ...at, segmentId: 'b', transition: 'fade' },
    { type: 'set-design', ...at, design: { speed: 2 } },
  );
  const cuts = transitionCuts(project.clips[0]!);
  expect(transitionAt(cuts, 1, 5, 2)).toEqual({ kind: 'fade', amount: 1 });
  expect(transitionAt(cuts, 0, 4.85, 2)?.amount).toBeCloseTo(0.5);
  expect([transitionAt(cuts, 1, 5.3, 2), transitionAt(cuts, 0, 0, 2)]).toEqual([null, null]);
  const short = { id: 'c', sourceStart: 0, sourceEnd: 0.6, transitionIn: 'dissolve' as const };
  expect(transitionSeconds({ ...short, transitionLength: 'long' })).toBeCloseTo(0.27);
});

test('a moving dissolve needs more of the source behind the cut before', () => {
  const moving = edited(sampleProject, {
    type: 'set-segment-transition',
    ...at,
    segmentId: 'b',
    transition: 'move-dissolve',
  });
  const falls = (project = moving, length = 20) => moveDissolveFallsBack(project.clips[0]!, length, 'b');
  expect([falls(), falls(moving, 5.2), falls(sampleProject, 5.2)]).toEqual([false, true, false]);
  expect(falls(edited(moving, { type: 'set-segment-speed', ...at, segmentId: 'a', speed: 1.5 }))).toBe(true);

  const pair = transitionPair(transitionCuts(moving.clips[0]!), 1, 'move-dissolve', 'short', 20)!;
  const shot = previewShot(pair, 1, 5);
  expect(shot.frames.map(({ source }) => source)).toEqual([4.6, 4.76, 4.92, 5.08, 5.24]);
  expect(shot.frames[3]!.transition?.amount).toBeCloseTo(2 / 3);
  expect(shot.tails).toEqual([null, null, null, 5.1, 5.24]);
  const alone = transitionPair([{ id: 'a', sourceStart: 0, sourceEnd: 4 }], 1, 'flash')!;
  expect([alone.before.sourceEnd, alone.after.sourceStart, previewShot(alone).held]).toEqual([2, 2, null]);
});
