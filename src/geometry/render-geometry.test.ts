/*
 * Pins the pixel sizes, shares and ffmpeg filter texts that the geometry functions return for
 * given layouts, framings and faces. Most expectations are exact strings or numbers, so a change
 * in rounding, in the number of decimals or in the order of filters shows up here. No video is
 * rendered: the filter texts are only compared. The cases are independent, except that the labels
 * of eased canvases come from a counter that keeps running between calls.
 */
import { expect, test } from 'vitest';
import { ASPECTS } from '#shared/project/project-types.ts';
import { pictureSource } from './picture-source.ts';
import {
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  buildDualFrameChain,
  buildSourceCropFilter,
  checkBackground,
  croppedFace,
  framedFill,
  geometryFor,
  getFillTargetAspect,
  getPadForegroundGeometry,
  getSquareTitleGeometry,
  normalizeSegmentLayout,
  padVideoAcross,
  padVideoBand,
  pickFillFraming,
  pickFrontFraming,
  rotatedFace,
  shownFace,
  shownTrack,
  soloFraming,
  sourceCropFilter,
  sourceCropRect,
  squareRoomColumn,
  squareRoomOn,
  trackAspectFallback,
} from './render-geometry.ts';

const portrait = { width: 1080, height: 1920 };
/**
 * Bars of an eighth of the height above and below, so three quarters remain and the width is
 * untouched.
 */
const bars = { x: 0, y: 0.125, w: 1, h: 0.75 };

test('sizes of an aspect: a preview wins over full quality, the subtitle grid never changes', () => {
  expect(geometryFor(undefined, { full: true })).toEqual({
    aspect: '9:16',
    renderSize: portrait,
    playRes: { x: 1080, y: 1920 },
  });
  expect(geometryFor('16:9', { full: true, preview: true }).renderSize).toEqual({ width: 480, height: 270 });
  expect(geometryFor('4:5').renderSize).toEqual({ width: 864, height: 1080 });
});

test('the square stays inside every frame, also with room for text', () => {
  // Each row joins size, x and y of the plain square, the same for the square with room, and the x
  // of the text column. Object.values follows the order of the properties, so reordering them in
  // the result breaks the rows. The last number has to equal the x of the square with room: for
  // 16:9 that is (1920 - 606) / 2 = 657.
  const places = ASPECTS.map((aspect) => {
    const { renderSize, playRes } = geometryFor(aspect, { full: true });
    const plain = getSquareTitleGeometry(renderSize);
    const room = getSquareTitleGeometry(renderSize, { room: true });
    return [aspect, ...Object.values(plain), ...Object.values(room), squareRoomColumn(playRes).x].join(' ');
  });
  expect(places.sort()).toEqual([
    '16:9 1080 420 0 606 657 237 657',
    '1:1 1080 0 0 606 237 237 237',
    '3:4 1080 0 180 810 135 315 135',
    '4:3 1080 180 0 606 417 237 417',
    '4:5 1080 0 135 758 161 296 161',
    '5:4 1080 135 0 606 372 237 372',
    '9:16 1080 0 420 1080 0 420 0',
  ]);
});

test('the square makes room only for a fixed title with a first line on a frame wider than 9:16', () => {
  const on = {
    width: 1080,
    height: 1080,
    layout: 'square-title',
    title: { mode: 'fixed', line1: '제목', tagColor: 'yellow' },
  } as const;
  expect(squareRoomOn(on)).toBe(true);
  // Each entry changes one condition of `on`, so a failure points to that condition. A height of
  // 1920 makes the frame exactly 9:16, which is no longer wider than it.
  const off = [
    { ...on, height: 1920 },
    { ...on, layout: 'original-fit' },
    { ...on, title: { ...on.title, mode: 'intro' } as const },
    { ...on, title: { ...on.title, line1: '' } },
    { ...on, title: { ...on.title, tagColor: undefined } },
  ];
  expect(off.map(squareRoomOn)).toEqual(off.map(() => false));
});

