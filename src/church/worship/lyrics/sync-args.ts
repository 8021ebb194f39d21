// Builds the ffmpeg arguments for the sound and pictures of a song that are sent to the server.
import { clamp, decimalText, roundTo } from '#shared/numbers.ts';
import { FIRST_SOUND, SPEECH_SOUND } from '#transcribe/whisper/whisper-runner.ts';

/** In Base64, this stays below the server's limit of 4.2 MB. */
const AUDIO_BYTES_TARGET = 2_900_000;
const MIN_KBPS = 8;
const MAX_KBPS = 24;
const FOCUS_CHUNK_SECONDS = 300;
const MIN_LAST_CHUNK_SECONDS = 10;

const QUIET = ['-nostdin', '-v', 'error', '-y'];
const PROXY_FILTER = "fps=1,scale='if(gte(iw,ih),min(1280,iw),-2)':'if(gte(iw,ih),-2,min(1280,ih))'";

interface Chunk {
  start: number;
  end: number;
}

export const syncKbps = (seconds: number) =>
  clamp(Math.floor((AUDIO_BYTES_TARGET * 8) / 1000 / seconds), MIN_KBPS, MAX_KBPS);

export const syncAudioArgs = (input: string, output: string, kbps: number) => [
  ...[...QUIET, '-i', input, ...FIRST_SOUND, ...SPEECH_SOUND],
  ...['-c:a', 'libopus', '-b:a', `${kbps}k`, '-vbr', 'constrained'],
  // Otherwise each file has a random number in it, and the same song would be another order.
  ...['-fflags', '+bitexact', '-f', 'ogg', output],
];

export function focusChunksOf(seconds: number): Chunk[] {
  const count = Math.max(1, Math.floor((seconds - MIN_LAST_CHUNK_SECONDS) / FOCUS_CHUNK_SECONDS) + 1);
  return Array.from({ length: count }, (_, index) => ({
    start: index * FOCUS_CHUNK_SECONDS,
    end: index === count - 1 ? roundTo(seconds, 3) : (index + 1) * FOCUS_CHUNK_SECONDS,
  }));
}

/** Makes a video with one frame per second. It includes the sound, because the server uses that too. */
export const focusProxyArgs = (input: string, output: string, { start, end }: Chunk) => [
  ...[...QUIET, '-ss', decimalText(start), '-t', decimalText(Math.max(0.5, roundTo(end - start, 3)))],
  ...['-i', input, '-map', '0:v:0', '-map', '0:a:0?', '-vf', PROXY_FILTER],
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '30', '-pix_fmt', 'yuv420p'],
  ...['-c:a', 'aac', '-b:a', '32k', ...SPEECH_SOUND, '-movflags', '+faststart', '-f', 'mp4', output],
];
