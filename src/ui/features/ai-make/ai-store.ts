// What the server's AI can make, and its latest results. The store outlives the tab and the
// screen that show it.
import type { AiComment } from '#ai/create/pick-job.ts';
import type { AiFeaturesAnswer } from '#ai/create/requests.ts';
import type { AiMadeRows } from '#shared/ai-kinds.ts';
import { COMMENT_TONES } from '#shared/copy-types.ts';
import { withLatest } from '#shared/earlier.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { type AiDraft, FIRST_DRAFT, offeredKinds } from './ai-request.ts';

export interface AiResult {
  kind: string;
  option: string;
  /** Empty for a job that was resumed. `latestResults` knows its words. */
  prompt: string;
  path: string;
}

export interface AiComments {
  comments: readonly AiComment[];
  /** What earlier presses have brought. It is paid for as well. */
  earlier?: readonly AiComment[];
  isUsed: boolean;
}

/** What each user has made since the application started, by e-mail address. Nobody else sees it. */
const madeBy = new Map<
  string,
  { results: readonly AiResult[]; comments: Readonly<Record<string, AiComments>> }
>();
let shownUser = '';

/** An e-mail address doesn't belong in the page's open storage. */
const commentsKey = (user: string) => `ai-comments-${fnv1aKey(user)}`;

const OFFERED_KEY = 'qx-ai-offered';
const PROMPT_KEY = 'ai-prompt';
const CHOICES_KEY = 'ai-choices';
const keptChoices = asRecord(readKept(CHOICES_KEY));
const offersNothing = (features: AiFeaturesAnswer | null) => !features || offeredKinds(features).length === 0;

export const aiMake = createStore({
  features: null as AiFeaturesAnswer | null,
  /**
   * Stays true, so that the tab doesn't disappear when the server is briefly unreachable. It starts with the last
   * session's value, because a tab that appears later would move the others.
   */
  wasOffered: readKept(OFFERED_KEY) === true,
  /**
   * What was typed and chosen outlives the application. The same words with another length or format would be paid for
   * again.
   */
  draft: {
    ...FIRST_DRAFT,
    ...keptChoices,
    prompt: String(readKept(PROMPT_KEY) ?? ''),
    tone: isMemberOf(COMMENT_TONES, keptChoices?.tone) ? keptChoices.tone : FIRST_DRAFT.tone,
  } as AiDraft,
  run: null as { jobId?: string; status?: 'queued' | 'running' } | null,
  outcome: null as Outcome | null,
  /** The newest result comes first. */
  results: [] as readonly AiResult[],
  /** The comments for each clip, by its id. */
  comments: readAnswers<AiComments>(commentsKey('')) as Readonly<Record<string, AiComments>>,
});

/** Whether a result of this user may be shown. Somebody who signs in for a request is still the same person. */
export const isSeenBy = (user: string) => user === '' || user === shownUser;
export const userNow = () => shownUser;

/** Shows what this user has made, and keeps what the previous one has. */
export function showMadeBy(user: string): void {
  if (user === shownUser) return;
  const { results, comments, features } = aiMake.get();
  madeBy.set(shownUser, { results, comments });
  shownUser = user;
  const kept = { results: [], comments: readAnswers<AiComments>(commentsKey(user)) };
  const shown = madeBy.get(user) ?? kept;
  aiMake.set({ ...shown, features: features && { ...features, made: {} }, outcome: null });
}

/** This long, results of an earlier run stay in the list, in milliseconds. The user may not have seen them. */
const LISTED_MS = 24 * 60 * 60_000;

/** Returns what this user has made since the application started, and lately before that. The newest comes first. */
export function latestResults(results: readonly AiResult[], made: AiMadeRows): Omit<AiResult, 'option'>[] {
  const earlier = Object.entries(made).flatMap(([path, { kind, at, order }]) =>
    order && Date.now() - Date.parse(at) < LISTED_MS && !results.some((result) => result.path === path)
      ? { kind, prompt: order.prompt, path }
      : [],
  );
  const named = results.map((result) => ({
    ...result,
    prompt: result.prompt || (made[result.path]?.order?.prompt ?? ''),
  }));
  return [...named, ...earlier.reverse()];
}

export function editDraft(change: Partial<AiDraft>): void {
  const draft = { ...aiMake.get().draft, ...change };
  aiMake.set({ draft });
  const { prompt, ...choices } = draft;
  writeKept(PROMPT_KEY, prompt);
  writeKept(CHOICES_KEY, choices);
}

export function changeComments(clipId: string, made: AiComments): void {
  aiMake.set({ comments: { ...aiMake.get().comments, [clipId]: made } });
  keepAnswer(commentsKey(shownUser), clipId, made);
}

/** The comments of earlier presses stay below the new ones. */
export function addComments(clipId: string, comments: readonly AiComment[]): void {
  const { comments: last = [], earlier = [] } = aiMake.get().comments[clipId] ?? {};
  const all = withLatest(comments, [...last, ...earlier]);
  changeComments(clipId, { comments, earlier: all.slice(comments.length), isUsed: false });
}

export async function readAiFeatures(): Promise<AiFeaturesAnswer | null> {
  const features = (await globalThis.qxDesktop?.shorts.ai.features().catch(() => null)) ?? null;
  if (!features) return null;
  const isOffered = !offersNothing(features);
  aiMake.set({ features, ...(isOffered && { wasOffered: true }) });
  writeKept(OFFERED_KEY, isOffered);
  return features;
}

/** Asks the server again for its AI features, because it may have been unreachable before. */
export function askAgain(): void {
  if (offersNothing(aiMake.get().features)) void readAiFeatures();
}
