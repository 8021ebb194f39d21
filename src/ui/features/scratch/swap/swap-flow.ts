// Replaces scenes of the open project. A result arrives as the response to a request, or later from the core's storage.
// The core deletes it only after the project was saved.
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { type ReviewNote, reviewNotes } from '#editing/scratch/made/review-notes.ts';
import { applySwap, saidOf, swapFailText, swapsOf } from '#editing/scratch/made/swap-panel.ts';
import type { SwapProgress, SwapRequest } from '#scratch/channels/requests.ts';
import type { SwapAnswer, SwapFailure, SwapResult, SwapState } from '#shared/scratch/swap.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { allSaved } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { PLAN } from '../ko-scratch.ts';
import { keepReviewNotes, reviewStore } from '../review-store.ts';
import { cardWork } from './card-work.ts';

const SWAP_TAB = 'scene';

export interface SwapWork {
  scene: number;
  phase: keyof typeof SWAP_TEXTS.working;
  percent?: number;
  /** Why the server is waited for. */
  waiting?: string | null;
  isStopping?: true;
}

/** One opening of a project. Responses for an earlier one are ignored, and their results stay stored in the core. */
interface Visit {
  projectId: string;
  reads: number;
  /** The kind of the running request, or "landing" while a stored result is being applied. */
  doing: SwapRequest['way'] | 'landing' | null;
  /** Keys of stored results that were already handled. */
  taken: Set<string>;
  /** Review notes by the video's fingerprint, so that undo restores the matching notes. */
  notes: Map<string, readonly ReviewNote[]>;
}

const NOTHING = {
  info: null as SwapState | 'gone' | 'failed' | null,
  work: null as SwapWork | null,
  outcome: null as Outcome | null,
  /** What the user wishes for a scene's next picture. It outlives the panel, which follows the playhead. */
  wishes: {} as Readonly<Record<number, string>>,
};

export const swapView = createStore(NOTHING);
export const setWish = (scene: number, wish: string) =>
  swapView.set({ wishes: { ...swapView.get().wishes, [scene]: wish } });
let visit: Visit | null = null;

const bridge = () => qxDesktop!.shorts.scratch;

function tell(outcome: Outcome): void {
  swapView.set({ outcome });
  if (editor.get().tab !== SWAP_TAB) editor.say(outcome.text, { tone: outcome.failed ? 'fail' : undefined });
}

/**
 * Returns whether the project now has the new video. It may already have had it, when the application quit between
 * saving and confirming.
 */
function putIn({ projectId, notes }: Visit, result: SwapResult): boolean {
  const { source, clips } = editor.get().project;
  const { base, build, plan, language, sceneFacts, scene } = result;
  if (source?.fingerprint === build.fingerprint) return true;
  if (source?.fingerprint !== base) return false;
  notes.set(base, reviewStore.get().byProject[projectId] ?? []);
  notes.set(build.fingerprint, reviewNotes(plan, language, build.reel, sceneFacts));
  if (!editor.dispatch({ type: 'set-source', source: applySwap(source, result) })) return false;
  editor.say(SWAP_TEXTS.done(scene + 1, clips.length), { undo: true });
  return true;
}

async function land(here: Visit, result: SwapResult): Promise<void> {
  const { key, scene } = result;
  here.taken.add(key);
  const applied = putIn(here, result);
  if (!applied) tell({ text: SWAP_TEXTS.refused, failed: true });
  swapView.set({ work: { scene, phase: 'save' } });
  await allSaved();
  if (visit === here)
    await bridge()
      .swapLanded({ projectId: here.projectId, key, applied })
      .catch(() => {});
}

export async function readScenes(): Promise<void> {
  const here = visit;
  if (!here) return;
  const read = ++here.reads;
  const answer = await bridge()
    .scenes({ projectId: here.projectId })
    .catch(() => null);
  if (visit !== here || read !== here.reads) return;
  swapView.set({ info: answer?.ok ? answer : answer?.reason === 'notfound' ? 'gone' : 'failed' });
  if (here.doing) return;

  const { busyScene, landing } = answer?.ok ? answer : ({} as Partial<SwapState>);
  swapView.set({
    work: busyScene === undefined ? null : (swapView.get().work ?? { scene: busyScene, phase: 'start' }),
  });
  if (!landing || here.taken.has(landing.key)) return;
  here.doing = 'landing';
  await land(here, landing);
  await finish(here);
}

/** Clears the progress line only after the panel shows the result. */
async function finish(here: Visit): Promise<void> {
  here.doing = null;
  if (visit === here) await readScenes();
}

function takeProgress({ projectId, phase, percent, waiting }: SwapProgress): void {
  if (visit?.projectId !== projectId) return;
  if (phase === 'cards') return void cardWork.set({ percent: percent ?? null });
  const { work } = swapView.get();
  if (phase === 'end') return void (visit.doing || readScenes());
  const making = visit.doing === 'video' ? 'video' : 'new';
  if (work) swapView.set({ work: { ...work, phase: phase === 'bake' ? phase : making, percent, waiting } });
}

/** Runs while a made project is open. Returns the function that ends it. */
export function followSwaps(projectId: string): () => void {
  const here: Visit = { projectId, reads: 0, doing: null, taken: new Set(), notes: new Map() };
  visit = here;
  const stopListening = bridge().onSwapProgress(takeProgress);
  let shown = editor.get().project.source?.fingerprint;
  const stopWatching = editor.subscribe(() => {
    const fingerprint = editor.get().project.source?.fingerprint;
    const notes = fingerprint !== shown && here.notes.get(fingerprint ?? '');
    shown = fingerprint;
    if (notes) keepReviewNotes(projectId, notes);
  });
  void readScenes();
  return () => {
    stopListening();
    stopWatching();
    visit = null;
    swapView.set(NOTHING);
    cardWork.set({ percent: null });
  };
}

function failureOf({ reason = 'failed', held, why }: Partial<SwapFailure>): Outcome {
  return { text: swapFailText(why === 'unchecked' ? why : reason, held), failed: reason !== 'cancelled' };
}

/** Returns whether the scene was replaced as it was asked for. */
export async function swapScene(
  asked: Omit<SwapRequest, 'projectId' | 'swaps' | 'said' | 'base'>,
): Promise<boolean> {
  const here = visit;
  if (!here || here.doing || swapView.get().work) return false;
  here.doing = asked.way;
  swapView.set({ work: { scene: asked.scene, phase: 'start' }, outcome: null });
  // Reads the state at the time of the call, because the user may have signed in since the press.
  const call = async (): Promise<SwapAnswer> => {
    const { source } = editor.get().project;
    if (visit !== here || !source || swapView.get().work?.isStopping)
      return { ok: false, reason: 'cancelled' };
    return bridge().swap({
      ...asked,
      projectId: here.projectId,
      swaps: swapsOf(source.scratch),
      said: saidOf(source.scratch),
      base: source.fingerprint,
    });
  };
  const answer = await (asked.way === 'other'
    ? call().catch(() => ({ ok: false as const }))
    : signedCall(call));
  if (visit !== here) return false;
  if (answer.ok) await land(here, answer);
  else tell(failureOf(answer));
  const isEarlier = answer.ok && answer.isEarlier;
  if (isEarlier) tell({ text: PLAN.earlierPicture });
  await finish(here);
  return answer.ok && !isEarlier;
}

export function stopSwap(): void {
  const { work } = swapView.get();
  if (!visit || !work) return;
  swapView.set({ work: { ...work, isStopping: true } });
  bridge()
    .swapStop({ projectId: visit.projectId })
    .catch(() => {});
}
