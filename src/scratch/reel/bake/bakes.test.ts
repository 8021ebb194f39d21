/*
 * Bakes whole reels with the real ffmpeg, sharp and fonts, and judges them by what comes out:
 * pixels, sound, log lines and the files left behind. The materials are made once and shared,
 * while each setup gets its own source folder, lock and log, so bakes of different tests can't
 * block each other. A finished film is decoded to a tiny size, in which a colour can be looked up
 * by frame and row. The later tests replace single services or programs to provoke refusals,
 * stops, crashes and a full disk.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { BGM_CATALOG } from '#media/music/bgm-catalog.ts';
import { createSourceActivity } from '#projects/sources/source-activity.ts';
import { createVideoFiles } from '#projects/sources/video-file.ts';
import type { BakeAnswer, BakeInput, BakeScene } from '#shared/scratch/bake.ts';
import { parseSilenceLog } from '#timing/silence-map.ts';
import { copyFonts } from '../../../../scripts/fonts.mjs';
import { posixTest } from '../../../../test/posix.ts';
import { type BakeServices, createBakes } from './bakes.ts';

const SLOW = 240_000;
const GREEN = [0x22, 0x54, 0x3d];
const RED = [200, 40, 40];
const BLUE = [30, 60, 200];

const root = mkdtempSync(join(tmpdir(), 'bake-test-'));
/** Contains characters with a special meaning in filter graphs. */
const fontsDir = join(root, "Kim's [fonts], a;b");
const flowDir = join(root, 'scratch', 'flow');
/**
 * The line is split at spaces, so arguments that may contain one go into the second parameter.
 * File names are relative to the flow's folder.
 */
const ffmpeg = (line: string, ...more: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...line.split(' '), ...more], { cwd: flowDir });
const plane = (width: number, height: number, [r, g, b]: number[], alpha = 1) =>
  sharp({ create: { width, height, channels: 4, background: { r, g, b, alpha } } });

beforeAll(async () => {
  mkdirSync(flowDir, { recursive: true });
  await copyFonts(fontsDir);
  // The video is stored sideways, with its red half on the left. Shown upright, red is at the top.
  const wide = plane(640, 360, BLUE)
    .composite([{ input: await plane(320, 360, RED).png().toBuffer(), left: 0, top: 0 }])
    .jpeg({ quality: 95 });
  await wide.toFile(join(flowDir, 'wide.jpg'));
  // Orientation 6 asks for a quarter turn clockwise, so the stored 640x360 is shown as 360x640.
  await wide.withMetadata({ orientation: 6 }).toFile(join(flowDir, 'turned.jpg'));
  // Black, but fully transparent. If the transparency were dropped, the film would show black
  // where the first test expects white.
  await plane(200, 200, [0, 0, 0], 0).png().toFile(join(flowDir, 'clear.png'));
  await plane(200, 200, GREEN).jpeg({ quality: 100 }).toFile(join(flowDir, 'green.jpg'));
  const bt709 = 'scale=out_color_matrix=bt709,format=yuv420p -colorspace bt709 -color_primaries bt709';
  ffmpeg(`-f lavfi -i color=0xc82828:s=320x180:r=24:d=1,format=rgb24 -vf ${bt709} red.mp4`);
  // Half a second of silence, one second of tone and another half second of silence: 2 s in all.
  // The tests tell by the length whether the silence was trimmed.
  ffmpeg('-f lavfi -i sine=d=1 -af adelay=500,apad=pad_dur=0.5 voice.wav');
  // The space in front keeps the signature from being the very first bytes, so comparing only
  // those would not recognize the list.
  writeFileSync(join(flowDir, 'list.mp4'), " ffconcat version 1.0\nfile 'red.mp4'\n");
  writeFileSync(join(flowDir, 'text.mp3'), 'no sound');
  // Points to a good picture, so nothing but the link itself can be the reason for a refusal.
  symlinkSync(join(flowDir, 'green.jpg'), join(flowDir, 'link.jpg'));
});
afterAll(() => rmSync(root, { recursive: true, force: true }));

/**
 * Without own services there are no detectors and no music store. Bundled music still works,
 * because it needs no download.
 */
