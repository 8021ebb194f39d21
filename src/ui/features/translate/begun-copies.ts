/** Translated copies of clips that were ordered and aren't made yet, so that a restart doesn't lose them. */
import { userKey } from '#ui/account/auth-store.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { writeKept } from '#ui/kit/state/page-storage.ts';

const KEY = 'begun-copies';
/** The server forgets a lost answer after a day. Later, it would be paid for again without a press. */
const FETCHED_FOR_MS = 24 * 60 * 60_000;

interface BegunCopy {
  user: string;
  projectId: string;
  clipId: string;
  language: string;
  at: number;
}

/** `newClipId` is the id that the copy will have. */
export function noteBegun(newClipId: string, copy: Pick<BegunCopy, 'projectId' | 'clipId' | 'language'>) {
  // One that a restart has cut off was paid for when it was first ordered.
  const { at = Date.now() } = readAnswers<BegunCopy | undefined>(KEY)[newClipId] ?? {};
  keepAnswer(KEY, newClipId, { ...copy, user: userKey(), at } satisfies BegunCopy);
}

export function forgetBegun(newClipId: string): void {
  const { [newClipId]: _, ...others } = readAnswers<BegunCopy>(KEY);
  writeKept(KEY, others);
}

/** Returns those of the user who is signed in, by the ids that the copies will have. */
export const begunCopies = (): [newClipId: string, copy: BegunCopy][] =>
  Object.entries(readAnswers<BegunCopy>(KEY)).filter(
    ([, { user, at }]) => user === userKey() && Date.now() - at < FETCHED_FOR_MS,
  );
