/** Finds the posts that are still to go out with a film from before its clip was corrected. */

import { namesOldNumber } from '#exports/library/old-numbers.ts';
import type { PostedFilm } from '#exports/library/requests.ts';
import { type ClipState, isOutdated } from '#shared/project/clip-digest.ts';
import type { SocialJob } from '#shared/social.ts';
import type { LedgerView } from '../requests.ts';
import { isAhead } from './calendar-days.ts';

/** A clip's state as it is now: null when the clip no longer exists, undefined until it is known. */
export type StateNow = (clip: Pick<PostedFilm, 'projectId' | 'clipId'>) => ClipState | null | undefined;

/** A failed post may be sent again. */
export const isToCome = (job: SocialJob, now: number) =>
  job.status === 'failed' || (job.status !== 'canceled' && isAhead(job.scheduledAt, now));

/** The film of a post that is still to go out, if it is from before a correction. */
export function earlierFilmOf(
  job: SocialJob,
  { entries }: LedgerView,
  stateNow: StateNow,
  now: number,
): PostedFilm | null {
  const film = entries.find(({ jobId }) => jobId === job.id)?.film;
  if (!film || !isToCome(job, now)) return null;
  const state = stateNow(film);
  return isOutdated(film, state === null ? film.newest : state) ? film : null;
}

/** Whether the text of a post that is still to go out names a number from before a correction, such as an old price. */
export function saysOldNumber(job: SocialJob, { entries }: LedgerView, now: number): boolean {
  const entry = entries.find(({ jobId }) => jobId === job.id);
  if (!entry?.film || !isToCome(job, now)) return false;
  // The texts on the server may be newer than those in the ledger.
  const { title = entry.text.title, description = entry.text.description } = job;
  return namesOldNumber({ title, description }, entry.film.oldNumbers);
}
