import { expect, test } from 'vitest';
import type { Clip, TitleSpot } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { bestTitlePlace, freeTitleSpot, measureTitlePlaceOptions } from './auto-title-place.ts';

const row = (y: number) => ({ x: 10, y, w: 80, h: 10, start: 0, end: 1, lines: 1 });
const TOPS: Record<string, [title: number, caption: number]> = {
  'title-top-caption-bottom': [12, 70],
  'title-bottom-caption-top': [86, 2],
  'title-middle-caption-bottom': [40, 70],
};
async function rectsOf({ textPositionPreset, captionOffsetY = 0, title }: RenderPayload) {
  const [top, caption] = TOPS[textPositionPreset ?? 'title-top-caption-bottom']!;
  const nudge = 0.4 * (title?.offsetY ?? 0);
  return { playRes: { x: 100, y: 100 }, title: row(top + nudge), captions: [row(caption + captionOffsetY)] };
}

test.each([
  [0, { positionPreset: 'title-top-caption-bottom' }],
  [-58, { positionPreset: 'title-middle-caption-bottom', offsetY: 45 }],
])(
  'with captions nudged by %d the title goes where it hides nothing, and they stay',
  async (captionOffsetY, spot) => {
    const options = await measureTitlePlaceOptions(
      { title: { mode: 'fixed', line1: '제목' }, captionOffsetY },
      rectsOf,
    );
    expect(bestTitlePlace(options!)).toMatchObject({ spot, captionOffsetY });
  },
);

test('a title never lies across the edge of the picture while another place is free', async () => {
  const options = await measureTitlePlaceOptions({ title: { mode: 'fixed', line1: '제목' } }, rectsOf);
  const picture = { x: 0, y: 0.17, w: 1, h: 0.6 };
  expect(bestTitlePlace(options!, [{ x: 0, y: 0.8, w: 1, h: 0.1 }], [picture]).spot).toEqual({
    positionPreset: 'title-middle-caption-bottom',
    offsetY: 0,
  });
});

test('a title rather hides much of the hair than a little of the mouth', () => {
  const at = (y: number) => ({
    spot: { offsetY: y },
    captionOffsetY: 0,
    title: { x: 0.2, y, w: 0.6, h: 0.2 },
    captions: null,
    isCovered: false,
  });
  const head = { x: 0.2, y: 0.1, w: 0.6, h: 0.5 };
  expect(bestTitlePlace([at(0.1), at(0.54)], [head]).spot).toEqual({ offsetY: 0.1 });
});

const withTitle = () => {
  const project = edited(
    sampleProject,
    { type: 'add-clip', clipId: 'new', title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 5 }] },
    { type: 'set-design', clipId: 'new', design: { captionOffsetY: 0 } },
    { type: 'set-title', clipId: 'new', title: { line1: '제목' } },
  );
  return [project, project.clips.at(-1)!] as const;
};

const MIDDLE = { positionPreset: 'title-middle-caption-bottom' } as const;
test.each<[string, number, number, TitleSpot]>([
  ['stays on hair', 0.1, 0.38, {}],
  ['leaves the eyes', 0.08, 0.3, { ...MIDDLE, offsetY: 0 }],
  ['leaves the eyes of a large face', 0, 0.5, { ...MIDDLE, offsetY: 30 }],
])('a title that nobody has placed %s', async (_, y, h, spot) => {
  expect(await freeTitleSpot(...withTitle(), [{ x: 0.3, y, w: 0.4, h }], rectsOf)).toEqual(spot);
});

test('a title that had to leave its place comes back in a frame where it hides no face there', async () => {
  const [project, clip] = withTitle();
  const spot = { ...MIDDLE, offsetY: 0 };
  const below = { x: 0.3, y: 0.6, w: 0.4, h: 0.3 };
  const spotOf = (autoTitle: TitleSpot) => freeTitleSpot(project, { ...clip, autoTitle }, [below], rectsOf);
  expect(await spotOf(spot)).toEqual(spot);
  expect(await spotOf({ ...spot, foundIn: 'another frame' })).toEqual({});
});

test('a title uses the little room between a close face and the captions', async () => {
  const [project, clip] = withTitle();
  const filled: Clip = { ...clip, design: { ...clip.design, layout: 'top-gradient', captionOffsetY: -9 } };
  const head = { x: 0.3, y: 0, w: 0.4, h: 0.5 };
  expect(await freeTitleSpot(project, filled, [head], rectsOf)).toEqual({ ...MIDDLE, offsetY: 23 });
});

test('a title stays at its place when only the captions lie on the face', async () => {
  const rects = async ({ textPositionPreset }: RenderPayload) => ({
    playRes: { x: 100, y: 100 },
    title: row(textPositionPreset?.includes('middle') ? 66 : 12),
    captions: [row(55)],
  });
  expect(await freeTitleSpot(...withTitle(), [{ x: 0.3, y: 0.2, w: 0.4, h: 0.4 }], rects)).toEqual({});
});

const high = async ({ title }: RenderPayload) => ({
  playRes: { x: 100, y: 100 },
  title: row(6 + 0.4 * (title?.offsetY ?? 0)),
  captions: [],
});

test.each([
  ['4:5', { positionPreset: 'title-top-caption-bottom' }],
  [undefined, { ...MIDDLE, offsetY: 15 }],
] as const)('in the shape %s a title avoids what platforms cover there', async (aspect, spot) => {
  const options = await measureTitlePlaceOptions({ title: { mode: 'fixed', line1: '제목' }, aspect }, high);
  expect(bestTitlePlace(options!).spot).toMatchObject(spot);
});

test('on a wide frame a title stays in its corner beside a head, or goes to the other one', async () => {
  const [project, clip] = withTitle();
  const wide = { ...clip, design: { ...clip.design, aspect: '16:9' as const } };
  const corner = async ({ textPositionPreset, title }: RenderPayload) => {
    const w = Math.min(40, title?.room ?? 40);
    const x = textPositionPreset?.includes('left') ? 5 : 95 - w;
    return { playRes: { x: 100, y: 100 }, title: { ...row(12), x, w }, captions: [] };
  };
  const spotBeside = (x: number) => freeTitleSpot(project, wide, [{ x, y: 0, w: 0.25, h: 0.5 }], corner);
  expect(await spotBeside(0.2)).toEqual({});
  expect(await spotBeside(0.35)).toEqual({ room: 31 });
  expect(await spotBeside(0.6)).toEqual({ positionPreset: 'title-top-left-caption-bottom', offsetY: 0 });
});
