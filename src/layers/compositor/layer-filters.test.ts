/** Runs the filter graphs with ffmpeg on a small test video. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createLayerFileCheck } from '#media/layer-files.ts';
import { prepareLayerVideos } from '#render/picture/layer-videos.ts';
import { BLEND_CHAINS, type BlendMode } from '#shared/project/layers/blend-modes.ts';
import { IMAGE_LAYER_ANIMS, type ImageLayer, type Layer } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { imageMotionAt } from '../model/image-motion.ts';
import { drawableLayers } from '../model/layer-model.ts';
import { layersAtMoment } from '../model/layers-at-moment.ts';
import { blendAssFiles } from './blend-files.ts';
import { buildLayerEvents } from './layer-events.ts';
import { buildLayerFilters } from './layer-filters.ts';
import { layersOfStretch } from './stretch.ts';

const SIDE = 160;
const RATE = 30;
const dir = mkdtempSync(join(tmpdir(), 'layer-filters-'));
afterAll(() => rmSync(dir, { recursive: true }));

/**
 * Throws when ffmpeg fails, so a graph that it refuses ends the test. The buffer of 64 MiB must
 * hold the raw frames of a whole run, at 76,800 bytes each.
 */
const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 2 ** 26, stdio: 'pipe' });

function file(name: string, source: string, ...args: string[]): string {
  ffmpeg('-f', 'lavfi', '-i', source, ...args, join(dir, name));
  return join(dir, name);
}
const picture = (name: string, size: string) => file(name, `color=white:s=${size}`, '-frames:v', '1');
/** The brightness of frame n is 20 + 8 n. */
const counting = (rate: number, frames: number) =>
  `color=s=64x32:r=${rate},trim=end_frame=${frames},format=gbrp,geq=r=20+8*N:g=20+8*N:b=20+8*N`;

/**
 * The apostrophe and the space in the name check that paths are escaped in the filter graph.
 */
const wide = picture("it's wide.png", '80x40');
const sticker = file('sticker.png', counting(25, 7), '-f', 'apng');
/**
 * Twenty frames in one second. The low `qp` keeps each brightness close to its source, so that
 * `counted` can tell neighbouring frames apart, which differ by 8 levels.
 */
const video = file(
  'video.mp4',
  counting(20, 20),
  '-pix_fmt',
  'yuv420p',
  '-g',
  '7',
  '-qp',
  '1',
  '-movflags',
  '+faststart',
);

const layersOf = (...sent: object[]) =>
  drawableLayers(readPayload({ layers: sent.map((layer) => ({ from: 0, to: 9, ...layer })) }).layers, {
    isAllowed: () => true,
  }).layers;

/** Returns the frames of a test video with the layers drawn on it, as RGB. */
async function draw(layers: Layer[], seconds: number, source = 'color=black:'): Promise<Buffer[]> {
  const playRes = { x: 1080, y: 1080 };
  const { blendTracks } = buildLayerEvents({ layers, playRes, resolveFontFamily: String });
  // The graph refers to these files, so they must exist before ffmpeg starts.
  for (const { name, text } of blendAssFiles(blendTracks, playRes)) writeFileSync(join(dir, name), text);
  const { under, over } = buildLayerFilters({
    layers,
    base: { width: SIDE, height: SIDE, frameRate: RATE },
    isAllowed: () => true,
    videos: await prepareLayerVideos(
      layers,
      { probe: createMediaProbe(String), resolveMediaBinary: String },
      dir,
    ),
    findBlendFile: (name) => join(dir, name),
    blendTotalSeconds: seconds,
    retimed: true,
  });
  // The parts are joined without a separator. Where a fragment is missing, its part is empty and
  // the source runs straight on into `,fps`. A fragment that is present reads `[lv0]` or `[lf0]`
  // and must leave its result in `[lvout]` or `[lfout]`.
  const graph = [
    // Newer ffmpeg versions would otherwise adopt the colour range of the overlaid picture.
    `${source}s=${SIDE}x${SIDE}:r=${RATE}:d=${seconds},format=yuv420p,setparams=range=tv`,
    under && `[lf0];${under};[lfout]null`,
    over && `[lv0];${over};[lvout]null`,
    // Imitates a change of speed, which loses frames with identical timestamps.
    `,fps=${RATE},scale=flags=accurate_rnd+full_chroma_int,format=rgb24`,
  ];
  const bytes = ffmpeg(
    '-filter_complex_threads',
    '1',
    '-filter_complex',
    graph.join(''),
    '-t',
    String(seconds),
    '-f',
    'rawvideo',
    '-',
  );
  const size = SIDE * SIDE * 3;
  return Array.from({ length: bytes.length / size }, (_, n) => bytes.subarray(n * size, (n + 1) * size));
}
/**
 * Draws a moment as a short film in which the layers stand as at `second`, and takes its first
 * frame.
 */