function setUp(own: Partial<BakeServices> = {}) {
  const sourceMediaDir = mkdtempSync(join(root, 'sources-'));
  const lock = createHeavyLock();
  const log: string[] = [];
  const bakes = createBakes({
    scratchRoot: join(root, 'scratch'),
    fontsDir,
    plain: false,
    log: (kind, message) => void log.push(`${kind} ${message}`),
    sourceLibrary: {
      sourceMediaDir,
      activity: createSourceActivity(sourceMediaDir),
      ...createVideoFiles({ sourceMediaDir, projectsDir: root, sourceMediaInfo: async () => null }),
    },
    resolveMediaBinary: (name) => name,
    withHeavyMediaLock: lock.withHeavyLock,
    createWorkDir: async () => mkdtempSync(join(root, 'work-')),
    dropWorkDir: async (dir) => rmSync(dir, { recursive: true }),
    newTextDetector: () => undefined,
    newFaceDetector: () => undefined,
    bgmStore: () => undefined,
    ...own,
  });
  return { ...bakes, lock, log, sources: () => readdirSync(sourceMediaDir) };
}

const flowOf = (...scenes: Partial<BakeScene>[]): BakeInput => ({
  flow: 'flow',
  scenes: scenes.map((scene) => ({ pick: 'card', voice: null, ...scene })),
});

/** Reads the film as a player shows it, at 9 by 16 pixels. */
function watch(answer: BakeAnswer) {
  if (!answer.ok) throw new Error(answer.reason);
  const { path } = answer.file;
  // A frame takes 9 * 16 * 3 = 432 bytes, so a whole reel stays far below the 1 MiB that
  // execFileSync accepts as output by default.
  const pixels = ffmpeg(
    '-i',
    path,
    '-vf',
    'format=yuv444p,scale=9:16:flags=area',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgb24',
    '-',
  );
  const tags = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=color_space,color_range',
    path,
  ]);
  return {
    ...answer,
    frames: pixels.length / (9 * 16 * 3),
    tags: tags.toString(),
    expectColour(frame: number, row: number, colour: number[]) {
      // Column 4 is the middle one of 9. Frame 20, row 1 gives ((20 * 16 + 1) * 9 + 4) * 3 = 8679.
      const at = ((frame * 16 + row) * 9 + 4) * 3;
      const seen = [...pixels.subarray(at, at + 3)];
      const off = Math.max(...seen.map((value, channel) => Math.abs(value - colour[channel]!)));
      expect(off, `frame ${frame}, row ${row} is ${seen}`).toBeLessThanOrEqual(4);
    },
  };
}

test('a reel with cuts has the planned frames, true colours, upright pictures and its voice in place', {
  timeout: SLOW,
}, async () => {
  const seen: (number | undefined)[][] = [];
  const dispose = vi.fn();
  const { bakeScratchFlow, sources, log } = setUp({
    newTextDetector: () => ({
      async detect([jpeg]) {
        const { width, height } = await sharp(jpeg).metadata();
        // Records the size of the pictures that the detector gets, to prove below that they were
        // turned upright before.
        seen.push([width, height]);
        return [{ boxes: [{ x: 0.2, y: 0.36, w: 0.6, h: 0.08 }] }];
      },
      dispose,
    }),
    newFaceDetector: () => ({
      detect: async () => [{ faces: [{ x: 0.2, y: 0.25, w: 0.6, h: 0.3 }] }],
      available: async () => true,
      dispose,
    }),
  });
  const percents: number[] = [];
  // The word has characters with a meaning in filter graphs, and the clip claims 5 s of a film
  // that lasts 1 s.
  const input = flowOf(
    { color: '#22543d', word: "비밀':%;", role: 'hook' },
    { pick: 'photo', file: 'turned.jpg', role: 'use', voice: 'voice.wav' },
    { pick: 'own-video', file: 'red.mp4', role: 'use', clip: { start: 0, end: 5 } },
    { pick: 'photo', file: 'clear.png', photoKind: 'product', role: 'cta' },
  );
  // A mood of a bundled track, so the test needs no network.
  const { mood } = BGM_CATALOG.find(({ remote }) => !remote)!;
  const reel = watch(
    await bakeScratchFlow({ ...input, mood }, { send: (percent) => percents.push(percent) }),
  );

  // Each scene lasts 1.8 s, which is 54 frames at 30 a second. The scenes therefore start at the
  // frames 0, 54, 108 and 162.
  expect(reel.frames).toBe(4 * 54);
  expect(reel.tags).toMatch(/color_range=tv\s+color_space=bt709/);
  reel.expectColour(20, 1, GREEN);
  reel.expectColour(80, 1, RED);
  reel.expectColour(80, 14, BLUE);
  // The clip is shorter than its scene, so its last frame stays.
  reel.expectColour(155, 8, RED);
  reel.expectColour(215, 8, [255, 255, 255]);

  expect(seen).toContainEqual([360, 640]);
  // Both detectors share this function, so two calls mean one for each.
  expect(dispose).toHaveBeenCalledTimes(2);
  // The face reaches from 0.25 to 0.55 of the height. The card has no picture and so no spot.
  expect(
    reel.spots?.map((spot) => spot && spot > 0.55),
    'below the face',
  ).toEqual([null, true, true, true]);
  // The file lasts 2 s. What remains is the tone with a little silence around it.
  expect(reel.voiceSeconds[1]).toBeCloseTo(1.1, 1);
  // ffmpeg reports silence on stderr, which execFileSync would not return.
  const { stderr } = spawnSync('ffmpeg', [
    '-i',
    reel.file.path,
    '-vn',
    '-af',
    'silencedetect=d=0.3',
    '-f',
    'null',
    '-',
  ]);
  // The voice belongs to the second scene, which starts at 1.8 s. That there is silence before it
  // also shows that the chosen music is not mixed into the film.
  expect(parseSilenceLog(stderr.toString())[0]?.endSeconds).toBeCloseTo(1.8 + 0.15 + 0.05, 1);

  expect(reel).toMatchObject({ loudBgm: true, cuts: { cuts: 4, whips: 2 } });
  expect(BGM_CATALOG.find(({ file }) => file === reel.bgmId)?.mood).toBe(mood);
  // Equal only if the percentages rise without a repetition.
  expect(percents).toEqual([...new Set(percents)].sort((one, other) => one - other));
  expect(percents.at(-1)).toBe(100);
  expect(sources()).toEqual([`scratch-${reel.projectId}.mp4`]);
  // Neither the user's words nor the file names may get into the log.
  expect(log.join()).not.toMatch(/비밀|turned/);
});