test('a pad layout gives the same place for a picture and for a colour behind the video', () => {
  // The margin of 40 comes off both sides, 1080 - 80 = 1000, and the square is centred at (1920 -
  // 1000) / 2 = 460. The overlay and the pad have to agree on that 460.
  expect(getPadForegroundGeometry('square-title', portrait, null, 40)).toEqual({
    scaleFilter: 'scale=1000:1000:force_original_aspect_ratio=increase,crop=1000:1000',
    overlayX: '(W-w)/2',
    overlayY: '460',
    padX: '40',
    padY: '460',
  });
  const fitted = (margin: number) =>
    getPadForegroundGeometry('original-fit', portrait, null, margin)?.scaleFilter;
  expect(fitted(0)).toBe('scale=1080:1920:force_original_aspect_ratio=decrease');
  // 1080 - 25 = 1055 and 1920 - 25 = 1895 are odd, so both go down to the next even number.
  expect(fitted(12.5)).toBe('scale=1054:1894:force_original_aspect_ratio=decrease:force_divisible_by=2');
  expect(getPadForegroundGeometry('bottom-info', portrait)?.scaleFilter).toContain('crop=1080:1229');
  expect(getPadForegroundGeometry('top-gradient', portrait)).toBe(null);
});

test('where the video lies on the subtitle grid', () => {
  const band = (x: number, y: number) =>
    padVideoBand('original-fit', { x, y }, { sourceAspectRatio: 16 / 9 });
  // 1080 / (16 / 9) = 607.5 becomes 608 rows, which leaves (1920 - 608) / 2 = 656 above them.
  expect(band(1080, 1920)).toEqual({ top: 656, bottom: 1264 });
  expect(band(1080, 1350)).toEqual({ top: 371, bottom: 979 });
  const wide = { x: 1920, y: 1080 };
  expect(padVideoAcross('original-fit', wide, { sourceAspectRatio: 9 / 16 })).toEqual({
    left: 656,
    right: 1264,
  });
  // Without the aspect of the source the edges can't be computed, so the result is null rather
  // than a guess.
  expect(padVideoAcross('original-fit', wide)).toBe(null);
  expect(padVideoBand('blur-background', wide)).toBe(null);
});

test('only a clip with room for information may have cuts with it', () => {
  expect(normalizeSegmentLayout('blur-background', 'bottom-info').warning).toBe('segment-layout-unavailable');
  expect(normalizeSegmentLayout('bottom-info', 'bottom-info').layout).toBe('bottom-info');
  expect(normalizeSegmentLayout('blur-background', 'square-title').layout).toBe('square-title');
});

test('a zoom is applied once, by the layout that fills or in front of the one that fits', () => {
  const face = { zoom: 2, alignX: 10, alignY: 50 };
  const own = { zoom: 1.2 };
  const clip = { videoZoom: 1, videoAlignX: 50 };
  expect(pickFillFraming(clip)).toBe(null);
  expect(pickFillFraming({ ...clip, videoAlignY: 70 })).toEqual({ zoom: 1, alignX: 50, alignY: 70 });
  // `toBe` checks that the framing of the cut is handed on as the same object, ahead of that of
  // the face.
  expect(pickFillFraming({ ...clip, faceFraming: face, segmentFrame: own })).toBe(own);
  expect(pickFrontFraming({ ...clip, faceFraming: face })).toBe(face);
  const dualFrame = { split: 0.5, top: {}, bottom: {} };
  // With two frames the face's zoom of 2 is left out here, and the clip's zoom of 1 remains.
  expect(pickFrontFraming({ ...clip, faceFraming: face, dualFrame }).zoom).toBe(1);

  // 1080 / 1920 gives the ratio 0.5625, and the missing alignY becomes the middle, 0.500. The
  // commas inside min() are escaped, because a bare comma would end the filter.
  expect(framedFill(1080, 1920, { zoom: 1.5, alignX: 30 })).toBe(
    "crop='min(iw\\,ih*0.562500)/1.500':'min(iw/0.562500\\,ih)/1.500'" +
      ":'(iw-ow)*0.300':'(ih-oh)*0.500',scale=1080:1920",
  );
  expect(buildSourceCropFilter(1.5, 30)).toBe(
    ',crop=iw/1.500:ih/1.500:(iw-iw/1.500)*0.300:(ih-ih/1.500)*0.500',
  );
  // At zoom 1 the window is as large as the source, so an align has nothing to move and no filter
  // is written.
  expect(buildSourceCropFilter(1, 30)).toBe('');
  expect(buildSourceCropFilter(3.5)).toContain('iw/3.000');
});

