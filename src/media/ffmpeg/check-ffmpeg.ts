/**
 * Checks this machine's programs at the start, so that missing features are reported before a film or a transcription
 * fails because of them.
 */
import { type BinaryCheck, checkBinary } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '../media-binaries.ts';

/** Older versions don't support `-fps_mode`. */
const OLDEST = { major: 5, minor: 1 };
/**
 * Needed, in this order, for captions, video, text without captions, narration, sound sent to the server, and
 * transparent videos.
 */
const LIBRARIES = ['libass', 'libx264', 'libfreetype', 'libmp3lame', 'libopus', 'libvpx'];

export type FfmpegNeed =
  | { kind: 'install' }
  | { kind: 'newer'; oldest: string }
  | { kind: 'libraries'; names: string[] }
  /** whisper-cli doesn't start: a Mac couldn't build it without cmake, or a virus scanner of Windows keeps it away. */
  | { kind: 'speech' };

export interface FfmpegCheck {
  ffmpeg: BinaryCheck;
  ffprobe: BinaryCheck;
  /** What the user has to install, or null when nothing is missing. */
  need: FfmpegNeed | null;
}

/** Development builds are named by a date or a commit. They count as new. */
function isOld(version: string): boolean {
  const [, major, minor] = (/version n?(\d+)\.(\d+)/.exec(version) ?? []).map(Number);
  if (major === undefined || minor === undefined) return false;
  return major < OLDEST.major || (major === OLDEST.major && minor < OLDEST.minor);
}

/** `speechProgram` is the path of whisper-cli. Without it only ffmpeg is checked. */
export async function checkFfmpeg(
  resolveMediaBinary: ResolveMediaBinary,
  speechProgram?: string,
): Promise<FfmpegCheck> {
  let built = '';
  const [ffmpeg, ffprobe, speech] = await Promise.all([
    checkBinary('ffmpeg', resolveMediaBinary('ffmpeg'), (text) => {
      built = text;
    }),
    checkBinary('ffprobe', resolveMediaBinary('ffprobe')),
    speechProgram ? checkBinary('whisper-cli', speechProgram) : null,
  ]);
  const needOf = (): FfmpegNeed | null => {
    if (!ffmpeg.available || !ffprobe.available) return { kind: 'install' };
    if (isOld(ffmpeg.version)) return { kind: 'newer', oldest: `${OLDEST.major}.${OLDEST.minor}` };
    // When ffmpeg doesn't list its libraries, none is reported as missing.
    const isListed = built.includes('configuration:');
    const names = isListed ? LIBRARIES.filter((name) => !built.includes(`--enable-${name}`)) : [];
    if (names.length > 0) return { kind: 'libraries', names };
    return speech?.available === false ? { kind: 'speech' } : null;
  };
  return { ffmpeg, ffprobe, need: needOf() };
}
