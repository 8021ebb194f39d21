import { driveFileId, driveLinkProblem } from '#projects/drive-link.ts';
import { isYouTubeVideoLink, youTubeLinkProblem } from '#projects/youtube-link.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { IntakeState } from './intake-work.ts';
import { FAILED_LINKS, LINK_HINTS } from './ko-intake.ts';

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

/** Returns why the last download failed, or what is wrong with the link in the import field. */
export function linkFault(typed: string, failure: IntakeState['failure']): string | null {
  if (failure) return FAILED_LINKS[failure.from][failure.code] ?? reasonText(failure.code);
  const link = wholeLink(typed);
  if (driveFileId(link)) return null;
  const problem = driveLinkProblem(link) || youTubeLinkProblem(link);
  return problem ? LINK_HINTS[problem] : null;
}
