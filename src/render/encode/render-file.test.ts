import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import { isPosix } from '../../../test/posix.ts';
import { eventsOf, FLASH, ffmpeg } from '../testing/flash-and-beep.ts';
import { PLAIN_RENDER } from '../testing/plain-services.ts';
import { createFileRender, type FileRenderOptions, type FileRenderServices } from './render-file.ts';

/** The folder's name contains characters that have a special meaning in ffmpeg. On Windows only the drive has a colon. */
const root = join(mkdtempSync(join(tmpdir(), 'render-')), `O'Brien, [x]; 1${isPosix ? ':' : ' '}2`);
const work = join(root, 'work');
const saved = join(root, 'saved');
for (const dir of [work, saved]) mkdirSync(dir, { recursive: true });
afterAll(() => rmSync(join(root, '..'), { recursive: true }));

function makeSource(name: string, ...more: string[]): string {
  const path = join(root, name);
  const picture = `color=c=black:s=320x180:r=30:d=6,drawbox=c=white:t=fill:enable='${FLASH}'`;
  const sound = `aevalsrc='0.5*sin(6283*t)*${FLASH}':s=48000:d=6`;
  ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, '-preset', 'ultrafast', ...more, path);
  return path;
}
const source = makeSource("말'씀.mp4");
const silent = makeSource('silent.mp4', '-an');

const cut = (startSeconds: number, endSeconds: number, rate?: number): PlanSegment => ({
  id: `cut-${startSeconds}`,
  startSeconds,
  endSeconds,
  durationSeconds: (endSeconds - startSeconds) / (rate ?? 1),
  ...(rate && { rate, sourceDurationSeconds: endSeconds - startSeconds }),
  text: '',
  purpose: '',
  captions: [],
});

function planOf(segments: PlanSegment[], more: Partial<RenderPlan> = {}): RenderPlan {
  const durationSeconds = segments.reduce((sum, segment) => sum + segment.durationSeconds, 0);
  return {
    videoPath: source,
    candidate: {},
    sourceMediaInfo: null,
    silenceTrimMode: 'off',
    requestedSegments: segments,
    segments,
    durationSeconds,
    renderCandidate: { speechGaps: [], durationSeconds, captions: [] },
    titlePayload: null,
    endingPayload: null,
    introCoverEnabled: false,
    fadeOutEnabled: false,
    endRestSeconds: 0,
    voiceEnhancement: 'off',
    playbackSpeed: 1,
    silenceMap: [],
    measuredSilenceMap: [],
    precisionCutAdjustments: [],
    brandOverlay: null,
    narration: null,
    isNarrationGone: false,
    backgroundImage: null,
    backgroundWarning: null,
    angleWarning: null,
    musicRemovalWarning: null,
    segmentLayoutWarnings: [],
    layers: null,
    layerWarnings: [],
    renderSize: { width: 270, height: 480 },
    aspect: '9:16',
    playRes: { x: 1080, y: 1920 },
    squareRoom: false,
    sfx: [],
    ...more,
  };
}

const PLAN_FILE_KEYS = [
  ...['preview', 'candidateId', 'layout', 'requestedSegmentsCount', 'renderedSegmentsCount'],
  ...['removedSegmentsCount', 'bgm', 'title', 'ending', 'effects', 'audio', 'captionStyle'],
  ...['captionLineMode', 'captionScale', 'textPositionPreset', 'captionBackground', 'titleBackground'],
  ...['backgroundStrength', 'captionOffsetSeconds', 'videoTone', 'captionOffsetY', 'canvasBackground'],
  ...['fontPreset', 'captionFontPreset', 'titleFontPreset', 'silenceTrimMode', 'silenceMapIntervals'],
  ...['measuredSilenceMapIntervals', 'renderSize', 'frameRate', 'videoPreset', 'videoCrf', 'audioBitrate'],
  ...['requestedSegments', 'renderedSegments'],
];

const CAPTIONS = `[Script Info]
PlayResX: 1080
PlayResY: 1920
[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour
Style: Default,Arial,90,&H00FFFFFF
[Events]
Format: Layer, Start, End, Style, Text
Dialogue: 0,0:00:00.00,0:00:09.00,Default,자막
`;

