/** What yt-dlp is asked for. Of the alternatives in a format list it takes the first that exists. */
import { join } from 'node:path';
import { PROGRESS_TEMPLATE } from './progress.ts';

export type Quality = '720p' | '1080p';

export const AUDIO_FORMAT = 'ba[ext=m4a]';

// H.264 comes first, as AV1 is decoded in software. Its rules name an exact size: with a looser one, a video without
// H.264 at 720 would get the one at 360. Tall videos are measured by their width.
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

/** `single` is for a run that fetches and joins everything, `video` for the picture alone. */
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
 * Everything is downloaded under one of these names. A title must never get into an output template: yt-dlp would
 * fill in whatever fields and variables a stranger wrote into it.
 */
export const STREAM_PREFIX = { audio: '__qx-audio', video: '__qx-video', merged: '__qx-merged' } as const;

export const outputTemplateOf = (dir: string, stream: keyof typeof STREAM_PREFIX): string =>
  join(dir.replaceAll('%', '%%'), `${STREAM_PREFIX[stream]}.%(ext)s`);

export const QUIET_ARGS = ['--no-playlist', '--force-overwrites', '--windows-filenames', '--no-warnings'];

export const ffmpegArgs = (dir: string | null): string[] => (dir ? ['--ffmpeg-location', dir] : []);

export interface DownloadRun {
  source: string;
  /** What an earlier look at the link read: the site isn't asked again. */
  infoJsonPath: string | null;
  outputTemplate: string;
  format: string;
  ffmpegDir: string | null;
  /** Off for a single stream, whose m4a would be wrapped as mp4. */
  merge?: boolean;
  sections?: readonly string[];
}

export function downloadArgs(run: DownloadRun): string[] {
  const { source, infoJsonPath, outputTemplate, format, ffmpegDir, merge = true, sections = [] } = run;
  return [
    ...QUIET_ARGS,
    ...['--newline', '--progress', '--progress-template', PROGRESS_TEMPLATE],
    ...ffmpegArgs(ffmpegDir),
    ...sections,
    ...(merge ? ['--merge-output-format', 'mp4', '--remux-video', 'mp4'] : []),
    ...['-f', format],
    ...['-o', outputTemplate],
    ...(infoJsonPath ? ['--load-info-json', infoJsonPath] : [source]),
  ];
}

export function mergeArgs(videoPath: string, audioPath: string, outPath: string): string[] {
  return [
    ...['-y', '-v', 'error', '-i', videoPath, '-i', audioPath],
    ...['-map', '0:v:0', '-map', '1:a:0', '-c', 'copy', '-movflags', '+faststart'],
    outPath,
  ];
}
