/*
 * Checks when text counts as lying over the video, with boxes on both sides of the video's edges.
 * The first two tests compare heights only, through padTextOverVideo. The last one builds the
 * brand row's box and hands it to brandRowOverVideo, which compares the horizontal place as well.
 */
import { expect, test } from 'vitest';
import { brandRowBox, brandRowOverVideo, padTextOverVideo } from './text-over-video.ts';

const LANDSCAPE = { x: 1920, y: 1080 };

test('text counts as over the video when more than half of it is', () => {
  const wide = { sourceAspectRatio: 16 / 9 };
  // The first and third case put the video's lower edge below 1190 but no lower than 1215. At
  // 1215, exactly 40 of the 80 pixels from 1175 to 1255 would be inside, and half isn't enough.
  const cases: [string, object, [x: number, y: number], [top: number, bottom: number], boolean][] = [
    ['square-title', {}, [1080, 1350], [1150, 1230], true],
    ['square-title', {}, [1080, 1350], [1190, 1270], false],
    ['square-title', {}, [1080, 1350], [1175, 1255], false],
    ['original-fit', wide, [1080, 1080], [100, 160], false],
    ['original-fit', wide, [1080, 1080], [240, 300], true],
    ['bottom-info', {}, [1080, 1350], [800, 860], true],
    ['bottom-info', { cardInset: 38 }, [1080, 1350], [790, 850], true],
    ['bottom-info', { cardInset: 38 }, [1080, 1350], [804, 864], false],
    ['blur-background', {}, [1080, 1350], [600, 700], true],
    ['square-title', {}, [1080, 1350], [700, 700], false],
    ['square-title', {}, [1080, 1920], [900, 1000], true],
    ['original-fit', wide, [1080, 1920], [700, 800], true],
    ['original-fit', wide, [1080, 1920], [200, 300], false],
    // A tall source and two pictures leave no margins for text.
    ['original-fit', { sourceAspectRatio: 9 / 16 }, [1080, 1920], [200, 300], true],
    ['original-fit', { sourceAspectRatio: 1 }, [1080, 1920], [200, 300], false],
    ['square-title', { dualFrame: { split: 0.5 } }, [1080, 1920], [200, 300], true],
  ];
  for (const [layout, options, [x, y], [top, bottom], expected] of cases) {
    expect(padTextOverVideo(layout, options, { x, y }, [{ top, bottom }])).toBe(expected);
  }
});

test('a video that the user placed counts where it stands, on 9:16 as well', () => {
  const placed = { videoPlace: { x: 0.5, y: 0.2, size: 0.5 }, sourceAspectRatio: 1 };
  const over = (options: object, top: number) =>
    padTextOverVideo('square-title', options, { x: 1080, y: 1920 }, [{ top, bottom: top + 80 }]);
  expect([over(placed, 300), over(placed, 900)]).toEqual([true, false]);
  // Only placeApplies reads the card, so the changed answer means that the chosen place is dropped
  // and the layout's usual one counts.
  expect(over({ ...placed, videoCard: { round: true } }, 300)).toBe(false);
});

test('the brand row must lie over the video across as well', () => {
  const place = { mark: { x: 96, y: 60 }, markSize: 64, text: { x: 172, y: 92 }, fontSize: 40 };
  const box = brandRowBox(place, '우리 교회', (text, size) => text.length * size);
  // The right edge is 172 + 5 × 40 = 372, since the space in the name counts as a character.
  expect(box).toEqual({ top: 60, bottom: 124, left: 96, right: 372 });
  expect(brandRowBox({ ...place, mark: null }, '가', () => 40)).toEqual({
    top: 72,
    bottom: 112,
    left: 172,
    right: 212,
  });

  // The row keeps its height of 60 to 124, so the two answers for a 9:16 source differ only
  // through the horizontal place.
  const over = (left: number, sourceAspectRatio?: number) =>
    brandRowOverVideo('original-fit', { sourceAspectRatio }, LANDSCAPE, { ...box, left, right: left + 300 });
  expect([over(96, 9 / 16), over(700, 9 / 16), over(700)]).toEqual([false, true, false]);
  // Without a logo and a name the box is all zeros, and a stretch without length is never inside.
  const nothing = brandRowBox({ ...place, mark: null, text: null }, '', () => 0);
  expect(brandRowOverVideo('original-fit', { sourceAspectRatio: 1 }, LANDSCAPE, nothing)).toBe(false);
});
