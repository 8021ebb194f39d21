import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { headOnFrame } from './face-on-frame.ts';
import { faceLooks, knownHeads } from './known-faces.ts';

test('a head ends where a square view cuts it off', () => {
  const project = edited(
    { ...sampleProject, source: { ...sampleProject.source!, width: 1080, height: 1920 } },
    { type: 'set-design', clipId: 'clip', design: { layout: 'square-title' } },
  );
  const clip = project.clips[0]!;
  const face = { cx: 0.5, cy: 0.28, h: 0.2 };
  const { x, y, w, h } = headOnFrame(clip, clip.segments[0]!, face, project)!;
  expect(y).toBeCloseTo((1920 - 1080) / 2 / 1920, 2);
  expect([x + w / 2, y + h > 0.3, w > 0.2]).toEqual([expect.closeTo(0.5), true, true]);
});

test('texts keep off both people of a conversation', () => {
  const project = edited(sampleProject, { type: 'set-design', clipId: 'clip', design: { aspect: '16:9' } });
  const [one, other] = [0.3, 0.7].map((cx) => ({ cx, cy: 0.4, h: 0.2, aspect: 16 / 9 }));
  const of = `${project.source!.path}|0`;
  faceLooks.set({ looks: [{ of, start: 0, end: 5, face: one!, pair: [one!, other!] }] });
  const heads = knownHeads(project, project.clips[0]!);
  expect(heads.map(({ x, w }) => x + w / 2)).toEqual([expect.closeTo(0.3), expect.closeTo(0.7)]);
});