function render(
  plan: RenderPlan,
  {
    payload = {},
    options = {},
    ...services
  }: Partial<FileRenderServices> & {
    payload?: RenderPayload;
    options?: FileRenderOptions;
  } = {},
) {
  const renderToFile = createFileRender({
    ...PLAIN_RENDER,
    resolveMediaBinary: (program) => program,
    probe: createMediaProbe((program) => program),
    createShortsTempDir: async () => mkdtempSync(join(work, 'job-')),
    dropRenderTempDir: async (dir) => rmSync(dir, { recursive: true }),
    withShortRender: (job) => job(),
    createShortsRenderPlan: async () => plan,
    writeAssSubtitles: async (dir) => {
      const path = join(dir, 'captions.ass');
      writeFileSync(path, CAPTIONS);
      return path;
    },
    getSfxFilePath: (sound) => join(root, sound),
    ...services,
  });
  const film = join(saved, 'film.mp4');
  return renderToFile({ layout: 'original-fit', ...payload }, film, { dropTempDir: true, ...options });
}

test('cuts at their own speeds keep picture and sound together, also behind a still and a card', async () => {
  const picture = join(root, 'picture.png');
  ffmpeg('-f', 'lavfi', '-i', 'color=c=gray:s=90x160', '-frames:v', '1', picture);
  const segments = [cut(0.2, 2.2), cut(3, 5, 2), cut(3.9, 5.44)];
  const percents: number[] = [];
  const result = await render(
    planOf(segments, {
      playbackSpeed: 1.25,
      introCoverEnabled: true,
      titlePayload: { mode: 'intro', line1: '제목' } as RenderPlan['titlePayload'],
      endingPayload: {
        mode: 'brand-info',
        brandName: '채널',
        message: '',
        contact: '',
        accentColor: 'yellow',
      },
    }),
    {
      thumbnail: {
        pickedThumbnail: () => ({ kind: 'scene' }),
        drawThumbnail: async () => ({ framePath: picture }),
      },
      options: { onProgress: ({ percent }) => percents.push(percent) },
    },
  );
  expect(result).toMatchObject({ segmentsCount: 3, renderPlanPath: null });
  expect(result.durationSeconds).toBeCloseTo(4.54 / 1.25);
  expect(result).not.toHaveProperty('warnings');
  expect(percents.at(-1)).toBe(100);

  const { frames, flashes, beeps } = eventsOf(result.outputPath);
  expect(frames).toBe(1 + 36 + Math.round((4.54 / 1.25) * 30) + 54);
  const body = 1 / 30 + 1.2;
  const onBody = [0.3, 1.3, 2 + 0.25, 2 + 0.75, 3 + 0.6];
  const expected = onBody.map((second) => body + second / 1.25);
  expect(flashes).toHaveLength(5);
  expect(beeps).toHaveLength(5);
  expected.forEach((second, index) => {
    expect(Math.abs(flashes[index]! - second)).toBeLessThan(0.034);
    expect(Math.abs(beeps[index]! - second)).toBeLessThan(0.034);
  });
  expect(readdirSync(work)).toEqual([]);
});

test('the wave moves with a sound that begins after its picture', async () => {
  const late = join(root, 'late.mp4');
  const beep = "aevalsrc='0.5*sin(6283*t)*between(t,7.5,8)':s=48000:d=9";
  const inputs = [
    '-f',
    'lavfi',
    '-i',
    'color=s=320x180:r=30:d=10',
    '-itsoffset',
    '1',
    '-f',
    'lavfi',
    '-i',
    beep,
  ];
  ffmpeg(...inputs, '-preset', 'ultrafast', late);
  const payload: RenderPayload = { audioWave: { style: 'wave', color: 'white' } };
  const { outputPath } = await render(planOf([cut(0, 10)], { videoPath: late }), { payload });
  const wave = 'crop=180:16:45:292,scale=1:1,format=gray';
  const frames = [...ffmpeg('-i', outputPath, '-vf', wave, '-f', 'rawvideo', '-')];
  expect(frames.findIndex((light) => light > 60) / 30).toBeCloseTo(8.5, 1);
});

