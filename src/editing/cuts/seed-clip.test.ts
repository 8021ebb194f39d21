import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { seedEmptyClip } from './seed-clip.ts';

test('only a clip without cuts gets one, from the first word to where the source ends', () => {
  const transcript = {
    ...sampleProject.transcript!,
    words: [{ index: 0, text: '끝', start: 19.8, end: 20, p: 1 }],
    sentences: [],
  };
  const project = { ...edited(sampleProject, { type: 'add-clip', clipId: 'empty', title: '' }), transcript };
  expect(seedEmptyClip(project, 'clip')).toBe(project);
  expect(seedEmptyClip(project, 'empty').clips[1]!.segments).toMatchObject([
    { sourceStart: 19.5, sourceEnd: 20 },
  ]);
});
