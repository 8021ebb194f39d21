import { spawn } from './programs.ts';
import { isTooLong, withGraphInFile } from './short-command.ts';

/**
 * The formats that ffmpeg and ffprobe may recognise in a file. They contain their own pictures and sound. All others are
 * refused, because playlists and similar lists name further files of the user, which would then appear in the film.
 */
const SELF_CONTAINED = [
  'mov,matroska,avi,mpegts,mpeg,mpegvideo,asf,flv,ogg,mxf,dv,rm,nut,ivf,h264,hevc,wtv,mjpeg,yuv4mpegpipe',
  'wav,w64,mp3,aac,flac,aiff,caf,au,ac3,eac3,dts,amr,ape,wv,tta,tak',
  'png_pipe,apng,jpeg_pipe,gif,webp_pipe,webp_anim,bmp_pipe,tiff_pipe,jpegxl_pipe,image2,ico',
].join();
/** The formats of nearly all files, for runs with so many inputs that Windows has no room for the whole list. */
const USUAL = 'mov,matroska,mp3,wav,ogg,aac,flac,png_pipe,jpeg_pipe,webp_pipe,gif';

const MEDIA_PROGRAM = /(?:^|[\\/])ff(mpeg|probe)(?:\.exe)?$/i;

/** An input whose format is given, or limited already, stays as it is. */
const isLimited = (options: readonly string[]) =>
  options.includes('-f') || options.includes('-format_whitelist');

/** Puts the limit before every input. In ffmpeg each input has its own options, ffprobe has only one. */
function limitInputs(command: string, args: readonly string[], formats = SELF_CONTAINED): readonly string[] {
  const limit = ['-format_whitelist', formats];
  const program = MEDIA_PROGRAM.exec(command)?.[1]?.toLowerCase();
  if (program === 'probe') return isLimited(args) ? args : [...limit, ...args];
  if (program !== 'mpeg') return args;
  let optionsStart = 0;
  return args.flatMap((arg, index) => {
    if (arg !== '-i') return arg;
    const options = args.slice(optionsStart, index);
    optionsStart = index + 2;
    return isLimited(options) ? arg : [...limit, arg];
  });
}

/** Works as `spawn`. All runs of ffmpeg and ffprobe must start here. */
export const spawnProgram = ((command: string, args: readonly string[], options: object) => {
  const limited = limitInputs(command, args);
  if (!isTooLong(limited)) return spawn(command, limited, options);
  const short = withGraphInFile(command, limitInputs(command, args, USUAL));
  return spawn(command, short.args, options).on('close', short.drop).on('error', short.drop);
}) as typeof spawn;
