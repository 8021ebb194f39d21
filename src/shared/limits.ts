/** Values that several concerns must agree on: what is accepted, how much, how long and how big. */

const MIB = 1024 * 1024;

/** The lower-case extension of a file name or path without its dot; empty when there is none. */
export function extensionOf(path: string): string {
  return /[^/\\]\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

/** Source videos that the file picker and the drop target take. */
export const VIDEO_EXTENSIONS: readonly string[] = ['mp4', 'mov', 'm4v', 'webm', 'mkv', 'avi'];

export const UNSUPPORTED_VIDEO = '지원하는 영상 파일을 선택해 주세요.';

/** A path without any extension passes: what it holds is found out when it is opened. */
export function assertVideoExtension(videoPath: string): void {
  const extension = extensionOf(videoPath);
  if (extension && !VIDEO_EXTENSIONS.includes(extension)) {
    throw new Error(UNSUPPORTED_VIDEO);
  }
}

/** Music that the library takes, with the type announced to the playing stage. */
export const BGM_MIME_TYPES: Readonly<Record<string, string>> = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
};
export const BGM_EXTENSIONS: readonly string[] = Object.keys(BGM_MIME_TYPES);

/** A larger track stays silent in the preview, but the finished video has it. */
export const MAX_BGM_PREVIEW_BYTES = 40 * MIB;
export const SUBTITLE_IMPORT_MAX_BYTES = 5 * MIB;

export const SHORTS_AUDIO_CHUNK_DURATION_TOLERANCE_SECONDS = 0.05;

export const YOUTUBE_DOWNLOAD_TIMEOUT_MS = 30 * 60_000;
export const YOUTUBE_METADATA_TIMEOUT_MS = 60_000;

/** The social platforms, each with the hosts of its post pages: the publishing schedule opens no others. */
const POST_HOSTNAMES = {
  youtube: ['youtube.com', 'www.youtube.com', 'studio.youtube.com'],
  instagram: ['instagram.com', 'www.instagram.com'],
  tiktok: ['tiktok.com', 'www.tiktok.com'],
  facebook: ['facebook.com', 'www.facebook.com'],
  threads: ['threads.net', 'www.threads.net', 'threads.com', 'www.threads.com'],
  bluesky: ['bsky.app'],
} as const;

export type SocialPlatform = keyof typeof POST_HOSTNAMES;
export const SOCIAL_PLATFORM_KEYS = Object.keys(POST_HOSTNAMES) as readonly SocialPlatform[];
export const RESULT_URL_HOSTNAMES: readonly string[] = Object.values(POST_HOSTNAMES).flat();

/** The longest fade-out at the end of a body. */
export const BODY_FADE_SECONDS = 0.7;
/** A body fades in after the cover card, and a card fades out at its end, for this long. */
export const TITLE_TRANSITION_SECONDS = 0.28;

/** Portrait sizes; other aspects take theirs from the render geometry. */
export const FINAL_RENDER_SIZE = { width: 720, height: 1280 } as const;
export const FAST_PREVIEW_RENDER_SIZE = { width: 270, height: 480 } as const;
/** Subtitle files count a picked thumbnail as one frame of this rate. */
export const FINAL_FRAME_RATE = 30;
/** The script size at which every pixel measure of the captions is at scale 1. */
export const DEFAULT_PLAY_RES = { width: 1080, height: 1920 } as const;
/** Source seconds, whatever the clip's speed: together with the size it bounds how long one waits. */
export const PREVIEW_MAX_BODY_SECONDS = 28;

/** The cuts that one request about faces takes. */
export const MAX_FACE_CUTS = 200;
