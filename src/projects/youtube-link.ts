/** Recognises YouTube links to a single video. Core and page use the same rules for a pasted link. */
import { webUrlOf } from '#shared/web-url.ts';

const MAX_LINK_CHARS = 2048;
const SHORT_HOSTS = ['youtu.be', 'www.youtu.be'];
const HOSTS = [
  ...['youtube.com', 'www.youtube.com', 'm.youtube.com', 'music.youtube.com'],
  ...['youtube-nocookie.com', 'www.youtube-nocookie.com'],
  ...SHORT_HOSTS,
];
const VIDEO_PATH = /^\/(?:shorts|live|embed)\/([^/]+)/;
const CHANNEL_PATH = /^\/(?:@|channel\/|c\/|user\/)/;

export type YouTubeLinkProblem = 'channel' | 'playlist' | 'not-video' | 'not-youtube';

export const watchLink = (videoId: string): string =>
  `https://www.youtube.com/watch?v=${encodeURIComponent(videoId)}`;

function videoIdOf({ hostname, pathname, searchParams }: URL): string | null | undefined {
  if (!HOSTS.includes(hostname)) return null;
  if (SHORT_HOSTS.includes(hostname)) return pathname.split('/').find(Boolean);
  return pathname === '/watch' ? searchParams.get('v') : VIDEO_PATH.exec(pathname)?.[1];
}

/** The same standard form for all links to a video, without start time and playlist; null for other links. */
export function normalizeYouTubeVideoUrl(link: unknown): string | null {
  const url = webUrlOf(link, MAX_LINK_CHARS);
  const id = url && videoIdOf(url);
  return id ? watchLink(id) : null;
}

export const isYouTubeVideoLink = (link: unknown): boolean => normalizeYouTubeVideoUrl(link) !== null;

/** Why a web address doesn't lead to a video; null when it does, and when the text is no address at all. */
export function youTubeLinkProblem(link: unknown): YouTubeLinkProblem | null {
  const url = webUrlOf(link);
  if (!url || isYouTubeVideoLink(link)) return null;
  if (!HOSTS.includes(url.hostname)) return 'not-youtube';
  if (CHANNEL_PATH.test(url.pathname)) return 'channel';
  return url.pathname === '/playlist' ? 'playlist' : 'not-video';
}
