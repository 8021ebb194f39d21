// Requests for clip proposals. They continue when the screen is closed, and the results wait for their project.
import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import {
  askCandidates,
  hasOrders,
  type RecommendAsk,
  sentencesIn,
  sessionWith,
  shownKeyOf,
  storedSession,
} from '#editing/proposals/asking/ask.ts';
import { avoidRangesOf } from '#editing/proposals/asking/avoid-ranges.ts';
import { isShown } from '#editing/proposals/asking/session-scenes.ts';
import { wishFocus } from '#editing/proposals/search/search.ts';
import { isTextSession } from '#editing/proposals/text-session.ts';
import { newId, type Project, type RecommendSession } from '#shared/project/project-types.ts';
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { answerRefusal, type Refusal } from '#ui/account/sheets.ts';
import { readChoices } from '#ui/editor/films/remembered-choices.ts';
import { withGraft } from '#ui/editor/lines/dict-graft.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { sermonFieldsOf } from '#ui/features/church-sermon/chosen-sermon.ts';
import { putAside } from '#ui/features/jobs/job-store.ts';
import { giveBack } from '#ui/kit/state/kept-answers.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { RUN } from '../ko-pick.ts';
import { saveSession } from '../pick.ts';
import { askOf, cutOffNote, offeredGenre } from './ask-choices.ts';
import { noteAsked } from './auto-ask.ts';
import { type FlowState, flowOf, setFlow } from './flow-store.ts';

/** Maps error reasons to the dialogs that may solve them. */
const SHEET_REASONS: Partial<Record<string, string>> = { 'signed-out': 'auth', terms: 'terms', age: 'age' };

/** The latest request for each project. Results of earlier ones are ignored. */
const wanted = new Map<string, object>();

const refusalText = (refused: string) => REFUSALS[refused] ?? reasonText(refused);

/** Explains why one of two requested lengths gave no result, if the user can do something about it. */
function partialNote(reason = ''): string {
  const refused = SHEET_REASONS[reason];
  const why = refused ? refusalText(refused) : reason === 'too-long' && RUN.tooLong;
  return [RUN.partial, why].filter(Boolean).join('. ');
}

const isOpen = (projectId: string) => editor.get().project.id === projectId;

/**
 * Adds a result to the open project. Returns the ids of its cards, and whether others lie behind them for lack of room.
 * `asked` is the project at the press, which may have got the same cards since. Without it, the result comes by itself.
 */
export function putArrival(arrival: unknown, asked?: Project): { added: string[]; hasLeft: boolean } | null {
  const { project } = editor.get();
  const before = storedSession(asked ?? project);
  const session = sessionWith(project, arrival);
  if (!session) return null;
  const { hookKind: kind } = readChoices();
  saveSession(!before && kind ? { ...session, hook: { kind } } : session);
  const added = session.candidates.flatMap(({ id }) =>
    before?.candidates.some((one) => one.id === id) ? [] : id,
  );
  return { added, hasLeft: (session.earlier?.length ?? 0) > (before?.earlier?.length ?? 0) };
}

async function deliver(
  before: Project,
  arrival: object,
  isMore: boolean,
  note: string | null,
): Promise<Partial<FlowState>> {
  const outcome = note ? { text: note } : null;
  if (!isOpen(before.id)) {
    const isKept = await putAside(before.id, 'recommend', arrival);
    return { view: 'cards', outcome: isKept ? outcome : { text: RUN.unkept, failed: true } };
  }
  const put = putArrival(arrival, before);
  if (!put) return { outcome: { text: RUN.failed, failed: true } };
  if (!isMore) return { view: 'cards', outcome };
  const { added, hasLeft } = put;
  const [id] = added;
  const text = id ? RUN.added(added.length) : RUN.noMore;
  return { outcome: { text: hasLeft ? `${text}. ${RUN.left}` : text }, shown: id ? { id } : null };
}

function failureOf(reason: string | undefined, { wish }: RecommendAsk): Partial<FlowState> {
  if (reason === 'cancelled' || reason === 'auto-not-first') return {};
  if (reason === 'empty') return { outcome: { text: wish ? RUN.noWish : RUN.noMore } };
  if (reason === 'too-long') return { outcome: { text: RUN.tooLong, failed: true } };
  if (reason === 'late') return { view: 'cards', areComing: true };
  const text = reason === 'space' || reason === 'network' ? reasonText(reason) : RUN.failed;
  return { view: 'cards', outcome: { text, failed: true } };
}

