// Which pasted links lead to a video, and what to say about the others.
import { driveFileId, driveLinkProblem } from '#projects/drive-link.ts';
import { isYouTubeVideoLink, youTubeLinkProblem } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { FAILED_LINKS, LINK_HINTS, type LinkProblem } from './ko-intake.ts';

export type LinkFrom = 'youtube' | 'drive';

/** People also type or share a link without its beginning. */
export function wholeLink(typed: string): string {
  const text = typed.trim();
  return /^[a-z0-9-]+(\.[a-z0-9-]+)+\//i.test(text) ? `https://${text}` : text;
}

export const isSourceLink = (typed: string): boolean =>
  isYouTubeVideoLink(wholeLink(typed)) || driveFileId(wholeLink(typed)) !== null;

/** It leads to a page of neither video service, such as a shop's or a newspaper's. */
export const isPageLink = (typed: string): boolean => {
  const link = wholeLink(typed);
  return youTubeLinkProblem(link) === 'not-youtube' && !driveLinkProblem(link) && !driveFileId(link);
};

interface LinkHint {
  kind: 'file-open' | FailCode | LinkProblem;
  text: string;
  /** It tells of an attempt that failed, not of the link's shape. */
  file: boolean;
}

interface LinkHintFacts {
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
  link: typed,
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
  const link = wholeLink(typed);
  if (drive && driveFileId(link)) return null;
  const found = (drive && driveLinkProblem(link)) || youTubeLinkProblem(link);
  if (!found) return null;
  const kind = drive && found === 'not-youtube' ? 'not-source' : found;
  return { kind, text: LINK_HINTS[kind], file: false };
}
