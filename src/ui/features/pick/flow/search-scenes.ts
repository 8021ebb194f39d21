// Finds scenes in the transcript without a server.
import { secondsOfLength, sentencesIn } from '#editing/proposals/asking/ask.ts';
import { withRoomFor } from '#editing/proposals/asking/candidate-sets.ts';
import { isNeeded, withCandidates } from '#editing/proposals/asking/session-scenes.ts';
import { searchTranscript } from '#editing/proposals/search/search.ts';
import {
  mergeSearchCandidates,
  queryKeyOf,
  searchCandidates,
} from '#editing/proposals/search/search-candidates.ts';
import { searchTerms } from '#editing/proposals/search/search-words.ts';
import { isTextSession } from '#editing/proposals/text-session.ts';
import type { Project, RecommendSession } from '#shared/project/project-types.ts';
import { SEARCH } from '../ko-pick.ts';
import { saveSession } from '../pick.ts';
import { askOf } from './ask-choices.ts';
import { setFlow } from './flow-store.ts';

export function searchIntoCandidates(project: Project, session: RecommendSession, query: string) {
  if (!project.transcript || !query.trim()) return;
  const say = (text: string) => setFlow(project.id, { outcome: { text } });
  const { range, lengths } = askOf(project, session);
  const hits = searchTranscript(sentencesIn(project.transcript, range), query, secondsOfLength(lengths[0]!));
  if (hits.length === 0) return say(searchTerms(query).length > 0 ? SEARCH.none(query.trim()) : SEARCH.vague);

  const key = queryKeyOf(query);
  // Automatically found scenes may be removed, because the user didn't ask for them.
  const mayGo = ({ id, origin }: RecommendSession['candidates'][number]) => !origin && !isNeeded(session, id);
  const earlier = session.candidates.filter(({ id, origin }) => origin && !isNeeded(session, id));
  const current = isTextSession(session)
    ? withRoomFor(hits.length - earlier.length, session.candidates, mayGo)
    : session.candidates;
  const { candidates, added, full, made, firstId } = mergeSearchCandidates(
    current,
    searchCandidates(hits, key),
    key,
    session.clipIds,
  );
  if (!firstId) return say(made ? SEARCH.made : SEARCH.full);
  saveSession(withCandidates(session, candidates));
  setFlow(project.id, {
    outcome: { text: full ? SEARCH.partly(added) : SEARCH.found(added) },
    shown: { id: firstId },
  });
}
