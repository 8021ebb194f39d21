// Which pasted links lead to a video, and what to say about the others.
import { driveFileId, driveLinkProblem } from '#projects/drive-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { FAILED_LINKS, LINK_HINTS, type LinkProblem } from './ko-intake.ts';

const MAX_LINK_CHARS = 2048;
const SHORT_HOST = 'youtu.be';
const HOSTS = ['youtube.com', 'm.youtube.com', 'music.youtube.com', SHORT_HOST, 'youtube-nocookie.com'];
const VIDEO_PATH = /^\/(?:shorts|live|embed)\/[^/]/;
const CHANNEL_PATH = /^\/(?:@|channel\/|c\/|user\/)/;

export type LinkFrom = 'youtube' | 'drive';

const hostOf = ({ hostname }: URL) => hostname.replace(/^www\./, '');

export function isYouTubeVideoLink(text: unknown): boolean {
  const url = webUrlOf(text, MAX_LINK_CHARS);
  if (!url || !HOSTS.includes(hostOf(url))) return false;
  if (hostOf(url) === SHORT_HOST) return url.pathname.length > 1;
  if (url.pathname === '/watch') return Boolean(url.searchParams.get('v'));
  return VIDEO_PATH.test(url.pathname);
}

export function youTubeLinkProblem(
  text: unknown,
): 'channel' | 'playlist' | 'not-video' | 'not-youtube' | null {
  const url = webUrlOf(text);
  if (!url || isYouTubeVideoLink(text)) return null;
  if (!HOSTS.includes(hostOf(url))) return 'not-youtube';
  if (CHANNEL_PATH.test(url.pathname)) return 'channel';
  return url.pathname === '/playlist' ? 'playlist' : 'not-video';
}

export interface LinkHint {
  kind: 'file-open' | FailCode | LinkProblem;
  text: string;
  /** It tells of an attempt that failed, not of the link's shape. */
  file: boolean;
}

export interface LinkHintFacts {
  link: string;
  failed: FailCode | null;
  failedFrom?: LinkFrom;
  busy: boolean;
  /** Whether Google Drive links are taken. */
  drive?: boolean;
  fileFailed?: boolean;
}

/** The one line under the intake; null when there is nothing to explain. */
export function intakeLinkHint({
  link,
  failed,
  failedFrom = 'youtube',
  busy,
  drive = true,
  fileFailed = false,
}: LinkHintFacts): LinkHint | null {
  if (busy) return null;
  if (fileFailed) return { kind: 'file-open', text: LINK_HINTS['file-open'], file: true };
  if (failed)
    return { kind: failed, text: FAILED_LINKS[failedFrom][failed] ?? reasonText(failed), file: true };
  if (drive && driveFileId(link)) return null;
  const found = (drive && driveLinkProblem(link)) || youTubeLinkProblem(link);
  if (!found) return null;
  const kind = drive && found === 'not-youtube' ? 'not-source' : found;
  return { kind, text: LINK_HINTS[kind], file: false };
}
