import { readFile } from 'node:fs/promises';
import { isStoredLying, pixelAspectOf, shownAspect, shownTurn } from '#geometry/video-place.ts';
import { ProcessFailure, type RunOptions, runProcess } from '#kit/process/run-process.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText, finiteNumber, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { MediaInfo, Size } from '#shared/render/render-types.ts';
import type { ResolveMediaBinary } from '../media-binaries.ts';
import { requireSourceFile } from '../source-path.ts';
import { parseProgress } from './encode-progress.ts';
import { type PictureColours, pictureColours } from './picture-colours.ts';
import { plainPictureFilters } from './plain-picture.ts';

/** What the library knows of a video of its own; a fact that is unknown is absent. */
type VideoAssetMeta = Partial<Record<'durationSeconds' | 'width' | 'height', number>>;

interface WaveSourceInfo {
  hasAudio: boolean;
  /** Of the stored picture, with square pixels. */
  aspect: number | null;
}

/** The pictures as ffmpeg hands them to a graph: upright, but with their pixels as they are stored. */
export interface DecodedPicture extends Size {
  /** They come at an even rate. */
  uniform: boolean;
  colours: PictureColours;
}

/** `decoder`: for a WebM, whose see-through parts ffmpeg's usual ones show as solid. */
interface SeeThrough {
  decoder?: string;
}

interface SourceFacts {
  decoded: DecodedPicture | null;
  info: MediaInfo;
  shownAspect: number | null;
  turn: number;
  colours: PictureColours;
  plainPicture: string[];
  seeThrough: SeeThrough | null;
  frameSeconds: number | null;
  pictureEnd: SourceSeconds | null;
  soundStart: SourceSeconds;
}

/** ProRes 4444 and other formats of editors. */
const FORMATS_WITH_ALPHA = /^(yuva|gbrap|rgba|bgra|argb|abgr)/;
/** So far pictures may stand from their place. */
const MAX_REORDERED = 16;

export type MediaProbe = ReturnType<typeof createMediaProbe>;

