/*
 * Runs `prepareTimeline` with real ffmpeg on two small generated videos, and tests the peak meter
 * on its own. The videos are rendered once into a temporary folder that the tests share. Their
 * brightness encodes the second, so a test can read a thumbnail's brightness back and tell which
 * moment it shows. `requestOf` builds the requests and records progress and calls, which shows
 * whether stored work was reused.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import { prepareTimeline, type TimelineProgress, type TimelineRequest } from './media-timeline.ts';
import { createPeakMeter } from './peak-meter.ts';

let dir = '';
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'timeline-'));
  const makes = [
    // The picture gets lighter 0.3 s before every full second, so that a thumbnail of a wrong moment is noticed.
    videoOf('long.mp4', 130, [
      '-f',
      'lavfi',
      '-i',
      "aevalsrc='if(lt(t,65),0.5,0.1)*sin(2000*t)':s=8000:d=130",
    ]),
    videoOf('short.mp4', 3, []),
  ];
  await Promise.all(makes);
});
afterAll(() => rm(dir, { recursive: true, force: true }));

function videoOf(name: string, seconds: number, sound: string[]) {
  // At T = 7 the luma is 7 * 20 + 20 = 160, and from T = 7.7 it is already 180. The pattern
  // repeats every ten seconds.
  const picture = `color=black:s=64x36:r=10:d=${seconds},geq=lum='mod(floor(T+0.3),10)*20+20':cb=128:cr=128`;
  return runProcess('ffmpeg', [
    '-f',
    'lavfi',
    '-i',
    picture,
    ...sound,
    '-preset',
    'ultrafast',
    join(dir, name),
  ]);
}

function requestOf(name: string, durationSeconds: number, more: Partial<TimelineRequest> = {}) {
  const reports: TimelineProgress[] = [];
  const runFfmpeg = vi.fn<TimelineRequest['runFfmpeg']>((args, listeners) =>
    runProcess('ffmpeg', args, listeners),
  );
  // The duration is whatever the test claims, not what the file has. The aspect gives thumbnails
  // of 90 * 16 / 9 = 160 pixels.
  const probe = vi.fn(async () => ({ durationSeconds, aspect: 16 / 9 }));
  const request: TimelineRequest = {
    videoPath: join(dir, name),
    outDir: join(dir, 'project', 'timeline'),
    fingerprint: name,
    probe,
    pictureEnd: async () => null,
    sourceColours: async () => null,
    runFfmpeg,
    spawnFfmpeg: (args, listeners) => captureProcessOutput('ffmpeg', args, listeners),
    onProgress: (progress) => reports.push(progress),
    ...more,
  };
  return { request, reports, runFfmpeg, probe };
}

const peaksIn = async (outDir: string): Promise<number[]> =>
  JSON.parse(await readFile(join(outDir, 'waveform.json'), 'utf8')).peaks;

/** Returns the brightness in the middle of each thumbnail. */
async function thumbsOn(sheet: string): Promise<number[]> {
  // A sheet is 60 thumbnails of 160 pixels, so 9600 wide. Two middle rows are averaged to one grey
  // byte per thumbnail. The result has 60 values even for a sheet that isn't full, so callers must
  // cut off the black rest.
  const filter = 'crop=9600:2:0:45,scale=60:1:flags=area,format=gray';
  const pixels = await captureProcessOutput('ffmpeg', ['-i', sheet, '-vf', filter, '-f', 'rawvideo', '-']);
  return [...pixels];
}

