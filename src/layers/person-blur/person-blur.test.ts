import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import type { PersonBlur } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { maskFrameStarts, readPersonMaskMetas } from '#vision/masks/mask-files.ts';
import { MASK_VERSION, type StoredMask } from '#vision/masks/person-mask.ts';
import { writeDiscMask } from '#vision/testing/disc-mask.ts';
import { createPersonBlurOptions, type PersonBlurServices } from './person-blur-options.ts';
import { applyPersonBlurToFilter, ticksExpression } from './person-graph.ts';
import { personBlurFor } from './person-look.ts';

const root = mkdtempSync(join(tmpdir(), "person O'Blur-"));
afterAll(() => rmSync(root, { recursive: true }));

const SIZE = { width: 160, height: 90 };
const BLUR: PersonBlur = { amount: 50, mode: 'blur' };
const CUT = {} as PlanSegment;
const payloadOf = (videoPath: string, personBlur = BLUR) =>
  ({ videoPath, personBlur, personMaskProject: 'p1' }) as RenderPayload;

test('a cut has its own look, none, or that of the clip', () => {
  const table: [unknown, PersonBlur | null][] = [
    [undefined, BLUR],
    [null, BLUR],
    [false, null],
    [{}, null],
    [{ amount: '50', mode: 'dim' }, null],
    [
      { amount: 120.4, mode: 'dim' },
      { amount: 100, mode: 'dim' },
    ],
  ];
  for (const [own, look] of table) {
    const { candidate } = readPayload({ candidate: { segments: [{ personBlur: own }] } });
    expect(personBlurFor(BLUR, candidate!.segments![0]!.personBlur)).toEqual(look);
  }
});

test('frames at equal steps share one term', () => {
  expect(ticksExpression([0, 10, 20, 35])).toBe('between(N,0,2)*(0+10*(N-0))+eq(N,3)*35');
  expect(ticksExpression([0])).toBe('eq(N,0)*0');
});

test.each([
  ['narrow', 'yuv420p'],
  ['full', 'yuvj420p'],
])(
  'the mask keeps time with an uneven source of %s range, and only the background changes',
  async (_, format) => {
    // Of ten pictures per second, the fourth to the eighth are missing.
    const videoPath = join(root, `${format}.mp4`);
    const source = `color=0x20c040:s=160x90:r=10:d=1.2,select='not(between(n,3,7))',scale=out_color_matrix=bt709`;
    const tags = ['-pix_fmt', format, '-colorspace', 'bt709', '-video_track_timescale', '1000'];
    ffmpeg('-f', 'lavfi', '-i', source, '-fps_mode', 'vfr', '-crf', '0', ...tags, videoPath);
    const times = { tb: '1/1000', t0: 0, ticks: [0, 100, 200, 800, 900, 1000, 1100] };
    writeDiscMask(root, { ...SIZE, ...times, fingerprint: 'f', start: 0, end: 2, fps: 6, frames: 7 }, '24*N');
    const personBlurOptions = createPersonBlurOptions({
      fingerprintFile: async () => 'f',
      probeSource: createMediaProbe(String).decodedPicture,
      readMasks: () => readPersonMaskMetas(root),
      maskFrameStarts,
      log() {},
    });

    /** Returns the three colour planes of the second picture from 0.2 s on, which belongs to the mask's fourth. */
    const pixelsWith = async (look?: PersonBlur) => {
      const where = { angle: null, at: 0.2, coverStart: 0.2, coverEnd: 1.2, cache: new Map() };
      const { personBlur } = look ? await personBlurOptions(payloadOf(videoPath, look), CUT, where) : {};
      const graph = applyPersonBlurToFilter('[0:v]trim=start_frame=1', personBlur, escapeFilterPath);
      const raw = ['-frames:v', '1', '-pix_fmt', format, '-f', 'rawvideo', '-'];
      const bytes = ffmpeg('-ss', '0.2', '-i', videoPath, '-filter_complex', graph, ...raw);
      return (x: number) =>
        [45 * 160 + x, 14400 + 22 * 80 + x / 2, 18000 + 22 * 80 + x / 2].map((at) => bytes[at]!);
    };
    const near = (levels: number[]) =>
      levels.map((level) => expect.toSatisfy((is) => Math.abs(is - level) <= 2));
    const plain = (await pixelsWith())(0);
    const [blurred, dimmed, grey] = await Promise.all(
      (['blur', 'dim', 'mono'] as const).map((mode) => pixelsWith({ mode, amount: 100 })),
    );
    for (const pixel of [blurred!, dimmed!, grey!])
      expect([pixel(56), pixel(88)]).toEqual([near(plain), near(plain)]);
    expect(blurred!(20)).toEqual(near(plain));
    expect(dimmed!(100)[0]).toBeLessThan(plain[0]! / 2);
    expect(grey!(44)).toEqual(near([plain[0]!, 128, 128]));

    // An input that begins between two pictures keeps their times.
    const between = { angle: null, at: 0.15, coverStart: 0.15, coverEnd: 1.2, cache: new Map() };
    const { personBlur } = await personBlurOptions(payloadOf(videoPath), CUT, between);
    const graph = `${applyPersonBlurToFilter('[0:v]settb=1/1000', personBlur, escapeFilterPath)}[v]`;
    const asRead = [
      '-fps_mode',
      'passthrough',
      '-enc_time_base',
      '1/1000',
      '-map',
      '[v]',
      '-f',
      'framecrc',
      '-',
    ];
    const frames = ffmpeg('-ss', '0.15', '-i', videoPath, '-filter_complex', graph, ...asRead).toString();
    expect([...frames.matchAll(/^0, +(\d+)/gm)].map(([, time]) => Number(time))).toEqual([
      50, 650, 750, 850, 950,
    ]);
  },
);

