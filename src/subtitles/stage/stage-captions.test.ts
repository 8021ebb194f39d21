import { expect, test } from 'vitest';
import { createRenderPlanner } from '#render/render-plan.ts';
import { PLAIN_PLAN } from '#render/testing/plain-services.ts';
import { plainStage } from '#render/testing/plain-stage.ts';
import type { BlendMode } from '#shared/project/layers/blend-modes.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { UNMEASURED } from '../testing/built-document.ts';
import { createCaptionRows } from './caption-rows.ts';
import { createStageCaptions, type StageServices } from './stage-captions.ts';

const createShortsRenderPlan = createRenderPlanner({ ...PLAIN_PLAN, isAllowedLayerPath: () => false });
const services = (): StageServices => ({ ...plainStage(UNMEASURED), createShortsRenderPlan });
const clip = (text: string, more: Partial<RenderPayload> = {}): RenderPayload => ({
  videoPath: '/talk.mp4',
  candidate: {
    id: 'c',
    segments: [
      {
        sourceStartSeconds: 10,
        sourceEndSeconds: 20,
        captions: [{ startSeconds: 2, endSeconds: 6, text, hidden: text === '' }],
      },
    ],
  },
  ...more,
});

test('the stage gets documents, places and times', async () => {
  const stage = await createStageCaptions(services())(clip('안녕하세요', { speed: 2 }));
  expect(stage).toMatchObject({
    playbackSpeed: 2,
    durationSeconds: 10,
    requested: { clipId: 'c', seconds: 10 },
    playRes: { x: 1080, y: 1920 },
    brandMark: null,
    layerRects: {},
    warnings: [],
    timeMap: { spans: [{ sourceStart: 10, outputStart: 0 }] },
    textRects: { title: null, captions: [{ start: 2 }] },
  });
  expect(await createStageCaptions(services())(clip(''))).toMatchObject({ assText: null, textRects: null });
});

test('blended layers come in their order, a mark with a place for each layout that has one', async () => {
  const place = { from: 1, to: 30, x: 0, y: 0 };
  const layers: Layer[] = [
    ...['screen', 'odd', 'multiply', 'screen'].map(
      (blend): Layer => ({ ...place, id: blend, kind: 'effect', effect: 'flash', blend: blend as BlendMode }),
    ),
    { ...place, id: 'words', kind: 'text', text: '가나다' },
    { ...place, id: 'gone', kind: 'image', path: '/gone.png', w: 1 },
  ];
  const stage = await createStageCaptions({
    ...services(),
    async createShortsRenderPlan(payload, options) {
      const overlay: RenderPlan['brandOverlay'] = {
        markPath: '/m.png',
        brandName: '',
        placement: 'auto',
        size: 'normal',
        template: null,
      };
      return { ...(await createShortsRenderPlan(payload, options)), brandOverlay: overlay };
    },
    brandMark: {
      brandMarkLayout: (layout) => ({ markSize: 60, mark: layout === 'bottom-info' ? null : { x: 1, y: 2 } }),
    },
  })(clip('말', { layers }));
  expect(stage.blendTracks?.map(({ mode }) => mode)).toEqual(['screen', 'multiply']);
  expect(stage.layerRects).toEqual({ words: { offsetX: -0.0037, offsetY: -0.0021, w: 0.1274, h: 0.0292 } });
  expect(stage).toMatchObject({
    layers: Array(5).fill({ from: 1, to: 10 }),
    warnings: ['layer-unavailable'],
  });
  expect(stage.brandMark?.url).toBe('qx-media://local/%2Fm.png');
  expect(stage.brandMark?.places['square-title']).toEqual({ x: 1, y: 2, size: 60 });
  expect(Object.keys(stage.brandMark?.places ?? {})).toHaveLength(4);
});

test('rows tell when a caption is heard, and where its line holds it', async () => {
  const rowsOf = createCaptionRows(services());
  const { rows, ...clock } = await rowsOf(clip('안녕하세요', { speed: 2, fillCaptionGaps: true }));
  expect(clock).toEqual({ playbackSpeed: 2, durationSeconds: 5 });
  expect(rows).toMatchObject([{ startSeconds: 1, fromSeconds: 0, toSeconds: 4, tailSeconds: 0.4 }]);
  expect(await rowsOf(clip('', { speed: 2 }))).toEqual({ rows: [], playbackSpeed: 2, durationSeconds: 10 });
});

test('a short caption comes on the film when the rows say so', async () => {
  const lines = [
    { startSeconds: 2, endSeconds: 2.2, text: '네.' },
    { startSeconds: 2.6, endSeconds: 4, text: '그래요' },
  ];
  const segments = [{ sourceStartSeconds: 10, sourceEndSeconds: 20, captions: lines }];
  const payload = clip('', { candidate: { segments } });
  const { textRects } = await createStageCaptions(services())(payload);
  const { rows } = await createCaptionRows(services())(payload);
  expect(rows.map((row) => row.startSeconds)).toEqual(textRects?.captions.map(({ start }) => start));
});
