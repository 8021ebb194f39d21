import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload, SegmentAngle } from '#shared/render/render-payload.ts';
import { createRenderPlanner, type RenderPlanOptions, type RenderPlanServices } from './render-plan.ts';
import { PLAIN_PLAN } from './testing/plain-services.ts';

const SILENCE = [{ startSeconds: 9, endSeconds: 10.5 }];
const base: RenderPlanServices = {
  ...PLAIN_PLAN,
  sourceMediaInfo: async (path) =>
    path ? { durationSeconds: 100, width: 1920, height: 1080, codec: 'h264', hasAudio: true } : null,
  ensureSilenceMap: async (path) => (path ? SILENCE : []),
};
const cut = (sourceStartSeconds: number, sourceEndSeconds: number, more = {}) => ({
  sourceStartSeconds,
  sourceEndSeconds,
  ...more,
});
const payload = (
  more: Partial<RenderPayload> = {},
  segments = [cut(10, 30), cut(40, 60)],
): RenderPayload => ({
  videoPath: '/talk.mp4',
  candidate: { segments },
  ...more,
});
const plan = (sent: RenderPayload, options?: RenderPlanOptions, services: Partial<RenderPlanServices> = {}) =>
  createRenderPlanner({ ...base, ...services })(sent, options);

test('a bare payload gives the defaults, and no trace of what it does not use', async () => {
  const made = await plan(
    payload({}, [cut(10, 30, { captions: [{ startSeconds: 1, endSeconds: 3, text: '말' }] })]),
  );
  expect(made).toMatchObject({
    durationSeconds: 20,
    playbackSpeed: 1,
    aspect: '9:16',
    renderSize: { width: 1080, height: 1920 },
    fadeOutEnabled: true,
    voiceEnhancement: 'standard',
    introCoverEnabled: false,
    squareRoom: false,
    titlePayload: null,
    endingPayload: null,
    layers: null,
    narration: null,
    backgroundImage: null,
    musicRemovalWarning: null,
    backgroundWarning: null,
    layerWarnings: [],
    sfx: [],
    // Pauses aren't removed, but the captions still need to know them.
    silenceMap: [],
    measuredSilenceMap: SILENCE,
  });
  expect(made.segments[0]?.startSeconds).toBe(10);
  expect(made.renderCandidate.speechGaps).toHaveLength(1);
  expect('brandCaptionFamily' in made).toBe(false);

  const nothing = await plan({ removeMusic: true });
  expect(nothing).toMatchObject({ videoPath: '', sourceMediaInfo: null, measuredSilenceMap: [] });
  expect(nothing.musicRemovalWarning).toBe('music-removal-missing');
});

test('tells the shape of the source as the clip shows it, or of a higher second camera, and nothing when it is unknown', async () => {
  const sent = payload({ sourceCrop: { x: 0.25, y: 0, w: 0.5, h: 1 }, rotate: 90 });
  expect((await plan(sent, {}, { placeSourceAspect: async () => 4 })).sourceAspect).toBe(0.5);
  expect(await plan(sent)).not.toHaveProperty('sourceAspect');
  const cameras = payload({}, [cut(10, 30), cut(40, 60, { angle: { path: '/side.mp4', offset: 0 } })]);
  const angleFile = (angle: unknown) => angle as SegmentAngle;
  const placeSourceAspect = async (path: unknown) => (path === '/side.mp4' ? 1 : 2);
  expect((await plan(cameras, {}, { angleFile, placeSourceAspect })).sourceAspect).toBe(1);
});

const PREVIEW = { width: 270, height: 480 };
test.each([
  [{}, undefined, 1080, 1920],
  [{ renderQuality: 'hd' }, undefined, 720, 1280],
  [{ renderQuality: 'hd' }, { width: 360, height: 640 }, 360, 640],
  [{}, { width: 720, height: 1280 }, 1080, 1920],
  [{}, PREVIEW, 270, 480],
  [{ aspect: '16:9' }, PREVIEW, 480, 270],
  [{ aspect: '16:9', renderQuality: 'hd' }, { width: 720, height: 1280 }, 1280, 720],
  [{ aspect: '2:1' }, undefined, 1080, 1920],
])('%j asked for as %j is rendered at %i × %i', async (look, renderSize, width, height) => {
  const { renderSize: size } = await plan(payload(readPayload(look)), { renderSize });
  expect(size).toEqual({ width, height });
});

