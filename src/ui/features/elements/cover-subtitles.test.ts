import { afterEach, expect, test, vi } from 'vitest';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { BlurLayer, Design, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { coverBurnedSubtitles, coverCommands, coversOfClip } from './cover-subtitles.ts';
import { coversAfter } from './follow-covers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const clipId = 'clip';
afterEach(() => vi.unstubAllGlobals());

/** Builds three cuts of two seconds, the last one mirrored, and returns the layers that the cover has added. */
async function cover(findSubtitles: () => Promise<unknown>, taken = 0) {
  vi.stubGlobal('qxDesktop', { shorts: { text: { findSubtitles } } });
  const segments = [0, 3, 6].map((at) => ({ id: `cut${at}`, sourceStart: at, sourceEnd: at + 2 }));
  const others = Array.from(
    { length: taken },
    (_, at): EditCommand => ({
      type: 'add-layer',
      clipId,
      layer: { id: `t${at}`, kind: 'text', text: '가', from: 0, to: 1, x: 0, y: 0 },
    }),
  );
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'add-clip', clipId, title: '', segments },
      { type: 'set-design', clipId, design: { aspect: '16:9', layout: 'original-fit' } },
      { type: 'set-mirror', clipId, segmentId: 'cut6', mirror: true },
      ...others,
    ),
  );
  await coverBurnedSubtitles();
  return editor.get().clip!.design.layers!.slice(taken);
}
const found = async () => ({ ok: true, band: { x: 0.1, y: 0.8, w: 0.5, h: 0.1 } });

test('the cover lies on the band in every cut, goes with the picture, and is one undo step', async () => {
  const leave = editor.follow(coversAfter);
  const onBand = [
    { from: 0, to: 4, x: 0.1, y: 0.8, w: 0.502, h: 0.102, strength: 3 },
    { from: 4, to: 6, x: 0.4 },
  ];
  expect(await cover(found)).toMatchObject(onBand);
  editor.dispatch({ type: 'set-mirror', clipId, segmentId: 'cut6', mirror: false });
  expect(editor.get().clip!.design.layers).toMatchObject([{ from: 0, to: 6, x: 0.1 }]);
  editor.undo();
  expect(editor.get().clip!.design.layers).toMatchObject(onBand);
  leave();
  editor.undo();
  expect(editor.get().clip!.design.layers ?? []).toEqual([]);
});

test('without room for all pieces only the first goes in; without a band the usual place is covered', async () => {
  expect(await cover(found, 19)).toMatchObject([{ to: 4 }]);
  expect(editor.get().notice?.text).toBe(ELEMENT_TEXTS.coverPartly);
  expect(await cover(() => Promise.reject(new Error('off')))).toMatchObject([{ from: 0, to: 6, y: 0.74 }]);
  expect(editor.get().notice?.text).toBe(ELEMENT_TEXTS.noBand);
});

// In an upright frame, a wide video reaches from 0.342 to 0.658 of the height.
test.each([
  ['under the video', 'blur-background', 0.8, { x: 0, y: 0.8, w: 1, h: 0.102, from: 0, to: 2 }],
  ['half behind it', 'blur-background', 0.6, { y: expect.closeTo(0.658, 2), h: expect.closeTo(0.042, 2) }],
  ['behind it', 'blur-background', 0.45, undefined],
  ['without a blurred background', 'square-title', 0.8, undefined],
] as const)('the band in the background: %s', (_, layout, y, blur) => {
  const project = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }] },
    { type: 'set-design', clipId, design: { aspect: '9:16', layout } },
  );
  const [, behind] = coversOfClip(project, project.clips[0]!, { x: 0.1, y, w: 0.8, h: 0.1 });
  expect(behind).toEqual(blur && expect.objectContaining(blur));
});

const BAND = { x: 0.2, y: 0.72, w: 0.6, h: 0.1 };

