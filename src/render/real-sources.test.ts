// Tests sources as cameras and recorders create them, through import, the stage's still and the export.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { checkVideo } from '#projects/sources/video-check.ts';
import type { CutTransition } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { eventsOf, FLASH, ffmpeg } from './testing/flash-and-beep.ts';
import { realFilms } from './testing/real-films.ts';

const root = mkdtempSync(join(tmpdir(), 'real-sources-'));
/** ffmpeg would treat such a file name as a pattern for several pictures. */
const work = join(root, 't 100%d');
mkdirSync(work);
afterAll(() => rmSync(root, { recursive: true }));

/**
 * `squareAspect` also uses this size to find its way in the raw bytes, so films and stills must be
 * rendered with it.
 */
const renderSize = { width: 270, height: 480 };
const { services, renderFilm, frames: stills } = realFilms(root, work);

type Cut = [from: number, to: number, transitionIn?: CutTransition];

/**
 * The measurements depend on these settings. A black background keeps the square the only lit
 * area, a closing fade would darken the last frame that `squareAspect` reads, and trimmed silence
 * would change the length of the cuts.
 */
const payloadOf = (
  videoPath: string,
  cuts: Cut[],
  layout: RenderPayload['layout'] = 'original-fit',
): RenderPayload => ({
  videoPath,
  layout,
  canvasBackground: '#000000',
  effects: { fadeOut: false },
  silenceTrimMode: 'off',
  candidate: {
    segments: cuts.map(([sourceStartSeconds, sourceEndSeconds, transitionIn], index) => ({
      id: `manual-${index}`,
      sourceStartSeconds,
      sourceEndSeconds,
      transitionIn,
    })),
  },
});

/**
 * Each film overwrites the one before, so a film must be measured before the next is rendered.
 */
const filmOf = async (...clip: Parameters<typeof payloadOf>) =>
  (await renderFilm(payloadOf(...clip), join(root, 'film.mp4'), { renderSize })).outputPath;

/** Creates a video with a grey square in the middle that turns white with each beep. */
function makeSource(
  name: string,
  { size = '320x180', seconds = 6, sound = seconds, filter = 'null', args = [] }: Recipe,
) {
  const square = 'drawbox=(iw-100)/2:(ih-100)/2:100:100:t=fill';
  // `filter` runs last, so a recipe can squeeze the finished picture. The sine below has a
  // frequency of 6283 / 2π, about 1000 Hz.
  const picture = `color=black:s=${size}:r=30:d=${seconds},${square}:c=0x606060,${square}:c=white:enable='${FLASH}',${filter}`;
  const beeps = `aevalsrc='0.5*sin(6283*t)*${FLASH}':s=48000:d=${sound}`;
  const path = join(root, name);
  ffmpeg(
    '-y',
    '-f',
    'lavfi',
    '-i',
    picture,
    '-f',
    'lavfi',
    '-i',
    beeps,
    '-preset',
    'ultrafast',
    ...args,
    path,
  );
  return path;
}

interface Recipe {
  size?: string;
  seconds?: number;
  /** Length of the sound in seconds, if it differs from that of the picture. */
  sound?: number;
  filter?: string;
  args?: string[];
}

/**
 * Joins a wide and a tall half without encoding them again, so the picture size changes in the
 * middle of one stream. The Annex B form carries each half's H.264 parameters within the stream.
 * PCM sound adds no encoder padding at the join, and halves of whole seconds keep the beat
 * regular.
 */
function makeChangingSource(): string {
  const halves = ['320x180', '180x320'].map((size) =>
    makeSource(`${size}.mkv`, {
      size,
      seconds: 3,
      args: ['-c:a', 'pcm_s16le', '-bsf:v', 'h264_mp4toannexb'],
    }),
  );
  const [list, path] = [join(root, 'halves.txt'), join(root, 'call.mkv')];
  writeFileSync(list, halves.map((half) => `file '${half}'`).join('\n'));
  ffmpeg('-y', '-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy', path);
  return path;
}

const greyFrames = (path: string, filter = 'null') =>
  ffmpeg('-i', path, '-vf', `${filter},format=gray`, '-f', 'rawvideo', '-');

/**
 * Divides the square's width by its height in the last frame, measured along the middle row and
 * the middle column. The threshold of 48 lies below the grey of 0x60 (96), so the square counts
 * whether or not it is flashing.
 */