const stillAt = async (layers: Layer[], second: number) =>
  (await draw(layersAtMoment(layers, second, 2)!, 0.1))[0]!;
const pixel = (frame: Buffer, x = 8, y = 8) => [
  ...frame.subarray(3 * (y * SIDE + x), 3 * (y * SIDE + x + 1)),
];
/** Returns which frame of a counting video is visible; negative for none. */
const counted = (frame: Buffer) => Math.max(-1, Math.round((pixel(frame)[1]! - 20) / 8) + 0);

/** Returns the left, top, right and bottom edge of the bright area. */
function litBox(frame: Buffer, least = 128): number[] {
  // Looks at the green byte alone. The right and bottom edges are one past the last lit pixel, so
  // 80 pixels from 40 on end at 120. Without a lit pixel the edges are infinite.
  const lit = Array.from({ length: SIDE * SIDE }, (_, at) => at).filter((at) => frame[3 * at + 1]! > least);
  const [xs, ys] = [lit.map((at) => at % SIDE), lit.map((at) => Math.floor(at / SIDE))];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs) + 1, Math.max(...ys) + 1];
}
const furthest = (ones: number[], others: number[]) =>
  ones.reduce((most, one, at) => Math.max(most, Math.abs(one - others[at]!)), 0);

test('a film has its frames with layers as without, and the same ones outside their times', async () => {
  const flash = { kind: 'effect', effect: 'flash', blend: 'difference' };
  const layers = layersOf(
    // Effects and gaps of a single frame.
    { ...flash, from: 0.02, to: 0.05 },
    { ...flash, from: 0.09, to: 0.21 },
    { kind: 'image', path: wide, w: 0.5, anim: 'spin', round: true, from: 0.3, to: 0.41 },
    { kind: 'image', path: sticker, animated: { frames: 7, fps: 25 }, fill: true, from: 0.49, to: 0.55 },
    { kind: 'video', path: video, w: 0.5, opacity: 0.5, from: 0.62, to: 0.71 },
    { kind: 'blur', w: 1, h: 0.5, from: 0.79, to: 0.85 },
    { kind: 'video', path: video, fill: true, start: 50 },
    { ...flash, blend: 'addition', from: 0.95, to: 1.2 },
  );
  const [plain, layered] = [await draw([], 1, 'testsrc2='), await draw(layers, 1, 'testsrc2=')];
  expect(layered).toHaveLength(RATE);
  const changed = layered.flatMap((frame, n) => (frame.equals(plain[n]!) ? [] : [n]));
  // Frame n shows second n / 30. The flash from 0.09 to 0.21 thus covers frames 3 (0.1) to 6
  // (0.2), and the one from 0.02 to 0.05 covers frame 1 alone. The video with `start` 50 begins
  // past the end of its file and changes nothing.
  expect(changed).toEqual([1, 3, 4, 5, 6, 9, 10, 11, 12, 15, 16, 19, 20, 21, 24, 25, 29]);
});

test.each(IMAGE_LAYER_ANIMS)('%s moves in film and still as on the stage', async (anim) => {
  const layers = layersOf({ kind: 'image', path: wide, x: 0.25, y: 0.375, w: 0.5, anim, from: 0.31 });
  // The edges of the picture `u` seconds after its start. At rest it is 80 by 40 pixels around the
  // centre (80, 80). The box around a turned picture has half sides of 40 cos + 20 sin and 40 sin
  // + 20 cos.
  const expected = (u: number) => {
    const { dx, dy, scale, angle } = imageMotionAt(anim, u);
    const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
    const [x, y] = [80 + 80 * dx, 80 + 80 * dy];
    const [w, h] = [scale * (40 * cos + 20 * sin), scale * (40 * sin + 20 * cos)];
    return [x - w, y - h, x + w, y + h];
  };
  const frames = await draw(layers, 0.8);
  // Overlays have even positions and sizes.
  for (let n = 11; n < frames.length; n += 1) {
    expect(furthest(litBox(frames[n]!), expected(n / RATE - 0.31)), `frame ${n}`).toBeLessThan(3.5);
  }
  // The still at 0.43 seconds is 0.12 after the start, but `pop` is compared with its state a full
  // second in.
  expect(furthest(litBox(await stillAt(layers, 0.43)), expected(anim === 'pop' ? 1 : 0.12))).toBeLessThan(
    3.5,
  );
});