test('every later step counts on the cuts as they are played', async () => {
  const segments = [
    cut(10, 30, { id: 'a', speed: 2 }),
    cut(40, 60, { id: 'b', layout: 'bottom-info', transitionIn: 'fade', transitionSound: 'pop' }),
    cut(70, 80, { id: 'c', layout: 'bottom-info' }),
  ];
  const sent = payload({ speed: 1.25, layout: 'square-title', sfx: [{ sound: 'ding', at: 14 }] }, segments);
  const made = await plan(sent);
  expect(made.segments.map(({ durationSeconds }) => durationSeconds)).toEqual([12.5, 20, 10]);
  expect(made.segments.some((segment) => 'layout' in segment)).toBe(false);
  expect(made.segmentLayoutWarnings).toEqual(['segment-layout-unavailable']);
  expect(made.sfx.map(({ sound, atSeconds }) => [sound, atSeconds])).toEqual([
    ['ding', 2],
    ['pop', 10],
  ]);
  const preview = await plan(sent, { preview: true, maxBodySeconds: 28 });
  expect(preview.segments.map(({ endSeconds }) => endSeconds)).toEqual([30, 48]);
  // Only previews are shortened.
  expect((await plan(sent, { maxBodySeconds: 28 })).segments).toHaveLength(3);
});

test('uses the services it has, and tells what they could not give', async () => {
  const layer = (path: string, from = 0): Layer => ({
    id: path,
    kind: 'image',
    path,
    from,
    to: 99,
    x: 0,
    y: 0,
    w: 1,
  });
  const services: Partial<RenderPlanServices> = {
    plates: {
      findVoiceOnlyFor: async () => '/plate.mp4',
      findMusicLevelFor: async (_path, level) => (level === 0.5 ? '/half.mp4' : null),
    },
    isAllowedLayerPath: () => true,
    canDrawLayerFile: async ({ path }) => path !== '/broken.png',
    narration: {
      ensureNarrationFile: async (path) => (path === '/gone.m4a' ? 'gone' : 'ok'),
      isNarrationPathAllowed: (path): path is string => path === '/n.m4a',
    },
    backgrounds: { ...PLAIN_PLAN.backgrounds, isAllowed: (path) => path !== '/x.png' },
  };
  const made = await plan(
    payload({
      removeMusic: true,
      musicLevel: 0.3,
      backgroundImage: { path: '/x.png' },
      layers: [layer('/broken.png'), layer('/a.png'), layer('/too-late.png', 50)],
    }),
    {},
    services,
  );
  expect(made).toMatchObject({ videoPath: '/plate.mp4', musicRemovalWarning: null, narration: null });
  expect([made.backgroundWarning, made.layerWarnings]).toEqual([
    'background-unavailable',
    ['layer-unavailable'],
  ]);
  expect(made.layers).toMatchObject([{ id: '/a.png', to: 40 }]);
  const damaged = await plan(
    payload({
      backgroundImage: { path: '/broken.png' },
      brandOverlay: { brandName: '바다', markPath: '/broken.png' },
      candidate: { segments: [cut(10, 30, { angle: { path: '/gone.mp4', offset: 0 } })] },
    }),
    {},
    services,
  );
  expect(damaged).toMatchObject({
    backgroundImage: null,
    backgroundWarning: 'background-unavailable',
    brandOverlay: { markPath: null },
    angleWarning: 'angle-unavailable',
  });

  const half = await plan(payload({ musicLevel: 0.3 }), {}, services);
  expect([half.videoPath, half.musicRemovalWarning]).toEqual(['/talk.mp4', 'music-removal-missing']);
  const spoken = { path: '/n.m4a', volume: 1 } as RenderPayload['narration'];
  expect((await plan(payload({ narration: spoken }), {}, services)).narration?.path).toBe('/n.m4a');
  const silent = await plan(payload({ narration: { ...spoken!, path: '/gone.m4a' } }), {}, services);
  expect(silent).toMatchObject({ narration: null, isNarrationGone: true });
});
