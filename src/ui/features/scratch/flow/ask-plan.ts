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
import { withReplaced } from '#shared/earlier.ts';
import { isChurch } from '#shared/edition.ts';
import { same } from '#shared/project/checks/fields.ts';
import { newId } from '#shared/project/project-types.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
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
  type Script,
  sayFailure,
  scratchBridge,
  thisDraft,
  wholeInput,
} from './page-state.ts';
import { callAsOwner, isOthersPage } from './page-users.ts';
import { backToEarlierFilm, forgetRun, hasFeels, runs, UNAVAILABLE } from './run-state.ts';
import { sceneModelOf } from './scene-model.ts';

const requestOf = (state: PageState, answered: readonly PlanQuestion[] = []) =>
  planRequest(state.template.id, state.seconds, wholeInput(state), answerLines(answered));

type Topic = PageState['questions'][number]['topic'];
/** What a script is about. */
const topicOf = ({ template, input }: ScratchPlanRequest): Topic => ({ template, input });

/** Questions are about the text. Another photo or price beside it leaves the answers as they are. */
const isSameText = ({ template, input }: Topic, other: Topic) =>
  template === other.template &&
  (['text', 'link', 'doc'] as const).every((key) => same(input[key], other.input[key]));

/** The questions that were asked about the present text, with the user's answers. */
export function shownQuestions(state: PageState): readonly PlanQuestion[] | null {
  const now = topicOf(requestOf(state));
  return state.questions.find(({ topic }) => isSameText(topic, now))?.cards ?? null;
}

/** What a press would ask for now. */
const wantedPlan = (state: PageState) => requestOf(state, shownQuestions(state) ?? []);

function keepQuestions(state: PageState, cards: readonly PlanQuestion[]): void {
  const topic = topicOf(requestOf(state));
  const others = page.get().questions.filter((each) => !isSameText(each.topic, topic));
  page.set({ questions: [...others, { topic, cards }] });
}

export function pickAnswer(card: number, pick: number): void {
  const cards = shownQuestions(page.get())!;
  keepQuestions(page.get(), cards.with(card, { ...cards[card]!, pick }));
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

/** Brings back the questions that were answered for the same material, since the answers lead to its script. */
function showKnownQuestions(state: PageState): boolean {
  if (shownQuestions(state)) return false;
  const now = topicOf(requestOf(state));
  const asked = emptiedPages(state).flatMap(({ questions }) => questions);
  const known = asked.find(({ topic }) => same(topic, now));
  if (known) keepQuestions(state, known.cards);
  return known !== undefined;
}

export async function askQuestions(): Promise<void> {
  const [state, isCurrent] = [page.get(), thisDraft()];
  if (!canAsk(state) || showKnownQuestions(state)) return;
  page.set({ asking: 'questions', message: null });
  const answer = await callPlan({ ...requestOf(state), ask: true });
  if (!isCurrent()) return;
  page.set({ asking: null });
  if (!answer.ok) return sayFailure('settings', failureText(FAILURES.plan, answer.reason));
  const cards = cleanQuestions(answer.questions);
  keepQuestions(state, cards);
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

/** Whether the user has changed the material since the shown script was written. */
export const isOutdated = (state: PageState): boolean =>
  state.script !== null &&
  !hasNoInput(state) &&
  !same(topicOf(state.script.request), topicOf(requestOf(state)));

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

/** Leaves the shown script alone, which the user has worked on since this one was ordered. */
const putBehind = (script: Script) =>
  page.set({
    earlierScripts: withReplaced(page.get().earlierScripts, script),
    message: { at: 'settings', text: MESSAGES.latePlan },
  });

/** Whoever presses again after the next start has this script, and wants another one. */
async function noteKept(answer: unknown): Promise<void> {
  if (await pageKept()) noteSaved(answer);
}

const withoutPlan = (request: PlanRequest) =>
  page.get().lostPlans.filter((lost) => !same(lost.request, request));

/** Returns whether the server may hold this script no more, or another user's page is shown. */
async function fetchPlan(lost: LostPlan): Promise<boolean> {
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
  const state = page.get();
  const { script, message } = state;
  page.set({ lostPlans: withoutPlan(lost.request) });
  if (!fetched) page.set({ message: message ?? { at: 'settings', text: MESSAGES.lostPlan } });
  if (!fetched) return true;
  const isAsOrdered =
    same(script?.planned, lost.shown) &&
    same(wantedPlan(state), lost.request) &&
    !isPreviewing(state) &&
    !runs.get().progress;
  if (script && !isAsOrdered) putBehind(fetched);
  else
    page.set({
      script: fetched,
      earlierScripts: withReplaced(state.earlierScripts, script),
      // It doesn't belong to the film that is being made from the earlier one.
      flow: null,
      message: message?.at === 'input' ? message : null,
      ...materialFor(fetched),
    });
  void noteKept(answer);
  return true;
}

/** Fetches the scripts whose answers were lost. */
export function fetchLostPlans(): void {
  for (const lost of page.get().lostPlans)
    void repeatLater(JSON.stringify(lost.request), () => fetchPlan(lost));
}

/**
 * Brings back what was written for the same wish, after its film was made or the page was emptied. Returns whether there was
 * such a script.
 */
function showKnown(state: PageState, request: ScratchPlanRequest): boolean {
  const isAsked = (script: Script | null) => same(script?.request, request);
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
  if (showKnown(state, request)) return;
  page.set({
    seconds: request.seconds,
    asking: 'plan',
    message: { at: 'settings', text: MESSAGES.planning },
    // Counts as lost until it is here. The next start then fetches it after a power cut, whatever the user changes.
    lostPlans: [...withoutPlan(request), { request, input, shown: state.script?.planned }],
  });
  const answer = await askForOthers(() => callPlan(request));
  const offered = await offeredMaterials();
  if (!isCurrent()) return;
  page.set({ asking: null });
  if (!answer.ok) {
    fetchLostPlans();
    if (answer.reason === 'late') return page.set({ message: null });
    return sayFailure('settings', failureText(FAILURES.plan, answer.reason));
  }
  const script = scriptOf({ request, input }, answer, offered);
  const { script: shown } = page.get();
  if (!script) sayFailure('settings', MESSAGES.unusablePlan);
  else if (!shown || same(shown.planned, state.script?.planned)) showScript(script);
  else putBehind(script);
  page.set({ lostPlans: withoutPlan(request) });
  void noteKept(answer);
  fetchLostPlans();
}