test('sound that begins before its picture is heard from the cut on', async () => {
  const early = join(root, 'early.mkv');
  const beep = ['-f', 'lavfi', '-i', "aevalsrc='0.5*sin(6283*t)*between(t,1,1.5)':s=48000:d=4"];
  ffmpeg('-itsoffset', '2', '-f', 'lavfi', '-i', 'color=s=320x180:r=30:d=2', ...beep, early);
  const { outputPath } = await render(planOf([cut(0.5, 3)], { videoPath: early }));
  const sound = ffmpeg('-i', outputPath, '-ac', '1', '-ar', '1000', '-f', 's16le', '-');
  const loud = Array.from({ length: sound.length / 2 }, (_, at) => Math.abs(sound.readInt16LE(2 * at)) > 999);
  expect(loud.indexOf(true) / 1000).toBeCloseTo(0.5, 1);
});

test('no click is heard where a word was cut out, and no gap where a cut was only divided', async () => {
  const tone = join(root, 'tone.mp4');
  const wave = ['-f', 'lavfi', '-i', 'aevalsrc=0.5*cos(2*PI*200*t):s=48000:d=4'];
  ffmpeg('-f', 'lavfi', '-i', 'color=s=320x180:r=30:d=4', ...wave, '-preset', 'ultrafast', tone);
  // The second cut begins half a wave later than the first one ends.
  const cuts = [cut(0, 1), cut(1.5025, 2.5025), cut(2.5025, 3.5025)];
  const { outputPath } = await render(planOf(cuts, { videoPath: tone }));
  const loudest = (from: number, seconds: number, filter: string) => {
    const part = `${filter},atrim=${from}:${from + seconds}`;
    const sound = ffmpeg('-i', outputPath, '-af', part, '-ac', '1', '-f', 'f32le', '-');
    return Math.max(...new Float32Array(new Uint8Array(sound).buffer).map(Math.abs));
  };
  expect(loudest(0.95, 0.1, 'highpass=f=5000')).toBeLessThan(0.02);
  expect(loudest(1.9975, 0.005, 'anull')).toBeGreaterThan(0.45);
});

/** Returns colours from the middle row of a frame, decoded like a player that ignores colour information. */
function coloursOf(film: string, second: number, rows: number[]): number[][] {
  const read =
    'scale=270:480:in_color_matrix=bt709:in_range=tv:flags=accurate_rnd+full_chroma_int,format=rgb24';
  const pixels = ffmpeg(
    '-ss',
    String(second),
    '-i',
    film,
    '-frames:v',
    '1',
    '-vf',
    read,
    '-f',
    'rawvideo',
    '-',
  );
  return rows.map((row) => [...pixels.subarray(3 * (270 * row + 135), 3 * (270 * row + 136))]);
}