test('the church edition bakes plain but keeps faces in the frame, and a reel under a given name gets no music', {
  timeout: SLOW,
}, async () => {
  const { bakeScratchFlow, sources } = setUp({
    plain: true,
    newFaceDetector: () => ({
      detect: async () => [{ faces: [{ x: 0.05, y: 0.4, w: 0.1, h: 0.2 }] }],
      available: async () => true,
      dispose() {},
    }),
  });
  const input = flowOf(
    { pick: 'photo', file: 'green.jpg', photoKind: 'screen', voice: 'voice.wav' },
    { color: 'red' },
    { pick: 'photo', file: 'wide.jpg' },
  );
  const reel = watch(
    await bakeScratchFlow({ ...input, mood: BGM_CATALOG[0]!.mood, fit: 30 }, { stem: 'scratch-a-b' }),
  );

  // The voice keeps its full 2 s here: 69 frames are 2.3 s, the voice and 0.3 s more. Scenes
  // without a voice have 54 frames.
  expect(reel.frames).toBe(69 + 54 + 54);
  // The last frame of the first scene and the first frame of the second, so a shift by one frame
  // would show.
  reel.expectColour(68, 0, GREEN);
  // A colour name is not taken over. The card gets this dark blue instead of red.
  reel.expectColour(69, 8, [0x14, 0x21, 0x3d]);
  // The face is in the left, red half. A frame around the middle of the picture would have the
  // border between red and blue at its centre.
  reel.expectColour(130, 8, RED);
  // A given name means that the reel is baked again, so the mood is ignored and music would have
  // to come with its id.
  expect([reel.bgmId, reel.cuts, reel.loudBgm]).toEqual([null, undefined, undefined]);
  expect(sources()).toEqual(['scratch-a-b.mp4']);
  expect(await bakeScratchFlow(flowOf({ pick: 'own-video', file: 'red.mp4' }))).toMatchObject({
    reason: 'invalid',
  });
});

// The path leads back to a picture that exists, so its form alone is refused. Where a material is
// to blame, the answer has the scene's index, counted from 0.
test.each<[string, BakeInput, object]>([
  ['a flow outside the folder', { ...flowOf({}), flow: '..' }, { reason: 'invalid' }],
  ['13 scenes', flowOf(...Array(13).fill({})), { reason: 'invalid' }],
  ['a path for a name', flowOf({ pick: 'photo', file: '../flow/green.jpg' }), { reason: 'missing' }],
  ['a link', flowOf({ pick: 'photo', file: 'link.jpg' }), { reason: 'missing' }],
  ['a list for a video', flowOf({}, { pick: 'video', file: 'list.mp4' }), { reason: 'material', scene: 1 }],
  ['a video for a photo', flowOf({ pick: 'photo', file: 'red.mp4' }), { reason: 'material', scene: 0 }],
  ['a voice that is gone', flowOf({ voice: 'gone.mp3' }), { reason: 'missing' }],
  ['a voice without sound', flowOf({ voice: 'text.mp3' }), { reason: 'voice-length' }],
])('%s is refused', async (_, input, answer) => {
  expect(await setUp().bakeScratchFlow(input)).toEqual({ ok: false, ...answer });
});