test('a sticker and a video show the frames that a player shows, until the file ends', async () => {
  const looping = layersOf({
    kind: 'image',
    path: sticker,
    animated: { frames: 7, fps: 25 },
    w: 0.5,
    from: 0.11,
  });
  // Frame n is n / 30 - 0.11 seconds into the sticker. Frame 8 gives 0.157, times 25 is 3.9, so
  // picture 3 stays for a second frame. Frame 12 gives 7.25, which wraps round to picture 0.
  expect((await draw(looping, 0.6)).slice(3, 15).map(counted)).toEqual([-1, 0, 1, 2, 3, 3, 4, 5, 6, 0, 1, 1]);
  expect(counted(await stillAt(looping, 0.48))).toBe(2);

  // A part of the film goes on with the same frames, without decoding all earlier rounds.
  const [part] = layersOfStretch(looping, { at: 1.5 }, 0.4);
  // The start may move by whole rounds of 0.28 seconds: 0.11 - 1.5 is -1.39, and four rounds later
  // it is -0.27, less than one round before the stretch.
  expect(part!.from).toBeGreaterThan(-7 / 25);
  expect(await draw([part!], 0.4)).toEqual((await draw(looping, 1.9)).slice(1.5 * RATE));

  const playing = layersOf({ kind: 'video', path: video, w: 0.5, start: 0.77, from: 0.11 });
  // Frame 4 is 0.023 seconds into the layer, so the file stands at 0.793 and shows its frame 15.
  // From frame 11 on the position is past 1 second, where the file has ended and nothing is drawn.
  // Frames 9 and 10 are not compared.
  const shown = (await draw(playing, 0.5)).map(counted);
  expect([shown.slice(2, 9), shown.slice(11)]).toEqual([
    [-1, -1, 15, 16, 17, 17, 18],
    [-1, -1, -1, -1],
  ]);
  expect([counted(await stillAt(playing, 0.22)), counted(await stillAt(playing, 2))]).toEqual([17, -1]);
});

test('a mosaic is as blurred as by as many passes as its radius, and keeps its colours', () => {
  const base = { width: 720, height: 200, frameRate: RATE };
  const { over } = buildLayerFilters({ layers: layersOf({ kind: 'blur', w: 1, h: 1, strength: 3 }), base });
  const [film, plain, sharp] = [`[lv0];${over};[lvout]null`, ',boxblur=30:30', ''].map((blur) => [
    ...ffmpeg(
      '-filter_complex',
      `testsrc2=s=720x200,format=yuv420p${blur}`,
      '-frames:v',
      '1',
      '-f',
      'rawvideo',
      '-',
    ),
  ]);
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value) / values.length;
  expect(furthest(film!, plain!)).toBeLessThanOrEqual(4);
  // The mean must stay near that of the sharp picture, because a blur spreads the levels but
  // should not make the whole brighter or darker.
  expect(Math.abs(mean(film!) - mean(sharp!))).toBeLessThan(0.5);
});