it('makes sheets and waveform once, and anew for another source', async () => {
  const long = requestOf('long.mp4', 130);
  const { outDir } = long.request;
  const timeline = await prepareTimeline(long.request);
  expect(timeline).toMatchObject({ thumbWidth: 160, durationSeconds: 130, waveformFile: 'waveform.json' });
  expect(timeline.sprites).toEqual([
    { file: 'sprite-001.jpg', startSeconds: 0, count: 60 },
    { file: 'sprite-002.jpg', startSeconds: 60, count: 60 },
    { file: 'sprite-003.jpg', startSeconds: 120, count: 10 },
  ]);
  const thumbs = await thumbsOn(join(outDir, 'sprite-002.jpg'));
  for (const [second, light] of thumbs.entries()) {
    // A JPEG stores full-range brightness, so luma L arrives as about 1.164 * L - 19: second 67
    // has luma 160 and should read about 167. Neighbouring seconds differ by about 23, so a
    // tolerance of 8 can't confuse them.
    expect(Math.abs(light - ((second % 10) * 20 + 20) * 1.164 + 19)).toBeLessThan(8);
  }
  const peaks = await peaksIn(outDir);
  // 130 s in bins of 50 ms are 2600 peaks. The check allows a deviation of fewer than 13 bins.
  expect(peaks.length / 2600).toBeCloseTo(1, 2);
  // Bin 100 lies at 5 s and bin 2000 at 100 s, on either side of the drop from 0.5 to 0.1 at 65 s.
  expect(peaks[100]! / peaks[2000]!).toBeCloseTo(5, 0);
  const progress = long.reports.map((report) => report.progress);
  expect(progress).toEqual(progress.toSorted((one, other) => one - other));
  expect(long.reports.at(-1)).toEqual({ phase: 'done', progress: 100 });

  const again = requestOf('long.mp4', 130);
  expect(await prepareTimeline(again.request)).toEqual(timeline);
  expect(again.reports).toEqual([{ phase: 'done', progress: 100 }]);
  expect([again.probe, again.runFfmpeg].map((call) => call.mock.calls.length)).toEqual([0, 0]);

  // This source has no sound. Its single sheet must not be followed by the two sheets left by the first source.
  const short = await prepareTimeline(requestOf('short.mp4', 3).request);
  expect(short.sprites).toEqual([{ file: 'sprite-001.jpg', startSeconds: 0, count: 3 }]);
  expect(await peaksIn(outDir)).toEqual(Array(60).fill(0));

  // The record still matches the source, but a listed sheet is missing, so the stored timeline
  // must not be reused.
  rmSync(join(outDir, 'sprite-001.jpg'));
  await prepareTimeline(requestOf('short.mp4', 3).request);
  expect(existsSync(join(outDir, 'sprite-001.jpg'))).toBe(true);
});

it('shows an HDR video as bright as the film has it', async () => {
  const outDir = join(dir, 'hdr');
  const sourceColours = async () => ({ matrix: 'bt2020', fullRange: false, hdr: 'hlg' }) as const;
  await prepareTimeline(requestOf('long.mp4', 130, { outDir, sourceColours }).request);
  // Thumbnail 8 has luma 180, about 75% of the signal range, which is where HLG puts diffuse
  // white. Without the HDR conversion it would read about 191.
  const paper = (await thumbsOn(join(outDir, 'sprite-001.jpg')))[8]!;
  expect(Math.abs(paper - 230)).toBeLessThan(6);
  expect(readdirSync(outDir).filter((name) => name.endsWith('.cube'))).toEqual([]);
});

it('adds the windows that are missing, and at last the rest of the source', async () => {
  const outDir = join(dir, 'windows');
  const prepare = async (...pairs: [number, number][]) => {
    const ranges = pairs.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds }));
    // Without pairs, `ranges` stays absent, which asks for the whole source.
    const asked = requestOf('long.mp4', 130, { outDir, ...(pairs.length > 0 && { ranges }) });
    const { sprites, preparedRanges } = await prepareTimeline(asked.request);
    return { ...asked, sprites, preparedRanges, peaks: await peaksIn(outDir) };
  };
  const first = await prepare([10, 20]);
  expect(first.sprites).toEqual([
    { file: expect.stringMatching(/^range-[0-9a-f]{16}-0-30\/sprite-001.jpg$/), startSeconds: 0, count: 30 },
  ]);
  // The window was widened to 0–30 s, so 30 / 0.05 = 600 bins are measured and bin 600 is the
  // first one still marked -1.
  expect(first.peaks.indexOf(-1)).toBe(600);

  const second = await prepare([70, 75], [25, 40]);
  // With the stored 0–30 s, both windows join into 0–90 s, so one run for 30–90 s is enough.
  expect(second.runFfmpeg).toHaveBeenCalledTimes(1);
  expect(second.probe).not.toHaveBeenCalled();
  expect(second.preparedRanges).toEqual([{ startSeconds: 0, endSeconds: 90 }]);
  const [, added] = second.sprites;
  expect(added).toMatchObject({ startSeconds: 30, count: 60 });
  const thumbs = await thumbsOn(join(outDir, added!.file));
  // The added sheet starts at 30 s, so thumbnail 7 shows second 37, with luma 160.
  expect(Math.abs(thumbs[7]! - (160 * 1.164 - 19))).toBeLessThan(8);

  const rest = await prepare();
  expect(rest.preparedRanges).toEqual([{ startSeconds: 0, endSeconds: 130 }]);
  expect(rest.sprites.map(({ startSeconds, count }) => [startSeconds, count])).toEqual([
    [0, 30],
    [30, 60],
    [90, 40],
  ]);
  expect(rest.peaks).toHaveLength(2600);
  expect(rest.peaks).not.toContain(-1);
});

