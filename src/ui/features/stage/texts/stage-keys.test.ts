import { expect, it } from 'vitest';
import {
  draggedFrame,
  frameCommandFor,
  freeToolbarPlace,
  movedCaption,
  movedTitle,
  nudgeSegmentFrame,
  pulledFrame,
  snapFrameAlign,
  zoomedFrame,
} from './stage-keys.ts';

const PLAY_RES = { x: 1080, y: 1920 };
/** The window can move horizontally but not vertically. */
const wide = { x: 0.25, y: 0, w: 0.5, h: 1 };

it('moves the window by keys as far as there is room', () => {
  const frame = { zoom: 1, alignX: 99 };
  expect(nudgeSegmentFrame(frame, wide, 'ArrowRight', false)).toMatchObject({ alignX: 100 });
  expect(nudgeSegmentFrame(frame, wide, 'ArrowLeft', true)).toMatchObject({ alignX: 89 });
  expect(nudgeSegmentFrame({ alignX: 100 }, wide, 'ArrowRight', true)).toEqual({ alignX: 100 });
  expect(nudgeSegmentFrame(frame, wide, 'ArrowUp', false)).toBe(frame);
  expect(nudgeSegmentFrame(frame, wide, '=', false)).toEqual({ zoom: 1.1, alignX: 99 });
  const largest = { zoom: 3 };
  expect(nudgeSegmentFrame(largest, wide, '+', false)).toBe(largest);
  expect(nudgeSegmentFrame(frame, wide, 'a', false)).toBeNull();
});

it('zooms in on the speaker, and else on what was in the middle', () => {
  const shownOf = ({ zoom = 1, alignX = 50 }, widest: number) => {
    const w = widest / zoom;
    return { x: (alignX / 100) * (1 - w), w };
  };
  const upright = { x: 0.2 * 0.7, y: 0, w: 0.3, h: 1 };
  const onMiddle = shownOf(zoomedFrame({ alignX: 20 }, upright, 2, null), 0.3);
  expect(onMiddle.x + onMiddle.w / 2).toBeCloseTo(0.29, 2);
  const face = { cx: 0.2, cy: 0.4 };
  const onFace = shownOf(zoomedFrame({ alignX: 20 }, upright, 2, face), 0.3);
  expect((0.2 - onFace.x) / onFace.w).toBeCloseTo(0.2, 1);

  const whole = { x: 0, y: 0, w: 1, h: 1 };
  expect(zoomedFrame({}, whole, 2, face)).toEqual({ zoom: 2, alignX: 20, alignY: 40 });
  expect(zoomedFrame({ alignX: 70 }, whole, 2, null)).toEqual({ zoom: 2, alignX: 70, alignY: 50 });
});

it('follows the pointer with the picture, and holds it in the middle', () => {
  expect(draggedFrame({ alignX: 50 }, wide, 0.1, 0.3)).toEqual({ alignX: 30, alignY: 50 });
  expect(pulledFrame({ zoom: 2 }, 0.5)).toEqual({ zoom: 1 });
  const align = { alignX: 48, alignY: 20 };
  expect(snapFrameAlign(align, wide, null)).toEqual({ alignX: 50, alignY: 20, snapped: 'center' });
  expect(snapFrameAlign(align, wide, { cx: 0.485, cy: 0 })).toMatchObject({ alignX: 47, snapped: 'face' });
});

it('stores a framing in the coordinates of the cut or of the clip', () => {
  const mirrors = { shown: true, clip: false };
  const frame = { zoom: 2, alignX: 30 };
  expect(frameCommandFor('c', 's', 'cut', frame, mirrors)).toMatchObject({ segmentId: 's', frame });
  expect(frameCommandFor('c', 's', 'clip', frame, mirrors)).toEqual({
    type: 'set-design',
    clipId: 'c',
    design: { videoZoom: 2, videoAlignX: 70 },
  });
});

it('moves texts in the steps that the film knows, no further than they can go', () => {
  const offsets = { min: -50, max: 15 };
  expect(movedTitle({ offsetX: 2 }, offsets, PLAY_RES, 54, -80)).toEqual({
    offsets: { offsetX: 7, offsetY: -10 },
    dx: 54,
    dy: -80,
  });
  expect(movedTitle({}, offsets, PLAY_RES, 10, 9999)).toEqual({
    offsets: { offsetX: 0, offsetY: 15 },
    dx: 0,
    dy: 120,
  });
  expect(movedCaption({ captionOffsetY: 10 }, offsets, PLAY_RES, -51)).toMatchObject({
    offsets: { captionOffsetY: 0 },
    dy: -50,
  });
  expect(movedCaption({ captionOffsetY: 40 }, offsets, PLAY_RES, 10)).toMatchObject({
    offsets: { captionOffsetY: 15 },
    dy: 0,
  });
});

it('puts a toolbar where it covers nothing, in more rows where one is too long', () => {
  const rect = (left: number, top: number, right: number, bottom: number) => ({ left, top, right, bottom });
  const shapes = [
    { rows: 1, columns: 6, width: 200, height: 36 },
    { rows: 2, columns: 3, width: 100, height: 66 },
    { rows: 6, columns: 1, width: 36, height: 186 },
  ];
  const stage = rect(0, 0, 800, 600);
  const place = (anchor: typeof stage, ...obstacles: (typeof stage)[]) => {
    const free = freeToolbarPlace(anchor, shapes, stage, obstacles);
    return free && [free.left, free.top, free.shape.rows];
  };
  const upright = rect(300, 0, 500, 600);
  expect(place(upright, upright), 'beside').toEqual([510, 282, 1]);
  expect(place(upright, upright, rect(700, 0, 800, 600), rect(0, 0, 100, 600)), 'in two rows').toEqual([
    510, 267, 2,
  ]);
  expect(place(rect(310, 560, 350, 590), upright), 'near the anchor').toEqual([90, 557, 1]);
  const wide = rect(60, 40, 740, 540);
  const controls = rect(250, 552, 550, 588);
  expect(place(rect(300, 480, 500, 520), wide, controls), 'below').toEqual([560, 550, 1]);
  expect(place(rect(500, 60, 730, 100), wide, controls), 'in a column').toEqual([750, 0, 6]);
  expect(place(upright, stage)).toBeNull();
});
