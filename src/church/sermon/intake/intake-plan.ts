// Decides how a recording is converted to an MP4 that the editor can play, and builds the ffmpeg arguments.
import { FILM_COLOURS, type PictureColours, pictureColours } from '#media/ffmpeg/picture-colours.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { ConversionKind } from '../requests.ts';

export const INTAKE_STILL = { width: 720, height: 1280, fps: 2, gop: 20, backdrop: 'cross-hill' } as const;
/**
 * The picture is moved up by this many pixels, and its dark background is extended below, so that captions stand on it.
 */
const RAISED = { by: 256, ground: '0x1C1326' };
const MAX_LONG_SIDE = 1920;
const INTERLACED: readonly unknown[] = ['tt', 'bb', 'tb', 'bt'];
/** Pixel formats that the page can play without encoding. */
const REMUX_PIX = new Map([
  ['h264', ['yuv420p', 'yuvj420p']],
  ['hevc', ['yuv420p', 'yuvj420p', 'yuv420p10le']],
]);
const COPY_AUDIO = ['aac', 'mp3'];

interface ProbedVideo {
  codec: string;
  fieldOrder: string | null;
  width: number;
  height: number;
  pixFmt: string | null;
  colours: PictureColours;
}

export interface ProbeFacts {
  video: ProbedVideo | null;
  audio: { codec: string } | null;
  /** 0 when the length is unknown. */
  durationSeconds: number;
}

export type IntakePlan =
  | { mode: 'refuse'; reason: 'unreadable' | 'no-audio' | 'no-video' }
  | { mode: ConversionKind; deinterlace: boolean; audioCopy: boolean };

const textOf = (value: unknown) => (typeof value === 'string' ? value : null);

export function readProbe(json: unknown): ProbeFacts | null {
  const root = asRecord(json);
  if (!root) return null;
  const streams = listOf(root.streams).map(asRecord);
  // The cover picture of a sound file doesn't count as a video.
  const video = streams.find(
    (stream) => stream?.codec_type === 'video' && asRecord(stream.disposition)?.attached_pic !== 1,
  );
  const audio = streams.find((stream) => stream?.codec_type === 'audio');
  const lengths = [asRecord(root.format), video, audio].map((part) => finiteNumber(part?.duration) ?? 0);
  return {
    video: video
      ? {
          codec: textOf(video.codec_name) ?? '',
          fieldOrder: textOf(video.field_order),
          width: finiteNumber(video.width) ?? 0,
          height: finiteNumber(video.height) ?? 0,
          pixFmt: textOf(video.pix_fmt),
          colours: pictureColours(video),
        }
      : null,
    audio: audio ? { codec: textOf(audio.codec_name) ?? '' } : null,
    durationSeconds: lengths.find((seconds) => seconds > 0) ?? 0,
  };
}

export function planIntake(kind: 'audio' | 'broadcast', probe: ProbeFacts | null): IntakePlan {
  const { video, audio } = probe ?? {};
  if (!video && !audio) return { mode: 'refuse', reason: 'unreadable' };
  const audioCopy = COPY_AUDIO.includes(audio?.codec ?? '');
  if (kind === 'audio')
    return audio ? { mode: 'audio', deinterlace: false, audioCopy } : { mode: 'refuse', reason: 'no-audio' };
  if (!video) return { mode: 'refuse', reason: 'no-video' };
  const deinterlace = INTERLACED.includes(video.fieldOrder);
  const formats = REMUX_PIX.get(video.codec);
  const isPlayable = formats && !deinterlace && (!video.pixFmt || formats.includes(video.pixFmt));
  return isPlayable
    ? { mode: 'remux', deinterlace, audioCopy }
    : { mode: 'transcode', deinterlace, audioCopy: false };
}

const HEAD = ['-y', '-hide_banner', '-nostats', '-progress', 'pipe:1'];
const FIRST_STREAMS = ['-map', '0:v:0', '-map', '0:a:0?'];
const X264 = ['-c:v', 'libx264', '-preset', 'veryfast'];
const FAST_START = ['-movflags', '+faststart'];
const sound = (isCopied: boolean) => (isCopied ? ['-c:a', 'copy'] : ['-c:a', 'aac', '-b:a', '192k']);

/**
 * Measures a sound by reading it completely. The estimated length of an MP3 without a header can be too short, which
 * would cut off the end of the sermon.
 */
export const soundLengthArgs = (src: string) => [
  ...[...HEAD, '-i', src, '-map', '0:a:0', '-c', 'copy', '-f', 'null', '-'],
];

interface SoundStill {
  image: string;
  audio: string;
  /** Length of the sound. */
  seconds: number;
  out: string;
  audioCopy: boolean;
}

export function audioStillArgs(job: SoundStill) {
  const { width, height, fps, gop } = INTAKE_STILL;
  // The encoder makes the sound slightly longer, and it must not be longer than the picture.
  const frames = Math.ceil((job.seconds + 0.1) * fps);
  // The picture is scaled and converted once, and `loop` repeats the result.
  const filters = [
    `scale=${width}:${height}`,
    `crop=${width}:${height - RAISED.by}:0:${RAISED.by}`,
    `pad=${width}:${height}:0:0:${RAISED.ground}`,
    'format=yuv420p',
    FILM_COLOURS,
    `loop=${frames - 1}:1`,
  ];
  return [
    ...HEAD,
    ...['-framerate', String(fps), '-i', job.image, '-i', job.audio],
    ...['-map', '0:v:0', '-map', '1:a:0', '-vf', filters.join()],
    ...[...X264, '-tune', 'stillimage', '-r', String(fps), '-g', String(gop)],
    ...sound(job.audioCopy),
    ...FAST_START,
    job.out,
  ];
}

export const remuxArgs = (job: { src: string; out: string; audioCopy: boolean; hevc: boolean }) => [
  ...[...HEAD, '-i', job.src, ...FIRST_STREAMS],
  ...['-c:v', 'copy', ...(job.hevc ? ['-tag:v', 'hvc1'] : [])],
  ...[...sound(job.audioCopy), '-sn', '-dn', ...FAST_START, job.out],
];

interface Transcode {
  src: string;
  out: string;
  deinterlace: boolean;
  width: number;
  height: number;
  /** The filters that `asFilmColours` returns for the source. */
  toFilm: string;
}

export function transcodeArgs({ src, out, deinterlace, width, height, toFilm }: Transcode) {
  const shrunk = width >= height ? `scale=${MAX_LONG_SIDE}:-2` : `scale=-2:${MAX_LONG_SIDE}`;
  // x264 requires even sides.
  const even = 'crop=trunc(iw/2)*2:trunc(ih/2)*2:0:0';
  const filters = [deinterlace && 'yadif', Math.max(width, height) > MAX_LONG_SIDE ? shrunk : even, toFilm];
  return [
    ...[...HEAD, '-i', src, ...FIRST_STREAMS, '-vf', filters.filter(Boolean).join()],
    ...[...X264, '-crf', '20', '-pix_fmt', 'yuv420p'],
    ...[...sound(false), '-sn', '-dn', ...FAST_START, out],
  ];
}
