// Review links and their uploads. The store outlives the form, so that an upload continues after it closes.

import type { NewLink } from '#channel/share/requests.ts';
import type { ShareLink } from '#channel/share/share-records.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { failureText, signedCall } from '#ui/account/signed-call.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { LINK_FAILURES, LINKS } from './ko-review-links.ts';

interface RowState {
  /** Upload progress; only while the video is being uploaded. */
  percent?: number;
  outcome?: Outcome;
  /** A new link that the library's row doesn't contain yet. */
  made?: ShareLink;
}

export const links = createStore({
  /** Keyed by the id of the library's row. */
  rows: {} as Readonly<Record<string, RowState>>,
  /** Links reported by the server, by id. */
  known: {} as Readonly<Record<string, ShareLink>>,
});

function setRow(id: string, change: RowState): void {
  const { rows } = links.get();
  links.set({ rows: { ...rows, [id]: { made: rows[id]?.made, ...change } } });
}

export function noteLinks(shares: readonly ShareLink[]): void {
  links.set({
    known: { ...links.get().known, ...Object.fromEntries(shares.map((link) => [link.id, link])) },
  });
}

/** Returns the row's link if it can still be opened. */
export function liveLinkOf({ rows, known }: ReturnType<typeof links.get>, item: LibraryItem) {
  const link = rows[item.id]?.made ?? item.share;
  const told = link && known[link.id];
  if (told) return told.state === 'live' && Date.parse(told.expiresAt) > Date.now() ? told : null;
  return link && Date.parse(link.expiresAt) > Date.now() ? link : null;
}

export const linkFailure = (reason?: string): Outcome => ({
  text: failureText(LINK_FAILURES, reason),
  failed: reason !== 'cancelled',
});

/** Returns whether the link was created. */
export async function createReviewLink(libraryId: string, fields: NewLink): Promise<boolean> {
  const { share } = qxDesktop!.shorts;
  if (links.get().rows[libraryId]?.percent !== undefined) return false;
  setRow(libraryId, { percent: 0 });
  const stopHearing = share.onProgress((told) => {
    if (told.libraryId === libraryId) setRow(libraryId, { percent: runningPercent(told.percent) });
  });
  const answer = await signedCall(() => share.create({ libraryId, ...fields }));
  stopHearing();
  if (answer.ok) noteLinks([answer.share]);
  setRow(
    libraryId,
    answer.ok
      ? { made: answer.share, outcome: { text: LINKS.made } }
      : { outcome: linkFailure(answer.reason) },
  );
  return answer.ok;
}

export function forgetOutcome(libraryId: string): void {
  setRow(libraryId, { percent: links.get().rows[libraryId]?.percent });
}