/** An upright clip with one cut, a covered band and a blurred background. */
function covered(...commands: EditCommand[]) {
  const project = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 20 }] },
    { type: 'set-design', clipId, design: { aspect: '9:16', layout: 'blur-background' } },
    ...commands,
  );
  const [clip] = project.clips;
  return edited(project, ...coverCommands(clip!, coversOfClip(project, clip!, BAND), BAND));
}
const step = (project: Project, ...commands: EditCommand[]) => {
  const next = edited(project, ...commands);
  return edited(next, ...coversAfter(project, next));
};
const look = (design: Patch<Design>): EditCommand => ({ type: 'set-design', clipId, design });
const coversOf = ({ clips }: Project) => clips[0]!.design.layers as BlurLayer[];
const near = (box: Partial<BlurLayer>) =>
  expect.objectContaining(
    Object.fromEntries(Object.entries(box).map(([key, value]) => [key, expect.closeTo(value as number, 2)])),
  );
const halves = (alignY: number) => ({
  split: 0.5,
  top: { zoom: 2, alignX: 50, alignY },
  bottom: { zoom: 2, alignX: 50, alignY },
});

test('covers go where the picture of their band goes, and come back with it', () => {
  const before = covered();
  expect(coversOf(before)).toEqual([near({ x: 0.2, w: 0.6, y: 0.57, h: 0.03 }), near({ y: 0.72, h: 0.1 })]);
  let project = before;
  for (const [design, ...boxes] of [
    [{ layout: 'top-gradient' }, { x: 0, w: 1, y: 0.72, h: 0.1 }],
    [{ dualFrame: halves(100) }, { y: 0.22, h: 0.1 }, { y: 0.72, h: 0.1 }],
    [{ dualFrame: halves(0) }],
    [
      { dualFrame: null, layout: 'square-title' },
      { x: 0, w: 1, y: 0.62, h: 0.06 },
    ],
  ] as [Patch<Design>, ...Partial<BlurLayer>[]][]) {
    project = step(project, look(design));
    expect(coversOf(project), JSON.stringify(design)).toEqual(boxes.map(near));
  }
});

test('covers that the user changed are mosaics like any other, and a deleted one stays deleted', () => {
  const before = covered();
  const layer = { clipId, layerId: coversOf(before)[0]!.id };
  const wide = look({ layout: 'original-fit', aspect: '16:9' });
  const dragged = step(before, { type: 'update-layer', ...layer, patch: { y: 0.5, h: 0.05 } });
  expect(coversOf(step(dragged, wide))[0]).toEqual(near({ y: 0.5, h: 0.16 }));
  const fewer = step(before, { type: 'remove-layer', ...layer });
  expect(coversOf(step(fewer, wide))).toEqual([coversOf(before)[1]]);
});

// An upright frame is filled by 0.316 of a wide video's width. A whole video takes 0.316 of the frame's height.
const box = { x: 0.4, y: 0.4, w: 0.2, h: 0.1, strength: 1 };
const MOSAIC: BlurLayer = { id: 'mosaic', kind: 'blur', from: 0, to: 20, ...box };
const filled = edited(
  { ...sampleProject, clips: [] },
  { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 20 }] },
  look({ aspect: '9:16', layout: 'top-gradient', videoAlignX: 0 }),
  { type: 'add-layer', clipId, layer: MOSAIC },
);
const split = {
  type: 'split-segment',
  clipId,
  segmentId: 'cut',
  atSourceSeconds: 10,
  newSegmentId: 'new',
} as const;

test('a mosaic stays on what it hides in every look, and going back restores it', () => {
  let project = filled;
  for (const [design, box] of [
    [{ layout: 'original-fit' }, { x: 0.127, w: 0.063, y: 0.468, h: 0.032 }],
    [{ aspect: '1:1' }, { x: 0.127, w: 0.063, y: 0.444, h: 0.056 }],
    [{ mirror: true }, { x: 0.81, w: 0.063 }],
    [
      { mirror: null, layout: 'top-gradient', aspect: '9:16', videoAlignX: 100 },
      { w: 0, h: 0 },
    ],
    [{ videoAlignX: 10 }, { x: 0.185, w: 0.2, y: 0.4, h: 0.1 }],
  ] as [Patch<Design>, Partial<BlurLayer>][]) {
    project = step(project, look(design));
    expect(coversOf(project), JSON.stringify(design)).toEqual([near(box)]);
  }
  project = step(project, split);
  expect(coversOf(step(project, look({ videoAlignX: 0 })))).toEqual([MOSAIC]);

  // Where the user moves it in another look, it hides something else. What is enlarged needs more blur.
  const whole = step(filled, look({ layout: 'original-fit' }));
  const byHand = step(whole, { type: 'update-layer', clipId, layerId: 'mosaic', patch: { x: 0.2 } });
  expect(coversOf(step(byHand, look({ layout: 'top-gradient' })))).toEqual([near({ x: 0.632, strength: 3 })]);
});

