import { hasTooManyPages, isEmptyInput, missingNeeds } from '#editing/scratch/asking/input.ts';
import {
  answerLines,
  cleanQuestions,
  type PlanQuestion,
  planRequest,
  type ScratchPlanRequest,
} from '#editing/scratch/asking/plan-request.ts';
import { planWithPicks } from '#editing/scratch/plan/picks.ts';
import type { PlanAnswer, PlanRequest } from '#scratch/channels/requests.ts';
import { plainWish } from '#server/orders/plain-wish.ts';
import { withReplaced } from '#shared/earlier.ts';
import { isChurch } from '#shared/edition.ts';
import { same } from '#shared/project/checks/fields.ts';
import { newId } from '#shared/project/project-types.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
import { hasJustCome, noteCome } from '#ui/kit/state/just-come.ts';
import { askForOthers, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { FAILURES, MESSAGES, SETTINGS } from '../ko-scratch.ts';
import { pageKept } from './kept-page.ts';
import {
  emptied,
  hasNoInput,
  isPreviewing,
  type LostPlan,
  materialFor,
  type PageState,
  page,
  questionKey,
  type Script,
  sayFailure,
  scratchBridge,
  thisDraft,
  wholeInput,
} from './page-state.ts';
import { callAsOwner, isOthersPage } from './page-users.ts';
import { backToEarlierFilm, forgetRun, hasFeels, runs, UNAVAILABLE } from './run-state.ts';
import { sceneModelOf } from './scene-model.ts';

const isSameWish = (one: unknown, other: unknown) => same(plainWish(one), plainWish(other));

/** The questions that were asked about this topic, with the user's answers. */
export const shownQuestions = (state: PageState): readonly PlanQuestion[] | null =>
  state.questions.find(({ key }) => isSameWish(key, questionKey(state)))?.cards ?? null;

function keepQuestions(key: string, cards: readonly PlanQuestion[]): void {
  const others = page.get().questions.filter((each) => each.key !== key);
  page.set({ questions: [...others, { key, cards }] });
}

export function pickAnswer(card: number, pick: number): void {
  const cards = shownQuestions(page.get())!;
  keepQuestions(questionKey(page.get()), cards.with(card, { ...cards[card]!, pick }));
}

export function whyNoPlan(state: PageState, isRunning: boolean): string | null {
  const input = wholeInput(state);
  const missing = missingNeeds(state.template, input);
  if (isRunning) return SETTINGS.running;
  if (state.reading > 0) return SETTINGS.reading;
  if (isPreviewing(state)) return SETTINGS.previewing;
  if (missing.length > 0) return SETTINGS.missing(missing);
  if (hasTooManyPages(input)) return SETTINGS.tooLarge;
  return isEmptyInput(input) ? SETTINGS.empty : null;
}

export const callPlan = (request: PlanRequest) =>
  callAsOwner(() =>
    scratchBridge()
      .plan(request)
      .catch(() => UNAVAILABLE),
  );

const canAsk = (state: PageState) => !state.asking && !whyNoPlan(state, runs.get().progress !== null);

/** What the user has emptied, or made a film of. */
const emptiedPages = ({ user }: PageState) =>
  emptied.get().pages.filter((each) => each.user === null || each.user === user);

/** Brings back the questions that were answered for the same topic, since the answers lead to its script. */
function showKnownQuestions(state: PageState): boolean {
  const questions = emptiedPages(state).flatMap((each) => each.questions);
  const known = shownQuestions(state) ? null : shownQuestions({ ...state, questions });
  if (known) keepQuestions(questionKey(state), known);
  return known !== null;
}

export async function askQuestions(): Promise<void> {
  const [state, isCurrent] = [page.get(), thisDraft()];
  if (!canAsk(state) || showKnownQuestions(state)) return;
  page.set({ asking: 'questions', message: null });
  const answer = await callPlan({
    ...planRequest(state.template.id, state.seconds, wholeInput(state)),
    ask: true,
  });
  if (!isCurrent()) return;
  page.set({ asking: null });
  if (!answer.ok) return sayFailure('settings', failureText(FAILURES.plan, answer.reason));
  const cards = cleanQuestions(answer.questions);
  keepQuestions(questionKey(state), cards);
  if (cards.length === 0) page.set({ message: { at: 'settings', text: MESSAGES.noQuestions } });
}

async function offeredMaterials() {
  const { features } = aiMake.get();
  const stock = await qxDesktop!.shorts.stock.status().catch(() => null);
  return {
    stockOn: Boolean(stock?.sources.length),
    videoModel: sceneModelOf(features),
    i2vModel: sceneModelOf(features, 'image'),
  };
}

type Offered = Awaited<ReturnType<typeof offeredMaterials>>;

/** Returns null for a script that can't be used. */
function scriptOf(
  { request, input }: Pick<Script, 'request' | 'input'>,
  answer: Extract<PlanAnswer, { ok: true }>,
  offered: Offered,
): Script | null {
  const { stockOn, videoModel, i2vModel } = offered;
  const context = {
    photosOn: true,
    clipsOn: !isChurch(),
    imageOn: true,
    stockOn,
    videoOn: !!videoModel,
    i2vOn: !!i2vModel,
  };
  const planned = planWithPicks(answer.plan, request, context, answer.planId, input.photos);
  return planned && { planned, request, input, settings: { flow: newId(), ...offered }, at: Date.now() };
}

/** What a press would ask for now. */
const wantedPlan = (state: PageState) =>
  planRequest(
    state.template.id,
    state.seconds,
    wholeInput(state),
    undefined,
    answerLines(shownQuestions(state) ?? []),
  );

/** Whether the material has changed since the shown script was written for it. */
export function isOutdated(state: PageState): boolean {
  const written = state.script?.request;
  if (!written || hasNoInput(state)) return false;
  const { template, input } = wantedPlan(state);
  return template !== written.template || !same(input, written.input);
}

function showScript(script: Script): void {
  const { script: replaced, earlierScripts } = page.get();
  if (hasFeels(runs.get())) runs.set({ paused: null, shownBefore: null });
  else {
    forgetRun();
    // Only a film's result leads to the earlier ones, whose other versions are paid for. One that is being made soon does.
    if (!runs.get().progress) backToEarlierFilm();
  }
  page.set({
    flow: null,
    script: script.isLeft ? { ...script, isLeft: undefined } : script,
    earlierScripts: withReplaced(earlierScripts, replaced),
    message: null,
  });
}

/** Whoever presses again after the next start has this script, and wants another one. */
async function noteKept(answer: unknown): Promise<void> {
  if (await pageKept()) noteSaved(answer);
}

const withoutPlan = (request: PlanRequest) =>
  page.get().lostPlans.filter((lost) => !same(lost.request, request));

/**
 * Returns whether the server may hold this script no more, or another user's page is shown. `kept` is the script that the
 * page has brought from the last run.
 */
async function fetchPlan(lost: LostPlan, kept?: Script | null): Promise<boolean> {
  const isLost = () => page.get().lostPlans.some(({ request }) => same(request, lost.request));
  if (!isLost()) return true;
  if (isOthersPage() || page.get().asking) return false;
  const answer = await askForOthers(() =>
    scratchBridge()
      .plan({ ...lost.request, onlyOpen: true })
      .catch(() => UNAVAILABLE),
  );
  if (!answer.ok && answer.reason !== 'gone') return false;
  const fetched = answer.ok ? scriptOf(lost, answer, await offeredMaterials()) : null;
  if (!isLost()) return true;
  if (fetched) noteCome(JSON.stringify(lost.request));
  const { script, earlierScripts, message } = page.get();
  const others = withoutPlan(lost.request);
  const isStale = !hasNoInput(page.get()) && !same(wantedPlan(page.get()), lost.request);
  const isAsBefore = script === kept && !isPreviewing(page.get()) && !runs.get().progress;
  if (script && fetched && !isStale && isAsBefore) {
    // The kept one was written for other material than the page shows, and nothing tells that any more.
    page.set({ lostPlans: others });
    showScript(fetched);
    void noteKept(answer);
    return true;
  }
  // The user may be working with the present script, so this one lies behind it until he asks for it.
  const isToldLost = message?.at === 'settings' && message.failed;
  page.set({
    lostPlans: script && fetched ? [...others, { ...lost, arrivedAt: fetched.at }] : others,
    earlierScripts: withReplaced(earlierScripts, script && fetched),
    ...(fetched && isToldLost && { message: { at: 'settings', text: MESSAGES.latePlan } }),
    ...(!script &&
      fetched && {
        script: fetched,
        // It doesn't belong to the film that is being made from the earlier one.
        flow: null,
        message: message?.at === 'settings' ? null : message,
        ...materialFor(fetched),
      }),
  });
  void noteKept(answer);
  return true;
}

/** Fetches the scripts whose answers were lost. `kept` is the script that the page has brought from the last run. */
export function fetchLostPlans(kept?: Script | null): void {
  for (const lost of page.get().lostPlans)
    if (!lost.arrivedAt) void repeatLater(JSON.stringify(lost.request), () => fetchPlan(lost, kept));
}

/** Shows a script that was ordered before, and has arrived since. Returns whether there was one. */
function showArrived(request: PlanRequest): boolean {
  const { lostPlans, earlierScripts } = page.get();
  const lost = lostPlans.find((each) => each.arrivedAt && same(each.request, request));
  const arrived = earlierScripts.find(({ at }) => at === lost?.arrivedAt);
  if (!arrived) return false;
  page.set({
    lostPlans: lostPlans.filter((each) => each !== lost),
    earlierScripts: earlierScripts.filter((each) => each !== arrived),
  });
  showScript(arrived);
  return true;
}

/**
 * Brings back what was written for the same wish, after its film was made or the page was emptied. Returns whether there was
 * such a script.
 */
function showKnown(state: PageState, request: ScratchPlanRequest): boolean {
  const isAsked = (script: Script | null) => isSameWish(script?.request, request);
  // Whoever sees it and presses again wants another one.
  if (isAsked(state.script)) return false;
  const left = emptiedPages(state).flatMap(({ script }) => script ?? []);
  // Behind the scripts of films and those that he has left lie others, which he may have rejected.
  const rankOf = (script: Script) => (script.isMade ? 2 : Number(script.isLeft || left.includes(script)));
  const scripts = [...state.earlierScripts, ...left].filter(isAsked);
  const known = scripts.toSorted((one, other) => rankOf(one) - rankOf(other)).at(-1);
  if (!known) return false;
  // Those of emptied pages are within reach here, too.
  const others = new Set([...state.earlierScripts, ...scripts]);
  others.delete(known);
  page.set({ earlierScripts: [...others] });
  showScript(known);
  page.set({ message: { at: 'settings', text: MESSAGES.knownPlan } });
  return true;
}

export async function askPlan(): Promise<void> {
  const [state, isCurrent] = [page.get(), thisDraft()];
  if (!canAsk(state)) return;
  const input = wholeInput(state);
  const request = wantedPlan(state);
  const hasCome = same(state.script?.request, request) && hasJustCome(JSON.stringify(request));
  if (showArrived(request) || hasCome || showKnown(state, request)) return;
  page.set({
    seconds: request.seconds,
    asking: 'plan',
    message: { at: 'settings', text: MESSAGES.planning },
    // Counts as lost until it is here. The next start then fetches it after a power cut, whatever the user changes.
    lostPlans: [...withoutPlan(request), { request, input }],
  });
  const answer = await askForOthers(() => callPlan(request));
  const offered = await offeredMaterials();
  if (!isCurrent()) return;
  page.set({ asking: null });
  if (!answer.ok) {
    fetchLostPlans();
    return sayFailure('settings', failureText(FAILURES.plan, answer.reason));
  }
  const script = scriptOf({ request, input }, answer, offered);
  if (script) showScript(script);
  else sayFailure('settings', MESSAGES.unusablePlan);
  page.set({ lostPlans: withoutPlan(request) });
  void noteKept(answer);
  fetchLostPlans();
}
