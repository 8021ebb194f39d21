/** The formats that yt-dlp should download. It takes the first one in a list that exists. */
import { join } from 'node:path';
import { PROGRESS_TEMPLATE } from './progress.ts';

export type Quality = '720p' | '1080p';

export const AUDIO_FORMAT = 'ba[ext=m4a]';

// H.264 is preferred, because AV1 has to be decoded without hardware. The rules require an exact size. Otherwise a
// video that has H.264 only at 360 lines would be downloaded at 360. Portrait videos are selected by their width.
const PICTURES_720 = [
  'bv*[aspect_ratio<1][width=720][ext=mp4][vcodec^=avc1]',
  'bv*[aspect_ratio<1][width>=700][width<720][ext=mp4][vcodec^=avc1]',
  'bv*[aspect_ratio<1][width<=720][ext=mp4]',
  'bv*[height=720][ext=mp4][vcodec^=avc1]',
  'bv*[aspect_ratio>1][width=1280][height<720][ext=mp4][vcodec^=avc1]',
  'bv*[height<=720][ext=mp4]',
];
const LAST_RESORTS = 'b[height<=720][ext=mp4]/bv*[height<=720]+ba/b[height<=720]/best[height<=720]/best';
const SIZES_1080 = ['[aspect_ratio<1][height=1920]', '[aspect_ratio>=1][height=1080]'];

const picturesOf = (size: string) => [`bv*${size}[ext=mp4][vcodec^=avc1]`, `bv*${size}[ext=mp4]`];
const withSound = (picture: string) => `${picture}+${AUDIO_FORMAT}`;

const VIDEO_FORMAT = PICTURES_720.join('/');
export const YOUTUBE_FORMAT = [...PICTURES_720.map(withSound), LAST_RESORTS].join('/');

/** `single` is for a run that downloads and joins picture and sound, `video` for the picture alone. */
export function downloadFormats(quality: Quality): { single: string; video: string } {
  const sizes = quality === '1080p' ? SIZES_1080 : [];
  const whole = sizes.flatMap((size) => [
    ...picturesOf(size).map(withSound),
    `b${size}[ext=mp4]`,
    `bv*${size}+ba`,
    `b${size}`,
  ]);
  return {
    single: [...whole, YOUTUBE_FORMAT].join('/'),
    video: [...sizes.flatMap(picturesOf), VIDEO_FORMAT].join('/'),
  };
}

export function qualityCacheKey(link: string, quality: Quality): string {
  return quality === '1080p' ? `${link}#quality=1080p` : link;
}

/**
 * The names of downloaded files. A title must never be part of yt-dlp's output template, because yt-dlp would replace
 * any fields and variables that a stranger wrote into it.
 */
export const STREAM_PREFIX = { audio: '__qx-audio', video: '__qx-video', merged: '__qx-merged' } as const;

export const outputTemplateOf = (dir: string, stream: keyof typeof STREAM_PREFIX): string =>
  join(dir.replaceAll('%', '%%'), `${STREAM_PREFIX[stream]}.%(ext)s`);

export const QUIET_ARGS = ['--no-playlist', '--force-overwrites', '--windows-filenames', '--no-warnings'];

/**
 * yt-dlp gives up by itself when a site sends nothing. This ends a run that hangs. It leaves time for joining a long
 * video, which reports nothing.
 */
export const DOWNLOAD_LIMIT = { timeoutMs: 10 * 60_000, timesSilence: true } as const;

export const ffmpegArgs = (dir: string | null): string[] => (dir ? ['--ffmpeg-location', dir] : []);

export interface DownloadRun {
  source: string;
  /** The file with the video's facts from the first look at the link, so that the site isn't asked again. */
  infoJsonPath: string | null;
  outputTemplate: string;
  format: string;
  ffmpegDir: string | null;
  /** Joins picture and sound. Must be off for sound alone, since yt-dlp would turn its m4a file into an mp4. */
  merge?: boolean;
  sections?: readonly string[];
}

export function downloadArgs(run: DownloadRun): string[] {
  const { source, infoJsonPath, outputTemplate, format, ffmpegDir, merge = true, sections = [] } = run;
  return [
    ...QUIET_ARGS,
    // Otherwise yt-dlp leaves out the pieces that a site refuses, and reports success.
    '--abort-on-unavailable-fragments',
    ...['--newline', '--progress', '--progress-template', PROGRESS_TEMPLATE],
    ...ffmpegArgs(ffmpegDir),
    ...sections,
    ...(merge ? ['--merge-output-format', 'mp4', '--remux-video', 'mp4'] : []),
    ...['-f', format],
    ...['-o', outputTemplate],
    // Prefers plain files, because a site may refuse pieces of a stream. The second try takes the site's own order.
    ...(infoJsonPath ? ['-S', 'res,proto', '--load-info-json', infoJsonPath] : [source]),
  ];
}

export function mergeArgs(videoPath: string, audioPath: string, outPath: string): string[] {
  return [
    ...['-y', '-v', 'error', '-i', videoPath, '-i', audioPath],
    ...['-map', '0:v:0', '-map', '1:a:0', '-c', 'copy', '-movflags', '+faststart'],
    outPath,
  ];
}
