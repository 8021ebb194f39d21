import { expect, it } from 'vitest';
import type { Clip } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { captionAddSpot, pendingCaptionBox } from './caption-spot.ts';

const clipOf = (...commands: Parameters<typeof edited>[1][]): Clip =>
  edited(sampleProject, ...commands).clips[0]!;

it('offers a caption only where none is shown and one has room', () => {
  const clip = clipOf();
  const [line, next] = clip.segments[0]!.captions;
  const hidden = clipOf({
    type: 'set-caption-hidden',
    clipId: 'clip',
    captionId: line!.captionId,
    hidden: true,
  });
  const silent = clipOf({ type: 'set-design', clipId: 'clip', design: { captionStyle: 'none' } });
  const gap = (line!.toSeconds + next!.fromSeconds) / 2;
  expect([
    captionAddSpot(clip, 0.5),
    captionAddSpot(hidden, 0.5),
    captionAddSpot(silent, 0.5),
    captionAddSpot(clip, gap),
    captionAddSpot(clip, 15),
  ]).toEqual([null, { block: 'hidden' }, null, { block: null }, null]);
});

it('shows typed lines where captions stand', () => {
  const playRes = { x: 1080, y: 1920 };
  expect(pendingCaptionBox({ x: 300, y: 1500, w: 480, h: 100 }, playRes)).toEqual({
    x: 54,
    w: 972,
    y: 1488,
    h: 154,
  });
  expect(pendingCaptionBox(null, playRes, 'title-top-caption-bottom')).toMatchObject({ y: 1382, h: 230 });
});
