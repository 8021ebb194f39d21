import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { commandsThatFit, elementsNow } from './unchanged-since.ts';

const clipId = 'clip';
const [first, second] = sampleProject.clips[0]!.segments.flatMap(({ captions }) => captions);
const translated = (...captionIds: string[]): EditCommand => ({
  type: 'set-caption-translations',
  clipId,
  entries: captionIds.map((captionId) => ({ captionId, language: 'en', text: 'sea' })),
});
const volume: EditCommand = { type: 'set-design', clipId, design: { speed: 1.5 } };

test('only what nobody has touched since is changed, however the rest was edited', () => {
  const late = [translated(first!.captionId), translated(second!.captionId), volume];
  const now = edited(
    sampleProject,
    { type: 'edit-caption-text', clipId, captionId: first!.captionId, text: '다른 말' },
    { type: 'rename-clip', clipId, title: '바다' },
  );
  expect(commandsThatFit(late, sampleProject, now)).toEqual(late.slice(1));
  const both = translated(first!.captionId, second!.captionId);
  expect(commandsThatFit([both], sampleProject, now)).toEqual([late[1]]);
  expect(commandsThatFit(late, sampleProject, structuredClone(sampleProject))).toEqual(late);
  const { captionId } = second!;
  const hidden: EditCommand = { type: 'set-caption-hidden', clipId, captionId, hidden: true };
  const translatedNow = edited(sampleProject, translated(captionId));
  expect(commandsThatFit([hidden], sampleProject, translatedNow)).toEqual([hidden]);
  const removed = edited(sampleProject, { type: 'remove-clip', clipId });
  expect(commandsThatFit(late, sampleProject, removed)).toEqual([]);
});

test('a command that relies on a refused one is refused, too', () => {
  const { id, sourceStart, sourceEnd } = sampleProject.clips[0]!.segments[0]!;
  const middle = ((sourceStart + sourceEnd) / 2) as typeof sourceStart;
  const late: EditCommand[] = [
    { type: 'split-segment', clipId, segmentId: id, atSourceSeconds: middle, newSegmentId: 'late' },
    { type: 'set-segment-speed', clipId, segmentId: 'late', speed: 2 },
    volume,
  ];
  const now = edited(sampleProject, {
    type: 'trim-segment',
    clipId,
    segmentId: id,
    sourceStart,
    sourceEnd: middle,
  });
  expect(commandsThatFit(late, sampleProject, now)).toEqual([volume]);
});

test('an element that was chosen for a scene comes to where that scene is now, or nowhere', () => {
  const [clip] = sampleProject.clips;
  const [cut, next] = clip!.segments;
  const at = cut!.sourceEnd - cut!.sourceStart;
  const photo = {
    id: 'photo',
    kind: 'image',
    path: '/sea.jpg',
    from: at + 1,
    to: at + 2,
    x: 0,
    y: 0,
    w: 1,
  } as const;
  const recut = edited(sampleProject, { type: 'remove-segment', clipId, segmentId: cut!.id }).clips[0]!;
  expect(elementsNow([photo], clip!, recut)).toMatchObject([{ from: 1, to: 2 }]);
  const gone = edited(sampleProject, { type: 'remove-segment', clipId, segmentId: next!.id }).clips[0]!;
  expect(elementsNow([photo], clip!, gone)).toEqual([]);
});