test.each([
  ['BT.709', 'out_color_matrix=bt709:out_range=tv', 'yuv420p', ['-colorspace', 'bt709']],
  ['BT.601', 'out_color_matrix=bt601:out_range=tv', 'yuv420p', []],
  [
    'full range',
    'out_color_matrix=bt709:out_range=pc',
    'yuvj420p',
    ['-colorspace', 'bt709', '-color_range', 'pc'],
  ],
  [
    'P3',
    'out_color_matrix=bt709:out_range=tv,colorspace=iall=bt709:all=bt709:primaries=smpte432',
    'yuv420p',
    ['-colorspace', 'bt709', '-color_primaries', 'smpte432'],
  ],
])('a %s source keeps its colours, and texts and canvas get the ones that were picked', async (...source) => {
  const [name, numbers, format, tags] = source;
  const videoPath = join(root, `${name}.mp4`);
  const picture = `color=c=0xC03020:s=320x184:r=30:d=4,format=gbrp,scale=${numbers},format=${format}`;
  ffmpeg('-f', 'lavfi', '-i', picture, '-crf', '4', ...tags, videoPath);
  const box = '{\\an7\\pos(0,0)\\bord0\\shad0\\c&H00F5FF&\\p1}m 0 1600 l 1080 1600 l 1080 1900 l 0 1900';
  const title = { mode: 'intro', line1: ' ', line1Color: 'ink' } as RenderPlan['titlePayload'];
  for (const segments of [[cut(0, 1)], [cut(0, 1), cut(2, 3)]]) {
    const { outputPath } = await render(
      planOf(segments, { videoPath, introCoverEnabled: segments.length > 1, titlePayload: title }),
      {
        payload: {
          canvasBackground: '#FFC800',
          ...(segments.length > 1 && { endingVideo: { path: videoPath } }),
        },
        pickAttachedVideo: (video) => (video ? videoPath : null),
        writeAssSubtitles: async (dir) => {
          const path = join(dir, 'captions.ass');
          writeFileSync(path, CAPTIONS.replace('자막', box));
          return path;
        },
      },
    );
    const body = coloursOf(outputPath, segments.length > 1 ? 1.7 : 0.5, [40, 240, 440]);
    const shown = [...body, ...(segments.length > 1 ? coloursOf(outputPath, 4, [240]) : [])];
    const picked = [0xff, 0xc8, 0, 0xc0, 0x30, 0x20, 0xff, 0xf5, 0, 0xc0, 0x30, 0x20];
    const apart = shown.flat().map((value, index) => Math.abs(value - picked[index]!));
    // Only rounding errors are allowed: one step in the video's colours is two steps of red or blue. A wrong matrix
    // would cause a difference of ten or more.
    expect(Math.max(...apart), `${shown}`).toBeLessThanOrEqual(4);
  }
});

test('a long cut that several encoders share has each frame once, and its texts and layers at their times', async () => {
  // Each frame is brighter than the previous one; after 100 frames, the brightness starts again.
  const steps = join(root, 'steps.mp4');
  const light = "geq=lum='30+2*mod(N,100)':cb=128:cr=128";
  ffmpeg('-f', 'lavfi', '-i', `color=s=64x36:r=30:d=14,${light}`, '-crf', '4', '-g', '60', steps);
  const layers = [
    { id: 'a', kind: 'image', path: white, from: 5, to: 9, x: 0, y: 0, w: 0.2 },
  ] as RenderPlan['layers'];
  const box = '{\\an7\\pos(0,1600)\\bord0\\shad0\\p1}m 0 0 l 1080 0 l 1080 320 l 0 320';
  const times = (from: string, to: string) =>
    CAPTIONS.replace(/0:00:00.00,0:00:09.00/, `0:00:${from},0:00:${to}`);
  const { outputPath } = await render(planOf([cut(1, 13)], { videoPath: steps, layers }), {
    options: { encoders: 3 },
    writeAssSubtitles: async (dir) => {
      const path = join(dir, 'captions.ass');
      writeFileSync(path, times('03.00', '10.00').replace('자막', box));
      return path;
    },
  });
  const bands = (crop: string) => [
    ...ffmpeg(
      '-i',
      outputPath,
      '-vf',
      `crop=${crop},scale=1:1:flags=area,format=gray`,
      '-f',
      'rawvideo',
      '-',
    ),
  ];
  const video = bands('40:40:115:220');
  expect(video).toHaveLength(360);
  const leaps = video.slice(1).map((value, at) => value - video[at]!);
  const falls = leaps.flatMap((leap, at) => (leap < -100 ? at + 1 : []));
  expect(falls).toEqual([70, 170, 270]);
  const shownIn = (values: number[]) => {
    const on = values.flatMap((value, at) => (value > 200 ? at : []));
    return [on[0]! / 30, (on.at(-1)! + 1) / 30, on.length / 30].map((second) => Math.round(second * 10) / 10);
  };
  expect(shownIn(bands('200:40:30:430'))).toEqual([3, 10, 7]);
  expect(shownIn(bands('30:30:10:10'))).toEqual([5, 9, 4]);
});

