// Selects the sound track from which a plate (a copy of a source with changed music) is made, and builds the ffmpeg
// arguments.
import { finiteNumber, roundTo } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import { containerFor } from './plate-names.ts';
import { SAMPLE_RATE } from './separator.ts';

const DEFAULT_STREAM_SCORE = 5_000_000;
const MUSIC_LEVEL_TIMEOUT_MIN_MS = 60_000;
const MUSIC_LEVEL_TIMEOUT_PER_SECOND_MS = 200;
const MUSIC_LEVEL_TIMEOUT_UNKNOWN_MS = 1_800_000;
/**
 * Adds silence before a sound that starts late. Containers store a late start only to the millisecond, but a voice that
 * is mixed with itself must match to the sample.
 */
const FROM_FILM_START = `aresample=${SAMPLE_RATE}:async=1:first_pts=0`;
/**
 * The encoder adds this many samples at the start. Matroska supports no negative times and would shift the whole film.
 */
const roomForLeadIn = (outPath: string) => `atrim=start_sample=${outPath.endsWith('.mkv') ? 1024 : 0}`;

type Stream = Record<string, unknown>;

export interface PlateSource {
  container: 'mp4' | 'mkv';
  audioStreamIndex?: number;
  /** 0 when unknown. */
  durationSeconds: number;
}

/** Returns the track that ffmpeg selects by default. */
function pickAudioStream(streams: readonly Stream[]): Stream | undefined {
  const score = ({ channels, disposition }: Stream) =>
    (finiteNumber(channels) ?? 0) + (asRecord(disposition)?.default ? DEFAULT_STREAM_SCORE : 0);
  return streams
    .filter((stream) => stream.codec_type === 'audio')
    .sort((one, other) => score(other) - score(one))[0];
}

/** Reads ffprobe's output. Returns null for a file without picture or sound. */
export function plateSourceOf(probed: unknown): PlateSource | null {
  const { format, streams } = asRecord(probed) ?? {};
  const list = listOf(streams).map((stream) => asRecord(stream) ?? {});
  const video = list.find((stream) => stream.codec_type === 'video');
  const audio = pickAudioStream(list);
  if (!video || !audio) return null;
  return {
    container: containerFor(video.codec_name),
    audioStreamIndex: Number.isInteger(audio.index) ? Number(audio.index) : undefined,
    durationSeconds: finiteNumber(asRecord(format)?.duration) || finiteNumber(audio.duration) || 0,
  };
}

export const decoderArgs = (videoPath: string, audioStreamIndex?: number) => [
  ...['-v', 'error', '-i', videoPath],
  ...(audioStreamIndex === undefined ? [] : ['-map', `0:${audioStreamIndex}`]),
  ...['-vn', '-af', `${FROM_FILM_START},${IN_STEREO}`, '-ar', String(SAMPLE_RATE), '-f', 'f32le', 'pipe:1'],
];

const plateOutput = (sound: string, outPath: string) => [
  ...['-map', '0:v:0', '-map', sound, '-c:v', 'copy', '-c:a', 'aac', '-b:a', '192k'],
  ...(outPath.endsWith('.mp4') ? ['-movflags', '+faststart'] : []),
  outPath,
];

export const encoderArgs = (videoPath: string, outPath: string) => [
  ...['-v', 'error', '-y', '-i', videoPath],
  ...['-f', 'f32le', '-ar', String(SAMPLE_RATE), '-ac', '2', '-i', 'pipe:0', '-af', roomForLeadIn(outPath)],
  ...plateOutput('1:a:0', outPath),
];

interface MusicLevelRun {
  voicePath: string;
  videoPath: string;
  outPath: string;
  level: number;
  audioStreamIndex?: number;
}

/** Both inputs contain the voice, so it keeps its full volume, and only the music is reduced to the level. */
export function musicLevelArgs({ voicePath, videoPath, outPath, level, audioStreamIndex }: MusicLevelRun) {
  const keep = roundTo(level, 2);
  const graph = [
    `[0:a]${FROM_FILM_START},volume=${roundTo(1 - keep, 2)}[v]`,
    `[1:${audioStreamIndex ?? 'a'}]${FROM_FILM_START},${IN_STEREO},volume=${keep}[o]`,
    `[v][o]amix=inputs=2:duration=first:dropout_transition=0:normalize=0,${roomForLeadIn(outPath)}[a]`,
  ];
  return [
    ...['-v', 'error', '-y', '-progress', 'pipe:1', '-nostats', '-i', voicePath, '-i', videoPath],
    ...['-filter_complex', graph.join(';')],
    ...plateOutput('[a]', outPath),
  ];
}

/** Time limit, so that an ffmpeg that hangs on a sleeping drive doesn't block its plate forever. */
export const musicLevelTimeoutMs = (seconds: number) =>
  seconds > 0
    ? Math.max(MUSIC_LEVEL_TIMEOUT_MIN_MS, roundTo(seconds * MUSIC_LEVEL_TIMEOUT_PER_SECOND_MS))
    : MUSIC_LEVEL_TIMEOUT_UNKNOWN_MS;
