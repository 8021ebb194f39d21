// The scenes that a session shows. Those that a further request replaces lie behind them, because they are paid for, and
// the user may have liked one of them.
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import { MAX_RECOMMEND_CANDIDATES, MAX_RECOMMEND_LENGTHS } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate, RecommendSession, SceneSet } from '#shared/project/project-types.ts';
import { isTextSession } from '../text-session.ts';
import { freeId, mergeMoreCandidates } from './candidate-sets.ts';

/** At least this many new proposals get a place, however many old ones the user has kept. */
const MIN_NEW_CANDIDATES = 5;

/** Replaces the candidates of a session and forgets what it stored about removed ones. */
export function withCandidates(
  session: RecommendSession,
  candidates: RecommendCandidate[],
): RecommendSession {
  const isThere = (id: string) => candidates.some((candidate) => candidate.id === id);
  const kept = (byId: Record<string, string> = {}) =>
    Object.fromEntries(Object.entries(byId).filter(([id]) => isThere(id)));
  const { view, bgm } = session;
  return {
    ...session,
    candidates,
    clipIds: kept(session.clipIds),
    ...(view && { view: { ...view, picked: view.picked.filter(isThere) } }),
    ...(bgm && { bgm: { ...bgm, picks: kept(bgm.picks) } }),
  };
}

/** Whether the user has made a clip from this candidate or selected it for one. */
export const isNeeded = ({ clipIds, view }: RecommendSession, id: string): boolean =>
  Object.hasOwn(clipIds, id) || (view?.picked.includes(id) ?? false);

/** Returns null for no scenes, and for those that the application found itself, which cost nothing. */
function setOf(session: RecommendSession, candidates: RecommendCandidate[]): SceneSet | null {
  const { genre, length, lengths, instructions, range } = session;
  const isPaid = candidates.length > 0 && !isTextSession(session);
  return isPaid ? { candidates, genre, length, lengths, instructions, range } : null;
}

/**
 * Shows other scenes. Those that the user made or picked stay as far as there is room, and so do the settings for new
 * clips. `behind` returns the earlier sets together with the one that is replaced.
 */
function showInstead(
  before: RecommendSession,
  next: Partial<RecommendSession> & SceneSet,
  behind: (replaced: SceneSet | null) => Earlier<SceneSet>,
): RecommendSession {
  const staying = before.candidates.filter(({ id }) => isNeeded(before, id));
  const ids = new Set(before.candidates.map(({ id }) => id));
  // The same request may bring a scene once more.
  const isIn = (scenes: readonly RecommendCandidate[]) => (one: RecommendCandidate) =>
    scenes.some((other) => same(one, { ...other, id: one.id }));
  const coming = next.candidates
    .filter((one) => !isIn(staying)(one))
    .map((one) => ({ ...one, id: freeId(one.id, ids) }));
  const room = Math.max(MAX_RECOMMEND_CANDIDATES - staying.length, MIN_NEW_CANDIDATES);
  const candidates = [...coming.slice(0, room), ...staying].slice(0, MAX_RECOMMEND_CANDIDATES);
  const isLeft = (one: RecommendCandidate) => !isIn(candidates)(one);
  const { lengths: _, ...choices } = before;
  const shown: RecommendSession = {
    ...choices,
    ...next,
    clipIds: before.clipIds,
    look: before.look,
    ...(before.view && { view: { ...before.view, length: 'all' } }),
  };
  const replaced = setOf(before, before.candidates.filter(isLeft));
  const earlier = withReplaced(behind(replaced), setOf(shown, coming.filter(isLeft)))
    .map((set) => ({ ...set, candidates: set.candidates.filter(isLeft) }))
    .filter((set) => set.candidates.length > 0);
  return withCandidates({ ...shown, earlier }, candidates);
}

/** Shows the scenes of a new request. */
export const withFresh = (before: RecommendSession, fresh: RecommendSession): RecommendSession =>
  showInstead(before, fresh, (replaced) => withReplaced(before.earlier ?? [], replaced));

/** Adds further scenes to those that are shown. */
export function withMore(before: RecommendSession, more: readonly RecommendCandidate[]): RecommendSession {
  const { candidates, left } = mergeMoreCandidates(before.candidates, more, (id) => isNeeded(before, id));
  const earlier = withReplaced(before.earlier ?? [], setOf(before, left));
  return withCandidates({ ...before, earlier }, candidates);
}

/** Shows the scenes again that were replaced last. Those that are shown now come round after all others. */
export function withEarlier(session: RecommendSession): RecommendSession {
  const { earlier = [] } = session;
  const latest = earlier.at(-1);
  return latest ? showInstead(session, latest, (replaced) => takeBack(earlier, replaced).earlier) : session;
}

const lengthsOf = ({ length, lengths }: SceneSet): readonly string[] => lengths ?? (length ? [length] : []);

/** What the user asks for in the form. */
type Asked = Pick<SceneSet, 'genre' | 'range'> & { lengths: readonly string[]; instructions: string };
const isAbout = ({ genre, instructions = '', range }: SceneSet, asked: Omit<Asked, 'lengths'>) =>
  same([genre, instructions, range], [asked.genre, asked.instructions.trim(), asked.range]);

/** Whether the shown scenes are those that the user asks for. */
export const isShown = (session: RecommendSession, asked: Asked): boolean =>
  !isTextSession(session) &&
  isAbout(session, asked) &&
  same(lengthsOf(session).toSorted(), asked.lengths.toSorted());

/**
 * Adds scenes that come without another press, after an answer was lost. Further ones of the same wish come behind those
 * that are shown, also the other length of two. Whatever else the user looks at stays as it is, and they wait behind it.
 */
export function withLate(before: RecommendSession, late: RecommendSession): RecommendSession {
  const { genre, instructions = '', range } = late;
  const lengths = [...new Set([...lengthsOf(before), ...lengthsOf(late)])];
  if (!isAbout(before, { genre, instructions, range }) || lengths.length > MAX_RECOMMEND_LENGTHS)
    return { ...before, earlier: withReplaced(before.earlier ?? [], setOf(late, late.candidates)) };
  return { ...withMore(before, late.candidates), ...(lengths.length > 1 && { lengths }) };
}
