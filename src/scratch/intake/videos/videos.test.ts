/*
 * Runs the intake of a user's video on films made with the real ffmpeg: first the pure functions
 * that find and score clips, then the reading of a whole file, then the cutting of one clip. The
 * films lie in one temporary folder that is removed at the end, and the phone film is made once,
 * while the module loads, for both reading and cutting. Programs are started through a function
 * that the tests pass in, so a test can count the calls, let some of them fail, or act right after
 * one has ended.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test, vi } from 'vitest';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import { bitmapOf, uprightSize } from '#media/pictures/upright.ts';
import { heldUpright } from '#media/testing/held-upright.ts';
import { clipsFrom, cutsFrom, SIDE, scoreClip } from './clip-scores.ts';
import { cutOwnClip } from './cut-own-clip.ts';
import { readOwnVideo } from './read-own-video.ts';
import type { RunMedia } from './video-input.ts';

const root = mkdtempSync(join(tmpdir(), 'own-videos-'));
afterAll(() => rmSync(root, { recursive: true }));
/**
 * ffmpeg takes %d in the name of a picture file as a frame number. With it in the folder's name, a
 * path that is handed over as a pattern would miss its folder.
 */
const newDir = () => mkdtempSync(join(root, '100%d-'));
const run: RunMedia = captureProcessOutput;

/**
 * The arguments are split at each space, so none of them may contain one. The name comes last, as
 * ffmpeg's output, and is relative to the root.
 */
function made(name: string, args: string): string {
  execFileSync('ffmpeg', ['-v', 'error', ...args.split(' '), name], { cwd: root });
  return join(root, name);
}

function written(name: string, content: string): string {
  writeFileSync(join(root, name), content);
  return join(root, name);
}

/**
 * Also tells the colour matrices apart: BT.709 values decoded as BT.601 would give about 91
 * instead of 84 in the green channel, which is more than the tolerance below.
 */
const GREEN = [0x22, 0x54, 0x3d];
/**
 * Compares the first three bytes, so a whole bitmap can be passed to test its top left pixel. The
 * tolerance of 3 leaves room for lossy compression.
 */
const isGreen = (pixel: Uint8Array) =>
  GREEN.every((value, channel) => Math.abs(value - pixel[channel]!) <= 3);

/** Two seconds of plain green, then two of a moving pattern, with sound, filmed with an upright phone. */
const phone = made(
  'phone.mp4',
  '-filter_complex color=0x22543d:320x180:d=2,format=rgb24[a];testsrc2=320x180:d=2,format=rgb24[b];[a][b]concat,scale=out_color_matrix=bt709;sine=d=4 -pix_fmt yuv420p -colorspace bt709 -preset ultrafast',
);
// Called for its effect on the file: the frames are stored as 320x180, and the tests below expect
// 180x320.
heldUpright(phone);

describe('clips', () => {
  // Clips keep 0.125 s away from a change: with changes at 1.75 and 10, the scene runs from 1.875
  // to 9.875, and its 8 s become two clips of 4 s. The piece before 1 is dropped there, but the
  // same piece stays in the last case, where nothing longer exists.
  test.each([
    [[], 0.9, [[0, 0.9]]],
    [[], 20, [0, 5, 10, 15].map((start) => [start, start + 5])],
    [
      [1, 1.75, 10],
      12,
      [
        [1.88, 5.88],
        [5.88, 9.87],
        [10.13, 12],
      ],
    ],
    [[5], 6, [[0, 4.87]]],
    [[1], 1.75, [[0, 0.87]]],
  ])('changes at %j in %f seconds give %j', (cuts, seconds, spans) => {
    expect(clipsFrom(cuts, seconds)).toEqual(spans.map(([start, end]) => ({ start, end })));
  });

  test('end where the picture changes suddenly, also before the same wall, but not where the camera moves', () => {
    // The values are 0.25 s apart, so the jumps at index 3 and 9 are changes at 0.75 and 2.25. The
    // 0.06, 0.05 and 0.07 stand side by side and count as movement, although a lone 0.07 is a
    // change.
    const wall = [0, 0.01, 0.01, 0.07, 0.01, 0.01, 0.06, 0.05, 0.07, 0.3, 0.02];
    expect(cutsFrom(wall)).toEqual([0.75, 2.25]);
    expect(cutsFrom([0, 0.15, 0.14, 0.16, 0.4, 0.15, 0.17, 0.14])).toEqual([1]);
  });

  test('are scored without the scene change, and follow the biggest face, else the detail', () => {
    const columns = Array.from({ length: 5 }, () => new Float64Array(SIDE).fill(1, 10, 20));
    // The clip covers the samples at 0 to 0.75 s. The 0.9 at its start compares with the picture
    // before it, and the last sample belongs to what follows, so motion comes from the 0.05
    // values.
    const measures = { diffs: [0.9, 0.05, 0.05, 0.05, 0.9], sharpness: [0.5, 0.5, 0.5, 0.5, 0], columns };
    const faces = [0.1, 0.2].map((w) => ({ x: 3 * w, y: 0, w, h: w }));
    const clip = { start: 0, end: 1 };
    const scored = { motion: 0.4, faces: 0, score: 0.3 };
    // The bigger face starts at 0.6 and is 0.2 wide, so its middle is 0.7.
    expect(scoreClip(clip, measures, faces, 1)).toEqual({ ...scored, score: 0.6, faces: 2, focus: 0.7 });
    expect(scoreClip(clip, measures, [], 9 / 16)).toEqual(scored);
    const { focus, ...rest } = scoreClip(clip, measures, [], 16 / 9);
    expect(rest).toEqual(scored);
    // The detail fills columns 10 to 19, so its right edge may be at most 15 columns from the
    // focus.
    expect(focus! + 15 / SIDE).toBeGreaterThanOrEqual(20 / SIDE);
    expect(focus).toBeLessThan(0.3);
  });
});

