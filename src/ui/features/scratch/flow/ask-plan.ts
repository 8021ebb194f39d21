import { isAlike } from '#editing/proposals/hook-lines.ts';
import {
  hasTooManyPages,
  isEmptyInput,
  isUsed,
  missingNeeds,
  type ScratchPhoto,
} from '#editing/scratch/asking/input.ts';
import {
  answerLines,
  cleanQuestions,
  type PlanQuestion,
  planRequest,
  type ScratchPlanRequest,
} from '#editing/scratch/asking/plan-request.ts';
import { templateOf } from '#editing/scratch/ko-templates.ts';
import { correctedPrices, saysOnlyPricesOf, withPrices } from '#editing/scratch/plan/follow-prices.ts';
import { planWithPicks } from '#editing/scratch/plan/picks.ts';
import { isSameThing } from '#editing/scratch/plan/same-thing.ts';
import type { PlanAnswer, PlanRequest } from '#scratch/channels/requests.ts';
import { withReplaced } from '#shared/earlier.ts';
import { isChurch } from '#shared/edition.ts';
import { plainText } from '#shared/letters.ts';
import { same } from '#shared/project/checks/fields.ts';
import { newId } from '#shared/project/project-types.ts';
import { numbersIn, withoutNumbers } from '#shared/scratch/prices.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
import { hasJustCome, noteCome } from '#ui/kit/state/just-come.ts';
import { askForOthers, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { FAILURES, MESSAGES, SETTINGS } from '../ko-scratch.ts';
import { pageKept } from './kept-page.ts';
import {
  emptied,
  emptyPage,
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

/**
 * The questions about the topic. They are paid for, and so are the user's answers a piece of work, so both stay while he
 * corrects the topic or adds to it, unless they name a number that is gone. `isForThis`: other ones can't be asked yet.
 */
export function shownQuestions(
  state: PageState,
): { cards: readonly PlanQuestion[]; isForThis: boolean } | null {
  const now = questionKey(state);
  const own = state.questions.find(({ key }) => key === now);
  if (own) return { cards: own.cards, isForThis: true };
  const topicOf = (key: string) => plainText(withoutNumbers(key.slice(state.template.id.length)));
  const earlier = state.questions.findLast(({ key, cards }) => {
    const gone = numbersIn(key).filter((number) => !numbersIn(now).includes(number));
    const said = numbersIn(JSON.stringify(cards));
    const isSameTemplate = key.startsWith(`${state.template.id} `);
    return isSameTemplate && isAlike(topicOf(key), topicOf(now)) && !gone.some((each) => said.includes(each));
  });
  return earlier ? { cards: earlier.cards, isForThis: topicOf(earlier.key) === topicOf(now) } : null;
}

function keepQuestions(key: string, cards: readonly PlanQuestion[]): void {
  const others = page.get().questions.filter((each) => each.key !== key);
  page.set({ questions: [...others, { key, cards }] });
}

export function pickAnswer(card: number, pick: number): void {
  const { cards } = shownQuestions(page.get())!;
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
  if (known?.isForThis) keepQuestions(questionKey(state), known.cards);
  return known?.isForThis === true;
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
    answerLines(shownQuestions(state)?.cards ?? []),
  );

/** The scenes name their photos by number, and dropping these the other way round means nothing. */
function withPhotosAsIn({ input: { photos: known } }: Script, state: PageState): PageState {
  const placeOf = ({ base64 }: ScratchPhoto) => {
    const place = known.findIndex((photo) => photo.base64 === base64);
    return place < 0 ? known.length : place;
  };
  const photos = state.input.photos.toSorted((one, other) => placeOf(one) - placeOf(other));
  return { ...state, input: { ...state.input, photos } };
}

/** Returns the script for the present material. Null if more than its prices would have to change. */
function scriptFor(given: PageState, script: Script): Script | null {
  const state = withPhotosAsIn(script, given);
  const { template, input } = wantedPlan(state);
  const corrected = template === script.request.template && correctedPrices(script.request.input, input);
  if (!corrected) return null;
  const planned = withPrices(script.planned, corrected);
  // A price that the user has typed into a line himself follows no correction, and may be the old one.
  if (corrected.size > 0 && !saysOnlyPricesOf(input, planned)) return null;
  return { ...script, planned, request: { ...script.request, input }, input: wholeInput(state) };
}

/** Whether the shown script lacks what the user has changed in its material. It may never have said a corrected price. */
export function isOutdated(state: PageState): boolean {
  const { script } = state;
  return script !== null && !hasNoInput(state) && scriptFor(state, script)?.planned !== script.planned;
}

/** Returns the shown script with the prices that the user has corrected in its material, if that is all it lacks. */
export const repricedScript = (state: PageState): Script | null =>
  state.script && isOutdated(state) ? scriptFor(state, state.script) : null;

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

/** Where the user has entered other photos in place of the script's, its scenes show these. */
function withNewPhotos(script: Script, { input }: PageState): Script {
  const { photos } = script.input;
  const lacks = (list: readonly ScratchPhoto[]) => (photo: ScratchPhoto) =>
    isUsed(photo) && list.every(({ base64 }) => base64 !== photo.base64);
  const [gone, added] = [photos.filter(lacks(input.photos)), input.photos.filter(lacks(photos))];
  if (gone.length === 0 || added.length === 0) return script;
  const inPlaceOf = new Map(gone.map(({ base64 }, at) => [base64, added[at]]));
  const { request } = script;
  const requested = request.input.photos?.map((photo) => ({
    ...photo,
    base64: (inPlaceOf.get(photo.base64) ?? photo).base64,
  }));
  return {
    ...script,
    input: { ...script.input, photos: photos.map((photo) => inPlaceOf.get(photo.base64) ?? photo) },
    request: { ...request, input: { ...request.input, photos: requested } },
  };
}

/**
 * Brings back what was written for the same material, after its film was made or the page was emptied. Whoever enters a
 * product again to correct something would pay for another film. Returns whether there was such a script.
 */
function showKnown(state: PageState, request: ScratchPlanRequest): boolean {
  const shown = state.script?.request;
  // Whoever sees it and presses again wants another one.
  if (same(shown, request)) return false;
  const isCorrected = shown !== undefined && isSameThing(shown.input, request.input);
  // After a film, the settings go back to the first ones by themselves, and nobody has answered questions yet.
  const first = emptyPage();
  const settingsOf = ({ template, language, seconds, brief }: ScratchPlanRequest) => [
    language,
    request.template !== first.template.id && template,
    request.seconds !== first.seconds && seconds,
    request.brief && brief,
  ];
  const left = [...emptiedPages(state), state].flatMap(({ script }) => script ?? []);
  // Behind the scripts of films and those that he has left lie others, which he may have rejected.
  const rankOf = (script: Script) => (script.isMade ? 2 : Number(script.isLeft || left.includes(script)));
  const scripts = [...state.earlierScripts, ...left]
    .toSorted((one, other) => rankOf(one) - rankOf(other))
    .filter(({ request: own }) =>
      // A corrected wish needs another script, unless the user takes his correction back.
      isCorrected ? same(own, request) : same(settingsOf(own), settingsOf(request)),
    );
  const withSettings = ({ request: { template, seconds } }: Script): PageState => ({
    ...state,
    template: templateOf(template) ?? state.template,
    seconds,
  });
  const exact = scripts.findLast((each) => scriptFor(withSettings(each), each));
  const known = exact ?? scripts.findLast((each) => isSameThing(each.request.input, request.input));
  if (!known) return false;
  const { template, seconds } = withSettings(known);
  // Those of emptied pages are within reach here, too.
  const alike = scripts.filter((each) => isSameThing(each.request.input, request.input));
  const others = new Set([...state.earlierScripts, ...alike]);
  others.delete(known);
  page.set({ earlierScripts: [...others] });
  showScript((exact && scriptFor(withSettings(exact), exact)) ?? withNewPhotos(known, state));
  const text = exact ? MESSAGES.knownPlan : MESSAGES.alikePlan;
  page.set({ ...materialFor(known), template, seconds, message: { at: 'settings', text } });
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