test('a mosaic over several cuts covers in each what it has hidden there', () => {
  const frame = { alignX: 100 };
  const cuts = edited(filled, split, { type: 'set-segment-frame', clipId, segmentId: 'new', frame });
  const whole = step(cuts, look({ layout: 'original-fit' }));
  expect(coversOf(whole)).toEqual([near({ x: 0.127, w: 0.747, y: 0.468, h: 0.032 })]);
  expect(coversOf(step(whole, look({ layout: 'top-gradient' })))).toEqual([MOSAIC]);
});

test('two people in turn are covered in every cut, by few layers', () => {
  const cuts = Array.from({ length: 19 }, (_, at) => `cut${at}`);
  const talk = step(
    covered(look({ dualFrame: halves(100) })),
    ...cuts.slice(1).map(
      (newSegmentId, at): EditCommand => ({
        type: 'split-segment',
        clipId,
        segmentId: at === 0 ? 'cut' : cuts[at]!,
        atSourceSeconds: at + 1,
        newSegmentId,
      }),
    ),
    ...cuts.slice(1).map(
      (segmentId, at): EditCommand => ({
        type: 'set-segment-focus',
        clipId,
        segmentId,
        focus: ([null, 'top', 'bottom'] as const)[at % 3]!,
      }),
    ),
  );
  expect(coversOf(talk).length).toBeLessThanOrEqual(8);
  const { clips } = talk;
  for (const { from, to, x, y, w, h } of coversOfClip(talk, clips[0]!, BAND, 99))
    expect(
      coversOf(talk).some(
        (cover) =>
          cover.from <= from &&
          cover.to >= to &&
          cover.y <= y + 0.001 &&
          cover.y + cover.h >= y + h - 0.001 &&
          cover.x <= x + 0.001 &&
          cover.x + cover.w >= x + w - 0.001,
      ),
    ).toBe(true);
});

test('a crop that glides is covered wherever it passes the band', () => {
  const faceTrack = Array.from({ length: 80 }, (_, at) => [at / 4, 0.15 + at / 115, 0.4, 0.3] as const);
  const face = { cx: 0.5, cy: 0.4, w: 0.2, h: 0.3, aspect: 16 / 9 };
  const project = edited(
    covered(look({ layout: 'top-gradient', faceFollow: 'smooth' })),
    { type: 'set-segment-faces', clipId, faces: { cut: face } },
    { type: 'set-segment-track', clipId, segmentId: 'cut', faceTrack: faceTrack.map((row) => [...row]) },
  );
  const farRight = { x: 0.75, y: 0.7, w: 0.1, h: 0.1 };
  expect(coversOfClip(project, project.clips[0]!, farRight)).toEqual([
    near({ from: 0, to: 20, x: 0.24, w: 0.763 }),
  ]);

  const mosaic = edited(project, {
    type: 'set-design',
    clipId,
    design: { layers: [MOSAIC], subtitleCover: null },
  });
  const shorter = step(mosaic, {
    type: 'trim-segment',
    clipId,
    segmentId: 'cut',
    sourceStart: 3,
    sourceEnd: 20,
  });
  expect(coversOf(shorter)).toEqual([MOSAIC]);
  expect(coversOf(step(shorter, look({ layout: 'original-fit', faceFollow: null })))).toEqual([
    near({ x: 0.231, w: 0.634 }),
  ]);
});

test('a cover opens only when the user presses for it, since he may be typing when it comes', async () => {
  await cover(found);
  const { picked, notice } = editor.get();
  expect([picked, notice?.text]).toEqual([null, ELEMENT_TEXTS.covered]);
  notice!.action!.onClick();
  expect(editor.get().picked?.kind).toBe('layer');
});
