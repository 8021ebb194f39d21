/** Finds the posts that are still to go out with a film from before its clip was corrected. */

import type { PostedFilm } from '#exports/library/requests.ts';
import { type ClipState, isOutdated } from '#shared/project/clip-digest.ts';
import { numbersIn } from '#shared/scratch/prices.ts';
import type { PostTexts, PublishRequest, SocialJob } from '#shared/social.ts';
import type { LedgerView, LedgerViewRow } from '../requests.ts';
import { isAhead, isChangeable } from './calendar-days.ts';

/** A clip's state as it is now: null when the clip no longer exists, undefined until it is known. */
export type StateNow = (clip: Pick<PostedFilm, 'projectId' | 'clipId'>) => ClipState | null | undefined;

export interface EarlierPost {
  job: SocialJob;
  entry: LedgerViewRow;
  film: PostedFilm;
  /** The clip's film was made anew since, in the same shape. */
  hasNewer: boolean;
  /** Whether the server still lets another post take its place. */
  canReplace: boolean;
}

/** A failed post may be sent again. */
export const isToCome = (job: SocialJob, now: number) =>
  job.status === 'failed' || (job.status !== 'canceled' && isAhead(job.scheduledAt, now));

export function earlierPostOf(
  job: SocialJob,
  { entries }: LedgerView,
  stateNow: StateNow,
  now: number,
): EarlierPost | null {
  const entry = entries.find(({ jobId }) => jobId === job.id);
  const film = entry?.film;
  if (!film || !isToCome(job, now)) return null;
  const state = stateNow(film);
  const wanted = state === null ? film.newest : state;
  if (!isOutdated(film, wanted)) return null;
  return { job, entry, film, hasNewer: !isOutdated(film.newest, wanted), canReplace: isChangeable(job, now) };
}

/** The texts on the server may be newer than those in the ledger. */
const textsOf = (job: SocialJob, { text }: LedgerViewRow): PostTexts => ({
  title: job.title ?? text.title,
  description: job.description ?? text.description,
  tags: job.tags ?? text.tags,
});

/** The same post with another film. */
export const withFilm = (
  { job, entry }: Pick<EarlierPost, 'job' | 'entry'>,
  filePath: string,
): PublishRequest => ({
  ...textsOf(job, entry),
  filePath,
  platform: job.platform,
  accountId: entry.accountId,
  privacy: entry.privacy,
  options: entry.options,
  scheduledAt: job.scheduledAt ?? undefined,
  instead: job.id,
});

/** Whether the text of a post that is still to go out names a number from before a correction, such as an old price. */
export function saysOldNumber(job: SocialJob, { entries }: LedgerView, now: number): boolean {
  const entry = entries.find(({ jobId }) => jobId === job.id);
  const oldNumbers = entry?.film?.oldNumbers ?? [];
  // Finding the numbers in a text takes longer than all else that a list of posts shows.
  if (!entry || oldNumbers.length === 0 || !isToCome(job, now)) return false;
  const { title, description } = textsOf(job, entry);
  return numbersIn(`${title}\n${description}`).some((number) => oldNumbers.includes(number));
}
