import { expect, test } from 'vitest';
import { followCuts } from '#editing/layers/follow-cuts.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { BlurLayer, Design, ImageLayer, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import { coversAfter, notePlaces } from './follow-covers.ts';

const clipId = 'clip';
const look = (design: Patch<Design>): EditCommand => ({ type: 'set-design', clipId, design });
const trim = (sourceStart: number, sourceEnd: number, segmentId = 'cut'): EditCommand => ({
  type: 'trim-segment',
  clipId,
  segmentId,
  sourceStart,
  sourceEnd,
});
const mosaicOf = ({ clips }: Project, at = 0) => clips[at]!.design.layers![0] as BlurLayer;
const change = (patch: Patch<BlurLayer>): EditCommand => ({
  type: 'update-layer',
  clipId,
  layerId: 'mosaic',
  patch,
});
const step = (project: Project, ...commands: EditCommand[]) => {
  const next = edited(project, ...commands);
  const followed = edited(next, ...followCuts(project, next));
  return edited(followed, ...coversAfter(project, followed));
};

// An upright frame is filled by 0.316 of a wide video's width. A whole video takes 0.316 of the frame's height.
const BOX = { x: 0.4, y: 0.4, w: 0.2, h: 0.1 };
const plain = edited(
  { ...sampleProject, clips: [], source: { ...sampleProject.source!, durationSeconds: 99 } },
  {
    type: 'add-clip',
    clipId,
    title: '',
    segments: [
      { id: 'cut', sourceStart: 10, sourceEnd: 20 },
      { id: 'next', sourceStart: 40, sourceEnd: 50 },
      { id: 'last', sourceStart: 80, sourceEnd: 90 },
    ],
  },
  look({ aspect: '9:16', layout: 'top-gradient', videoAlignX: 0 }),
);
const MOSAIC: BlurLayer = { id: 'mosaic', kind: 'blur', from: 0, to: 10, ...BOX, strength: 1 };
const covered = step(plain, { type: 'add-layer', clipId, layer: MOSAIC });
const PLACE = { x: 0.126, y: 0.399, w: 0.064, h: 0.102 };
const near = (of: object) =>
  expect.objectContaining(
    Object.fromEntries(Object.entries(of).map(([key, value]) => [key, expect.closeTo(value, 2)])),
  );

test('what a mosaic hides stays the same in every look, and its box follows', () => {
  expect(mosaicOf(covered)).toMatchObject({ ...MOSAIC, hides: [near({ start: 10, end: 20, ...PLACE })] });
  let project = covered;
  for (const [design, box] of [
    [{ layout: 'original-fit' }, { x: 0.127, w: 0.063, y: 0.468, h: 0.032 }],
    [{ aspect: '1:1' }, { x: 0.127, w: 0.063, y: 0.444, h: 0.056 }],
    [{ mirror: true }, { x: 0.81, w: 0.063 }],
    [{ mirror: null, layout: 'top-gradient', aspect: '9:16', videoAlignX: 100 }, {}],
    [{ videoAlignX: 0 }, BOX],
  ] as [Patch<Design>, Partial<BlurLayer>][]) {
    project = step(project, look(design));
    expect(mosaicOf(project), JSON.stringify(design)).toEqual(near(box));
    expect(mosaicOf(project).hides).toEqual(mosaicOf(covered).hides);
  }
  // Moved by hand in another look, it hides something else.
  const whole = step(covered, look({ layout: 'original-fit' }));
  const byHand = step(whole, change({ x: 0.2 }));
  expect(mosaicOf(byHand).hides).toEqual([near({ x: 0.2, y: PLACE.y })]);
});

test('a new time or strength uncovers nothing that the frame no longer shows', () => {
  const away = step(covered, look({ videoAlignX: 100 }));
  for (const patch of [{ strength: 2 }, { to: 5 }, { to: 30 }]) {
    expect(mosaicOf(step(away, change(patch), change(patch))).hides).toContainEqual(near(PLACE));
  }
});

