import { expect, test } from 'vitest';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { bestTitlePlace, measureTitlePlaceOptions } from './auto-title-place.ts';

const row = (y: number) => ({ x: 10, y, w: 80, h: 10, start: 0, end: 1, lines: 1 });
const TOPS: Record<string, [title: number, caption: number]> = {
  'title-top-caption-bottom': [5, 70],
  'title-bottom-caption-top': [75, 55],
  'title-middle-caption-bottom': [40, 70],
};
async function rectsOf({ textPositionPreset, captionOffsetY = 0 }: RenderPayload) {
  const [title, caption] = TOPS[textPositionPreset!]!;
  return { playRes: { x: 100, y: 100 }, title: row(title), captions: [row(caption + captionOffsetY)] };
}

test.each([
  [0, 'title-top-caption-bottom'],
  [-62, 'title-bottom-caption-top'],
])(
  'with captions nudged by %d the title goes where it hides nothing, and they stay',
  async (captionOffsetY, preset) => {
    const options = await measureTitlePlaceOptions(
      { title: { mode: 'fixed', line1: '제목' }, captionOffsetY },
      rectsOf,
    );
    expect(bestTitlePlace(options!)).toMatchObject({ preset, captionOffsetY });
  },
);