test.each([
  ['half.webm', ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-threads', '1']],
  ['half.mov', ['-c:v', 'prores_ks', '-pix_fmt', 'yuva444p10le']],
])('the film shows through a see-through video: %s', async (name, codec) => {
  // The columns from 720 on are opaque, so at 160 pixels wide the white starts at 80. If the
  // transparency were lost, the lit box would start at 0.
  const half = "color=white:s=1440x720:d=0.1,format=yuva420p,geq=lum=235:cb=128:cr=128:a='255*gt(X,719)'";
  const path = file(name, half, ...codec);
  const [frame] = await draw(layersOf({ kind: 'video', path, w: 1 }), 0.1, 'color=0x004000:');
  expect(furthest(litBox(frame!, 100), [80, 0, 160, 80])).toBeLessThanOrEqual(1);
});

test('a video from a phone stands upright in its own colours, and a thin picture is drawn', async () => {
  const source =
    'color=0x20c040:s=64x32:d=0.2,drawbox=w=32:color=black:t=fill,format=rgb24,scale=out_color_matrix=bt709,format=yuv420p';
  // The left half is black and the right half green. After a clockwise quarter turn the black is
  // on top, so at 40 by 80 pixels the green fills rows 40 to 80.
  const lying = file('lying.mp4', source, '-pix_fmt', 'yuv420p', '-colorspace', 'bt709');
  const phone = join(dir, 'phone.mp4');
  writeFileSync(phone, turnedClockwise(readFileSync(lying)));
  const [frame] = await draw(layersOf({ kind: 'video', path: phone, w: 0.25 }), 0.1);
  expect(litBox(frame!, 100)).toEqual([0, 40, 40, 80]);
  expect(furthest(pixel(frame!, 20, 60), [0x20, 0xc0, 0x40])).toBeLessThan(5);

  // At 32 pixels wide the height would be 0.16 pixels, yet two rows are expected.
  const thin = { kind: 'image', path: picture('thin.png', '4000x20'), y: 0.5, w: 0.2 };
  for (const anim of [undefined, 'pulse']) {
    expect(litBox((await draw(layersOf({ ...thin, anim }), 0.1))[0]!)).toEqual([0, 80, 32, 82]);
  }
  // At 160 pixels wide this picture would be 240,000 high, so it fills the frame from the middle
  // down.
  const tall = { ...thin, path: picture('tall.png', '2x3000'), w: 1, anim: 'spin' };
  expect(furthest(litBox((await draw(layersOf(tall), 0.1))[0]!), [0, 80, SIDE, SIDE])).toBeLessThan(3);
});

/** Writes a rotation into the track's header, as phones do. */
function turnedClockwise(mp4: Buffer): Buffer {
  // In a version 0 header the matrix starts 44 bytes after the beginning of the box type `tkhd`.
  // Its values are fixed point numbers, in which 0x10000 is 1. The buffer is changed in place.
  const matrix = mp4.indexOf('tkhd') + 44;
  for (const [place, value] of [0, 1, 0, -1, 0].entries())
    mp4.writeInt32BE(value * 0x10000, matrix + 4 * place);
  return mp4;
}

/**
 * `over` chooses the formula. `overlay` is the same with both swapped, so that the colour below
 * chooses.
 */
const hardLight = (under: number, over: number) =>
  over <= 0.5 ? 2 * under * over : 1 - 2 * (1 - under) * (1 - over);
/** Blend formulas from the W3C compositing rules. */
const FORMULAS: Record<BlendMode, (under: number, over: number) => number> = {
  screen: (under, over) => under + over - under * over,
  multiply: (under, over) => under * over,
  overlay: (under, over) => hardLight(over, under),
  lighten: Math.max,
  darken: Math.min,
  addition: (under, over) => under + over,
  difference: (under, over) => Math.abs(under - over),
  exclusion: (under, over) => under + over - 2 * under * over,
  dodge: (under, over) => Math.min(1, under / (1 - over)),
  burn: (under, over) => 1 - Math.min(1, (1 - under) / over),
  hardlight: hardLight,
};

test('every mode blends as a browser does', async () => {
  const modes = Object.keys(BLEND_CHAINS) as BlendMode[];
  const flash = { kind: 'effect', effect: 'flash', color: '#c06030', opacity: 0.6, rate: 2 };
  // Each mode has its own 0.4 seconds, which are 12 frames, with a pause of 0.1 so that no two
  // flashes overlap.
  const layers = layersOf(
    ...modes.map((blend, n) => ({ ...flash, blend, from: n * 0.4, to: n * 0.4 + 0.3 })),
  );
  const frames = await draw(layers, modes.length * 0.4, 'color=0x4090b0:');
  for (const [n, mode] of modes.entries()) {
    // For red with `multiply`, 64 * 192 / 255 is 48.2, and at opacity 0.6 the result is 0.4 * 64 +
    // 0.6 * 48.2 = 54.5.
    const expected = [
      [0x40, 0xc0],
      [0x90, 0x60],
      [0xb0, 0x30],
    ].map(([under, over]) => 0.4 * under! + 0.6 * 255 * FORMULAS[mode](under! / 255, over! / 255));
    expect(furthest(pixel(frames[n * 12 + 1]!), expected), mode).toBeLessThan(5);
  }
});

test('a file that is gone or breaks off is found out before it can end a film', async () => {
  const canDraw = createLayerFileCheck(String);
  // Keeps the first 80 percent of the bytes, under a new name with the same extension, such as
  // `photo-half.jpg`.
  const halfOf = (path: string) => {
    const bytes = readFileSync(path);
    const half = path.replace(/\.\w+$/, '-half$&');
    writeFileSync(half, bytes.subarray(0, bytes.length * 0.8));
    return half;
  };
  const [photo, drawing] = ['photo.jpg', 'drawing.png'].map((name) =>
    file(name, 'testsrc2', '-frames:v', '1'),
  );
  const moving = { kind: 'image', animated: { frames: 7, fps: 25 } };
  // `+faststart` puts the video's index at the front, so its cut copy still opens and the loss has
  // to be noticed in the frames.
  const whole = [
    { kind: 'image', path: photo! },
    { kind: 'image', path: drawing! },
    { ...moving, path: sticker },
    {
      kind: 'video',
      path: file('long.mp4', 'testsrc2=s=64x32:d=20:r=5', '-g', '5', '-movflags', '+faststart'),
    },
  ];
  // Besides the cut copies there are a still photo declared as an animation, a path without a
  // file, and a sound file without a picture.
  const broken = [
    ...whole.map((layer) => ({ ...layer, path: halfOf(layer.path) })),
    { ...moving, path: photo },
    { kind: 'image', path: join(dir, 'gone.png') },
    { kind: 'video', path: file('sound.m4a', 'sine=d=0.1') },
  ];
  const answers = (sent: object[]) =>
    Promise.all(layersOf(...sent).map((layer) => canDraw(layer as ImageLayer)));
  expect(await answers(broken)).toEqual(broken.map(() => false));
  expect(await answers(whole)).toEqual(whole.map(() => true));
});