function squareAspect(path: string): number {
  const { width, height } = renderSize;
  const picture = greyFrames(path).subarray(-width * height);
  const lit = (count: number, at: (step: number) => number) =>
    Array.from({ length: count }, (_, step) => picture[at(step)]!).filter((level) => level > 48).length;
  return lit(width, (x) => (height / 2) * width + x) / lit(height, (y) => y * width + width / 2);
}

const INTERLACED = ['-flags', '+ildct+ilme'];
const ONE: Cut[] = [[0.2, 5.2]];
const TWO: Cut[] = [
  [0.2, 1.2],
  [2.2, 5.2],
];
const BLENDED: Cut[] = [
  [0.2, 1.2],
  [2, 5.2, 'dissolve'],
];

// Sources last 6 seconds and are cut as `ONE` and `TWO` unless the third entry says otherwise. Its
// `flashes` is the second at which the picture ends. The squeezed sources are still shown as
// 320x180: 240 * 4/3 = 320 and 360 * 8/9 = 320.
test.each<[string, () => string, { seconds?: number; films?: Cut[][]; flashes?: number }?]>([
  ['wide pixels', () => makeSource('hdv.mp4', { filter: 'scale=240:180,setsar=4/3' })],
  ['narrow pixels', () => makeSource('dv.mp4', { filter: 'scale=360:180,setsar=8/9' })],
  ['fields', () => makeSource('fields.mp4', { filter: 'setfield=tff', args: INTERLACED })],
  [
    'no length in its header',
    () =>
      makeSource('browser.webm', {
        args: ['-c:v', 'libvpx', '-deadline', 'realtime', '-threads', '1', '-live', '1'],
      }),
  ],
  [
    'a picture that ends before the sound',
    () => makeSource('screen.mp4', { seconds: 3, sound: 6 }),
    {
      flashes: 3,
      films: [
        ONE,
        [[4.2, 5.8]],
        [
          [2.2, 3.2],
          [4, 5.2, 'dissolve'],
        ],
      ],
    },
  ],
  ['a change of size', makeChangingSource, { films: [ONE, TWO, BLENDED] }],
  ['two seconds', () => makeSource('short.mp4', { seconds: 2 }), { seconds: 2, films: [[[0, 2]]] }],
])('a source with %s keeps its shape, its length and its beat', async (_, make, expected = {}) => {
  const { seconds = 6, films = [ONE, TWO], flashes: pictureSeconds = seconds } = expected;
  const path = make();
  expect((await checkVideo(path, services.probe))?.durationSeconds).toBeCloseTo(seconds, 1);

  // For the source whose picture stops at 3 seconds, this asks for second 5, so the still must
  // show a repeated picture.
  const still = await stills.renderShortPayloadToFrame(payloadOf(path, [[0, seconds]]), {
    renderSize,
    atSourceSecond: seconds - 1,
  });
  expect(squareAspect(still.framePath)).toBeCloseTo(1, 1);

  for (const cuts of films) {
    const film = await filmOf(path, cuts);
    const marks: { onFilm: number; inSource: number }[] = [];
    let length = 0;
    for (const [from, to] of cuts) {
      // Events fall on the half seconds of the source. In `TWO`, the one at 0.5 lands at 0.3 on
      // the film, and the one at 2.5 lands at 1 + 2.5 - 2.2 = 1.3. A dissolve doesn't shorten the
      // film, so cut lengths simply add up.
      for (let inSource = Math.round(from) + 0.5; inSource < to; inSource += 1) {
        marks.push({ onFilm: length + inSource - from, inSource });
      }
      length += to - from;
    }
    // One frame at 30 a second lasts 0.0333 seconds. Comparing whole arrays also fails when an
    // event is missing or there is one too many.
    const withinAFrame = (found: number[], wanted: typeof marks) =>
      expect(
        found.map((second, at) => Math.abs(second - (wanted[at]?.onFilm ?? 0)) < 0.034),
        `${cuts}: ${found}`,
      ).toEqual(wanted.map(() => true));
    const { frames, flashes, beeps } = eventsOf(film);
    expect(frames, `${cuts}`).toBe(Math.round(length * 30));
    withinAFrame(beeps, marks);
    // Beeps go on after the picture has ended, but flashes don't. The cut from 4.2 to 5.8
    // therefore expects one beep and no flash.
    withinAFrame(
      flashes,
      marks.filter(({ inSource }) => inSource < pictureSeconds),
    );
    expect(squareAspect(film)).toBeCloseTo(1, 1);
  }
});

