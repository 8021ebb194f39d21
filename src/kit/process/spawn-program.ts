import type { SpawnOptions } from 'node:child_process';
import { dirname, extname, isAbsolute } from 'node:path';
import { spawn } from './programs.ts';
import { fromTheirFolder, isTooLong, withGraphInFile } from './short-command.ts';

/**
 * The formats that ffmpeg and ffprobe may recognise in a file. They contain their own pictures and sound. All others are
 * refused, because playlists and similar lists name further files of the user, which would then appear in the film.
 */
const SELF_CONTAINED = [
  'mov,matroska,avi,mpegts,mpeg,mpegvideo,asf,flv,ogg,mxf,dv,rm,nut,ivf,h264,hevc,wtv,mjpeg,yuv4mpegpipe',
  'wav,w64,mp3,aac,flac,aiff,caf,au,ac3,eac3,dts,amr,ape,wv,tta,tak',
  'png_pipe,apng,jpeg_pipe,gif,webp_pipe,webp_anim,bmp_pipe,tiff_pipe,jpegxl_pipe,image2,ico',
].join();
/**
 * The formats of nearly all files by their extensions, for runs with so many inputs that Windows has no room for the
 * whole list with each of them.
 */
const USUAL: Readonly<Record<string, string>> = {
  ...{ mov: 'mov', mp4: 'mov', m4v: 'mov', m4a: 'mov', mkv: 'matroska', webm: 'matroska' },
  ...{ mp3: 'mp3', wav: 'wav', ogg: 'ogg', aac: 'aac', flac: 'flac' },
  ...{ png: 'png_pipe', jpg: 'jpeg_pipe', jpeg: 'jpeg_pipe', webp: 'webp_pipe', gif: 'gif' },
};
const ALL_USUAL = [...new Set(Object.values(USUAL))].join();
const formatNamed = (path: string) => USUAL[extname(path).slice(1).toLowerCase()] ?? ALL_USUAL;

const MEDIA_PROGRAM = /(?:^|[\\/])ff(mpeg|probe)(?:\.exe)?$/i;

/** An input whose format is given, or limited already, stays as it is. */
const isLimited = (options: readonly string[]) =>
  options.includes('-f') || options.includes('-format_whitelist');

/** Puts the limit before every input. In ffmpeg each input has its own options, ffprobe has only one. */
function limitInputs(
  command: string,
  args: readonly string[],
  formatsOf: (path: string) => string = () => SELF_CONTAINED,
): readonly string[] {
  const program = MEDIA_PROGRAM.exec(command)?.[1]?.toLowerCase();
  if (program === 'probe') return isLimited(args) ? args : ['-format_whitelist', SELF_CONTAINED, ...args];
  if (program !== 'mpeg') return args;
  let optionsStart = 0;
  return args.flatMap((arg, index) => {
    if (arg !== '-i') return arg;
    const options = args.slice(optionsStart, index);
    optionsStart = index + 2;
    return isLimited(options) ? arg : ['-format_whitelist', formatsOf(args[index + 1]!), arg];
  });
}

/** Options without a value, behind which the name of an output can stand. */
const WITHOUT_VALUE = ['-y', '-vn', '-an', '-sn', '-dn', '-shortest', '-copyts', '-nostats', '-nostdin'];
const isOption = (arg = '') => /^-[a-z/]/i.test(arg);

/**
 * Phones write into a file where it was recorded, and by whom. Nothing that ffmpeg makes tells that, since it may be sent
 * away or published.
 */
function withoutMetadata(command: string, args: readonly string[]): readonly string[] {
  if (MEDIA_PROGRAM.exec(command)?.[1] !== 'mpeg' || args.includes('-map_metadata')) return args;
  const outputsFrom = args.lastIndexOf('-i') + 2;
  const isOutput = (arg: string, at: number) =>
    at >= outputsFrom && !isOption(arg) && (!isOption(args[at - 1]) || WITHOUT_VALUE.includes(args[at - 1]!));
  return args.flatMap((arg, at) => (isOutput(arg, at) ? ['-map_metadata', '-1', arg] : arg));
}

/** Leaves out of a command line what most inputs can do without. */
function shorten(command: string, args: readonly string[], cwd: SpawnOptions['cwd']) {
  const usual = limitInputs(command, args, () => ALL_USUAL);
  // Short paths count from the folder in which the program starts. Windows would also look there for a program without a
  // path, and so could start one that came with the user's files.
  if (!isTooLong(usual) || cwd || !isAbsolute(command)) return { args: usual, cwd };
  const { folder, named } = fromTheirFolder(args);
  return { args: limitInputs(command, named, formatNamed), cwd: folder };
}

/**
 * Works as `spawn`. All runs of ffmpeg, ffprobe and whisper-cli must start here. Some programs load libraries from the folder
 * in which they start. Where the application was started, such as among the user's downloads, these could be anybody's.
 */
export const spawnProgram = ((command: string, all: readonly string[], options: SpawnOptions) => {
  const args = withoutMetadata(command, all);
  const start = (
    own: readonly string[],
    cwd: SpawnOptions['cwd'] = isAbsolute(command) ? dirname(command) : undefined,
  ) => spawn(command, own, { ...options, cwd });
  const limited = limitInputs(command, args);
  if (!isTooLong(limited)) return start(limited, options.cwd);
  const { args: rest, drop } = withGraphInFile(command, args);
  const short = shorten(command, rest, options.cwd);
  return start(short.args, short.cwd).on('close', drop).on('error', drop);
}) as typeof spawn;
