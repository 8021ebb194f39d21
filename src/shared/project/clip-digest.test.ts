import { expect, test } from 'vitest';
import { edited, sampleProject } from '../testing/sample-project.ts';
import { clipState, isOutdated } from './clip-digest.ts';
import type { EditCommand } from './edit-commands.ts';

const clipId = 'clip';
const titled = edited(sampleProject, {
  type: 'set-title',
  clipId,
  title: { line1: '5만 원', mode: 'fixed', positionPreset: 'bottom-info' },
});
// The application finds the title's place.
const made = { ...titled, clips: titled.clips.map((clip) => ({ ...clip, autoTitle: {} })) };
const film = { template: 'summary', ai: false };
const card = { start: 0, end: 5, pick: 'card', word: '오늘은 바다에 왔어요 정말 좋네요' };
const square: EditCommand = { type: 'set-design', clipId, design: { aspect: '1:1' } };
const found = { positionPreset: 'title-middle-caption-bottom', offsetY: 15 } as const;

test.each<[string, boolean, EditCommand[]]>([
  ['has another name', false, [{ type: 'rename-clip', clipId, title: '여름' }]],
  [
    'has its title where it was found to cover less',
    false,
    [{ type: 'set-auto-title', clipId, spot: found }],
  ],
  [
    'has a caption that its card was found to say',
    false,
    [{ type: 'set-source', source: { ...sampleProject.source!, scratch: { ...film, scenes: [card] } } }],
  ],
  [
    'has a thumbnail',
    false,
    [{ type: 'set-thumbnail', clipId, enabled: true, imagePath: '/library/sea.png' }],
  ],
  ['is shown in another shape', false, [square]],
  [
    'has larger captions in another shape',
    false,
    [square, { type: 'set-design', clipId, design: { captionScale: 2 } }],
  ],
  ['has larger captions', true, [{ type: 'set-design', clipId, design: { captionScale: 2 } }]],
  ['names another price', true, [{ type: 'set-title', clipId, title: { line1: '3만 원' } }]],
  [
    'names another price in another shape',
    true,
    [square, { type: 'set-title', clipId, title: { line1: '3만 원' } }],
  ],
  ['is shorter in another shape', true, [square, { type: 'remove-segment', clipId, segmentId: 'b' }]],
])('a film is from before a correction if its clip %s: %s', (_, expected, edits) => {
  const now = edited(made, ...edits);
  expect(now).not.toBe(made);
  expect(isOutdated(clipState(made, clipId), clipState(now, clipId))).toBe(expected);
});
