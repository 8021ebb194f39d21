import { expect, test } from 'vitest';
import { sourceWindowRect } from '#geometry/crop-framing.ts';
import { soloFraming } from '#geometry/turn-mirror.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';
import { framingForFace, withPunchIn } from '#vision/framing/face-framing.ts';
import { movedPlace, snapCornerResize } from './place-drag.ts';
import { personInCell, placeLayoutResult, splitAtShots } from './place-layouts.ts';
import { reframeAfterSourceCrop } from './reframe.ts';

const clipOf = (design: Clip['design'], ...segments: Partial<Segment>[]) =>
  ({ id: 'c', design, segments }) as Clip;
const faceAt = (cx: number, h = 0.2) => ({ cx, cy: 0.4, h, aspect: 16 / 9 });
const targets = { xs: [0, 0.5, 1], ys: [0, 0.5, 1] };
const tolerance = { x: 0.02, y: 0.02 };

test('a face is brought near within limits, and every second framed cut nearer still', () => {
  const fill = { fill: true, targetAspect: 9 / 16 };
  const framings = [faceAt(0.02, 0.05), null, faceAt(0.5, 0.12), faceAt(0.5, 0.3)].map((face) =>
    framingForFace(face, fill),
  );
  expect(framings[0]).toEqual({ zoom: 1.8, alignX: 0, alignY: 40 });
  expect(withPunchIn(framings).map((framing) => framing?.zoom)).toEqual([
    1.8,
    undefined,
    expect.closeTo(1.725, 1),
    1,
  ]);
  expect(framingForFace({ ...faceAt(0.5, 0.05), shot: 'medium' }, fill)?.zoom).toBe(1.24);
});

test('two people get a frame each, also in a mirrored clip; fewer get one', () => {
  const found = { anyFace: true, people: [faceAt(0.25), faceAt(0.75)], size: { width: 720, height: 1280 } };
  const talk = placeLayoutResult('talk', found).design;
  expect(talk).toMatchObject({
    faceFollow: null,
    dualFrame: { top: { zoom: 1.75, alignX: 11 }, bottom: { alignX: 93 } },
  });
  expect(talk).not.toHaveProperty('sourceCrop');
  expect(placeLayoutResult('talk', { ...found, mirror: true }).design.dualFrame?.top.alignX).toBe(89);
  expect(placeLayoutResult('talk', { ...found, people: [faceAt(0.3)] })).toMatchObject({
    design: { layout: 'top-gradient', faceFollow: 'smooth', dualFrame: null },
    note: '두 사람을 못 찾아 말하는 사람 중심으로',
  });
  expect(placeLayoutResult('speaker', { ...found, anyFace: false }).design.layout).toBe('blur-background');
});

test.each([
  [0.12, 0.3],
  [0.2, 0.35],
  [0.85, 0.2],
])('a face at %d, %d high, stands near the middle when it gets the whole picture', (cx, h) => {
  const alone = soloFraming(personInCell(faceAt(cx, h), { width: 720, height: 1280 }));
  const { x, w } = sourceWindowRect(alone, { sourceAspect: 16 / 9, targetAspect: 9 / 16 });
  expect(Math.abs((cx - x) / w - 0.5)).toBeLessThan(0.16);
});

test('cuts are split at their shots, but not into scraps', () => {
  let made = 0;
  const clip = clipOf({}, { id: 'a', sourceStart: 0, sourceEnd: 10, shots: [6, 0.2, 3, 3.3, 9.8] });
  expect(splitAtShots(clip, () => `n${++made}`)).toMatchObject([
    { segmentId: 'a', atSourceSeconds: 3, newSegmentId: 'n1' },
    { segmentId: 'n1', atSourceSeconds: 6, newSegmentId: 'n2' },
  ]);
});

test('a framing shows the same place after the bars are cut off', () => {
  // The framing shows the second quarter of the source's width. In a mirrored clip it is the third.
  const frame = { zoom: 2.25, alignX: 33, alignY: 50 };
  const clip = clipOf(
    { layout: 'square-title' },
    { id: 'a', frame },
    { id: 'b', frame, mirror: true },
    { id: 'c', frame, angle: 'cam' },
  );
  const crop = { x: 0.25, y: 0, w: 0.75, h: 1 };
  expect(reframeAfterSourceCrop(clip, crop, 16 / 9).commands).toMatchObject<Partial<EditCommand>[]>([
    { segmentId: 'a', frame: { zoom: 2.25, alignX: 0, alignY: 50 } },
    { segmentId: 'b', frame: { zoom: 2.25, alignX: expect.closeTo(49.5, -0.2), alignY: 50 } },
  ]);
  expect(reframeAfterSourceCrop(clip, null, 16 / 9).commands).toEqual([]);
});

test('a free box stays in the frame and holds at lines that it comes near', () => {
  const [place, box] = [
    { x: 0.5, y: 0.5, size: 0.5 },
    { w: 0.5, h: 0.2 },
  ];
  expect(movedPlace(place, box, { x: 0.01, y: 2 }, targets, tolerance)).toEqual({
    place: { x: 0.5, y: 0.9, size: 0.5 },
    lines: { x: 0.5, y: 1 },
  });
  const pull = (size: number) => snapCornerResize(box, place, size, { corner: 'nw', targets, tolerance });
  expect(pull(0.97)).toEqual({ size: 1, lines: { x: 0, y: null } });
  expect(pull(0.9)).toEqual({ size: 0.9, lines: { x: null, y: null } });
});