export function createMediaProbe(resolveMediaBinary: ResolveMediaBinary) {
  /** Each source's facts, pending or known, with the state of the file they were read from. */
  const known = new Map<string, { state: string; facts: Promise<SourceFacts> }>();

  async function probeStreams(path: string, options?: RunOptions): Promise<unknown> {
    await requireSourceFile(path);
    const args = ['-v', 'error', '-print_format', 'json', '-show_format', '-show_streams', path];
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), args, options);
    return JSON.parse(stdout);
  }

  async function probe(path: string, options?: RunOptions): Promise<SourceFacts> {
    const facts = readFacts(await probeStreams(path, options));
    facts.info.durationSeconds ??= await measureLength(path, options);
    return facts;
  }

  /** A recorder that streams its file writes no length into it. The packets are read through, none is decoded. */
  async function measureLength(path: string, options?: RunOptions): Promise<number | null> {
    const args = ['-v', 'error', '-progress', 'pipe:1', '-i', path, '-c', 'copy', '-f', 'null', '-'];
    const { stdout } = await runProcess(resolveMediaBinary('ffmpeg'), args, options).catch(() => ({
      stdout: '',
    }));
    return roundTo(parseProgress(stdout) ?? 0, 3) || null;
  }

  async function factsOf(path: string): Promise<SourceFacts> {
    const { size, mtimeMs } = await requireSourceFile(path);
    const state = `${size} ${mtimeMs}`;
    const kept = known.get(path);
    if (kept?.state === state) return kept.facts;
    const facts = probe(path);
    known.set(path, { state, facts });
    // A probe that failed, for lack of time perhaps, says nothing about the file: the next caller asks again.
    facts.catch(() => {
      if (known.get(path)?.facts === facts) known.delete(path);
    });
    return facts;
  }

  const factsOrNull = async (path: unknown) =>
    typeof path === 'string' && path ? await factsOf(path).catch(() => null) : null;

  return {
    /** ffprobe's whole answer about the container and its streams. Fails when it fails. */
    probeStreams,

    /** Runs ffprobe each time. Fails when it fails. */
    probeMediaPath: async (path: string, options?: RunOptions): Promise<MediaInfo> =>
      (await probe(path, options)).info,

    /** Whether ffmpeg can show the video: some builds lack the decoder of its codec. Fails when ffmpeg doesn't start. */
    async decodesPicture(path: string, options?: RunOptions): Promise<boolean> {
      const firstPicture = ['-map', '0:v:0', '-frames:v', '1', '-f', 'framecrc', '-'];
      const args = ['-v', 'error', '-threads', '1', '-i', path, ...firstPicture];
      return runProcess(resolveMediaBinary('ffmpeg'), args, options).then(
        ({ stdout }) => /^0,/m.test(stdout),
        (error) => {
          if (error instanceof ProcessFailure && typeof error.code === 'number') return false;
          throw error;
        },
      );
    },

    /** The length of a video and its size as players show it; null when it has none. Fails when ffprobe does. */
    async probeShownVideo(path: string, options?: RunOptions): Promise<Required<VideoAssetMeta> | null> {
      const { info, decoded, shownAspect } = await probe(path, options);
      if (!decoded || !info.durationSeconds) return null;
      const width = shownAspect ? Math.round(decoded.height * shownAspect) : decoded.width;
      return { durationSeconds: info.durationSeconds, width, height: decoded.height };
    },

    /** What `probeMediaPath` tells, for a source that is asked about again and again: read once until the file changes. */
    sourceMediaInfo: async (path: unknown): Promise<MediaInfo | null> =>
      (await factsOrNull(path))?.info ?? null,

    async waveSourceInfo(path: unknown): Promise<WaveSourceInfo> {
      const info = (await factsOrNull(path))?.info;
      const aspect = info?.width && info.height ? (info.width * (info.pixelAspect ?? 1)) / info.height : null;
      return { hasAudio: info?.hasAudio ?? false, aspect };
    },

    /** The aspect at which players show the video; null when unknown. */
    placeSourceAspect: async (path: unknown): Promise<number | null> =>
      (await factsOrNull(path))?.shownAspect ?? null,

    /** Degrees, clockwise, by which players turn the video. */
    sourceTurn: async (path: unknown): Promise<number> => (await factsOrNull(path))?.turn ?? 0,

    sourceColours: async (path: unknown): Promise<PictureColours | null> =>
      (await factsOrNull(path))?.colours ?? null,

    decodedPicture: async (path: unknown): Promise<DecodedPicture | null> =>
      (await factsOrNull(path))?.decoded ?? null,

    /** The filters that give a source whole pictures of square pixels; most need none. */
    plainPicture: async (path: unknown): Promise<string[]> => (await factsOrNull(path))?.plainPicture ?? [],

    /** Null for a video without see-through parts. */
    seeThrough: async (path: unknown): Promise<SeeThrough | null> =>
      (await factsOrNull(path))?.seeThrough ?? null,

    /** When the picture ends, which may be long before the sound; null when the file doesn't tell. */
    pictureEnd: async (path: unknown): Promise<SourceSeconds | null> =>
      (await factsOrNull(path))?.pictureEnd ?? null,

    /** When the sound begins, which may be after the picture; 0 when the file doesn't tell. */
    soundStart: async (path: unknown): Promise<SourceSeconds> => (await factsOrNull(path))?.soundStart ?? 0,

    /** How long each picture stays; null where that differs, as in recordings of a screen. */
    frameSeconds: async (path: unknown): Promise<number | null> =>
      (await factsOrNull(path))?.frameSeconds ?? null,

    /**
     * When the picture came that is on the screen at a moment; null when there is none yet. Reads only what lies
     * around the moment.
     */
    async pictureBefore(path: string, second: SourceSeconds): Promise<SourceSeconds | null> {
      const moment = decimalText(second);
      const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), [
        ...['-v', 'error', '-print_format', 'json', '-select_streams', 'v:0'],
        ...['-show_entries', 'format=start_time:packet=pts_time'],
        // Up to the first later picture, and some more: pictures are stored out of order.
        ...['-read_intervals', `${moment}%${moment},%+#${MAX_REORDERED}`, path],
      ]);
      const { format, packets } = asRecord(JSON.parse(stdout)) ?? {};
      const start = finiteNumber(asRecord(format)?.start_time) ?? 0;
      const times = (Array.isArray(packets) ? packets : [])
        .map((packet) => (finiteNumber(asRecord(packet)?.pts_time) ?? Infinity) - start)
        .filter((time) => time <= second);
      return times.length > 0 ? Math.max(...times) : null;
    },
  };
}