test('a mosaic follows the video under a photo, and stays on one that lies below it', () => {
  const photo = {
    id: 'photo',
    kind: 'image',
    path: '/note.png',
    from: 0,
    to: 10,
    x: 0.3,
    y: 0.3,
    w: 0.4,
  } as const;
  const inserted: EditCommand = { type: 'add-layer', clipId, layer: photo };
  const whole = look({ layout: 'original-fit' });
  expect(mosaicOf(step(step(covered, inserted), whole))).toEqual(mosaicOf(step(covered, whole)));
  const above = step(plain, inserted, { type: 'add-layer', clipId, layer: MOSAIC });
  expect(step(above, whole).clips[0]!.design.layers![1]).toMatchObject(BOX);
});

test('a mosaic on an inserted picture follows it to other frames and places', () => {
  const on = (fields: Partial<ImageLayer>) =>
    step(
      plain,
      {
        type: 'add-layer',
        clipId,
        layer: {
          id: 'guest',
          kind: 'image',
          path: '/guest.png',
          from: 0,
          to: 10,
          x: 0.3,
          y: 0.3,
          w: 0.4,
          ...fields,
        },
      },
      { type: 'add-layer', clipId, layer: MOSAIC },
    );
  const boxIn = ({ clips }: Project) => clips[0]!.design.layers!.find(({ id }) => id === 'mosaic');
  const small = on({});
  const wide = step(small, look({ aspect: '16:9' }));
  expect(boxIn(wide)).toEqual(near({ x: 0.4, y: 0.616, w: 0.2, h: 0.316 }));
  expect(boxIn(step(wide, look({ aspect: '9:16' })))).toEqual(near(BOX));
  const moved = step(small, { type: 'update-layer', clipId, layerId: 'guest', patch: { x: 0.1, w: 0.6 } });
  expect(boxIn(moved)).toEqual(near({ x: 0.25, y: 0.45, w: 0.3, h: 0.15 }));

  pictureRatios.set({ '/guest.png': 1 });
  const whole = on({ fill: true });
  const wholeWide = step(whole, look({ aspect: '16:9' }));
  expect(boxIn(wholeWide)).toEqual(near({ x: 0.444, y: 0.322, w: 0.113, h: 0.178 }));
  expect(boxIn(step(wholeWide, look({ aspect: '9:16' })))).toEqual(near(BOX));
});

const seconds = (project: Project, at = 0) =>
  mosaicOf(project, at).hides!.map(({ start, end }) => [start, end]);

test.each<[string, EditCommand[], number[][]]>([
  ['shorter and longer again', [trim(14, 20), trim(14, 16), trim(10, 20)], [[10, 20]]],
  [
    'longer than before',
    [trim(12, 18), trim(8, 22)],
    [
      [10, 20],
      [8, 10],
      [20, 22],
    ],
  ],
  ['moved', [{ type: 'move-segment', clipId, segmentId: 'cut', toIndex: 1 }], [[10, 20]]],
  [
    'shown twice',
    [{ type: 'add-segment', clipId, segmentId: 'more', sourceStart: 12, sourceEnd: 14, like: 'cut' }],
    [[10, 20]],
  ],
  ['left by the mosaic, which the user shortens', [change({ to: 6 })], [[10, 16]]],
  [
    'joined by the next one, to which the user extends it',
    [change({ to: 12 })],
    [
      [10, 20],
      [40, 42],
    ],
  ],
])('the seconds that are hidden when their cut is %s', (_, commands, hidden) => {
  expect(seconds(commands.reduce((project, command) => step(project, command), covered))).toEqual(hidden);
});

