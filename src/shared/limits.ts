/** Limits that several concerns must agree on: accepted file types, counts, lengths and sizes. */

const MIB = 1024 * 1024;

/** The lower-case extension of a file name or path without its dot; empty when there is none. */
export function extensionOf(path: string): string {
  return /[^/\\]\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

/** The types of source videos that the file picker and the drop target accept. */
export const VIDEO_EXTENSIONS: readonly string[] = ['mp4', 'mov', 'm4v', 'webm', 'mkv', 'avi'];

export const UNSUPPORTED_VIDEO = '지원하는 영상 파일을 선택해 주세요.';

/** Throws for an unsupported file type. A path without an extension passes, since its content is checked on opening. */
export function assertVideoExtension(videoPath: string): void {
  const extension = extensionOf(videoPath);
  if (extension && !VIDEO_EXTENSIONS.includes(extension)) {
    throw new Error(UNSUPPORTED_VIDEO);
  }
}

/** The types of music files that the library accepts, with the MIME type under which the page plays them. */
export const BGM_MIME_TYPES: Readonly<Record<string, string>> = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
};
export const BGM_EXTENSIONS: readonly string[] = Object.keys(BGM_MIME_TYPES);

/** Larger music files are silent in the preview. The finished video has them. */
export const MAX_BGM_PREVIEW_BYTES = 40 * MIB;
export const SUBTITLE_IMPORT_MAX_BYTES = 5 * MIB;

export const SHORTS_AUDIO_CHUNK_DURATION_TOLERANCE_SECONDS = 0.05;

/** The most source copies that one request may name. */
export const MAX_SOURCE_NAMES = 500;

export const YOUTUBE_METADATA_TIMEOUT_MS = 60_000;

/** The social platforms with the hosts of their post pages. The publishing schedule opens links to these hosts only. */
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

/** The longest fade-out at the end of a clip, without its end card. */
export const BODY_FADE_SECONDS = 0.7;
/** How long a clip fades in after its cover card, and a card fades out at its end. */
export const TITLE_TRANSITION_SECONDS = 0.28;

/** The size of a portrait video; the render geometry derives the sizes of other aspects. */
export const FINAL_RENDER_SIZE = { width: 720, height: 1280 } as const;
export const FAST_PREVIEW_RENDER_SIZE = { width: 270, height: 480 } as const;
/** Frames per second. Subtitle files assume that a chosen thumbnail lasts one frame at this rate. */
export const FINAL_FRAME_RATE = 30;
/** The size of the subtitle grid on which pixel measures of captions apply unscaled. */
export const DEFAULT_PLAY_RES = { width: 1080, height: 1920 } as const;
/** The most that a quick preview renders, in source seconds whatever the clip's speed. It limits the waiting time. */
export const PREVIEW_MAX_BODY_SECONDS = 28;

/** The most cuts in one request for faces. */
export const MAX_FACE_CUTS = 200;