const FACE = { cy: 0.5, h: 0.2, aspect: 16 / 9, blend: 0.5 };

/** Becomes brighter all the time, but never as bright as the white picture. */
const dark = join(root, 'dark.mp4');
const light = "geq=lum='30+N/4':cb=128:cr=128";
ffmpeg('-f', 'lavfi', '-i', `color=s=64x36:r=30:d=14,${light}`, '-crf', '4', '-g', '60', dark);
const white = join(root, 'white.png');
ffmpeg('-f', 'lavfi', '-i', 'color=c=white:s=64x64', '-frames:v', '1', white);

test.each<[string, RenderPayload, Partial<RenderPlan>?]>([
  ['over a picture', {}],
  ['placed on a picture', { videoPlace: { x: 0.5, y: 0.5, size: 0.8 } }],
  ['on a card over a picture', { videoCard: { round: true } }],
  ['following a face', { faceFollow: 'smooth' }, { backgroundImage: null, playbackSpeed: 1.25 }],
])('a video is on every frame, in one piece or in parts: %s', async (_, payload, more) => {
  const tracked = (segment: PlanSegment, cx: number): PlanSegment => {
    const { startSeconds: from, endSeconds: to } = segment;
    const faceTrack = [from, to].map((second) => [second, cx, FACE.cy, FACE.h]);
    return { ...segment, face: { ...FACE, cx }, faceTrack, faceTrackGaps: [], faceTrackRange: [from, to] };
  };
  const segments = [
    tracked(cut(1, 3), 0.3),
    { ...tracked(cut(3, 11), 0.7), transitionIn: 'dissolve' as const },
  ];
  const plan = planOf(segments, { videoPath: dark, backgroundImage: { path: white, dim: 0 }, ...more });
  const films = [];
  for (const encoders of [1, 2]) {
    const { outputPath } = await render(plan, { payload, options: { encoders } });
    const middle = 'crop=40:40:115:220,scale=1:1:flags=area,format=gray';
    films.push([...ffmpeg('-i', outputPath, '-vf', middle, '-f', 'rawvideo', '-')]);
  }
  const [whole, parts] = films as [number[], number[]];
  expect(whole).toHaveLength(300 / plan.playbackSpeed);
  expect(Math.max(...whole, ...parts)).toBeLessThan(160);
  expect(Math.max(...parts.map((value, at) => Math.abs(value - whole[at]!)))).toBeLessThanOrEqual(2);
});

test('a source without sound gets its music, for as long as the slowed-down film lasts', async () => {
  const path = join(root, 'music.wav');
  ffmpeg('-f', 'lavfi', '-i', 'sine=f=300:d=1', path);
  const result = await render(planOf([cut(1, 3)], { videoPath: silent, playbackSpeed: 0.5 }), {
    payload: { bgm: { id: 'song', fade: false, volume: 0.35 } },
    options: { dropTempDir: false },
    resolveBgmTrackReady: async (id) => ({ track: { id, label: 'Song', path }, failed: false }),
    async personBlurOptions(_payload, _cut, { warn }) {
      warn?.('person-mask-missing');
      return {};
    },
  });
  expect(result.bgmTrack).toEqual({ id: 'song', label: 'Song' });
  expect(result.warnings).toEqual(['person-mask-missing']);
  expect(eventsOf(result.outputPath).frames).toBe(120);
  const end = ffmpeg('-ss', '3.5', '-i', result.outputPath, '-ac', '1', '-f', 's16le', '-');
  expect(Math.max(...new Int16Array(new Uint8Array(end).buffer))).toBeGreaterThan(500);

  // Unused features have no entry in the record.
  const record = JSON.parse(readFileSync(result.renderPlanPath!, 'utf8'));
  expect(Object.keys(record)).toEqual(PLAN_FILE_KEYS);
  expect(record.bgm).toEqual({ id: 'song', label: 'Song', volume: 0.35, fade: false, ducking: true });
  rmSync(dirname(result.renderPlanPath!), { recursive: true });
});