it.each([
  { ranges: undefined, sheets: 3 },
  { ranges: [{ startSeconds: 0, endSeconds: 20 }], sheets: 1 },
  { ranges: [{ startSeconds: 100, endSeconds: 110 }], sheets: 1 },
])('holds a picture that ends before the sound (windows: $ranges)', async ({ ranges, sheets }) => {
  // Each case needs its own folder, or it would find the timeline stored by the case before it.
  const outDir = await mkdtemp(join(dir, 'held-'));
  const { request } = requestOf('short.mp4', 130, { outDir, ranges, pictureEnd: async () => 3 });
  const { sprites } = await prepareTimeline(request);
  expect(sprites).toHaveLength(sheets);
  for (const { file, startSeconds, count } of sprites) {
    const thumbs = (await thumbsOn(join(outDir, file))).slice(0, count);
    // Turns brightness back into seconds: luma 80 reads about 74, and (74 / 1.164 - 4) / 20 rounds
    // to 3.
    const seconds = thumbs.map((light) => Math.round((light / 1.164 - 4) / 20));
    // The last frame, at 2.9 s, already has the brightness of second 3, so later thumbnails must
    // all read 3. `Math.abs` turns -0 into 0, which `toEqual` tells apart.
    expect(seconds.map(Math.abs)).toEqual(thumbs.map((_, place) => Math.min(3, startSeconds + place)));
  }
});

it('leaves nothing half-made behind when ffmpeg fails, and no folder of a removed project', async () => {
  const outDir = join(dir, 'failed');
  await prepareTimeline(requestOf('short.mp4', 3, { outDir }).request);
  // Only the sound run fails, so the new thumbnails already exist when the error arrives and have
  // to be removed.
  const spawnFfmpeg = () => Promise.reject(new Error('full disk'));
  const failing = requestOf('long.mp4', 130, { outDir, spawnFfmpeg });
  await expect(prepareTimeline(failing.request)).rejects.toThrow('full disk');
  // The old files were removed, so the first source is rendered again instead of showing the wrong pictures.
  const former = requestOf('short.mp4', 3, { outDir });
  expect((await prepareTimeline(former.request)).sprites).toHaveLength(1);
  expect(former.runFfmpeg).toHaveBeenCalledTimes(1);

  const gone = requestOf('short.mp4', 3, { outDir: join(dir, 'gone', 'timeline'), stillWanted: () => false });
  await expect(prepareTimeline(gone.request)).rejects.toThrow('작업이 지워져');
  expect(existsSync(join(dir, 'gone'))).toBe(false);
});

it('finds the same peaks however the sound is cut into chunks', () => {
  const samples = Float32Array.from({ length: 1000 }, (_, index) => (index === 450 ? -0.8 : index / 2500));
  const bytes = new Uint8Array(samples.buffer);
  const peaksBy = (size: number) => {
    const meter = createPeakMeter();
    for (let at = 0; at < bytes.length; at += size) meter.add(bytes.subarray(at, at + size));
    return meter.end();
  };
  // The first bin holds samples 0 to 399 and peaks at 399 / 2500 = 0.1596. Divided by the loudest
  // peak, 0.8, that is 0.1995. The negative sample counts by its size, and the last bin has only
  // 200 samples.
  expect(peaksBy(bytes.length)).toEqual([0.1995, 1, 0.4995].map((peak) => expect.closeTo(peak, 5)));
  // A sample takes 4 bytes, so these sizes split samples between chunks. 1601 bytes are one full
  // bin and one byte of the next.
  for (const size of [1, 3, 7, 1601]) expect(peaksBy(size)).toEqual(peaksBy(bytes.length));
});