describe('reading', () => {
  test('gives upright clips with their pictures, faces and words', async () => {
    const outDir = newDir();
    const read = await readOwnVideo(phone, {
      run,
      outDir,
      faceDetector: { detect: async () => [{ faces: [] }, { faces: [{ x: 0.2, y: 0, w: 0.2, h: 0.2 }] }] },
      transcribe: async () => [2, 3].map((start) => ({ start, text: ` ${start}초 ` })),
    });
    if (!read.ok) throw new Error(read.reason);
    const [still, moving] = read.video.clips;
    expect(read.video).toMatchObject({ width: 180, height: 320, audio: true, clips: { length: 2 } });
    expect(still).toMatchObject({ start: 0, end: 1.87, score: expect.closeTo(0, 2), motion: 0, faces: 0 });
    // The face from 0.2 to 0.4 gives the focus 0.3. The word at 2 s lies in the gap before the
    // clip, but still belongs to it.
    expect(moving).toMatchObject({ start: 2.13, faces: 1, focus: 0.3, words: '2초 3초' });
    expect(moving!.motion).toBeGreaterThan(0);
    expect(readdirSync(outDir).sort()).toEqual([still!.thumb, moving!.thumb]);
    const thumb = (await bitmapOf(readFileSync(join(outDir, still!.thumb))))!;
    expect([thumb.width, thumb.height, isGreen(thumb.bitmap)]).toEqual([360, 640, true]);
    // 320 / 180 * 192 is 341.3, rounded down.
    expect(uprightSize(Buffer.from(moving!.frame!, 'base64'))).toEqual({ width: 192, height: 341 });
  });

  test('gives clips without a frame of the scenes beside them', async () => {
    // The scenes change at 1.9 and 4.1 s, which is between two of the frames that are compared.
    const white = 'drawbox=c=white:t=fill:enable=between(t\\,1.899\\,4.099)';
    const path = made('scenes.mp4', `-f lavfi -i color=black:64x64:r=30:d=6,${white}`);
    const read = await readOwnVideo(path, { run, outDir: newDir() });
    if (!read.ok) throw new Error(read.reason);
    const dir = newDir();
    const shown = read.video.clips.map(async ({ start, end }, index) => {
      await cutOwnClip({ clip: { path, start, end }, index, dir }, run);
      // Shrinks each frame to one grey byte. A single frame of a neighbouring scene would put a
      // second value into the set.
      const frames = `-v error -i own-${index}.mp4 -vf scale=1:1,format=gray -f rawvideo -`.split(' ');
      return new Set([...execFileSync('ffmpeg', frames, { cwd: dir })].map((grey) => grey > 127));
    });
    expect(await Promise.all(shown)).toEqual([false, true, false].map((isWhite) => new Set([isWhite])));
  });

  test('ends after a minute or with the pictures, and goes on without thumbnails', async () => {
    const long = made('long.mkv', '-f lavfi -i color=red:32x32:r=2:d=90');
    // Rejects just the calls that ask for mjpeg, so the rest of the reading still has to succeed.
    const withoutThumbs: RunMedia = (program, args, options) =>
      args.includes('mjpeg') ? Promise.reject(new Error('no')) : run(program, args, options);
    const read = await readOwnVideo(long, { run: withoutThumbs, outDir: newDir() });
    expect(read).toMatchObject({ video: { seconds: 60, audio: false, clips: { length: 10 } } });

    const unknownLength = readFileSync(phone);
    // The duration stands 20 bytes after the start of the box's name. At 1000 units a second, the
    // largest value claims about 49 days, while the pictures end after 4 s.
    unknownLength.writeUInt32BE(0xffffffff, unknownLength.indexOf('mvhd') + 20);
    const weeks = join(root, 'weeks.mp4');
    writeFileSync(weeks, unknownLength);
    const short = await readOwnVideo(weeks, { run: withoutThumbs, outDir: newDir() });
    expect(short).toMatchObject({ video: { seconds: expect.closeTo(4.1, 0) } });
  });

  test('refuses a huge file and a list before any program runs', async () => {
    const huge = written('huge.mp4', '');
    // Grows the empty file to one byte over 2 GiB without writing that much data.
    truncateSync(huge, 2 ** 31 + 1);
    // The list names a film that exists, so it is refused for being a list and not for a missing
    // file.
    const list = written('list.mp4', "ffconcat version 1.0\nfile 'phone.mp4'\nduration 4");
    const services = { run: vi.fn(run), outDir: root };
    expect(await readOwnVideo(huge, services)).toEqual({ ok: false, reason: 'too-big' });
    expect(await readOwnVideo(list, services)).toEqual({ ok: false, reason: 'unreadable' });
    expect(services.run).not.toHaveBeenCalled();
  });

  test('reads only real containers', async () => {
    // A moving picture in no video container, a container of the MP4 family without pictures, and
    // plain text under a video's name.
    const others = [
      made('moving.gif', '-f lavfi -i testsrc2=32x32:d=1'),
      made('sound.m4a', '-f lavfi -i sine=d=1'),
      written('text.mp4', '영상이 아니에요'),
    ];
    for (const path of others) {
      expect(await readOwnVideo(path, { run, outDir: root })).toEqual({ ok: false, reason: 'unreadable' });
    }
  });
});

