import { driveFileId, driveLinkProblem } from '#projects/drive-link.ts';
import { isYouTubeVideoLink, youTubeLinkProblem } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { FAILED_LINKS, LINK_HINTS, type LinkProblem } from './ko-intake.ts';

export type LinkFrom = 'youtube' | 'drive';

/** Completes links that were typed or shared without "https://". */
export function wholeLink(typed: string): string {
  const text = typed.trim();
  return /^[a-z0-9-]+(\.[a-z0-9-]+)+\//i.test(text) ? `https://${text}` : text;
}

export const isSourceLink = (typed: string): boolean =>
  isYouTubeVideoLink(wholeLink(typed)) || driveFileId(wholeLink(typed)) !== null;

/** Whether a link leads to another website, such as a shop or a newspaper. */
export const isPageLink = (typed: string): boolean => {
  const link = wholeLink(typed);
  return youTubeLinkProblem(link) === 'not-youtube' && !driveLinkProblem(link) && !driveFileId(link);
};

interface LinkHint {
  kind: 'file-open' | FailCode | LinkProblem;
  text: string;
  /** An import has failed, so the message isn't about the link's format. */
  file: boolean;
}

interface LinkHintFacts {
  link: string;
  failed: FailCode | null;
  failedFrom?: LinkFrom;
  busy: boolean;
  drive?: boolean;
  fileFailed?: boolean;
}

/** Returns the one-line hint below the import field; null when there is nothing to explain. */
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
