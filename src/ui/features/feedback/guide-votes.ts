// The user's latest vote on each guide article. Votes are sent only together with a message from the user.
import { FEEDBACK_VOTES_MAX, type GuideVote, isGuideVote } from '#diagnostics/feedback/formats.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const KEY = 'guide-votes';

/**
 * Ordered from oldest to newest. Invalid votes are removed, because one would make the server refuse the whole message.
 */
export const guideVotes = createStore({ votes: [readKept(KEY)].flat().filter(isGuideVote) });

function keep(votes: GuideVote[]): void {
  guideVotes.set({ votes });
  writeKept(KEY, votes);
}

export function castVote(vote: Omit<GuideVote, 'at'>): void {
  const others = guideVotes.get().votes.filter(({ article }) => article !== vote.article);
  keep([...others, { ...vote, at: new Date().toISOString() }]);
}

export const newestVotes = () => guideVotes.get().votes.slice(-FEEDBACK_VOTES_MAX);

/** Keeps votes that the user changed while the message was being sent. */
export const forgetVotes = (sent: readonly GuideVote[]) =>
  keep(guideVotes.get().votes.filter((vote) => !sent.includes(vote)));