describe('cutting', () => {
  // Lies within the green first two seconds, so the colour of the cut film is known.
  const clip = { path: phone, start: 0.4, end: 1.4 };
  const streamsOf = (path: string) =>
    JSON.parse(execFileSync('ffprobe', ['-v', 'error', '-show_streams', '-of', 'json', path]).toString())
      .streams;

  test('gives a silent, upright film in its own colours', async () => {
    const dir = newDir();
    const path = join(dir, 'own-3.mp4');
    expect(await cutOwnClip({ clip, index: 3, dir }, run)).toEqual({ ok: true, kind: 'own-video', path });
    // The list must match in length, so a second stream, such as sound, would fail here. One
    // second at 25 frames a second gives 25 frames.
    expect(streamsOf(path)).toMatchObject([
      { width: 180, height: 320, nb_frames: '25', color_space: 'bt709' },
    ]);
    const firstFrame = ['-v', 'error', '-i', path, ...'-frames:v 1 -f rawvideo -pix_fmt rgb24 -'.split(' ')];
    expect(isGreen(execFileSync('ffmpeg', firstFrame))).toBe(true);
  });

  test('takes HDR and odd sizes', async () => {
    const tags = '-colorspace bt2020nc -color_primaries bt2020 -color_trc arib-std-b67';
    // The side of 65 is odd on purpose: video with halved colour planes needs even sides, so 64 is
    // expected.
    const path = made('hdr.mkv', `-f lavfi -i testsrc=65x65:d=1 -c:v ffv1 -pix_fmt yuv444p10le ${tags}`);
    const dir = newDir();
    await cutOwnClip({ clip: { path, start: 0, end: 1 }, index: 0, dir }, run);
    expect(readdirSync(dir)).toEqual(['own-0.mp4']);
    expect(streamsOf(join(dir, 'own-0.mp4'))).toMatchObject([{ height: 64, color_transfer: 'bt709' }]);
  });

  test('leaves nothing when it is stopped, refused or fails', async () => {
    const dir = newDir();
    const stop = new AbortController();
    const afterWriting =
      (then: () => void): RunMedia =>
      async (program, args, options) => {
        // The real program runs first, so there is already output to remove when the stop or the
        // error comes.
        const output = await run(program, args, options);
        if (program === 'ffmpeg') then();
        return output;
      };
    const fillDisk = () => {
      throw new Error('Error writing trailer: No space left on device');
    };
    const list = written('later.mp4', "ffconcat version 1.0\nfile 'phone.mp4'\nduration 4");
    // The calls run one after another on the same folder, in the order of the reasons below. The
    // last clip starts at 50 s, far behind the end of the film.
    const answers = [
      await cutOwnClip(
        { clip, index: 0, dir, signal: stop.signal },
        afterWriting(() => stop.abort()),
      ),
      await cutOwnClip({ clip, index: 0, dir }, afterWriting(fillDisk)),
      await cutOwnClip({ clip, index: 100, dir }, run),
      await cutOwnClip({ clip: { ...clip, path: list }, index: 0, dir }, run),
      await cutOwnClip({ clip: { ...clip, start: 50, end: 52 }, index: 0, dir }, run),
    ];
    const reasons = ['canceled', 'space', 'invalid', 'failed', 'failed'];
    expect(answers).toEqual(reasons.map((reason) => ({ ok: false, reason })));
    expect(readdirSync(dir)).toEqual([]);
  });
});
