import { BASE_FEEL } from '#editing/scratch/run/feels.ts';
import { takeBack } from '#shared/earlier.ts';
import { newId } from '#shared/project/project-types.ts';
import type { RunAnswer, RunProgress } from '#shared/scratch/run.ts';
import { auth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { projectList } from '#ui/features/home/home-store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { FAILURES, RESULT } from '../ko-scratch.ts';
import { tellMade } from '../made-news.ts';
import { showAsFilmed } from './as-filmed.ts';
import { restorePage } from './kept-page.ts';
import { type BuiltAnswer, lacksOf, openMadeRun } from './made-run.ts';
import {
  emptyWithUndo,
  isAwaiting,
  isPreviewing,
  page,
  preparedRun,
  putMadeScriptAside,
  putScriptAside,
  sayFailure,
  scratchBridge,
  withVoice,
} from './page-state.ts';
import { callAsOwner, isOthersPage } from './page-users.ts';
import {
  forgetRun,
  isSameFilm,
  type Made,
  type RunState,
  type RunView,
  runs,
  type Take,
  UNAVAILABLE,
  unfinishedFlow,
} from './run-state.ts';
import { withOrdersAhead } from './scene-previews.ts';

/** Reasons after which the core can't resume a run. */
const DEAD_ENDS = ['broken', 'notfound'];

export const canResume = (reason: string) => !DEAD_ENDS.includes(reason);

function takeProgress({ flow, done, all, percent, board, waiting }: RunProgress): void {
  const { progress: before } = runs.get();
  if (before?.flow !== flow) return;
  const counts = { done: done ?? before.done, all: all ?? before.all, percent: percent ?? before.percent };
  const told = { board: board ?? before.board, waiting: waiting === undefined ? before.waiting : waiting };
  runs.set({ progress: { ...before, ...counts, ...told } });
}

const openProject = (projectId: string) => go({ screen: 'editor', projectId });

/** The editor opens by itself only if the film is `awaited`: the user has done nothing else since he pressed for it. */
function finish(
  result: BuiltAnswer,
  projectId: string,
  view: RunView,
  { take, isAwaited }: { take?: Take; isAwaited: boolean },
): void {
  const pictures = view.board?.cards.map(({ image }) => image) ?? [];
  const [{ title }, lacks] = [result.plan, lacksOf(result, projectId)];
  const isFirst = take?.feel === BASE_FEEL.id;
  const known = isFirst ? { ...take, first: { ...take.first, projectId, pictures } } : take;
  const made = { flow: view.flow, projectId, title, pictures, lacks, take: known };
  const earlierFilms = runs.get().earlierFilms.filter((film) => !isSameFilm(film, made));
  runs.set({ progress: null, made, earlierFilms });
  // A used input would only be in the way of the next video. What is being read is for that one.
  const { flow, lostPlans } = page.get();
  // No film was made from the other scripts.
  if (flow === view.flow && !isAwaiting(page.get())) emptyWithUndo({ lostPlans });
  putMadeScriptAside(view.flow);
  const isWaiting = isAwaited && placeNow().screen === 'scratch';
  if (lacks || !isWaiting) tellMade(projectId, title, lacks);
  if (isWaiting) openProject(projectId);
  else void projectList.refresh();
}

interface Start {
  flow: string;
  title?: string;
  take?: Take;
  /** The progress shown before a pause. */
  before?: RunView;
  /** The core already knows the run. */
  isResume?: boolean;
}

export async function startRun(
  { flow, title = '', take, before, isResume = false }: Start,
  call: () => Promise<RunAnswer>,
) {
  if (runs.get().progress) return;
  const { board = null, done = 0, all = 0 } = before ?? {};
  const { made, feels, earlierFilms } = runs.get();
  forgetRun();
  page.set({ message: null });
  runs.set({ progress: { flow, title, board, done, all, percent: null, startedAt: Date.now() } });
  const stopFollowing = scratchBridge().onRunProgress(takeProgress);
  let isAwaited = notePress();
  const attempt = () => {
    isAwaited = notePress();
    return call().catch((): RunAnswer => UNAVAILABLE);
  };
  let answer = await attempt();
  const needsUser = !answer.ok && (answer.reason === 'terms' || answer.reason === 'auth') && answer.reason;
  // Without a sign-in, a new run is only paused. The sign-in dialog opens when the user resumes it.
  if (needsUser && (needsUser === 'terms' || isResume) && (await answerRefusal(needsUser)).next === 'retry')
    answer = await attempt();
  const projectId = answer.ok ? await openMadeRun(answer) : null;
  stopFollowing();

  const view = runs.get().progress!;
  if (answer.ok && projectId) return finish(answer, projectId, view, { take, isAwaited: isAwaited() });
  const reason = answer.ok ? 'project' : answer.reason;
  const hasRecord = isResume || answer.ok || answer.paused === true;
  const told =
    'plan' in answer
      ? { title: answer.plan.title, done: answer.done === true ? answer.all : answer.done, all: answer.all }
      : {};
  // The other versions of the films before are paid for, and would be out of reach.
  const { latest = null, earlier } = takeBack(runs.get().earlierFilms, null);
  const last = hasRecord
    ? { made: latest, earlierFilms: earlier }
    : { made, feels: feels && { ...feels, isStarting: false }, earlierFilms };
  runs.set({ ...last, progress: null, paused: { view: { ...view, ...told }, reason, hasRecord, take } });
}

/** Runs when the user presses the make button. */
export async function runScript(): Promise<void> {
  const state = page.get();
  if (!state.script || state.asking || isPreviewing(state) || runs.get().progress) return;
  // Whoever signs in later would pay for what is missing.
  if (!auth.get().state?.signedIn) {
    const owner = await callAsOwner(async () => ({ ok: true }) as const);
    return owner.ok ? runScript() : sayFailure('plan', failureText(FAILURES.plan, owner.reason));
  }
  const { isMade, filmed: _, corrected: _lines, ...known } = state.script;
  const { settings } = known;
  const anew = { ...known, from: settings.flow, settings: { ...settings, flow: newId() } };
  const script = withVoice({ ...(isMade ? anew : known), isUsed: true });
  const run = preparedRun(script, state);
  const take = { first: { request: script.request, run }, feel: BASE_FEEL.id };
  page.set({ script, flow: run.flow });
  await startRun({ flow: run.flow, title: run.plan.title, take }, () =>
    scratchBridge().run({ ...withOrdersAhead(script, run), corrected: true, from: script.from }),
  );
  // Whoever stops his film usually corrects its script.
  const { paused } = runs.get();
  if (paused?.hasRecord && paused.reason !== 'cancelled') putScriptAside(run.flow);
}

/** After a restart, only its script tells what a film is made of. */
function takeOf(flow: string): Take | undefined {
  const { script, earlierScripts } = page.get();
  const own = [script, ...earlierScripts].find((each) => each?.settings.flow === flow);
  if (!own) return undefined;
  return { first: { request: own.request, run: preparedRun(own, page.get()) }, feel: BASE_FEEL.id };
}

/** Resumes a paused run, or follows a running one. */
export async function resumeRun(flow: string): Promise<void> {
  const { paused } = runs.get();
  const known = paused?.view.flow === flow ? paused : null;
  if (known && !canResume(known.reason)) return;
  const take = known?.take ?? takeOf(flow);
  const start = { flow, title: known?.view.title, take, before: known?.view, isResume: true };
  await startRun(start, () => scratchBridge().resume({ flow }));
}

/** Goes on with a film that was stopped, with its script as the user has corrected it since. */
export async function goOn(flow: string): Promise<void> {
  // The home screen offers the film before the page was shown. Without the page, it goes on as it was begun.
  await restorePage().catch(() => {});
  if (page.get().script?.settings.flow !== flow) return resumeRun(flow);
  await showAsFilmed();
  return runScript();
}

/**
 * After a restart, the page shows the film again that it showed before, whatever the user has typed since the press: the
 * core goes on with it, or it waits where it was stopped. Otherwise it looks as if nothing had been ordered, and the next
 * press pays for the film anew.
 */
export async function showOwnFilm(): Promise<void> {
  let waiting: RunState['paused'] = null;
  const isOwn = (flow: string) =>
    flow === unfinishedFlow(runs.get()) &&
    !runs.get().progress &&
    runs.get().paused === waiting &&
    !isOthersPage();
  const follow = (flow: string) => {
    if (!isOwn(flow)) return;
    stopListening();
    void resumeRun(flow);
  };
  // The core may go on only after it has asked whether the user has consented.
  const stopListening = scratchBridge().onRunProgress(({ flow, made }) => !made && follow(flow));
  const answer = await scratchBridge()
    .runs()
    .catch(() => UNAVAILABLE);
  const row = answer.ok && answer.runs.find(({ flow, broken }) => !broken && isOwn(flow));
  if (!row) return;
  const { flow, done, all, at: startedAt } = row;
  if (row.running || done === all) return follow(flow);
  const view = { flow, title: '', board: null, done, all, percent: null, startedAt };
  waiting = { view, reason: 'cancelled', hasRecord: true };
  runs.set({ paused: waiting, shownBefore: null });
}

/** Opens a finished film. If its project was deleted, it is built again from the flow. */
export async function openMade({
  flow,
  projectId,
  title,
  take,
}: Pick<Made, 'flow' | 'projectId' | 'title' | 'take'>): Promise<void> {
  const loaded = await qxDesktop!.project.load({ id: projectId }).catch(() => null);
  if (!loaded || loaded.ok || loaded.reason !== 'not-found') return openProject(projectId);
  const { made, earlierFilms } = runs.get();
  await startRun({ flow, title, take, isResume: true }, () => scratchBridge().resume({ flow }));
  if (made && runs.get().paused?.reason === 'notfound')
    runs.set({ paused: null, made: { ...made, lacks: RESULT.gone }, earlierFilms });
}

export function stopRun(): void {
  const { progress } = runs.get();
  if (!progress) return;
  runs.set({ progress: { ...progress, isStopping: true } });
  scratchBridge()
    .stop({ flow: progress.flow, ahead: true })
    .catch(() => {});
}
