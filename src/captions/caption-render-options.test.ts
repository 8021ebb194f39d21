import { expect, test } from 'vitest';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import {
  buildCaptionRenderOptions,
  buildCaptionTranslationsById,
  buildFinalCaptionExtras,
  getCaptionEventOptions,
} from './caption-render-options.ts';

test('what the page did not choose leaves no trace, and flags are on only when they are true', () => {
  expect(buildCaptionRenderOptions(null)).toStrictEqual({
    captionBold: false,
    captionItalic: false,
    captionUnderline: false,
    captionWordTint: false,
    captionRtl: false,
    precisionWords: null,
    translationsById: {},
  });
  const loose = { captionBold: 'yes', precisionWords: {}, captionLineBalance: 'true', captionScale: 1.2 };
  const options = buildCaptionRenderOptions(loose as unknown as RenderPayload);
  expect(options).toMatchObject({ captionBold: false, precisionWords: null, captionScale: 1.2 });
  expect(options).not.toHaveProperty('captionLineBalance');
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
  expect(buildCaptionTranslationsById(segments)).toEqual({ 7: { language: 'en', text: ' second ' } });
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
  const extra = { fontOverrideExtra: { captionAnimation: 'none' } };
  const options = buildFinalCaptionExtras(payload, { ...plan, sourceAspect: 0.5 }, extra);
  expect(options).toMatchObject({ captionAnimation: 'none', cutBoundaries: [2, 5], segmentBoundaries: [] });
  expect(options.sourceAspectRatio).toBe(0.5);
  expect(options).not.toHaveProperty('squareRoom');
  const filled = buildFinalCaptionExtras({ fillCaptionGaps: true }, plan, { segments: [plan.segments[1]!] });
  expect(filled).toMatchObject({ cutBoundaries: [3], segmentBoundaries: [3] });
});

test('the bottom-info text has neither style nor box, but can still be switched off', () => {
  const settled = (layout: string, captionStyle: string, textPositionPreset?: string) => {
    const options = { captionStyle, captionBackground: 'card', textPositionPreset };
    const { captionStyleValue, captionBackgroundValue, eventOptions } = getCaptionEventOptions(
      layout,
      options,
    );
    expect(eventOptions).toMatchObject({
      captionStyle: captionStyleValue,
      captionBackground: captionBackgroundValue,
    });
    return [captionStyleValue, captionBackgroundValue];
  };
  expect(settled('bottom-info', 'box')).toEqual(['outline', 'none']);
  expect(settled('square-title', 'box', 'bottom-info')).toEqual(['outline', 'none']);
  expect(settled('bottom-info', 'none')).toEqual(['none', 'none']);
  expect(settled('square-title', 'box')).toEqual(['box', 'card']);
});
