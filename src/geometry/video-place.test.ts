import { expect, test } from 'vitest';
import { buildPlacedChain, layoutBox, placedBox, placeRest } from './video-place.ts';

const frame = { width: 1080, height: 1920 };
const place = { x: 0.5, y: 0.5, size: 0.5 };

test('a placement rests while something else decides where the video stands', () => {
  const cases: [object, string | null][] = [
    [{ dualFrame: {}, faceFollow: 'track', videoCard: { round: true } }, 'dual'],
    [{ faceFollow: 'track', videoCard: { round: true } }, 'face'],
    [{ faceFollow: 'off', videoCard: { border: 'auto' } }, 'card'],
    [{ videoCard: { titleRoom: true } }, null],
    [{ videoPlace: undefined }, 'none'],
  ];
  for (const [choices, rest] of cases) expect(placeRest({ videoPlace: place, ...choices })).toBe(rest);
});

test('the placed box has even sides and stays inside the frame', () => {
  expect(placedBox('original-fit', frame, place)).toEqual({ x: 270, y: 809, w: 540, h: 302 });
  expect(placedBox('original-fit', frame, { ...place, y: 0.05 }).y).toBe(0);
  expect(placedBox('bottom-info', frame, { x: 1, y: 1, size: 0.5 })).toEqual({
    x: 540,
    y: 1306,
    w: 540,
    h: 614,
  });
  const wide = { width: 1920, height: 1080 };
  expect(layoutBox('blur-background', wide, { sourceAspect: 9 / 16 })).toMatchObject({ w: 607.5, h: 1080 });
  expect(layoutBox('square-title', wide, { room: true })).toEqual({ x: 657, y: 237, w: 606, h: 606 });
});

test('the tone colours the canvas only where the layout does so too', () => {
  const chain = {
    source: '[0:v]null',
    renderSize: frame,
    rect: placedBox('original-fit', frame, place),
    fillFraming: null,
    toneFilter: ',format=gray',
    canvasColor: '0x0f1b2d',
    escapePath: (path: string) => path,
  };
  expect(buildPlacedChain('original-fit', chain)).toBe(
    '[0:v]null,scale=1080:1920,setsar=1,drawbox=x=0:y=0:w=iw:h=ih:color=0x0f1b2d:t=fill[bg];' +
      '[0:v]null,scale=540:302:force_original_aspect_ratio=decrease:force_divisible_by=2[fg];' +
      '[bg][fg]overlay=270+(540-w)/2:809+(302-h)/2,format=gray',
  );
  const backgroundImage = { path: 'a.jpg', dim: 0 };
  expect(buildPlacedChain('original-fit', { ...chain, backgroundImage })).toContain(',format=gray[fg]');
});
