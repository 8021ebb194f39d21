/*
 * Follows the card from the raw payload to exported pixels. The first tests check which choices
 * yield a card and which layouts ignore it, by comparing plain values and filter graphs. The last
 * one renders a short film with ffmpeg and samples single pixels.
 */
import { expect, test } from 'vitest';
import { createVideoFilters } from '#render/picture/video-filter.ts';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import { PLAIN_FILTERS } from '#render/testing/plain-services.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { VideoFilterOptions } from '#shared/render/render-types.ts';
import { drawnCard, videoCardGeometry } from './video-card.ts';

const cardOf = (videoCard: unknown) => drawnCard(readPayload({ videoCard }).videoCard);
const { buildVideoFilter } = createVideoFilters(PLAIN_FILTERS);

test('a card is what draws something, and a border or a frame wins over the soft edge', () => {
  for (const off of [{ round: false }, { titleRoom: true }, { border: 'red' }, [], null])
    expect(cardOf(off)).toBeNull();
  // `drawnCard` would keep `soft` beside a border, so the border already wins in `readPayload`.
  expect(cardOf({ soft: true, border: '#abc' })).toEqual({ round: false, border: '#abc' });
  expect(cardOf({ soft: true })).toEqual({ round: false, border: null, soft: true });
  const phone = cardOf({ frame: 'phone', soft: true, border: '0x1f5b6a' })!;
  // From the shorter side, 1080: the pad is 23.76, rounded to an even 24, and the margin 37.8,
  // rounded to 38, plus that pad. The phone gets its radius although `round` is false.
  expect(videoCardGeometry({ width: 1920, height: 1080 }, phone)).toEqual({
    margin: 62,
    radius: 65,
    border: 8,
    frame: 'phone',
    pad: 24,
  });
});

test('a filled frame and two frames get no card', () => {
  const videoCard = { round: true } as const;
  const dualFrame = { split: 0.5, top: {}, bottom: {} };
  expect(buildVideoFilter('top-gradient', null, { videoCard })).toBe(
    buildVideoFilter('top-gradient', null, {}),
  );
  expect(buildVideoFilter('original-fit', null, { videoCard, dualFrame })).toBe(
    buildVideoFilter('original-fit', null, { dualFrame }),
  );
});

const RED = [255, 0, 0];
/**
 * The white canvas as rendered. In the soft case, x = 43 lies 17.5 pixels inside the card's edge,
 * and the feather is 36. That gives t = 0.49 and an alpha of 0.48, so green is about 247 * 0.52 =
 * 128.
 */
const PAPER = [247, 247, 245];

// The square reaches from (0, 280) to (720, 1000), and the card is 26 pixels inside it.
test.each<[VideoFilterOptions, [x: number, y: number, colour: number[]][]]>([
  [
    { videoCard: { round: true, border: 'auto' } },
    [
      [30, 310, PAPER],
      [27, 640, [20, 28, 40]],
      [36, 640, RED],
    ],
  ],
  [{ videoCard: { border: 'auto' }, canvasBackground: 'navy' }, [[27, 307, [255, 255, 255]]]],
  [{ videoCard: { soft: true } }, [[43, 640, [251, 127, 126]]]],
  [
    { videoCard: { frame: 'phone' } },
    [
      [22, 640, PAPER],
      [36, 640, [17, 19, 24]],
      [360, 336, [17, 19, 24]],
      [200, 336, RED],
    ],
  ],
])('the last picture of a film still has its card: %j', (options, pixels) => {
  const graph = buildVideoFilter('square-title', null, { canvasBackground: 'white', ...options });
  const input = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=10:d=0.3'];
  const film = ffmpeg(
    ...input,
    '-filter_complex',
    graph,
    '-map',
    '[v]',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    '-',
  );
  const pictureBytes = 720 * 1280 * 3;
  expect(film.length).toBe(3 * pictureBytes);
  for (const [x, y, colour] of pixels) {
    // Skips two of the three pictures. The edge is painted on the first one only, so the last
    // shows whether it is repeated.
    const at = 2 * pictureBytes + (y * 720 + x) * 3;
    const apart = colour.map((level, channel) => Math.abs(film[at + channel]! - level));
    expect(Math.max(...apart), `${x}, ${y}`).toBeLessThan(10);
  }
});
