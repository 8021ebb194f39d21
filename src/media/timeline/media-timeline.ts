/**
 * Makes the thumbnails and the waveform of a source and keeps them in a folder, so that a project that is opened again
 * shows them at once. Thumbnails stand side by side on sheets, one for each second; the waveform holds the peak of
 * every 50 ms. An editor may ask for parts of a long source: each call then adds what is missing.
 */
import { createHash } from 'node:crypto';
import { access, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, decimalText, positiveOr, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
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

/** Thumbnail k shows the source second `startSeconds` + k. */
interface TimelineSprite {
  /** Relative to the folder, with "/". */
  file: string;
  startSeconds: SourceSeconds;
  /** Thumbnails in use; what follows them on the sheet is black. */
  count: number;
}

export interface MediaTimeline {
  /** Of the source that it was made from. */
  fingerprint: string;
  thumbHeight: number;
  thumbWidth: number;
  perSprite: number;
  sprites: TimelineSprite[];
  waveformFile: string;
  durationSeconds: SourceSeconds;
  /** Absent when it was made from the whole source at once. */
  preparedRanges?: TimelineRange[];
}

export interface Waveform {
  binSeconds: number;
  /** From 0 to 1, the loudest of what was measured at once being 1; -1 where nothing is prepared yet. */
  peaks: number[];
}

/** The peaks of one window, from the bin at its start on. */
export interface WaveformPart extends TimelineRange {
  peaks: number[];
}

export interface TimelineProgress {
  phase: 'thumbs' | 'waveform' | 'done';
  /** Percent of all that is to be done. */
  progress: number;
}

export interface TimelineRequest {
  videoPath: string;
  outDir: string;
  fingerprint: string;
  /** Without them the whole source. */
  ranges?: readonly TimelineRange[];
  /** Only asked when nothing is kept. `aspect`: the width over the height at which players show the picture. */
  probe(): Promise<{ durationSeconds: number | null; aspect: number | null }>;
  /** When the picture ends, which may be long before the sound; null when the file doesn't tell. */
  pictureEnd(): Promise<SourceSeconds | null>;
  runFfmpeg(args: readonly string[], listeners: { onStderr(text: string): void }): Promise<unknown>;
  /** Streams what ffmpeg writes to its output. Both runs fail when ffmpeg fails, with its own words. */
  spawnFfmpeg(args: readonly string[], listeners: { onStdout(chunk: Buffer): void }): Promise<unknown>;
  onProgress?(progress: TimelineProgress): void;
  /** False once the project was removed: no folder must come back then, and the preparation fails. */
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
    // Nothing is kept, or not all of it.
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
  // The sheets of another source would pass for this one's.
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

/** JPEG pictures share their colours between two neighbours. */
function evenWidth(width: number): number {
  const rounded = Math.round(width);
  return rounded + (rounded % 2);
}

async function removeSheets(folder: string): Promise<void> {
  const names = await readdir(folder);
  await Promise.all(names.filter((name) => SHEET_NAME.test(name)).map((name) => rm(join(folder, name))));
}

/** The waveform first: the record claims what it finds beside it. */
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

/** Of a window, or of the whole source when there is none. `report` gets the share that is done. */
async function measure(
  { videoPath, pictureEnd, runFfmpeg, spawnFfmpeg }: TimelineRequest,
  folder: string,
  thumbWidth: number,
  length: number,
  window: TimelineRange | null,
  report: (phase: 'thumbs' | 'waveform', share: number) => void,
): Promise<{ sprites: TimelineSprite[]; peaks: number[] }> {
  const shareOf = (done: number, all: number) => (all > 0 ? clamp(done / all, 0, 1) / 2 : 0);

  report('thumbs', 0);
  const held = heldPicture(await pictureEnd(), window?.startSeconds ?? 0, length);
  await runFfmpeg(buildSpriteArgs(videoPath, folder, thumbWidth, window, held), {
    onStderr(text) {
      const seconds = secondReached(text);
      if (seconds !== null) report('thumbs', shareOf(seconds, length));
    },
  });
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

/** The sound of some windows alone. It is there long before their pictures, and nothing of it is kept. */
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
  /** Whole seconds that are read ahead of the stretch, as a seek behind the last picture finds none. */
  early: number;
  thumbs: number;
}

/** On the stage and in the film the last picture stands until the sound ends. Null when no thumbnail lies behind it. */
function heldPicture(end: SourceSeconds | null, start: SourceSeconds, length: number): HeldPicture | null {
  const thumbs = Math.ceil(length);
  if (end === null || end > start + thumbs - 1) return null;
  return { early: clamp(Math.ceil(start - end) + 1, 0, Math.floor(start)), thumbs };
}

function buildSpriteArgs(
  videoPath: string,
  folder: string,
  thumbWidth: number,
  window: TimelineRange | null,
  held: HeldPicture | null = null,
): string[] {
  const read = window && held ? { ...window, startSeconds: window.startSeconds - held.early } : window;
  const filters = [
    // The last picture has to last until a full second to be taken.
    ...(held ? ['tpad=stop_mode=clone:stop_duration=1'] : []),
    // Rounding up takes the picture of the very second. By itself ffmpeg takes the one half a second later.
    'fps=1:start_time=0:round=up',
    // What reads a JPEG takes its colours for BT.601.
    `scale=${thumbWidth}:${THUMB_HEIGHT}:out_color_matrix=bt601`,
    ...(held ? heldFilters(held) : []),
    // ffmpeg's own progress begins only once a sheet is full, so each picture tells its second as it passes.
    'metadata=add:key=thumbnail:value=1',
    "metadata=print:direct=1:file='pipe\\:2'",
    `tile=${PER_SPRITE}x1`,
  ];
  return [
    ...['-v', 'error', '-y'],
    // Pictures on which no other depends are a third of the work and at most a few hundredths of a second away.
    ...['-skip_frame', 'noref'],
    // A fifth of the rest smooths block edges, which no thumbnail is large enough to show.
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
    // A sound track that begins late or has gaps keeps its place under the picture.
    ...['-af', `aresample=${WAVEFORM_SAMPLE_RATE}:async=1:first_pts=0`],
    ...['-ac', '1', '-f', 'f32le', '-'],
  ];
}

/** ffmpeg says so when it finds no stream for "0:a:0". */
function hasNoSound(error: unknown): boolean {
  return error instanceof Error && error.message.includes('matches no streams');
}

/** How far the pictures are, from a piece of the run's error output. */
function secondReached(text: string): number | null {
  const last = [...text.matchAll(/pts_time:(\d+)/g)].at(-1);
  return last ? Number(last[1]) : null;
}

/** From the files that are there: a stream that is shorter than the file has fewer sheets than its length tells. */
function sheetsOf(files: readonly string[], length: number): TimelineSprite[] {
  const sheets = files
    .filter((name) => SHEET_NAME.test(name))
    .sort()
    .map((file, index) => ({ file, startSeconds: index * PER_SPRITE }))
    // The last picture may count for the second after it, and begin a sheet that shows nothing of this stretch.
    .filter(({ startSeconds }) => startSeconds === 0 || length === 0 || startSeconds < length);
  return sheets.map((sheet, index) => ({
    ...sheet,
    count:
      index < sheets.length - 1 ? PER_SPRITE : clamp(Math.ceil(length) - sheet.startSeconds, 1, PER_SPRITE),
  }));
}
