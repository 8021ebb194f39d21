/** Tells at the start what the application can't do with the ffmpeg of this machine, not a film that fails at its end. */
import { type BinaryCheck, checkBinary, runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '../media-binaries.ts';

/** Older ones don't know `-fps_mode`. */
const OLDEST = { major: 5, minor: 1 };
/** For captions, the picture, words without captions, narration, sound for the server, and see-through videos. */
const LIBRARIES = ['libass', 'libx264', 'libfreetype', 'libmp3lame', 'libopus', 'libvpx'];

export type FfmpegNeed =
  { kind: 'install' } | { kind: 'newer'; oldest: string } | { kind: 'libraries'; names: string[] };

export interface FfmpegCheck {
  ffmpeg: BinaryCheck;
  ffprobe: BinaryCheck;
  /** What the user has to install; null when all is there. */
  need: FfmpegNeed | null;
}

/** A build between two versions is named by its date or its change, and taken for a new one. */
function isOld(version: string): boolean {
  const [, major, minor] = (/version n?(\d+)\.(\d+)/.exec(version) ?? []).map(Number);
  if (major === undefined || minor === undefined) return false;
  return major < OLDEST.major || (major === OLDEST.major && minor < OLDEST.minor);
}

export async function checkFfmpeg(resolveMediaBinary: ResolveMediaBinary): Promise<FfmpegCheck> {
  const ffmpegPath = resolveMediaBinary('ffmpeg');
  const [ffmpeg, ffprobe, built] = await Promise.all([
    checkBinary('ffmpeg', ffmpegPath),
    checkBinary('ffprobe', resolveMediaBinary('ffprobe')),
    runProcess(ffmpegPath, ['-hide_banner', '-buildconf']).catch(() => null),
  ]);
  const needOf = (): FfmpegNeed | null => {
    if (!ffmpeg.available || !ffprobe.available) return { kind: 'install' };
    if (isOld(ffmpeg.version)) return { kind: 'newer', oldest: `${OLDEST.major}.${OLDEST.minor}` };
    // Who can't tell is not accused.
    const names = built ? LIBRARIES.filter((name) => !built.stdout.includes(`--enable-${name}`)) : [];
    return names.length > 0 ? { kind: 'libraries', names } : null;
  };
  return { ffmpeg, ffprobe, need: needOf() };
}