test('without a usable mask a cut is drawn plain, with a warning and its reason in the log', async () => {
  const mask = { ...SIZE, version: MASK_VERSION, fingerprint: 'f', start: 0, end: 9, fps: 30, frames: 270 };
  const colours = { matrix: null, fullRange: false, hdr: null };
  const table: [Partial<PersonBlurServices>, string][] = [
    [{ fingerprintFile: () => Promise.reject(new Error('gone')) }, 'no-fingerprint'],
    [{ probeSource: async () => null }, 'no-probe'],
    [{ fingerprintFile: async () => 'another' }, 'no-cover'],
    [{ readMasks: async () => [{ ...mask, end: 1.999 } as StoredMask] }, 'no-cover'],
    [{ probeSource: async () => ({ ...SIZE, colours, uniform: false, isDeep: false }) }, 'no-times-vfr'],
    [{ maskFrameStarts: async () => [0, 99] }, 'damaged'],
  ];
  for (const [change, reason] of table) {
    const [log, warn] = [vi.fn(), vi.fn()];
    const personBlurOptions = createPersonBlurOptions({
      fingerprintFile: async () => 'f',
      probeSource: async () => ({ ...SIZE, colours, uniform: true, isDeep: false }),
      readMasks: async () => [mask as StoredMask],
      maskFrameStarts: async () => Array.from({ length: 270 }, (_, frame) => 100 * frame),
      log,
      ...change,
    });
    const where = { angle: null, at: 1, coverStart: 1, coverEnd: 2, cache: new Map(), warn };
    expect(await personBlurOptions(payloadOf('/a.mp4'), CUT, { ...where, angle: '/b.mp4' })).toEqual({});
    expect(await personBlurOptions(payloadOf('/a.mp4'), CUT, where)).toEqual({});
    expect(log.mock.calls).toEqual([['person-blur', `mask-missing ${reason} 1000-2000ms`]]);
    expect(warn.mock.calls).toEqual([['person-mask-missing']]);
  }
});
