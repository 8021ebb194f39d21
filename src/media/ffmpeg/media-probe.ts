import { readFile } from 'node:fs/promises';
import { isStoredLying, shownAspect, shownSize, shownTurn } from '#geometry/shown-picture.ts';
import { hasRefused, ProcessFailure, type RunOptions, runProcess } from '#kit/process/run-process.ts';
import { isAiMark } from '#shared/ai-label.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText, finiteNumber, roundTo } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { MediaInfo, Size } from '#shared/render/render-types.ts';
import type { ResolveMediaBinary } from '../media-binaries.ts';
import { requireSourceFile } from '../source-path.ts';
import { parseProgress } from './encode-progress.ts';
import { type PictureColours, pictureColours } from './picture-colours.ts';
import { plainPictureFilters } from './plain-picture.ts';
import { credibleLength, isBeginningOnly } from './true-length.ts';

/** Facts that the library stores about a user's video. Unknown facts are absent. */
type VideoAssetMeta = Partial<Record<'durationSeconds' | 'width' | 'height', number>>;

interface WaveSourceInfo {
  hasAudio: boolean;
  /** Width divided by height at which players show the picture. */
  aspect: number | null;
}

/** Size of the pictures as ffmpeg passes them to a filter graph: turned upright, but with the stored pixel shape. */
export interface DecodedPicture extends Size {
  /** True when all frames last equally long. */
  uniform: boolean;
  /** Whether colours have more than eight bits. */
  isDeep: boolean;
  colours: PictureColours;
}

/** `decoder` is set for WebM files, whose transparent parts ffmpeg's default decoders show as solid. */
interface SeeThrough {
  decoder?: string;
}

/** What a copy says as its original does: the mark of AI use, and a camera's timecode. Named as in ffmpeg's metadata. */
export type FileMarks = Readonly<Record<string, string>>;

interface SourceFacts {
  /** A file of this format lists where each picture lies, whether it is there or not. */
  isIndexed: boolean;
  decoded: DecodedPicture | null;
  info: MediaInfo;
  shownAspect: number | null;
  turn: number;
  colours: PictureColours;
  marks: FileMarks;
  plainPicture: string[];
  seeThrough: SeeThrough | null;
  frameSeconds: number | null;
  pictureEnd: SourceSeconds | null;
  /** When picture and sound begin. Each is absent until it is asked for. */
  starts: { v?: Promise<SourceSeconds>; a?: Promise<SourceSeconds> };
}

/** Pixel formats with transparency, such as those of ProRes 4444. */
const FORMATS_WITH_ALPHA = /^(yuva|gbrap|rgba|bgra|argb|abgr)/;
/** Frames may be stored up to this many places away from their playing order. */
const MAX_REORDERED = 16;
/**
 * Seconds. Seeking goes by when a frame is decoded. A key frame that follows a long still picture may be decoded during
 * it, so nothing before that frame is found from there.
 */
const SEEK_EARLIER = [0, 1, 10, 100, Infinity];
/** The share of a video after which a picture is tried, to find out whether it is whole. */
const NEAR_END = 0.95;
/** What ffmpeg says about a recording that a crash has ended. */
const ENDED_EARLY = /partial file/;

export type MediaProbe = ReturnType<typeof createMediaProbe>;

