// The latest vote on each article of the guide. They leave this computer only with a message of the user's.
import { FEEDBACK_VOTES_MAX, type GuideVote, isGuideVote } from '#diagnostics/feedback/formats.ts';
import { readKept, writeKept } from '#ui/kit/page-storage.ts';
import { createStore } from '#ui/kit/store.ts';

const KEY = 'guide-votes';

/** The oldest first. One broken vote would have the whole message refused. */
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

/** A vote that was changed while the message was on its way stays. */
export const forgetVotes = (sent: readonly GuideVote[]) =>
  keep(guideVotes.get().votes.filter((vote) => !sent.includes(vote)));