test('music stays stereo under a voice with one channel, and plays on when that ends early', async () => {
  const path = join(root, 'left.wav');
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=sin(1885*t)|0:d=1', path);
  const videoPath = makeSource('early-end.mp4', '-af', 'atrim=end=0.2', '-t', '6');
  const { outputPath } = await render(planOf([cut(0, 6)], { videoPath }), {
    payload: { bgm: { id: 'left', fade: false, volume: 0.35 } },
    resolveBgmTrackReady: async (id) => ({ track: { id, label: 'Left', path }, failed: false }),
  });
  const sound = ffmpeg('-ss', '5.5', '-i', outputPath, '-f', 's16le', '-');
  const samples = [...new Int16Array(new Uint8Array(sound).buffer)];
  const peaks = [0, 1].map((channel) => Math.max(...samples.filter((_, at) => at % 2 === channel)));
  expect(peaks[0]).toBeGreaterThan(5000);
  expect(peaks[1]).toBeLessThan(500);
});

test('a cut needs no mask after its end, though whole frames last slightly longer', async () => {
  const ends: number[] = [];
  await render(planOf([cut(1, 1.52)]), {
    async personBlurOptions(_payload, _cut, { coverEnd }) {
      ends.push(coverEnd);
      return {};
    },
  });
  expect(ends).toEqual([expect.closeTo(1.5)]);
});

test('a narration that is joined anew during the render stays in the film', async () => {
  const path = join(root, 'track.wav');
  ffmpeg('-f', 'lavfi', '-i', 'sine=f=300:d=2', path);
  const { outputPath } = await render(
    planOf([cut(0, 1), cut(3, 4)], { videoPath: silent, narration: { path, from: 0, volume: 1 } as never }),
    {
      async personBlurOptions() {
        rmSync(path, { force: true });
        return {};
      },
    },
  );
  const sound = ffmpeg('-ss', '0.5', '-i', outputPath, '-ac', '1', '-f', 's16le', '-');
  expect(Math.max(...new Int16Array(new Uint8Array(sound).buffer))).toBeGreaterThan(500);
});

test('a render that fails leaves the earlier film and nothing else', async () => {
  // A fake ffmpeg that cuts off the file's end without reporting an error.
  const cutsOff = join(root, 'cuts-off');
  const script =
    '#!/bin/sh\nffmpeg "$@" || exit\nfor last; do :; done\ncase "$last" in *film.mp4) truncate -s -99 "$last" ;; esac\n';
  writeFileSync(cutsOff, script, { mode: 0o755 });
  const broken = join(root, 'broken.mp4');
  writeFileSync(broken, readFileSync(source).subarray(0, 20_000));
  const film = join(saved, 'film.mp4');
  writeFileSync(film, 'earlier');
  await expect(render(planOf([cut(0, 1), cut(2, 3)], { videoPath: broken }))).rejects.toThrow();
  await expect(render(planOf([cut(0, 1)]), { resolveMediaBinary: () => cutsOff })).rejects.toThrow('끝까지');
  expect(readdirSync(saved)).toEqual(['film.mp4']);
  expect(readFileSync(film, 'utf8')).toBe('earlier');
  expect(readdirSync(work)).toEqual([]);
});

test('says what is missing before it begins', async () => {
  const segments = [{ sourceStartSeconds: 0, sourceEndSeconds: 0.2 }];
  const music = { bgm: { id: 'gone' } };
  const failed = async () => ({ track: null, failed: true });
  await expect(render(planOf([]), { payload: { candidate: { segments } } })).rejects.toThrow(
    '유효한 컷이 없습니다',
  );
  await expect(render(planOf([]))).rejects.toThrow('원본 영상 길이를 벗어난 컷');
  await expect(render(planOf([cut(0, 1)], { isNarrationGone: true }))).rejects.toThrow('나레이션 소리가');
  await expect(render(planOf([cut(0, 1)]), { payload: music })).rejects.toThrow('BGM 파일을 찾지 못했습니다');
  await expect(render(planOf([cut(0, 1)]), { payload: music, resolveBgmTrackReady: failed })).rejects.toThrow(
    '배경음을 받지 못했어요',
  );
});