/** Runs one request at a time per project. `unbidden`: the request is automatic, so the user isn't asked to sign in. */
export async function runRecommend(
  shown: Project,
  ask: RecommendAsk,
  { unbidden = false } = {},
): Promise<void> {
  const { id, source } = shown;
  const isMore = ask.avoid !== undefined;
  if (flowOf(id).busy) return;
  const before = isOpen(id) ? editor.get().project : shown;
  const own = {};
  wanted.set(id, own);
  const isWanted = () => wanted.get(id) === own;
  setFlow(id, { busy: isMore ? 'more' : 'ask', startedAt: Date.now(), outcome: null, hasUnseen: false });
  noteAsked(source?.fingerprint);
  const [genre, sermonFields] = await Promise.all([offeredGenre(ask.genre), sermonFieldsOf(source)]);
  const came: RecommendAnswer[] = [];
  async function recommend(body: RecommendBody) {
    const answer = await qxDesktop!.shorts.recommend({
      ...body,
      ...sermonFields,
      session: shownKeyOf(project),
      ask: { ...ask, lengths: [body.targetLength] },
    });
    if (answer.ok) came.push(answer);
    return answer;
  }
  const project = await withGraft(shown, isMore ? 0 : undefined);

  /**
   * What was received before may come once more, in case that it was lost. If the project had all of it when the user
   * pressed, others are ordered. If one of two lengths is missing, only that one is.
   */
  async function askOnce() {
    const request = () => askCandidates(recommend, project, { ...ask, genre }, newId);
    const first = await request();
    const isThere = first.ok && !first.partial && hasOrders(before, first.arrival.session.orders);
    return isThere && isWanted() ? request() : first;
  }

  async function call(): Promise<Partial<FlowState>> {
    if (!isWanted()) return {};
    const answer = await askOnce();
    if (!isWanted()) {
      came.forEach(giveBack);
      return {};
    }
    // Each length is paid for by itself, so the same press gets this one again, with the other.
    if (answer.ok && answer.partial) await Promise.all(came.map(giveBack));
    if (answer.ok) {
      const notes = [answer.partial && partialNote(answer.partialReason), cutOffNote(project, ask)];
      const end = await deliver(before, answer.arrival, isMore, notes.filter(Boolean).join('. ') || null);
      // It couldn't be put aside for the closed project.
      if (end.outcome?.failed && !isOpen(id)) came.forEach(giveBack);
      return end;
    }
    const refused = SHEET_REASONS[answer.reason ?? ''];
    if (!refused) return failureOf(answer.reason, ask);
    const refusal: Refusal =
      unbidden || !isOpen(id) ? { next: 'stop', text: refusalText(refused) } : await answerRefusal(refused);
    return refusal.next === 'stop'
      ? { view: 'cards', outcome: { text: refusal.text, failed: true } }
      : call();
  }

  const end = await call();
  if (isWanted()) setFlow(id, { areComing: false, ...end, busy: null });
}

/** Asks for what the form shows. Whoever hasn't seen yet that its scenes have come is shown those. */
export async function askScenes(project: Project, ask: RecommendAsk): Promise<void> {
  const session = storedSession(project);
  if (session && flowOf(project.id).hasUnseen && isShown(session, ask))
    return setFlow(project.id, { view: 'cards', outcome: { text: RUN.known }, hasUnseen: false });
  await runRecommend(project, ask);
}

export function cancelRecommend(projectId: string, more: boolean): void {
  wanted.delete(projectId);
  setFlow(projectId, { busy: null });
  qxDesktop!.shorts.recommendCancel({ projectId, more }).catch(() => {});
}

/** Repeats the session's request with its first length, and excludes the scenes it already has. */
function furtherAsk(project: Project, session: RecommendSession): RecommendAsk {
  const ask = askOf(project, session);
  return { ...ask, lengths: ask.lengths.slice(0, 1), avoid: avoidRangesOf(session.candidates) };
}

export const askMoreCandidates = (project: Project, session: RecommendSession) =>
  runRecommend(project, furtherAsk(project, session));

/** Requests scenes that match the user's wish. They are added after the server's cards, or become the first ones. */
export async function askWish(
  project: Project,
  session: RecommendSession | null,
  text: string,
): Promise<void> {
  const instructions = text.trim();
  if (!instructions || !project.transcript || flowOf(project.id).busy) return;
  const isFurther = session !== null && !isTextSession(session);
  const first = flowOf(project.id).draft ?? askOf(project, null);
  const ask = isFurther ? furtherAsk(project, session) : { ...first, lengths: first.lengths.slice(0, 1) };
  const found = wishFocus(sentencesIn(project.transcript, ask.range), instructions, ask.avoid ?? []);
  if (!found.call) return setFlow(project.id, { outcome: { text: RUN.wishCovered } });
  if (!isFurther) setFlow(project.id, { draft: { ...ask, instructions } });
  await runRecommend(project, { ...ask, instructions, wish: { focus: found.focus } });
}
