import { expect, test } from 'vitest';
import { createCaptionExportOffset, createSecondsAroundBody } from './export-offset.ts';

const services: Parameters<typeof createCaptionExportOffset>[0] = {
  pickAttachedVideo: (video) => video?.path ?? null,
  probeMediaPath: async (path) => {
    if (path === 'broken.mp4') throw new Error('unreadable');
    return { durationSeconds: 25, width: 1080, height: 1920, codec: 'h264', hasAudio: true };
  },
  attachedVideoSeconds: (media) => Math.min(10, media?.durationSeconds ?? 0),
  pickedThumbnail: ({ thumbnailAt }) =>
    thumbnailAt === undefined ? null : { kind: 'scene', at: thumbnailAt },
  resolveIntroCover: ({ introCover }) => ({ introCoverEnabled: introCover === true }),
};
const offset = createCaptionExportOffset(services);

test('exported captions are late by what the finished file puts before the body', async () => {
  expect(await offset({})).toBe(0);
  expect(await offset({ introCover: true })).toBe(1.2);
  const all = { introCover: true, thumbnailAt: 0, introVideo: { path: 'intro.mp4' } };
  expect(await offset(all)).toBeCloseTo(11.2 + 1 / 30, 9);
  expect(await offset({ introVideo: { path: 'broken.mp4' } })).toBe(0);
});

test('the finished file is longer than the clip by its cards and attached videos', async () => {
  const around = createSecondsAroundBody(services);
  expect(await around({})).toBe(0);
  const ending = { mode: 'brand-info', message: '고마워요' } as const;
  expect(await around({ introCover: true, ending })).toBe(3);
  expect(await around({ introCover: true, ending, endingVideo: { path: 'end.mp4' } })).toBe(13);
});
