import { expect, test } from 'vitest';
import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { BrandOverlay } from '#shared/render/render-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { createStageCaptions } from '#subtitles/stage/stage-captions.ts';
import { MEASURED } from '#subtitles/testing/built-document.ts';
import { plainStage } from '../testing/plain-stage.ts';
import { createBrandDrawing } from './brand-drawing.ts';
import { drawnBrand } from './brand-row.ts';

const drawing = createBrandDrawing(() => null);
const HIGH = { x: 1080, y: 1920 };
const WIDE = { x: 1920, y: 1080 };
const row = (
  placement: BrandOverlay['placement'],
  { playRes = HIGH, layout = 'blur-background', brandName = '가나다', hasMark = true, ...more } = {},
) =>
  drawing.getBrandOverlayLayout({
    layout,
    placement,
    template: null,
    size: 'normal',
    hasMark,
    hasName: true,
    brandName,
    playRes,
    measureText: null,
    ...more,
  });

test('keeps of a brand what can be drawn', () => {
  const clean = (value: object) =>
    drawnBrand(readPayload({ brandOverlay: value }).brandOverlay, (path) => path === '/m.png');
  expect(
    clean({ brandName: ' 내  채널 ', markPx: 31, namePx: 24, nameColor: 'red', placement: 'left' }),
  ).toEqual({
    brandName: '내 채널',
    markPath: null,
    placement: 'auto',
    size: 'normal',
    template: null,
    namePx: 24,
  });
  expect(clean({ brandName: ' ', markPath: '/m.png' })?.markPath).toBe('/m.png');
  expect(clean({ brandName: ' ', markPath: '/x.png' })).toBe(null);
  expect(clean({ brandName: '채널', placement: 'off' })).toBe(null);
  const colours = ['ink', '#ABC', 'abc', '#abcd'];
  expect(colours.map((nameColor) => clean({ brandName: '채널', nameColor })?.nameColor)).toEqual([
    ...['ink', '#ABC', undefined, undefined],
  ]);
});

test('mark, name and call stand in one row, wherever it is', () => {
  const places = (['top-left', 'top-center', 'top-right', 'bottom-left', 'bottom-center'] as const).map(
    (placement) => {
      const { mark, text, cta } = row(placement);
      return [mark, text, cta].map((point) => `${point?.x},${point?.y}`).join(' ');
    },
  );
  expect(places).toEqual([
    '40,40 120,74 40,134',
    '453,40 533,74 453,134',
    '865,40 945,74 865,134',
    '40,1812 120,1846 40,1786',
    '453,1812 533,1846 453,1786',
  ]);
  expect(row('auto', { playRes: WIDE })).toMatchObject({
    placement: 'top-right',
    markSize: 64,
    fontSize: 36,
    mark: { x: 1670, y: 54 },
    text: { x: 1746, y: 86 },
    cta: { an: 6, x: 1824, y: 138, fontSize: 29 },
  });
  expect(row('bottom-center', { layout: 'bottom-info' }).placement).toBe('top-right');
  expect(row('top-left', { brandName: '가'.repeat(18) })).toMatchObject({ markSize: 56, fontSize: 36 });
});

test('titles and texts make room for the row', () => {
  const brand = (more: Partial<BrandOverlay>): BrandOverlay => ({
    brandName: '채널',
    markPath: '/m.png',
    placement: 'top-left',
    size: 'normal',
    template: null,
    ...more,
  });
  const reserve = (more: Partial<BrandOverlay>) =>
    drawing.brandTopReserve('blur-background', brand(more), HIGH, null, null);
  expect(
    [{}, { markPath: null }, { cta: '구독' }, { placement: 'bottom-left' } as const].map(reserve),
  ).toEqual([...[116, 92, 160, 0]]);
  const body = (anchorX: number, markPath: string | null) => {
    const options = { layout: 'square-title', overlay: brand({ markPath }), anchorX, playRes: HIGH };
    return drawing.brandBodyX({ ...options, column: null, measureText: null });
  };
  expect([body(122, '/m.png'), body(122, null), body(130, null), body(96, null)]).toEqual([
    122,
    40,
    50,
    null,
  ]);
});

test("on a square frame, the channel's name stands above or below the title of every look, not beside it", async () => {
  const clipId = 'clip';
  for (const template of BUILT_IN_TEMPLATES) {
    const project = edited(
      sampleProject,
      { type: 'set-design', clipId, design: { aspect: '1:1' } },
      { type: 'apply-template', clipId, template },
      { type: 'set-title', clipId, title: { line1: '새벽 시장에서 찾은', line2: '할머니 손맛 국밥집' } },
      { type: 'set-brand', clipId, brand: { name: '을지로 맛집 채널' } },
    );
    const stage = await createStageCaptions(plainStage(MEASURED))(readPayload(buildPayload(project, clipId)));
    const { y, h } = stage.textRects!.title!;
    const name = Number(/,BrandMark,.*?\\pos\(\d+,(\d+)\)/.exec(stage.assText!)![1]);
    expect(name < y || name > y + h, template.id).toBe(true);
  }
});

test('draws the name in the subtitles and the mark behind the graph', () => {
  const overlayLayout = row('top-left');
  const draw = (primaryColor: string) =>
    drawing.buildBrandOverlayAss({
      overlayLayout,
      brandName: '가나다',
      cta: '구독',
      fontFamily: 'Jua',
      primaryColor,
      durationSeconds: 30,
      formatAssTime,
      escapeAssText,
      onLight: false,
    });
  const lines = draw('&H00281C14');
  expect(lines?.style).toContain('BrandMark,Jua,44,&H00281C14,&H000000FF,&H7AFFFFFF,&H7AFFFFFF,-1,');
  expect(lines?.event).toContain('0:00:00.00,0:00:30.00,BrandMark,,0,0,0,,{\\an4\\pos(120,74)\\alpha&H26&');
  expect(lines?.ctaEvent).toContain('0:00:26.00,0:00:30.00');
  const blue = '&H00FFB547';
  expect(draw(blue)?.style).toContain(`${blue},&H000000FF,&H7A000000,&H7A000000,`);
  const onFilm = (filter: string) =>
    drawing.applyBrandOverlayToFilter(filter, {
      markPath: '/m.png',
      orientation: 6,
      overlayLayout,
      playRes: HIGH,
      escapeFilterPath: String,
      renderSize: { width: 720, height: 1280 },
    });
  expect(onFilm('[0:v]null[v]')).toMatch(
    /^\[0:v\]null\[v0\];movie='\/m\.png'.*,transpose=1,scale=45:45:.*506\.25.*overlay=x=27:y=27:eof_action=repeat\[v\]$/,
  );
  expect(onFilm('[0:v]null[x]')).toBe('[0:v]null[x]');
});
