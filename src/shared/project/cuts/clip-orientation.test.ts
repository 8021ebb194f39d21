import { expect, test } from 'vitest';
import { edited, sampleProject } from '../../testing/sample-project.ts';
import type { Clip } from '../project-types.ts';

const clipId = 'clip';
const panned = edited(sampleProject, {
  type: 'set-design',
  clipId,
  design: { videoZoom: 1.5, videoAlignX: 30, dualFrame: undefined },
});
const clipOf = (project: typeof sampleProject) => project.clips[0] as Clip;

test('turning a clip all the way round brings back the very same look', () => {
  const turned = edited(panned, { type: 'set-rotate', clipId, rotate: 90 });
  expect(clipOf(turned).design).toMatchObject({ rotate: 90, videoAlignY: 30 });
  expect(clipOf(turned).design).not.toHaveProperty('videoAlignX');
  expect(edited(turned, { type: 'set-rotate', clipId, rotate: 0 })).toEqual(panned);
});

test('a mirrored cut goes on showing the side that it showed', () => {
  const one = edited(panned, { type: 'set-mirror', clipId, segmentId: 'a', mirror: true });
  expect(clipOf(one).segments[0]).toMatchObject({ mirror: true, frame: { zoom: 1.5, alignX: 70 } });
  expect(clipOf(one).segments[1]).toBe(clipOf(panned).segments[1]);

  const whole = edited(one, { type: 'set-mirror', clipId, mirror: true });
  expect(clipOf(whole).design).toMatchObject({ mirror: true, videoAlignX: 70 });
  expect(clipOf(whole).segments[0]).toMatchObject({ frame: { alignX: 70 } });
  expect(clipOf(whole).segments[0]).not.toHaveProperty('mirror');
  expect(edited(whole, { type: 'set-mirror', clipId, mirror: true })).toBe(whole);
});
