import { expect, test } from 'vitest';
import { createCaptionExportOffset } from './export-offset.ts';

const offset = createCaptionExportOffset({
  pickAttachedVideo: (video) => video?.path ?? null,
  probeMediaPath: async (path) => {
    if (path === 'broken.mp4') throw new Error('unreadable');
    return { durationSeconds: 25, width: 1080, height: 1920, codec: 'h264', hasAudio: true };
  },
  attachedVideoSeconds: (media) => Math.min(10, media?.durationSeconds ?? 0),
  pickedThumbnail: ({ thumbnailAt }) =>
    thumbnailAt === undefined ? null : { kind: 'scene', at: thumbnailAt },
  resolveIntroCover: ({ introCover }) => ({ introCoverEnabled: introCover === true }),
});

test('exported captions are late by what the finished file puts before the body', async () => {
  expect(await offset({})).toBe(0);
  expect(await offset({ introCover: true })).toBe(1.2);
  const all = { introCover: true, thumbnailAt: 0, introVideo: { path: 'intro.mp4' } };
  expect(await offset(all)).toBeCloseTo(11.2 + 1 / 30, 9);
  expect(await offset({ introVideo: { path: 'broken.mp4' } })).toBe(0);
});