function readFacts(answer: unknown): SourceFacts {
  const { format, streams } = asRecord(answer) ?? {};
  const list = (Array.isArray(streams) ? streams : []).map((stream) => asRecord(stream) ?? {});
  const video = list.find((stream) => stream.codec_type === 'video');
  const sound = list.find((stream) => stream.codec_type === 'audio');
  const fileStart = finiteNumber(asRecord(format)?.start_time) ?? 0;
  const pixelAspect = pixelAspectOf(video);
  return {
    info: {
      durationSeconds: finiteNumber(asRecord(format)?.duration) || null,
      width: finiteNumber(video?.width) || null,
      height: finiteNumber(video?.height) || null,
      codec: typeof video?.codec_name === 'string' ? video.codec_name : null,
      hasAudio: sound !== undefined,
      ...(pixelAspect !== 1 && { pixelAspect }),
    },
    decoded: decodedPictureOf(video),
    shownAspect: shownAspect(video),
    turn: shownTurn(video),
    colours: pictureColours(video),
    plainPicture: plainPictureFilters(video),
    seeThrough: seeThroughOf(video),
    frameSeconds: evenFrameSeconds(video),
    pictureEnd: pictureEndOf(video, fileStart),
    soundStart: Math.max(0, (finiteNumber(sound?.start_time) ?? fileStart) - fileStart),
  };
}

function seeThroughOf(video: Record<string, unknown> | undefined): SeeThrough | null {
  if (FORMATS_WITH_ALPHA.test(String(video?.pix_fmt))) return {};
  const tags = asRecord(video?.tags);
  if ((tags?.alpha_mode ?? tags?.ALPHA_MODE) !== '1') return null;
  const decoder = { vp8: 'libvpx', vp9: 'libvpx-vp9' }[String(video?.codec_name)];
  return decoder ? { decoder } : null;
}

/** Matroska keeps the end of a stream in a tag, as hours, minutes and seconds. */
function pictureEndOf(video: Record<string, unknown> | undefined, fileStart: number): SourceSeconds | null {
  const length = finiteNumber(video?.duration);
  const end = length
    ? (finiteNumber(video?.start_time) ?? 0) + length
    : String(asRecord(video?.tags)?.DURATION)
        .split(':')
        .reduce((sum, part) => sum * 60 + Number(part), 0);
  return end > 0 ? end - fileStart : null;
}

/** The rate that a stream names, and by which share its average is another; NaN where it doesn't tell. */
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
  return { width, height, uniform: !(frameRateOf(video).drift > 0.001), colours: pictureColours(video) };
}

/** Reads the record that the library keeps beside each of its videos. Never fails. */
export async function readVideoAssetMeta(videoPath: string): Promise<VideoAssetMeta> {
  const text = await readFile(`${videoPath}.json`, 'utf8').catch(() => '');
  let record: Record<string, unknown> | null = null;
  try {
    record = asRecord(JSON.parse(text));
  } catch {
    // Without a readable record nothing is known.
  }
  const meta: VideoAssetMeta = {};
  for (const key of ['durationSeconds', 'width', 'height'] as const) {
    const value = finiteNumber(record?.[key]);
    if (value) meta[key] = value;
  }
  return meta;
}
