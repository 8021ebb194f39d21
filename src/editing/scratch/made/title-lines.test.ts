import { expect, test } from 'vitest';
import { getCaptionLineMeasure } from '#captions/caption-lines.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import { buildRenderCandidate } from '#captions/segment-captions.ts';
import { drawnTitle } from '#render/title-payload.ts';
import { TITLE_DEFAULTS } from '#shared/project/looks/templates.ts';
import { captionHomeOf } from '#shared/project/looks/text-home.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { CAPTIONS_FROM } from '#shared/scratch/bake.ts';
import { buildAssDocument } from '#subtitles/document/ass-document.ts';
import { stageTextRects } from '#subtitles/stage/stage-text-rects.ts';
import { MEASURED } from '#subtitles/testing/built-document.ts';
import { SCRATCH_TEMPLATES } from '../ko-templates.ts';
import { titleLinesOf } from './title-lines.ts';

const LONGEST =
  '자취 십 년 차가 써 보고 사길 정말 잘했다고 생각하는 물건 다섯 가지를 가격과 함께 모두 알려 드릴게요, 끝까지 보세요';
/** Above this, platforms write their own words. */
const START = 0.08 * 1920;
/** Where pictures keep faces and cards begin, with the room that a line has below its letters. */
const END = 0.25 * 1920;

/** Measures letters as wide as those of Korean fonts. */
const SERVICES: typeof MEASURED = {
  ...MEASURED,
  fonts: {
    ...MEASURED.fonts,
    advancesOf: () =>
      Object.assign((text: string) => 0.9 * getCaptionLineMeasure(text), { covers: () => true }),
  },
};

test.each(SCRATCH_TEMPLATES)(
  'a title of any length stands between the words of platforms and the cards of $id',
  ({ title }) => {
    const words = LONGEST.split(' ');
    const outside = words.flatMap((_, at) => {
      const lines = titleLinesOf(words.slice(0, at + 1).join(' '));
      const shown = { ...TITLE_DEFAULTS, ...title, positionPreset: 'title-top-caption-bottom', ...lines };
      const { text } = buildAssDocument(
        buildRenderCandidate({}, []),
        5,
        'blur-background',
        {
          title: drawnTitle(readPayload({ title: shown }).title),
          titleBackground: shown.background,
          sourceAspectRatio: 9 / 16,
        },
        SERVICES,
      );
      const box = stageTextRects(text!, { widthOf: () => null })!.title!;
      const isInside = box.y >= START && box.y + box.h <= END;
      return isInside ? [] : { ...lines, top: box.y, bottom: box.y + box.h };
    });
    expect(outside).toEqual([]);
  },
);

test('captions of every template begin below the pictures that are there to be read', () => {
  const layout = 'blur-background';
  const captions = [{ startSeconds: 0, endSeconds: 3, text: '영수증을 찍으면 금액과\n가게 이름이 들어가요' }];
  const tops = SCRATCH_TEMPLATES.map(({ design }) => {
    const shown = readPayload({ ...design, layout, captionOffsetY: captionHomeOf({ layout }) });
    const { text } = buildAssDocument({ captions }, 5, layout, buildCaptionRenderOptions(shown), SERVICES);
    return stageTextRects(text!, { widthOf: () => null }).captions[0]!.y / 1920;
  });
  // The box begins a little above its letters.
  expect(Math.min(...tops)).toBeGreaterThan(CAPTIONS_FROM - 0.015);
});

test('a title that no break leaves whole parts where it hurts least', () => {
  const { line1, line2 } = titleLinesOf('을지로3가역 4번 출구 앞 9천 원 점심');
  expect([line1, line2]).toEqual(['을지로3가역', '4번 출구 앞 9천 원 점심']);
});

test('a long Japanese title gets no spaces inside its words', () => {
  const hook = '在宅で副業を始めたい人が最初に知っておくべき三つの大切なこと';
  const { line1, line2 } = titleLinesOf(hook);
  expect(`${line1}${line2}`).toBe(hook);
});
