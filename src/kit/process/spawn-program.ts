import type { SpawnOptions } from 'node:child_process';
import { extname, isAbsolute } from 'node:path';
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

/** Leaves out of a command line what most inputs can do without. */
function shorten(command: string, args: readonly string[], cwd: SpawnOptions['cwd']) {
  const usual = limitInputs(command, args, () => ALL_USUAL);
  // Short paths count from the folder in which the program starts. Windows would also look there for a program without a
  // path, and so could start one that came with the user's files.
  if (!isTooLong(usual) || cwd || !isAbsolute(command)) return { args: usual, cwd };
  const { folder, named } = fromTheirFolder(args);
  return { args: limitInputs(command, named, formatNamed), cwd: folder };
}

/** Works as `spawn`. All runs of ffmpeg and ffprobe must start here. */
export const spawnProgram = ((command: string, args: readonly string[], options: SpawnOptions) => {
  const limited = limitInputs(command, args);
  if (!isTooLong(limited)) return spawn(command, limited, options);
  const { args: rest, drop } = withGraphInFile(command, args);
  const short = shorten(command, rest, options.cwd);
  return spawn(command, short.args, { ...options, cwd: short.cwd })
    .on('close', drop)
    .on('error', drop);
}) as typeof spawn;