export function createMediaProbe(resolveMediaBinary: ResolveMediaBinary) {
  /** Facts of each source, or the probe still running for them, with the state of the file at that time. */
  const known = new Map<string, { state: string; facts: Promise<SourceFacts> }>();

  async function probeStreams(path: string, options?: RunOptions): Promise<unknown> {
    await requireSourceFile(path);
    const args = ['-v', 'error', '-print_format', 'json', '-show_format', '-show_streams', path];
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), args, options);
    return JSON.parse(stdout);
  }

  async function probe(path: string, options?: RunOptions): Promise<SourceFacts> {
    const { size } = await requireSourceFile(path);
    const answer = await probeStreams(path, options);
    const isMatroska = /matroska/.test(String(asRecord(asRecord(answer)?.format)?.format_name));
    const facts = readFacts(answer, size, isMatroska && (await isBeginningOnly(path, size)));
    facts.info.durationSeconds ??= await measureLength(path, options);
    return facts;
  }

  /**
   * Streaming recorders store no length, or a wrong one. It is found by reading all packets without decoding them. That
   * may take minutes, so a time limit only counts while nothing is read. Returns null when ffmpeg can't read the file.
   */
  async function measureLength(path: string, options?: RunOptions): Promise<number | null> {
    const args = ['-v', 'error', '-progress', 'pipe:1', '-i', path, '-c', 'copy', '-f', 'null', '-'];
    const reading = runProcess(resolveMediaBinary('ffmpeg'), args, { ...options, timesSilence: true });
    const told = await reading.then(
      ({ stdout }) => stdout,
      (error) => (hasRefused(error) ? '' : Promise.reject(error)),
    );
    return roundTo(parseProgress(told) ?? 0, 3) || null;
  }

  async function factsOf(path: string): Promise<SourceFacts> {
    const { size, mtimeMs } = await requireSourceFile(path);
    const state = `${size} ${mtimeMs}`;
    const kept = known.get(path);
    if (kept?.state === state) return kept.facts;
    const facts = probe(path);
    known.set(path, { state, facts });
    // A failed probe, for example after a timeout, says nothing about the file, so it isn't remembered.
    facts.catch(() => {
      if (known.get(path)?.facts === facts) known.delete(path);
    });
    return facts;
  }

  /**
   * Decodes the first picture or piece of sound around this second or after it. Rejects when ffmpeg doesn't start.
   */
  async function decodeOne(path: string, kind: 'v' | 'a', second: SourceSeconds, options?: RunOptions) {
    const first = ['-map', `0:${kind}:0`, `-frames:${kind}`, '1', '-f', 'framecrc', '-'];
    // Otherwise all pictures since the last key frame would be decoded.
    const place = ['-noaccurate_seek', '-ss', decimalText(second)];
    const args = ['-v', 'error', '-threads', '1', ...place, '-i', path, ...first];
    const isIn = (stdout = '') => /^0,/m.test(stdout);
    return runProcess(resolveMediaBinary('ffmpeg'), args, options).then(
      ({ stdout, stderr }) => ({ isFound: isIn(stdout), hasFailed: false, complaints: stderr }),
      (error) => {
        if (!(error instanceof ProcessFailure) || typeof error.code !== 'number') throw error;
        // ffmpeg also fails when it had to pass over several damaged packets.
        const isFound = isIn(error.stdout);
        return { isFound, hasFailed: !isFound, complaints: error.message };
      },
    );
  }

  /** Returns the start of the last frame up to this second, of those that are found by reading from another one on. */
  async function lastPicture(path: string, from: SourceSeconds, second: SourceSeconds) {
    const [start, moment] = [decimalText(from), decimalText(second)];
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), [
      ...['-v', 'error', '-print_format', 'json', '-select_streams', 'v:0'],
      ...['-show_entries', 'format=start_time:packet=pts_time'],
      // Reads past the first later frame, because frames aren't stored in playing order.
      ...['-read_intervals', `${start}%${moment},%+#${MAX_REORDERED}`, path],
    ]);
    const { format, packets } = asRecord(JSON.parse(stdout)) ?? {};
    const fileStart = finiteNumber(asRecord(format)?.start_time) ?? 0;
    const times = listOf(packets)
      .map((packet) => (finiteNumber(asRecord(packet)?.pts_time) ?? Infinity) - fileStart)
      .filter((time) => time <= second);
    return times.length > 0 ? Math.max(...times) : null;
  }

  /**
   * Finds the first picture or piece of sound. The start that ffprobe states for a stream is wrong when it comes more
   * than five seconds after that of the other.
   */
  async function firstPacket(path: string, kind: 'v' | 'a'): Promise<SourceSeconds> {
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), [
      ...['-v', 'error', '-print_format', 'json', '-select_streams', `${kind}:0`],
      ...['-read_intervals', '%+#1'],
      ...['-show_entries', 'format=start_time:packet=pts_time', path],
    ]);
    const { format, packets } = asRecord(JSON.parse(stdout)) ?? {};
    const start = finiteNumber(asRecord(listOf(packets)[0])?.pts_time);
    return start === null ? 0 : Math.max(0, start - (finiteNumber(asRecord(format)?.start_time) ?? 0));
  }

  /** Returns 0 when the file doesn't tell. */
  async function startOf(path: string, kind: 'v' | 'a'): Promise<SourceSeconds> {
    const starts = (await factsOrNull(path))?.starts;
    if (!starts) return 0;
    starts[kind] ??= firstPacket(path, kind).catch(() => 0);
    return starts[kind];
  }

  const factsOrNull = async (path: unknown) =>
    typeof path === 'string' && path ? await factsOf(path).catch(() => null) : null;

  return {
    /** Returns ffprobe's complete output about the container and its streams. Rejects when ffprobe fails. */
    probeStreams,

    /** Runs ffprobe on every call. Rejects when ffprobe fails. */
    probeMediaPath: async (path: string, options?: RunOptions): Promise<MediaInfo> =>
      (await probe(path, options)).info,

    /**
     * Whether ffmpeg can decode the picture, since some builds lack a codec's decoder. Rejects when ffmpeg doesn't
     * start.
     */
    decodesPicture: async (path: string, options?: RunOptions): Promise<boolean> =>
      (await decodeOne(path, 'v', 0, options)).isFound,

    /** The same for the sound. A track without any sound passes. */
    decodesSound: async (path: string, options?: RunOptions): Promise<boolean> =>
      !(await decodeOne(path, 'a', 0, options)).hasFailed,

    /**
     * Whether a video's pictures break off before its end, as after a bad copy or an unfinished download. Only formats
     * with an index tell; in others, the last picture may begin much earlier. Rejects when a program doesn't start.
     */
    async isDamagedInside(path: string, options?: RunOptions): Promise<boolean> {
      const { isIndexed, pictureEnd, info, frameSeconds } = await factsOf(path);
      if (!isIndexed) return false;
      const end = pictureEnd ?? info.durationSeconds ?? 0;
      const second = Math.max(0, NEAR_END * end - 2 * (frameSeconds ?? 0));
      const { isFound, complaints } = await decodeOne(path, 'v', second, options);
      return !isFound && complaints !== '' && !ENDED_EARLY.test(complaints);
    },

    /**
     * Returns a video's length and its size as players show it. Returns null when there is no picture. Rejects when
     * ffprobe fails.
     */
    async probeShownVideo(path: string, options?: RunOptions): Promise<Required<VideoAssetMeta> | null> {
      const { durationSeconds, width, height } = (await probe(path, options)).info;
      return durationSeconds && width && height ? { durationSeconds, width, height } : null;
    },

    /** Returns the same as `probeMediaPath`, but reads a file only once until it changes. */
    sourceMediaInfo: async (path: unknown): Promise<MediaInfo | null> =>
      (await factsOrNull(path))?.info ?? null,

    async waveSourceInfo(path: unknown): Promise<WaveSourceInfo> {
      const info = (await factsOrNull(path))?.info;
      const aspect = info?.width && info.height ? info.width / info.height : null;
      return { hasAudio: info?.hasAudio ?? false, aspect };
    },

    /** Returns the width divided by the height at which players show the video, or null when unknown. */
    placeSourceAspect: async (path: unknown): Promise<number | null> =>
      (await factsOrNull(path))?.shownAspect ?? null,

    /** Returns the clockwise degrees by which players turn the video. */
    sourceTurn: async (path: unknown): Promise<number> => (await factsOrNull(path))?.turn ?? 0,

    fileMarks: async (path: unknown): Promise<FileMarks> => (await factsOrNull(path))?.marks ?? {},

    sourceColours: async (path: unknown): Promise<PictureColours | null> =>
      (await factsOrNull(path))?.colours ?? null,

    decodedPicture: async (path: unknown): Promise<DecodedPicture | null> =>
      (await factsOrNull(path))?.decoded ?? null,

    /** Returns the filters that convert a source to whole frames with square pixels. Most sources need none. */
    plainPicture: async (path: unknown): Promise<string[]> => (await factsOrNull(path))?.plainPicture ?? [],

    /** Returns null for a video without transparent parts. */
    seeThrough: async (path: unknown): Promise<SeeThrough | null> =>
      (await factsOrNull(path))?.seeThrough ?? null,

    /**
     * Returns the end of the picture, which may come long before the end of the sound. Returns null when the file
     * doesn't tell.
     */
    pictureEnd: async (path: unknown): Promise<SourceSeconds | null> =>
      (await factsOrNull(path))?.pictureEnd ?? null,

    /** The sound may begin after the picture, and the picture after the sound. */
    soundStart: (path: string) => startOf(path, 'a'),
    pictureStart: (path: string) => startOf(path, 'v'),

    /** Returns the duration of a frame, or null when frames last differently, as in screen recordings. */
    frameSeconds: async (path: unknown): Promise<number | null> =>
      (await factsOrNull(path))?.frameSeconds ?? null,

    /**
     * Returns the start of the frame that shows at a moment, or null before the first frame. Reads only the part of the
     * file around that moment.
     */
    async pictureBefore(path: string, second: SourceSeconds): Promise<SourceSeconds | null> {
      for (const earlier of SEEK_EARLIER) {
        const from = Math.max(0, second - earlier);
        const since = await lastPicture(path, from, second);
        if (since !== null || from === 0) return since;
      }
      return null;
    },
  };
}

