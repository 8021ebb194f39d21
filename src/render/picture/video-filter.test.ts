/*
 * Compares the text of filter graphs, so the order of steps and the rounding of numbers are part
 * of what is checked. `buildVideoFilter` writes one graph for a whole clip, while `drawBody`
 * continues a graph that ends in `[v]` and draws one stretch of the clip on it. One pair built
 * from the plain services is shared, but the stacking test builds its own, because its brand mark
 * has to leave a trace in the text.
 */
import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import type { VideoFilterOptions } from '#shared/render/render-types.ts';
import { brandNameFontArgs } from '#subtitles/document/brand-row.ts';
import { PLAIN_FILTERS } from '../testing/plain-services.ts';
import { buildFadeFilter, createVideoFilters } from './video-filter.ts';

const { buildVideoFilter, drawBody } = createVideoFilters(PLAIN_FILTERS);
const START = '[0:v]setpts=PTS-STARTPTS';

test('each layout draws its plain graph when nothing else is on', () => {
  const cover = (w: number, h: number) =>
    `scale=${w}:${h}:force_original_aspect_ratio=increase,crop=${w}:${h}`;
  // The background is blurred at 270x480, three eighths of the frame in each direction, and only
  // then enlarged. The source is read twice, once for each branch.
  const blurred =
    `${START},${cover(270, 480)},gblur=sigma=5.5,eq=brightness=-0.08,scale=720:1280:flags=bilinear[bg];` +
    `${START},scale=720:1280:force_original_aspect_ratio=decrease[fg];[bg][fg]overlay=(W-w)/2:(H-h)/2[v]`;
  // An unknown layout name falls through to the blurred background. In `bottom-info` the tone
  // comes before the padding, so the ivory band keeps its colour. The square title leaves (1920 -
  // 1080) / 2 = 420 pixels on each side.
  const table: [string, VideoFilterOptions, string][] = [
    [
      'original-fit',
      {},
      `${START},scale=720:1280:force_original_aspect_ratio=decrease,pad=720:1280:(ow-iw)/2:(oh-ih)/2:color=0x000000[v]`,
    ],
    ['blur-background', {}, blurred],
    ['of a later version', {}, blurred],
    [
      'bottom-info',
      { videoTone: 'grayscale', canvasBackground: 'ivory' },
      `${START},${cover(720, 819)},format=gray,format=yuv420p,pad=720:1280:0:0:color=0xefe9dd[v]`,
    ],
    [
      'square-title',
      { renderSize: { width: 1920, height: 1080 } },
      `${START},${cover(1080, 1080)},pad=1920:1080:420:0:color=0x000000[v]`,
    ],
  ];
  for (const [layout, options, graph] of table) expect(buildVideoFilter(layout, null, options)).toBe(graph);
});

test('a zoom is one crop: before layouts that fit the source, inside those that fill their box', () => {
  // Zoom 2 keeps half of the width and height. Alignment is a percentage of the spare room: 0
  // keeps the left edge, 50 the middle.
  const zoomed = { videoZoom: 2, videoAlignX: 0, videoAlignY: 50 };
  const front = ',crop=iw/2.000:ih/2.000:(iw-iw/2.000)*0.000:(ih-ih/2.000)*0.500';
  expect(buildVideoFilter('original-fit', null, zoomed)).toContain(`${START}${front},scale=`);
  const filled = buildVideoFilter('top-gradient', null, zoomed);
  expect(filled).not.toContain(front);
  expect(filled.match(/crop=/g)).toHaveLength(1);
});