test('a crop that moves has its commas escaped, one that changes its size a canvas with labels of its own', () => {
  const keys = [0, 1].map((t) => ({ t, alignX: 20 + t * 40, alignY: 50, vx: 0, vy: 0 }));
  const moving = buildSourceCropFilter(2, 20, 50, { zoom: 2, keys });
  expect(moving).toMatch(/^,crop=iw\/2\.000:ih\/2\.000:'\(iw-iw\/2\.000\)\*\(0\.2\+if\(lt\(t\\,0\)\\,0/);
  const ease = { at: 0, seconds: 0.5, zoom: 1, cx: 0.5, cy: 0.5, baseW: 1, baseH: 1, aspect: 4 / 3 };
  // The two calls have equal arguments, so only the counter can make their labels differ. The test
  // compares the labels with each other, since their numbers depend on how many canvases were
  // built before.
  const canvases = [1, 2].map(() => buildSourceCropFilter(2, 20, 50, { zoom: 2, keys, ease }));
  // The longer side is 1920, and the aspect of 4:3 gives 1920 / (4 / 3) = 1440 for the other.
  expect(canvases[0]).toContain('scale=1920:1440[');
  const labels = canvases.map((canvas) => /\[(ez\d+a)\]/.exec(canvas)?.[1]);
  expect(new Set(labels).size).toBe(2);
});

test('black bars come off in even pixels', () => {
  expect(sourceCropFilter(bars)).toBe('crop=iw:2*round(ih*0.75/2):0:2*round(ih*0.125/2),');
  // The top edge is 1080 * 0.125 = 135, and 2 * round(67.5) makes it 136. The height, 810, is even
  // already.
  expect(sourceCropRect(bars, 1920, 1080)).toEqual({ x: 0, y: 136, w: 1920, h: 810 });
  expect(sourceCropFilter(undefined)).toBe('');
});

test('a stored face is seen without bars, then turned, then mirrored', () => {
  const face = { cx: 0.2, cy: 0.4, h: 0.2, aspect: 16 / 9, look: 0.5 };
  const shown = { crop: bars, rotate: 90, mirror: true } as const;
  // Without bars cy is (0.4 - 0.125) / 0.75 = 0.3667 and the aspect is 2.3704. The turn makes cx 1
  // - 0.3667, and the mirror brings it back to 0.3667, while the old cx becomes cy. The height 0.2
  // / 0.75 is divided by 2.3704, because it is now measured along the former width. `look` doesn't
  // survive a quarter turn.
  expect(shownFace(face, shown)).toEqual({
    cx: expect.closeTo(0.366666666667, 11),
    cy: 0.2,
    h: expect.closeTo(0.1125, 11),
    aspect: expect.closeTo(0.421875, 11),
  });
  // A row of a track takes the same path as a single face. Its time in front and the value behind
  // the height stay as they are.
  expect(shownTrack([[7, 0.2, 0.4, 0.2, 1]], { ...shown, aspect: 16 / 9 })).toEqual([
    [7, expect.closeTo(0.366666666667, 11), 0.2, expect.closeTo(0.1125, 11), 1],
  ]);
  expect(shownFace(face, {})).toBe(face);
  expect(rotatedFace(face, 180)).toEqual({ ...face, cx: 0.8, cy: 0.6, look: -0.5 });
  // The centre lies inside the part cut off at the left, (0.05 - 0.1) / 0.9 < 0, so it is held at
  // the edge.
  expect(croppedFace({ ...face, cx: 0.05 }, { x: 0.1, y: 0, w: 0.9, h: 1 }).cx).toBe(0);
  // The missing aspect is passed over. 2 / 0.75 = 2.6667 without bars, and the quarter turn
  // inverts it to 0.375.
  expect(trackAspectFallback([undefined, 2], bars, 90)).toBeCloseTo(0.375, 9);
  expect(trackAspectFallback([2], null)).toBe(undefined);
});

test('two frames have even heights, and one person may fill both', () => {
  const heights = (split: number) =>
    buildDualFrameChain('[0:v]null', portrait, { split, top: {}, bottom: {} })?.match(/(?<=scale=1080:)\d+/g);
  // Each pair adds up to 1920. A split of 0.95 is held at 0.8, so 1536 and 384, and NaN falls back
  // to equal halves.
  expect([0.5, 0.55, 0.95, Number.NaN].map(heights)).toEqual([
    ['960', '960'],
    ['1056', '864'],
    ['1536', '384'],
    ['960', '960'],
  ]);
  expect(soloFraming({ zoom: 1.5, alignX: 20, alignY: 30 }, { cell: 'bottom' })).toEqual({
    zoom: 1,
    alignX: 25,
    alignY: 50,
  });
  // The zoom shrinks with the frame's share of the height, 2 * 0.6 = 1.2, and the aligns stay.
  expect(soloFraming({ zoom: 2, alignX: 70, alignY: 40 }, { split: 0.6 })).toEqual({
    zoom: 1.2,
    alignX: 70,
    alignY: 40,
  });
});

test('what lies behind the video', () => {
  const source = '[0:v]setpts=PTS-STARTPTS';
  expect(buildBlurBackgroundBase(source, portrait)).toBe(
    `${source},scale=270:480:force_original_aspect_ratio=increase,crop=270:480,gblur=sigma=5.5,` +
      'eq=brightness=-0.08,scale=1080:1920:flags=bilinear[bg]',
  );
  // A frame that already has the size of the small blurred picture needs no scaling up.
  expect(buildBlurBackgroundBase(source, { width: 270, height: 480 })).not.toContain('bilinear');

  const picture = { path: '/배경.jpg', dim: 0.8 };
  // Orientation 6 has to show up below as transpose=1, placed before the scale and crop so that
  // these work on the upright picture.
  const checks = { isAllowed: () => true, readOrientation: () => 6 };
  const { backgroundImage } = checkBackground(picture, checks);
  expect(backgroundImage).toEqual({ path: '/배경.jpg', dim: 0.8, orientation: 6 });
  expect(buildBackgroundImageBase(backgroundImage!, portrait, (path) => path)).toBe(
    `${pictureSource('/배경.jpg')},trim=end_frame=1,settb=AVTB,transpose=1,scale=1080:1920:force_original_aspect_ratio=increase,crop=1080:1920,` +
      'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p,eq=brightness=-0.80[bg]',
  );
  const none = { ...checks, isAllowed: () => false };
  expect(checkBackground(picture, none).warning).toBe('background-unavailable');
  // Having no picture is no fault, so there is no warning even though the check would refuse every
  // path.
  expect(checkBackground(undefined, none).warning).toBe(null);
});

// The square layout fills a square, the one with information a box 1229 high, and the last one the
// whole frame.
test.each([
  ['square-title', 1],
  ['bottom-info', 1080 / 1229],
  ['top-gradient', 9 / 16],
])('the box that %s fills has the aspect %f', (layout, aspect) => {
  expect(getFillTargetAspect(layout, { width: 1080, height: 1920 })).toBeCloseTo(aspect, 6);
});