/** With `isCutOff`, the file tells of pictures and sound that it doesn't hold. */
function readFacts(answer: unknown, bytes: number, isCutOff: boolean): SourceFacts {
  const { format, streams } = asRecord(answer) ?? {};
  const list = listOf(streams).map((stream) => asRecord(stream) ?? {});
  const video = list.find((stream) => stream.codec_type === 'video');
  const fileStart = finiteNumber(asRecord(format)?.start_time) ?? 0;
  const size = shownSize(video);
  const isIndexed = /^avi$|mp4/.test(String(asRecord(format)?.format_name));
  return {
    isIndexed,
    info: {
      durationSeconds: isCutOff ? null : credibleLength(asRecord(format) ?? {}, list, bytes),
      width: size?.width ?? null,
      height: size?.height ?? null,
      codec: typeof video?.codec_name === 'string' ? video.codec_name : null,
      hasAudio: list.some((stream) => stream.codec_type === 'audio'),
    },
    decoded: decodedPictureOf(video),
    shownAspect: shownAspect(video),
    turn: shownTurn(video),
    colours: pictureColours(video),
    marks: marksIn({ ...asRecord(video?.tags), ...asRecord(asRecord(format)?.tags) }),
    plainPicture: plainPictureFilters(video),
    seeThrough: seeThroughOf(video),
    // Other formats state a rate without having counted the pictures, so a screen recording may seem even.
    starts: {},
    frameSeconds: isIndexed ? evenFrameSeconds(video) : null,
    pictureEnd: isCutOff ? null : pictureEndOf(video, fileStart),
  };
}

