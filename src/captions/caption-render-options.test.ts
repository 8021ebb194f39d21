import { expect, test } from 'vitest';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import {
  buildCaptionRenderOptions,
  buildFinalCaptionExtras,
  captionOptionsIn,
} from './caption-render-options.ts';

test('what the page did not choose leaves no trace', () => {
  expect(buildCaptionRenderOptions({})).toStrictEqual({ translationsById: {} });
});

test('a turned source is as wide as it is shown', () => {
  const aspect = (rotate: 90 | 180 | 270, sourceAspectRatio: number) =>
    buildCaptionRenderOptions({ rotate, sourceAspectRatio }).sourceAspectRatio;
  expect([aspect(90, 2), aspect(270, 0.5), aspect(180, 2), aspect(90, 0)]).toEqual([0.5, 2, 2, 0]);
});

test('translations are found by caption id; the later of two wins and blank ones are none', () => {
  const caption = (id: unknown, text: unknown) => ({ id, translation: { language: 'en', text } });
  const segments = [
    { captions: [caption(7, 'first'), caption(null, 'lost'), caption('b', '   '), { id: 'c' }] },
    { captions: [caption('7', ' second ')] },
    null,
  ];
  const { translationsById } = buildCaptionRenderOptions(readPayload({ candidate: { segments } }));
  expect(translationsById).toEqual({ 7: { language: 'en', text: ' second ' } });
});

test('the film gets the plan decisions, cut ends for holds, and those for gaps only when gaps are filled', () => {
  const plan = {
    titlePayload: null,
    brandOverlay: null,
    playRes: { x: 1080, y: 1920 },
    layers: null,
    squareRoom: false,
    segments: [{ durationSeconds: 2 }, { durationSeconds: 3 }] as PlanSegment[],
  } satisfies Partial<RenderPlan>;
  const payload = { captionAnimation: 'box' } as const;
  const extra = { fontOverrideExtra: { captionAnimation: 'none' } } as const;
  const options = buildFinalCaptionExtras(payload, { ...plan, sourceAspect: 0.5 }, extra);
  expect(options).toMatchObject({ captionAnimation: 'none', cutBoundaries: [2, 5], segmentBoundaries: [] });
  expect(options.sourceAspectRatio).toBe(0.5);
  expect(options).not.toHaveProperty('squareRoom');
  const filled = buildFinalCaptionExtras({ fillCaptionGaps: true }, plan, { segments: [plan.segments[1]!] });
  expect(filled).toMatchObject({ cutBoundaries: [3], segmentBoundaries: [3] });
});

test('the bottom-info text has neither style nor box, but can still be switched off', () => {
  const settled = (layout: string, options: CaptionRenderOptions) => {
    const { captionStyle, captionBackground } = captionOptionsIn(layout, {
      captionBackground: 'card',
      ...options,
    });
    return [captionStyle, captionBackground];
  };
  expect(settled('bottom-info', { captionStyle: 'box' })).toEqual(['outline', 'none']);
  expect(settled('square-title', { captionStyle: 'box', textPositionPreset: 'bottom-info' })).toEqual([
    'outline',
    'none',
  ]);
  expect(settled('bottom-info', { captionStyle: 'none' })).toEqual(['none', 'none']);
  expect(settled('square-title', { captionStyle: 'box' })).toEqual(['box', 'card']);
});