test('a mosaic over two scenes keeps hiding the one that moved away, also when it is moved over the other', () => {
  const both = step(covered, change({ to: 20 }));
  const apart = step(
    both,
    { type: 'add-segment', clipId, segmentId: 'between', sourceStart: 70, sourceEnd: 99, like: 'cut' },
    { type: 'move-segment', clipId, segmentId: 'between', toIndex: 1 },
  );
  // The new scene lies below it as well.
  expect(seconds(apart)).toEqual([
    [10, 20],
    [40, 50],
    [70, 80],
  ]);
  const { from } = mosaicOf(apart);
  const moved = step(apart, change({ x: 0.5, from, to: from + 5 }));
  expect(seconds(moved)).toContainEqual([40, 50]);
});

test('a copy for another clip hides the same place, and mosaics of older projects get theirs before a film', () => {
  const other: EditCommand = {
    type: 'add-clip',
    clipId: 'other',
    title: '',
    segments: [{ id: 'o', sourceStart: 60, sourceEnd: 65 }],
  };
  const design = { aspect: '16:9', layout: 'original-fit' } as const;
  const two = edited(covered, other, { type: 'set-design', clipId: 'other', design });
  const copied = step(two, {
    type: 'add-layer',
    clipId: 'other',
    layer: { ...mosaicOf(two), id: 'copy', from: 0, to: 5 },
  });
  expect(mosaicOf(copied, 1)).toMatchObject({
    ...near(PLACE).sample,
    hides: [near({ start: 60, end: 65, ...PLACE })],
  });

  const old = edited(plain, { type: 'add-layer', clipId, layer: MOSAIC });
  const { measured } = notePlaces({ project: old, clipIds: [clipId] });
  expect(mosaicOf(edited(old, ...measured))).toEqual(mosaicOf(covered));
});

test('a mosaic hides the picture of a second camera only where that has filmed the whole cut', () => {
  const size = { width: 1280, height: 720 };
  const camera = { id: 'side', path: '/side.mp4', name: '', offset: 0, durationSeconds: 45, ...size };
  const filmed = edited(
    plain,
    { type: 'set-camera-angles', angles: [camera] },
    { type: 'set-segment-angles', clipId, angles: { cut: 'side', next: 'side' } },
  );
  const both = step(filmed, { type: 'add-layer', clipId, layer: { ...MOSAIC, to: 20 } });
  const hidden = (project: Project, at = 0) =>
    mosaicOf(project, at).hides!.map(({ start, angle }) => [start, angle]);
  expect(hidden(both)).toEqual([
    [10, 'side'],
    [40, undefined],
  ]);

  // The user chooses another camera for a cut that is covered already.
  const back = step(both, { type: 'set-segment-angles', clipId, angles: { cut: null } });
  expect(hidden(back)).toContainEqual([10, undefined]);

  const segments = [{ id: 'o', sourceStart: 60, sourceEnd: 65 }];
  const other = edited(both, { type: 'add-clip', clipId: 'other', title: '', segments });
  const layer = { ...mosaicOf(both), id: 'copy', to: 5 };
  expect(hidden(step(other, { type: 'add-layer', clipId: 'other', layer }), 1)).toEqual([[60, undefined]]);
});

test('under a crop that glides, a mosaic hides what passes below it', () => {
  const faceTrack = Array.from({ length: 40 }, (_, at) => [10 + at / 4, 0.15 + at / 60, 0.4, 0.3]);
  const face = { cx: 0.5, cy: 0.4, w: 0.2, h: 0.3, aspect: 16 / 9 };
  const gliding = edited(
    plain,
    look({ faceFollow: 'smooth' }),
    { type: 'set-segment-faces', clipId, faces: { cut: face } },
    { type: 'set-segment-track', clipId, segmentId: 'cut', faceTrack },
  );
  const { hides = [] } = mosaicOf(step(gliding, { type: 'add-layer', clipId, layer: MOSAIC }));
  expect(hides.at(-1)!.x - hides[0]!.x).toBeGreaterThan(0.4);
  for (const [at, { end, x, dx = 0 }] of hides.slice(0, -1).entries()) {
    expect(hides[at + 1]!.start).toBe(end);
    expect(x + dx).toBeCloseTo(hides[at + 1]!.x, 2);
  }
});