function marksIn(tags: Record<string, unknown>): FileMarks {
  const isMark = ([name, text]: [string, unknown]) =>
    name === 'timecode' || (['comment', 'description'].includes(name) && isAiMark(text));
  return Object.fromEntries(Object.entries(tags).filter(isMark)) as FileMarks;
}

function seeThroughOf(video: Record<string, unknown> | undefined): SeeThrough | null {
  if (FORMATS_WITH_ALPHA.test(String(video?.pix_fmt))) return {};
  const tags = asRecord(video?.tags);
  if ((tags?.alpha_mode ?? tags?.ALPHA_MODE) !== '1') return null;
  const decoder = { vp8: 'libvpx', vp9: 'libvpx-vp9' }[String(video?.codec_name)];
  return decoder ? { decoder } : null;
}

/** Matroska files store the end of a stream in a tag, as hours, minutes and seconds. */
function pictureEndOf(video: Record<string, unknown> | undefined, fileStart: number): SourceSeconds | null {
  const length = finiteNumber(video?.duration);
  const end = length
    ? (finiteNumber(video?.start_time) ?? 0) + length
    : String(asRecord(video?.tags)?.DURATION)
        .split(':')
        .reduce((sum, part) => sum * 60 + Number(part), 0);
  return end > 0 ? end - fileStart : null;
}

/**
 * Returns the frame rate that a stream states, and the share by which its average differs. Both are NaN when unknown.
 */
function frameRateOf(video: Record<string, unknown> | undefined): { rate: number; drift: number } {
  const [rate, average] = [video?.r_frame_rate, video?.avg_frame_rate].map((text) => {
    const [frames, seconds] = String(text).split('/').map(Number);
    return frames! / seconds!;
  });
  return { rate: rate!, drift: Math.abs(average! / rate! - 1) };
}

function evenFrameSeconds(video: Record<string, unknown> | undefined): number | null {
  const { rate, drift } = frameRateOf(video);
  return drift < 0.01 ? 1 / rate : null;
}

function decodedPictureOf(video: Record<string, unknown> | undefined): DecodedPicture | null {
  const sides = [finiteNumber(video?.width), finiteNumber(video?.height)];
  const [width, height] = isStoredLying(video) ? sides.reverse() : sides;
  if (!width || !height) return null;
  return {
    width,
    height,
    uniform: !(frameRateOf(video).drift > 0.001),
    isDeep: /p1\d/.test(String(video?.pix_fmt)),
    colours: pictureColours(video),
  };
}

/** Reads the facts that the library stores beside each of its videos. Never throws. */
export async function readVideoAssetMeta(videoPath: string): Promise<VideoAssetMeta> {
  const text = await readFile(`${videoPath}.json`, 'utf8').catch(() => '');
  let record: Record<string, unknown> | null = null;
  try {
    record = asRecord(JSON.parse(text));
  } catch {
    // An unreadable record counts as empty.
  }
  const meta: VideoAssetMeta = {};
  for (const key of ['durationSeconds', 'width', 'height'] as const) {
    const value = finiteNumber(record?.[key]);
    if (value) meta[key] = value;
  }
  return meta;
}
