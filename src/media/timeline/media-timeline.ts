/**
 * Makes the thumbnails and the waveform of a source and stores them in a folder, so that a reopened project shows them
 * at once. Thumbnails are one second apart and stand side by side on sheets. The waveform holds the peak of every 50
 * ms. For a long source an editor may request parts, and each call adds what is missing.
 */
import { createHash } from 'node:crypto';
import { access, mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, decimalText, positiveOr, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { type PictureColours, toDrawingColours } from '../ffmpeg/picture-colours.ts';
import {
  binsOf,
  createPeakMeter,
  layPeaks,
  unmeasuredPeaks,
  WAVEFORM_BIN_SECONDS,
  WAVEFORM_SAMPLE_RATE,
} from './peak-meter.ts';
import {
  missingTimelineRanges,
  normalizeTimelineRanges,
  preparedTimelineRanges,
  type TimelineRange,
  validTimelineRanges,
} from './timeline-ranges.ts';

const TIMELINE_FILE = 'timeline.json';
const WAVEFORM_FILE = 'waveform.json';
const THUMB_HEIGHT = 90;
const PER_SPRITE = 60;
const UNKNOWN_THUMB_WIDTH = 180;
const SHEET_NAME = /^sprite-\d{3}\.jpg$/;

/** Thumbnail k shows the source at `startSeconds` + k. */
interface TimelineSprite {
  /** Path relative to the folder, with "/". */
  file: string;
  startSeconds: SourceSeconds;
  /** Number of thumbnails. The rest of the sheet is black. */
  count: number;
}

export interface MediaTimeline {
  /** Fingerprint of the source. */
  fingerprint: string;
  thumbHeight: number;
  thumbWidth: number;
  perSprite: number;
  sprites: TimelineSprite[];
  waveformFile: string;
  durationSeconds: SourceSeconds;
  /** Absent when the whole source was prepared at once. */
  preparedRanges?: TimelineRange[];
}

export interface Waveform {
  binSeconds: number;
  /** From 0 to 1, where 1 is the loudest peak of a measurement. -1 means not prepared yet. */
  peaks: number[];
}

/** The peaks of one window, starting with the bin at its beginning. */
export interface WaveformPart extends TimelineRange {
  peaks: number[];
}

export interface TimelineProgress {
  phase: 'thumbs' | 'waveform' | 'done';
  /** Percent of all the work. */
  progress: number;
}

export interface TimelineRequest {
  videoPath: string;
  outDir: string;
  fingerprint: string;
  /** When absent, the whole source is prepared. */
  ranges?: readonly TimelineRange[];
  /**
   * Called only when nothing is stored yet. `aspect` is the width divided by the height at which players show the
   * picture.
   */
  probe(): Promise<{ durationSeconds: number | null; aspect: number | null }>;
  /**
   * Returns the end of the picture, which may come long before the end of the sound. Returns null when the file doesn't
   * tell.
   */
  pictureEnd(): Promise<SourceSeconds | null>;
  sourceColours(): Promise<PictureColours | null>;
  runFfmpeg(args: readonly string[], listeners: { onStderr(text: string): void }): Promise<unknown>;
  /** Passes on ffmpeg's output as it arrives. Like `runFfmpeg`, it rejects with ffmpeg's own message. */
  spawnFfmpeg(args: readonly string[], listeners: { onStdout(chunk: Buffer): void }): Promise<unknown>;
  onProgress?(progress: TimelineProgress): void;
  /**
   * Returns false once the project was deleted. The preparation then fails, so that it doesn't create the folder again.
   */
  stillWanted?(): boolean;
}

export async function prepareTimeline(request: TimelineRequest): Promise<MediaTimeline> {
  const { ranges, outDir, fingerprint, onProgress } = request;
  if (ranges && !validTimelineRanges(ranges)) throw new TypeError('Invalid timeline ranges');
  const kept = await readKeptTimeline(outDir, fingerprint);
  const timeline =
    ranges || kept?.preparedRanges ? await addWindows(request, kept) : (kept ?? (await makeWhole(request)));
  onProgress?.({ phase: 'done', progress: 100 });
  return timeline;
}

async function readKeptTimeline(outDir: string, fingerprint: string): Promise<MediaTimeline | null> {
  try {
    const timeline = asRecord(await readJson(join(outDir, TIMELINE_FILE))) as MediaTimeline | null;
    const { preparedRanges, sprites, waveformFile = WAVEFORM_FILE } = timeline!;
    const isUsable =
      timeline!.fingerprint === fingerprint &&
      (preparedRanges === undefined || validTimelineRanges(preparedRanges));
    if (!isUsable) return null;
    await Promise.all(
      [waveformFile, ...sprites.map(({ file }) => file)].map((file) => access(join(outDir, file))),
    );
    return timeline;
  } catch {
    // The stored files are missing or incomplete.
    return null;
  }
}

const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'));

async function readWaveform(outDir: string, timeline: MediaTimeline): Promise<number[] | null> {
  const waveform = asRecord(await readJson(join(outDir, timeline.waveformFile)).catch(() => null));
  const isUsable = waveform?.binSeconds === WAVEFORM_BIN_SECONDS && Array.isArray(waveform.peaks);
  return isUsable ? (waveform.peaks as number[]) : null;
}

async function makeWhole(request: TimelineRequest): Promise<MediaTimeline> {
  const { outDir, fingerprint, onProgress } = request;
  await makeFolder(request, outDir);
  const { durationSeconds, thumbWidth } = await probeSource(request);
  // Sheets of an earlier source would be taken for this one's.
  await removeSheets(outDir);
  try {
    const { sprites, peaks } = await measure(
      request,
      outDir,
      thumbWidth,
      durationSeconds,
      null,
      (phase, share) => onProgress?.({ phase, progress: 100 * share }),
    );
    const timeline = { ...SHEET_FORM, fingerprint, thumbWidth, sprites, durationSeconds };
    await write(outDir, timeline, peaks);
    return timeline;
  } catch (error) {
    await removeSheets(outDir);
    throw error;
  }
}

const SHEET_FORM = { thumbHeight: THUMB_HEIGHT, perSprite: PER_SPRITE, waveformFile: WAVEFORM_FILE };

async function addWindows(request: TimelineRequest, found: MediaTimeline | null): Promise<MediaTimeline> {
  const { outDir, fingerprint, ranges, onProgress } = request;
  const keptPeaks = found && (await readWaveform(outDir, found));
  const kept = keptPeaks ? found : null;
  const { durationSeconds, thumbWidth } = kept ?? (await probeSource(request));

  const prepared = preparedTimelineRanges(kept);
  const wholeSource = [{ startSeconds: 0, endSeconds: durationSeconds }];
  const wanted = normalizeTimelineRanges(ranges ?? wholeSource, durationSeconds);
  const missing = missingTimelineRanges(wanted, prepared);
  if (kept && missing.length === 0) return kept;

  await makeFolder(request, outDir);
  const sprites = [...(kept?.sprites ?? [])];
  const peaks = keptPeaks ?? unmeasuredPeaks(durationSeconds);
  const missingSeconds = missing.reduce((sum, window) => sum + lengthOf(window), 0);
  let doneSeconds = 0;
  for (const window of missing) {
    const { startSeconds } = window;
    const length = lengthOf(window);
    const name = windowFolder(fingerprint, window);
    const folder = join(outDir, name);
    assertWanted(request);
    await rm(folder, { recursive: true, force: true });
    await makeFolder(request, folder);
    const made = await measure(request, folder, thumbWidth, length, window, (phase, share) =>
      onProgress?.({
        phase,
        progress: clamp((100 * (doneSeconds + length * share)) / missingSeconds, 0, 100),
      }),
    );
    for (const sheet of made.sprites) {
      sprites.push({
        ...sheet,
        file: `${name}/${sheet.file}`,
        startSeconds: startSeconds + sheet.startSeconds,
      });
    }
    layPeaks(peaks, { ...window, peaks: made.peaks });
    doneSeconds += length;
  }

  const timeline: MediaTimeline = {
    ...SHEET_FORM,
    fingerprint,
    thumbWidth,
    sprites: sprites.sort((one, other) => one.startSeconds - other.startSeconds),
    durationSeconds,
    preparedRanges: normalizeTimelineRanges([...prepared, ...missing], durationSeconds),
  };
  await write(outDir, timeline, peaks);
  return timeline;
}

const lengthOf = ({ startSeconds, endSeconds }: TimelineRange) => endSeconds - startSeconds;

function windowFolder(fingerprint: string, { startSeconds, endSeconds }: TimelineRange): string {
  const key = createHash('sha256').update(fingerprint).digest('hex').slice(0, 16);
  return `range-${key}-${decimalText(startSeconds)}-${decimalText(endSeconds)}`;
}

function assertWanted({ stillWanted }: TimelineRequest): void {
  if (stillWanted?.() === false) throw new Error('작업이 지워져 타임라인을 만들지 않습니다');
}

async function makeFolder(request: TimelineRequest, folder: string): Promise<void> {
  assertWanted(request);
  await mkdir(folder, { recursive: true });
}

async function probeSource({ probe }: TimelineRequest) {
  const { durationSeconds, aspect } = await probe();
  const thumbWidth = aspect ? evenWidth(THUMB_HEIGHT * aspect) : UNKNOWN_THUMB_WIDTH;
  return { durationSeconds: positiveOr(durationSeconds, 0), thumbWidth };
}

/** Two neighbouring pixels of a JPEG share their colour, so the width must be even. */
function evenWidth(width: number): number {
  const rounded = Math.round(width);
  return rounded + (rounded % 2);
}

async function removeSheets(folder: string): Promise<void> {
  const names = await readdir(folder);
  await Promise.all(names.filter((name) => SHEET_NAME.test(name)).map((name) => rm(join(folder, name))));
}

/** The waveform is written first, because the record refers to it. */
async function write(outDir: string, timeline: MediaTimeline, peaks: number[]): Promise<void> {
  const waveform: Waveform = { binSeconds: WAVEFORM_BIN_SECONDS, peaks };
  for (const [name, content] of [
    [WAVEFORM_FILE, waveform],
    [TIMELINE_FILE, timeline],
  ] as const) {
    const path = join(outDir, name);
    await replaceFile(path, JSON.stringify(content), { temporaryPath: `${path}.tmp` });
  }
}

// ---- ffmpeg -----------------------------------------------------------------------------------------------

/** Measures one window, or the whole source without one. `report` receives the finished share. */
async function measure(
  { videoPath, pictureEnd, sourceColours, runFfmpeg, spawnFfmpeg }: TimelineRequest,
  folder: string,
  thumbWidth: number,
  length: number,
  window: TimelineRange | null,
  report: (phase: 'thumbs' | 'waveform', share: number) => void,
): Promise<{ sprites: TimelineSprite[]; peaks: number[] }> {
  const shareOf = (done: number, all: number) => (all > 0 ? clamp(done / all, 0, 1) / 2 : 0);

  report('thumbs', 0);
  const held = heldPicture(await pictureEnd(), window?.startSeconds ?? 0, length);
  const cubePath = join(folder, 'colours.cube');
  const colours = await toDrawingColours(sourceColours(), cubePath);
  await runFfmpeg(buildSpriteArgs(videoPath, folder, thumbWidth, colours, window, held), {
    onStderr(text) {
      const seconds = secondReached(text);
      if (seconds !== null) report('thumbs', shareOf(seconds, length));
    },
  }).finally(() => rm(cubePath, { force: true }));
  const sprites = sheetsOf(await readdir(folder), length);

  report('waveform', 0.5);
  const peaks = await measurePeaks({ videoPath, spawnFfmpeg }, window, length, (seconds) =>
    report('waveform', 0.5 + shareOf(seconds, length)),
  );
  return { sprites, peaks };
}

type SoundRequest = Pick<TimelineRequest, 'videoPath' | 'spawnFfmpeg'>;

async function measurePeaks(
  { videoPath, spawnFfmpeg }: SoundRequest,
  window: TimelineRange | null,
  length: number,
  onSeconds?: (seconds: number) => void,
): Promise<number[]> {
  const meter = createPeakMeter();
  let bytes = 0;
  try {
    await spawnFfmpeg(buildWaveformArgs(videoPath, window), {
      onStdout(chunk) {
        meter.add(chunk);
        bytes += chunk.length;
        onSeconds?.(bytes / (WAVEFORM_SAMPLE_RATE * 4));
      },
    });
  } catch (error) {
    if (!hasNoSound(error)) throw error;
    return new Array<number>(binsOf(length)).fill(0);
  }
  return meter.end().map((peak) => roundTo(peak, 3));
}

/** Measures only the sound of some windows. This is much faster than their pictures, and the result isn't stored. */
export async function measureWaveform(
  request: SoundRequest,
  windows: readonly TimelineRange[],
): Promise<WaveformPart[]> {
  const parts: WaveformPart[] = [];
  for (const { startSeconds, endSeconds } of windows) {
    const peaks = await measurePeaks(request, { startSeconds, endSeconds }, endSeconds - startSeconds);
    parts.push({ startSeconds, endSeconds, peaks });
  }
  return parts;
}

const inputArgs = (videoPath: string, window: TimelineRange | null) => [
  ...(window ? ['-ss', decimalText(window.startSeconds), '-t', decimalText(lengthOf(window))] : []),
  '-i',
  videoPath,
];

interface HeldPicture {
  /** Whole seconds by which reading starts early, because seeking behind the last frame finds none. */
  early: number;
  thumbs: number;
}

/**
 * On the stage and in the film, the last frame stays until the sound ends. Returns null when no thumbnail lies after
 * it.
 */
function heldPicture(end: SourceSeconds | null, start: SourceSeconds, length: number): HeldPicture | null {
  const thumbs = Math.ceil(length);
  if (end === null || end > start + thumbs - 1) return null;
  return { early: clamp(Math.ceil(start - end) + 1, 0, Math.floor(start)), thumbs };
}

function buildSpriteArgs(
  videoPath: string,
  folder: string,
  thumbWidth: number,
  colours: string,
  window: TimelineRange | null,
  held: HeldPicture | null,
): string[] {
  const read = window && held ? { ...window, startSeconds: window.startSeconds - held.early } : window;
  const filters = [
    // The last frame is extended to the next full second, since thumbnails are taken at full seconds.
    ...(held ? ['tpad=stop_mode=clone:stop_duration=1'] : []),
    // Rounding up takes the frame at the exact second. ffmpeg's default takes the one half a second later.
    'fps=1:start_time=0:round=up',
    `scale=${thumbWidth}:${THUMB_HEIGHT}`,
    // Programs that read a JPEG expect BT.601 colours, as filter graphs do.
    ...(colours ? [colours] : []),
    ...(held ? heldFilters(held) : []),
    // ffmpeg reports progress only when a sheet is full, so the time of each thumbnail is printed as well.
    'metadata=add:key=thumbnail:value=1',
    "metadata=print:direct=1:file='pipe\\:2'",
    `tile=${PER_SPRITE}x1`,
  ];
  return [
    ...['-v', 'error', '-y'],
    // Skips frames on which no others depend. They are a third of the work, and the nearest remaining frame is at most
    // a few hundredths of a second away.
    ...['-skip_frame', 'noref'],
    // Skips the smoothing of block edges, which takes a fifth of the remaining work and can't be seen in a thumbnail.
    ...['-skip_loop_filter', 'all', ...inputArgs(videoPath, read)],
    ...['-map', '0:v:0', '-vf', filters.join(','), '-q:v', '4', join(folder, 'sprite-%03d.jpg')],
  ];
}

const heldFilters = ({ early, thumbs }: HeldPicture) => [
  `tpad=stop_mode=clone:stop=${early + thumbs}`,
  `trim=start_frame=${early}:end_frame=${early + thumbs}`,
  'setpts=N/TB',
];

function buildWaveformArgs(videoPath: string, window: TimelineRange | null): string[] {
  return [
    ...['-v', 'error', ...inputArgs(videoPath, window), '-map', '0:a:0'],
    // Fills gaps and a late start of the sound with silence, so that the sound stays in sync with the picture.
    ...['-af', `aresample=${WAVEFORM_SAMPLE_RATE}:async=1:first_pts=0`],
    ...['-ac', '1', '-f', 'f32le', '-'],
  ];
}

/** ffmpeg prints this when it finds no stream for "0:a:0". */
function hasNoSound(error: unknown): boolean {
  return error instanceof Error && error.message.includes('matches no streams');
}

/** Returns how many seconds of thumbnails are done, from a piece of ffmpeg's error output. */
function secondReached(text: string): number | null {
  const last = [...text.matchAll(/pts_time:(\d+)/g)].at(-1);
  return last ? Number(last[1]) : null;
}

/**
 * Lists the sheets that exist. A video stream shorter than the file has fewer sheets than the file's length suggests.
 */
function sheetsOf(files: readonly string[], length: number): TimelineSprite[] {
  const sheets = files
    .filter((name) => SHEET_NAME.test(name))
    .sort()
    .map((file, index) => ({ file, startSeconds: index * PER_SPRITE }))
    // The last frame may count for the following second and start a sheet without any thumbnail of this part.
    .filter(({ startSeconds }) => startSeconds === 0 || length === 0 || startSeconds < length);
  return sheets.map((sheet, index) => ({
    ...sheet,
    count:
      index < sheets.length - 1 ? PER_SPRITE : clamp(Math.ceil(length) - sheet.startSeconds, 1, PER_SPRITE),
  }));
}