test('a bake stops while it checks, waits or draws, blames no material, and leaves nothing', {
  timeout: SLOW,
}, async () => {
  const { bakeScratchFlow, stopBakes, lock, log, sources } = setUp();
  const cancelled = { ok: false, reason: 'cancelled' };
  const input = flowOf({ pick: 'photo', file: 'green.jpg' }, {}, {}, {});
  expect(await bakeScratchFlow(input, { signal: AbortSignal.abort() })).toEqual(cancelled);

  let release = () => {};
  // Holds the lock until release is called, so the next bake has to wait before it can draw.
  void lock.withHeavyLock(() => new Promise<void>((done) => (release = done)));
  const waiting = bakeScratchFlow(input);
  expect(await bakeScratchFlow(input)).toEqual({ ok: false, reason: 'busy' });
  // This is logged once the cuts are planned, after the checks and before the bake asks for the
  // lock.
  await vi.waitFor(() => expect(log.join()).toContain('scratch-cuts'), SLOW);
  expect([stopBakes('other'), stopBakes('flow')]).toEqual([0, 1]);
  // The answer arrives while the lock is still held, so a stop doesn't wait for its turn.
  expect(await waiting).toEqual(cancelled);
  release();

  // Progress is sent during drawing, so this stop hits a running ffmpeg. Without a name, the bakes
  // of all flows are stopped.
  expect(await bakeScratchFlow(input, { send: () => stopBakes() })).toEqual(cancelled);
  expect(sources()).toEqual([]);
});

posixTest('a slow computer may draw for hours', { timeout: SLOW }, async () => {
  const slow = join(root, 'slow.sh');
  // Imitates ffmpeg's progress lines for 1, 2 and 3 s of film before the real program takes over.
  const report = 'for part in 1 2 3; do echo out_time_us="$part"000000; sleep 0.2; done';
  writeFileSync(slow, `#!/bin/sh\n${report}\nexec ffmpeg "$@"\n`, { mode: 0o755 });
  const { bakeScratchFlow } = setUp({ resolveMediaBinary: (name) => (name === 'ffmpeg' ? slow : name) });
  // Only these are replaced, so that the real child processes and their output go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  try {
    // Each progress report lets ten minutes pass. A time limit that progress doesn't renew would
    // soon run out.
    const send = () => vi.advanceTimersByTime(10 * 60_000);
    expect(await bakeScratchFlow(flowOf({}, {}, {}), { send })).toMatchObject({ ok: true });
  } finally {
    vi.useRealTimers();
  }
});

posixTest('a program that the computer ended costs the film no picture, and the log names it', async () => {
  const program = join(root, 'ffprobe');
  // The script ends itself with the given signal, and leaves no core file. It can be rewritten
  // between bakes, because the path stays the same.
  const endBy = (signal: string) =>
    writeFileSync(program, `#!/bin/sh\nulimit -c 0\nkill -${signal} $$\n`, { mode: 0o755 });
  const { bakeScratchFlow, log } = setUp({
    resolveMediaBinary: (name) => (name === 'ffprobe' ? program : name),
  });
  endBy('SEGV');
  const photo = flowOf({ pick: 'photo', file: 'green.jpg' });
  // A crash is blamed on the file that was being read, whereas SIGKILL comes from outside and says
  // nothing about the material.
  expect(await bakeScratchFlow(photo), 'crashed on it').toMatchObject({ reason: 'material' });
  endBy('KILL');
  for (const input of [photo, flowOf({ voice: 'voice.wav' })])
    expect(await bakeScratchFlow(input)).toEqual({ ok: false, reason: 'failed' });
  // Exactly two lines, one for each killed bake. The crash before them adds none.
  expect(log).toEqual(Array(2).fill('scratch-build failed scenes 1: ffprobe was ended by SIGKILL'));
});

// Each write to /dev/full fails as on a full disk. Systems without this device skip the test.
test.runIf(existsSync('/dev/full'))('a full disk is named', { timeout: SLOW }, async () => {
  const onFullDisk = join(root, 'full.sh');
  // Ignores the arguments it gets, so the error message is one that ffmpeg really writes when the
  // space runs out.
  writeFileSync(onFullDisk, '#!/bin/sh\nexec ffmpeg -v error -y -f lavfi -i sine=d=1 -f wav /dev/full\n', {
    mode: 0o755,
  });
  const { bakeScratchFlow } = setUp({
    resolveMediaBinary: (name) => (name === 'ffmpeg' ? onFullDisk : name),
  });
  expect(await bakeScratchFlow(flowOf({}))).toEqual({ ok: false, reason: 'space' });
});