test('white stays white in a source with the full range of brightness', async () => {
  const path = join(root, 'full-range.webm');
  const encoding = ['-color_range', 'pc', '-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-threads', '1'];
  // The source has nearly the shape of the frame, so the first pixel read below belongs to the
  // picture and not to the black padding.
  const white = 'color=white:s=320x568:r=10:d=1,scale=out_range=pc,format=yuv420p';
  ffmpeg('-f', 'lavfi', '-i', white, ...encoding, path);
  expect(greyFrames(await filmOf(path, [[0, 1]]))[0]).toBeGreaterThan(252);
});

test('what moves in an interlaced source has no combs', async () => {
  const path = join(root, 'moving.mp4');
  // The bar moves 200 / 60, or about 3 pixels, between two fields. Left interlaced, its edges
  // would differ from row to row over the full height, giving far more than 100 pixels.
  const bar = "color=black:s=270x480:r=60:d=1,geq=lum='if(between(X-T*200,20,60),235,16)':cb=128:cr=128";
  ffmpeg('-f', 'lavfi', '-i', `${bar},interlace=lowpass=0`, '-crf', '8', ...INTERLACED, path);
  const frame = greyFrames(await filmOf(path, [[0, 1]]), 'select=eq(n\\,15)');
  // Compares each pixel with the one below it, as a row has 270 pixels. The last row has none
  // below and is compared with itself.
  const differing = frame.filter((level, at) => Math.abs(level - (frame[at + 270] ?? level)) > 100);
  expect(differing.length).toBeLessThan(100);
});

test.each(['dissolve', 'move-dissolve'] as const)('behind a %s each frame comes once', async (transition) => {
  // Each frame's brightness is its number.
  const path = join(root, 'numbered.mp4');
  // Numbers repeat after 40 frames, so source frame 80, where the second cut starts, is number 0
  // again.
  const picture = "color=s=64x36:r=30:d=4,geq=lum='20+5*mod(N,40)':cb=128:cr=128";
  ffmpeg('-y', '-f', 'lavfi', '-i', picture, '-crf', '1', '-preset', 'ultrafast', path);
  const cuts: Cut[] = [
    [0, 1],
    [80 / 30, 110 / 30, transition],
  ];
  // The blend filter repeats a frame after this layout's overlay, but not after a padded picture.
  const film = await filmOf(path, cuts, 'blur-background');
  // Undoes the stretch from video range to full grey. Number 12 has luma 80, which is read as
  // about 75, and 75 * 219 / 255 - 4 is about 60, or 5 * 12.
  const numbers = [...greyFrames(film, 'crop=20:20,scale=1:1')].map((level) =>
    Math.round(((level * 219) / 255 - 4) / 5),
  );
  // The second cut starts at film frame 30, so frame 42 shows number 12 and the last of the 60
  // frames shows 29. A repeated or skipped frame would shift the row.
  expect(numbers.slice(42)).toEqual(Array.from({ length: 18 }, (_, at) => 12 + at));
});

test('a film under three seconds is as loud as a longer one', async () => {
  const path = join(root, 'talk.mp4');
  // A quiet tone of 0.03 with peaks of 0.8 that last 4 milliseconds, twice a second. The peaks are
  // far above the average level.
  const talk = "aevalsrc='sin(900*t)*(0.03+0.77*lt(mod(t,0.5),0.004))':s=48000:d=2";
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x36:d=2', '-f', 'lavfi', '-i', talk, path);
  const sound = ffmpeg('-i', await filmOf(path, [[0, 2]]), '-ac', '1', '-ar', '8000', '-f', 's16le', '-');
  // Copying the bytes gives a buffer that starts at 0, whereas a Node buffer may be a slice of a
  // larger one.
  expect(Math.max(...new Int16Array(new Uint8Array(sound).buffer)) / 2 ** 15).toBeGreaterThan(0.15);
});

test('a source too short for a cut is refused', async () => {
  await expect(checkVideo(makeSource('blink.mp4', { seconds: 0.1 }), services.probe)).rejects.toThrow(
    '너무 짧',
  );
});
