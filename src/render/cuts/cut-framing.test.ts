import { expect, test, vi } from 'vitest';
import type { FacePath, PlanSegment } from '#shared/render/render-types.ts';
import { faceFramingAt } from '../cameras/angle-framing.ts';
import { computeFaceFramings, type FaceRules, getFillTargetAspect } from './cut-framing.ts';

const SIZE = { width: 1080, height: 1920 };
const FACE = { cx: 0.25, cy: 0.4, h: 0.2, aspect: 16 / 9 };
const cut = (startSeconds: number, endSeconds: number, more: Partial<PlanSegment> = {}): PlanSegment => ({
  id: `${startSeconds}`,
  startSeconds,
  endSeconds,
  durationSeconds: endSeconds - startSeconds,
  text: '',
  purpose: '',
  captions: [],
  face: FACE,
  ...more,
});

/** Stand-ins that show what they were given: the face's place, and a path that counts source seconds. */
function rulesFor() {
  const rules: FaceRules = {
    framingForFace: (face) => face && { zoom: 1.2, alignX: Math.round(face.cx * 100), alignY: 50 },
    withPunchIn: (framings) => framings.map((framing) => framing && { ...framing, zoom: 2 }),
    trackPath: vi.fn(({ from, faceTrack }) => ({
      zoom: 1.5,
      keys: [{ t: from, alignX: (faceTrack[0]?.[1] ?? 0) * 100, alignY: 50, vx: 0, vy: 0 }],
    })),
    pathWithin: (path, from) => ({ ...path, keys: path.keys.map((key) => ({ ...key, t: key.t - from })) }),
    framingAt: ({ zoom, keys }, seconds) => ({ zoom, alignX: keys[0]!.alignX + seconds, alignY: 50 }),
    easeFromPrevious: (framing, previous) =>
      framing && previous ? { ...framing, alignY: previous.alignX } : framing,
  };
  return rules;
}

test('follows a face as the viewer sees it, and no face of another picture', () => {
  const cuts = [
    cut(0, 5),
    cut(5, 9, { mirror: true }),
    cut(9, 12, { mirror: true, faceInAngle: true, angle: { path: '/b.mp4', offset: 0 } }),
    cut(12, 15, { face: undefined }),
  ];
  const places = (faceFollow?: 'track' | 'punch') =>
    computeFaceFramings(cuts, { faceFollow, layout: 'top-gradient' }, SIZE, { rules: rulesFor() }).map(
      (framing) => framing && [framing.zoom, framing.alignX],
    );
  expect(places('track')).toEqual([[1.2, 25], [1.2, 75], [1.2, 25], null]);
  expect(places('punch')[1]).toEqual([2, 75]);
  expect(places()).toEqual([null, null, null, null]);
  expect(computeFaceFramings(cuts, { faceFollow: 'track' }, SIZE)).toEqual([null, null, null, null]);
});

test('pieces of one cut share one way of the window', () => {
  const track: Partial<PlanSegment> = { faceTrack: [[10, 0.3, 0.5, 0.2]], faceTrackRange: [10, 20] };
  const cuts = [cut(10, 13, track), cut(15, 20, track), cut(30, 32)];
  const rules = rulesFor();
  const framings = computeFaceFramings(cuts, { faceFollow: 'smooth' }, SIZE, { rules });
  expect(rules.trackPath).toHaveBeenCalledTimes(1);
  expect(framings.map((framing) => framing?.path?.keys[0]?.t)).toEqual([0, -5, undefined]);
  // Each comes over from where the one before was, and a cut without a track stands still.
  expect(framings.map((framing) => framing?.alignY)).toEqual([50, 30, 30]);
  const path = framings[0]?.path as FacePath;
  expect(faceFramingAt({ zoom: 1, alignX: 0, alignY: 0, path }, 2, rules.framingAt)).toEqual({
    zoom: 1.5,
    alignX: 32,
    alignY: 50,
  });
});

test.each([
  ['square-title', 1],
  ['bottom-info', 1080 / 1229],
  ['top-gradient', 9 / 16],
])('the box that %s fills has the aspect %f', (layout, aspect) => {
  expect(getFillTargetAspect(layout, SIZE)).toBeCloseTo(aspect, 6);
});
