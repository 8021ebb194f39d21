/** Turns the output of one or two yt-dlp runs into a single progress for the page. */
import { createLineReader } from '#kit/process/line-reader.ts';
import type { RunOptions } from '#kit/process/run-process.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { DownloadProgress } from '../requests.ts';

export const PROGRESS_MARK = 'QXP';
export const PROGRESS_TEMPLATE = `download:${PROGRESS_MARK} %(progress.downloaded_bytes)s %(progress.total_bytes)s %(progress.total_bytes_estimate)s %(progress.eta)s %(info.format_id)s`;
const PROGRESS_GAP_MS = 250;

const FORMATS_LINE = /^\[info\] .*Downloading \d+ format\(s\): (\S+)\s*$/;
const MERGE_LINE = /^\[(?:Merger\]|VideoRemuxer\](?! Not remuxing))/;

interface ProgressLine {
  receivedBytes: number;
  totalBytes: number | null;
  etaSeconds: number | null;
  formatId: string | null;
}

/** Reads a number. yt-dlp writes "NA" for unknown ones. */
const numberOf = (field?: string) => (field && Number.isFinite(Number(field)) ? Number(field) : null);

function parseProgressLine(line: string): ProgressLine | null {
  const [mark, received, total, estimate, eta, formatId = 'NA'] = line.split(/\s+/);
  const receivedBytes = numberOf(received);
  if (mark !== PROGRESS_MARK || receivedBytes === null) return null;
  return {
    receivedBytes,
    totalBytes: numberOf(total) ?? numberOf(estimate),
    etaSeconds: numberOf(eta),
    formatId: formatId === 'NA' ? null : formatId,
  };
}

const parseFormatsLine = (line: string) => FORMATS_LINE.exec(line)?.[1]?.split('+').filter(Boolean);

/** The size in bytes of each format of a video, as far as the site reports it. */
export function formatSizes(info: unknown): Map<string, number> {
  const formats = asRecord(info)?.formats;
  const sizes = new Map<string, number>();
  for (const format of listOf(formats)) {
    const { format_id: id, filesize, filesize_approx } = asRecord(format) ?? {};
    const size = [filesize, filesize_approx].find((each) => typeof each === 'number' && each > 0);
    if (typeof id === 'string' && size) sizes.set(id, size as number);
  }
  return sizes;
}

interface TrackerOptions {
  /** The streams that are downloaded at the same time. The percentage is unknown until each of them has reported. */
  keys?: readonly string[];
  /** The sizes of formats that are downloaded one after another. Without them the first format would end at 100 %. */
  sizes?: ReadonlyMap<string, number>;
  now?: () => number;
  minGapMs?: number;
}

type ProgressTracker = ReturnType<typeof createProgressTracker>;

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, each) => sum + each, 0);

/**
 * Tracks the progress of one download attempt. Its percentage never decreases. Both functions return what to report
 * now, or null.
 */
export function createProgressTracker(options: TrackerOptions = {}) {
  const { keys = [], sizes, now = Date.now, minGapMs = PROGRESS_GAP_MS } = options;
  const parts = new Map<string, ProgressLine & { key: string }>();
  let expected: string[] | null = null;
  let best: number | null = null;
  let toldAt = Number.NEGATIVE_INFINITY;
  let isFullTold = false;
  let isMerging = false;

  /** The total size in bytes; 0 while unknown. */
  function total(): number {
    const all = [...parts.values()];
    if (!keys.every((key) => all.some((part) => part.key === key))) return 0;
    const sizeOf = (id: string) => all.find((part) => part.formatId === id)?.totalBytes ?? sizes?.get(id);
    const totals = expected?.map(sizeOf) ?? all.map((part) => part.totalBytes);
    return totals.every((each) => typeof each === 'number') ? sumOf(totals) : 0;
  }

  function snapshot(): DownloadProgress {
    const all = [...parts.values()];
    const receivedBytes = sumOf(all.map((part) => part.receivedBytes));
    const totalBytes = total();
    if (totalBytes > 0) best = Math.max(best ?? 0, Math.min(100, (receivedBytes / totalBytes) * 100));
    const waits = all.flatMap((part) => part.etaSeconds ?? []);
    return {
      phase: isMerging ? 'merge' : 'download',
      percent: best,
      receivedBytes,
      totalBytes: totalBytes > 0 ? totalBytes : null,
      etaSeconds: isMerging || waits.length === 0 ? null : Math.max(...waits),
    };
  }

  function merge(): DownloadProgress | null {
    if (isMerging) return null;
    isMerging = true;
    toldAt = now();
    return snapshot();
  }

  function take(text: string, key = 'main'): DownloadProgress | null {
    const line = text.trim();
    const chosen = parseFormatsLine(line);
    if (chosen?.length && chosen.every((id) => sizes?.has(id))) expected = chosen;
    if (MERGE_LINE.test(line)) return merge();
    const part = parseProgressLine(line);
    if (!part) return null;

    parts.set(`${key}:${part.formatId ?? ''}`, { ...part, key });
    const progress = snapshot();
    const isFirstFull = progress.percent === 100 && !isFullTold;
    if (!isFirstFull && now() - toldAt < minGapMs) return null;
    isFullTold ||= isFirstFull;
    toldAt = now();
    return progress;
  }

  return { take, merge };
}

/**
 * Passes the output of a yt-dlp run to a tracker. Each output has its own line reader, so that their lines aren't
 * mixed.
 */
export function followRun(
  tracker: ProgressTracker,
  onProgress: (progress: DownloadProgress) => void,
  key?: string,
): Pick<RunOptions, 'onStdout' | 'onStderr'> {
  const lineReader = () =>
    createLineReader((line) => {
      const progress = tracker.take(line, key);
      if (progress) onProgress(progress);
    }, /[\r\n]+/).read;
  return { onStdout: lineReader(), onStderr: lineReader() };
}