test('captions are burned before the clip is sped up, and fades come last, on the length as played', () => {
  const options = { speed: 1.25, frameRate: 30, durationSeconds: 12.5, fadeOut: true };
  // The clip plays for 12.5 / 1.25 = 10 seconds, so a fade of 0.7 seconds starts at 9.30. The
  // apostrophe in the path has to survive two levels of ffmpeg quoting.
  const tail = ",ass='/t/O'\\\\\\''B/a.ass',setpts=PTS/1.25,fps=30,fade=t=out:st=9.30:d=0.70[v]";
  expect(buildVideoFilter('top-gradient', "/t/O'B/a.ass", options).endsWith(tail)).toBe(true);
  // The times of each part begin at 0, but its captions and fades use the times of the whole clip.
  const fade = 'fade=t=out:st=9.30:d=0.70';
  // Moves the timestamps forward for one filter and back again afterwards, so that the filter sees
  // the clip's time while the stretch still begins at 0.
  const shifted = (ticks: number, filter: string) =>
    `,settb=1/90000,setpts=PTS+${ticks},${filter},setpts=PTS-${ticks}`;
  // Before the speed change, 30 / 1.25 = 24 pictures a second are drawn, which is 90000 / 24 =
  // 3750 ticks for each.
  const drawn = (captionTicks: number, fades: string) =>
    `[vbody];[vbody]settb=1/90000,setpts=N*3750${shifted(captionTicks, "ass='/a.ass'")},setpts=PTS/1.25,fps=30${fades}[v]`;
  const whole = { at: 0, playedAt: 0, seconds: 12.5 };
  expect(drawBody('[v]', '/a.ass', options, whole)).toBe(drawn(45, `,${fade}`));
  // Captions follow the time before the speed change, 5 * 90000 ticks plus the same 45 as above,
  // but fades follow the played time, 4 * 90000. The stretch ends at 4 + 7.5 / 1.25 = 10 seconds,
  // after the fade's start, so the fade is kept.
  const later = { at: 5, playedAt: 4, seconds: 7.5 };
  expect(drawBody('[v]', '/a.ass', options, later)).toBe(drawn(450_045, shifted(360_000, fade)));
  expect(buildFadeFilter(0.3, { fadeIn: true, fadeInColor: '0xf7f7f5', fadeOut: true })).toMatch(
    /fade=t=in:st=0:d=0\.28:color=0xf7f7f5,.*fade=t=out:st=0\.25:d=0\.25$/,
  );
});

test('the closing fade waits for the last word', () => {
  expect(buildFadeFilter(9, { fadeOut: true, endRest: 0.3 })).toContain('fade=t=out:st=8.70:d=0.30');
});

test('a background picture and a free place only count where they apply', () => {
  const backgroundImage = { path: '/bg.png', dim: 0 };
  expect(buildVideoFilter('square-title', null, { backgroundImage })).toContain("movie='/bg.png'");
  expect(buildVideoFilter('top-gradient', null, { backgroundImage })).not.toContain('movie=');

  // Half of 720 is 360, and a 16:9 picture of that width is 202 high after rounding down. With
  // face framing set, the free place is ignored.
  const videoPlace = { x: 0.5, y: 0.3, size: 0.5 };
  const placed = buildVideoFilter('original-fit', null, { videoPlace });
  expect(placed).toContain('scale=360:202');
  const faceFraming = { zoom: 1.2, alignX: 50, alignY: 50 };
  expect(buildVideoFilter('original-fit', null, { videoPlace, faceFraming })).not.toContain('scale=360:202');
});

test('layers and brand mark are stacked by the services that draw them', () => {
  const filters = createVideoFilters({
    ...PLAIN_FILTERS,
    brandMark: {
      brandMarkLayout: () => ({ markSize: 68, mark: { x: 10, y: 20 } }),
      applyBrandOverlayToFilter: (filter, { markPath }) => `${filter};mark ${markPath}`,
    },
  });
  const picture = { kind: 'image', from: 0, to: 1, x: 0, y: 0, w: 1 } as const;
  // The layer with `fill` goes into the `[lf0]` chain below the other one, although it comes later
  // in the list. Captions follow both layers, and the mark comes after `[v]`.
  const layers: Layer[] = [
    { ...picture, id: 'a', path: '/over.png' },
    { ...picture, id: 'b', path: '/under.png', fill: true },
  ];
  const brandOverlay = { markPath: '/m.png' } as VideoFilterOptions['brandOverlay'];
  expect(filters.buildVideoFilter('top-gradient', '/c.ass', { layers, brandOverlay })).toMatch(
    /^\[0:v\].*\[lf0\];movie='\/under.*\[lfout\];\[lfout\]null\[lv0\];movie='\/over.*\[lvout\];\[lvout\]null,ass='\/c\.ass'\[v\];mark \/m\.png$/,
  );
});

test('the brand name is written in its own font, bold only where the font has it', () => {
  expect(brandNameFontArgs({ nameFont: 'Pretendard' }, 'Jua')).toEqual({
    fontFamily: 'Pretendard',
    bold: -1,
  });
  // ASS writes colours as alpha, blue, green, red, so this is the RGB colour 141C28.
  expect(brandNameFontArgs({ nameFont: 'My Font', nameColor: 'ink' }, 'Jua')).toEqual({
    fontFamily: 'My Font',
    bold: 0,
    primaryColor: '&H00281C14',
  });
  expect(brandNameFontArgs({}, 'Jua')).toEqual({ fontFamily: 'Jua' });
});
