import { expect, test } from 'vitest';
import { audioWaveRect, buildAudioWaveOverlay, captionBand, videoRectFor } from './audio-wave.ts';

const frame = { width: 1080, height: 1920 };

test('the wave stands low inside the video and steps out of the way of moved captions', () => {
  const fitted = videoRectFor({ layout: 'blur-background', renderSize: frame, sourceAspect: 16 / 9 });
  expect(fitted).toEqual({ x: 0, y: 656.25, w: 1080, h: 607.5, full: false });
  expect(audioWaveRect(fitted, frame, 'wave')).toEqual({ x: 108, y: 1137, w: 864, h: 96 });

  const full = videoRectFor({ layout: 'top-gradient', renderSize: frame });
  expect(audioWaveRect(full, frame, 'wave')).toEqual({ x: 152, y: 1163, w: 776, h: 104 });
  expect(audioWaveRect(full, frame, 'bars')).toEqual({ x: 162, y: 1163, w: 756, h: 104 });
  expect(audioWaveRect(full, frame, 'wave', captionBand(40, 1920)).y).toBe(933);
  // There is no space above the captions, so the wave is placed below them.
  expect(audioWaveRect(fitted, frame, 'wave', { top: 700, bottom: 1200 }).y).toBe(1219);
});

test('moved captions stay inside the safe part of the frame', () => {
  expect(captionBand(0, 1920)).toEqual({ top: 1648, bottom: 1840 });
  expect(captionBand(100, 1920)).toEqual({ top: 120, bottom: 312 });
  expect(captionBand(undefined, 1920)).toBeNull();
});

test('cards, placement and square layouts move the video that the wave stands in', () => {
  const box = (layout: string, more = {}) => videoRectFor({ layout, renderSize: frame, margin: 38, ...more });
  expect(box('square-title')).toEqual({ x: 38, y: 458, w: 1004, h: 1004, full: false });
  expect(box('bottom-info')).toEqual({ x: 38, y: 38, w: 1004, h: 1153, full: false });
  expect(box('original-fit', { sourceAspect: 1 })).toEqual({ x: 38, y: 458, w: 1004, h: 1004, full: false });
  expect(box('square-title', { margin: 0, place: { x: 0.5, y: 0.25, size: 0.5 } })).toEqual({
    x: 270,
    y: 210,
    w: 540,
    h: 540,
    full: false,
  });
  expect(box('square-title', { dualFrame: true, place: { x: 0.5, y: 0.25, size: 0.5 } }).full).toBe(true);
});

test('bars are one column each, with a gap behind', () => {
  const text = buildAudioWaveOverlay(
    'bars',
    { x: 108, y: 1137, w: 864, h: 96 },
    { colorHex: 'fff500', frameRate: 30 },
  );
  expect(text).toMatch(/^\[wvbase\];\[0:a\].*showwaves=s=36x96:mode=cline:rate=30:colors=0xFFF500/);
  expect(text).toContain('scale=864:96:flags=neighbor');
  expect(text).toContain('if(lt(mod(X\\,24)\\,14)\\,alpha(X\\,Y)\\,0)');
  expect(text).toMatch(/\[aw\];\[wvbase\]\[aw\]overlay=108:1137:eof_action=pass$/);
});
