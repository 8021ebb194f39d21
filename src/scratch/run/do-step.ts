/**
 * Runs one step of a flow. Before a server step is sent, it is stored as `sent`. It is never given up while its outcome
 * is unknown: the same request id is sent again with growing pauses, and by the next run if this one is stopped.
 */

import { basename } from 'node:path';
import { reasonForUser } from '#ai/create/pick-job.ts';
import { NEVER_RECEIVED } from '#ai/create/result-files.ts';
import { isUnsure } from '#ai/create/until-settled.ts';
import type { Material, ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import { REF_URL_MS } from './materials/ai-job.ts';
import { SERVER_KEEP_MS } from './record/clean-up.ts';
import { isServerStep } from './record/run-steps.ts';
import { i2vStartOf, isFinished, isMaterialStep, referenceOf, startStepOf } from './scene-material.ts';
import type { StepAnswer, StepHandlers, StepSuccess } from './step-handlers.ts';

export const FETCH_RETRIES = 2;
/** After this many runs in which a result could never be received, its scene uses a fallback. */
const FETCH_ROUNDS = 2;

/** The message of this error is the reason for the pause. */
export class Pause extends Error {}

export type SceneStep = ScratchStep & { kind: NonNullable<ScratchStep['kind']>; scene: number };

/** Data shared by the steps of one run. */
export interface Running {
  run: ScratchRun;
  dir: string;
  assets: StepHandlers;
  signal: AbortSignal;
  /** Scenes for which a stock photo was already searched in this run. */
  stockTried: Set<number>;
  persist(): Promise<void>;
  tick(): void;
  onStep(step: ScratchStep): void;
}

export function pauseIfStopped({ signal }: Running): void {
  if (signal.aborted) throw new Pause('cancelled');
}

/** What says nothing about the picture. The flow pauses, and the scene uses no fallback. */
const HINDRANCES = ['space', 'unavailable', 'moved'];

function pauseIfHindered(running: Running, answer: StepAnswer): void {
  if (answer.ok) return;
  pauseIfStopped(running);
  if (HINDRANCES.includes(answer.reason)) throw new Pause(answer.reason);
}

async function freeFallback(running: Running, step: SceneStep, cardOnly: boolean): Promise<Material | null> {
  const { run, dir, signal, assets, stockTried } = running;
  const { scene, kind: failedKind } = step;
  // When this video fails, the picture from which it would start is shown instead.
  if (step.from) return null;
  const chosen = run.scenes[scene];
  const takesStock =
    !cardOnly &&
    failedKind !== 'video' &&
    failedKind !== 'stock' &&
    run.look === 'photo' &&
    run.stockOn &&
    chosen?.query;

  const kinds: Material['kind'][] = ['card'];
  if (takesStock && !stockTried.has(scene)) kinds.unshift('stock');
  if (step.place && chosen?.photo && !step.fell) kinds.unshift('photo');
  for (const kind of kinds) {
    if (kind === 'stock') stockTried.add(scene);
    const answer = await assets[kind]({ step, run, dir, signal });
    pauseIfHindered(running, answer);
    if (answer.ok)
      return { kind, file: answer.path && basename(answer.path), card: answer.card, credit: answer.credit };
  }
  return { kind: 'card', card: { color: '', word: '' } };
}

/** Replaces a failed picture or video by its fallback. A voice has none, so its scene stays silent. */
export async function failStep(
  running: Running,
  step: SceneStep,
  reason: string,
  cardOnly = false,
): Promise<void> {
  if (isMaterialStep(step)) step.fell = await freeFallback(running, step, cardOnly);
  step.status = 'failed';
  step.reason = reason.slice(0, 24) || 'failed';
  await running.persist();
}

/** Returns why a step that was never sent can't be sent now, or null. */
async function obstacleOf(running: Running, step: SceneStep): Promise<string | null> {
  const { run, dir, signal, assets } = running;
  if (step.kind === 'image' && run.planExpired) return 'expired';
  if (!step.from) return null;
  if (!i2vStartOf(run, step.scene)) return 'nostart';
  if (!run.check || step.startOk) return null;

  // A drawn picture was already checked when it arrived.
  const start = startStepOf(run, step.scene)!;
  const verdict = start.kind === 'photo' ? await assets.startCheck({ step, run, dir, signal }) : null;
  pauseIfStopped(running);
  step.unfit = verdict && !verdict.ok ? verdict.why : start.unfit;
  if (step.unfit) return 'unfit';
  step.startOk = true;
  return null;
}

async function call(
  { run, dir, signal, assets, persist }: Running,
  step: SceneStep,
  isRepeat: boolean,
): Promise<StepAnswer> {
  const ref = step.kind === 'image' && step.ref ? referenceOf(run) : null;
  const kept = Date.now() - step.refAt! < REF_URL_MS ? { refUrl: step.refUrl, refUrls: step.refUrls } : {};
  const answer = await assets[step.kind]({ step, run, dir, signal, isRepeat, ref, ...kept });
  const { refUrl, refUrls } = answer;
  if ((refUrl && refUrl !== step.refUrl) || (refUrls && `${refUrls}` !== `${step.refUrls}`)) {
    Object.assign(step, { refUrl, refUrls, refAt: Date.now() });
    await persist();
  }
  return answer;
}

function finish(running: Running, step: SceneStep, { path, card, credit, parts, tempo, unfit }: StepSuccess) {
  Object.assign(step, { status: 'done', file: path && basename(path), card, credit, parts, tempo, unfit });
  return running.persist();
}

/**
 * Repeats the request until the step is done, fails or pauses. `isRepeat`: the server may hold the result of an earlier
 * one.
 */
async function attempt(running: Running, step: SceneStep, isRepeat: boolean): Promise<void> {
  const { run, persist } = running;
  for (let fetches = 0; ; ) {
    const answer = await call(running, step, isRepeat || fetches > 0);
    if (answer.ok) return finish(running, step, answer);
    // A paused flow fetches what stands as sent, and would order this for the first time.
    if (answer.unsent && !isRepeat && fetches === 0) step.status = 'todo';
    pauseIfHindered(running, answer);
    const { reason } = answer;
    if (!isServerStep(step)) return failStep(running, step, reason);

    if (reason === 'check') {
      Object.assign(step, { reserved: true, checked: answer.why });
      return failStep(running, step, reason);
    }
    if (answer.paidFetchFailed || answer.thrown) {
      if (fetches++ < FETCH_RETRIES) continue;
      // What only this computer or its network has hindered still lies on the server.
      if (answer.paidFetchFailed && !NEVER_RECEIVED.includes(reason)) throw new Pause('fetch');
      step.fetchRounds = (step.fetchRounds ?? 0) + 1;
      if (step.fetchRounds < FETCH_ROUNDS) throw new Pause('fetch');
      step.reserved = true;
      return failStep(running, step, reason, true);
    }
    if (isUnsure(answer)) throw new Pause(reasonForUser(answer));
    if (reason === 'notfound' && step.kind === 'image' && run.planId) {
      run.planExpired = true;
      return failStep(running, step, 'expired');
    }
    if (step.option === 'voice-part' && answer.refunded && !answer.jobId && !step.retried) {
      step.retried = true;
      await persist();
    } else return failStep(running, step, reason);
  }
}

export async function doStep(running: Running, step: SceneStep): Promise<void> {
  if (isFinished(step)) return;
  pauseIfStopped(running);
  const obstacle = step.status === 'todo' ? await obstacleOf(running, step) : null;
  if (obstacle) await failStep(running, step, obstacle);
  else {
    const isRepeat = step.status === 'sent' && Date.now() - (step.sentAt ?? running.run.at) < SERVER_KEEP_MS;
    if (isServerStep(step) && !isRepeat) {
      Object.assign(step, { status: 'sent', sentAt: Date.now() });
      await running.persist();
    }
    running.onStep(step);
    await attempt(running, step, isRepeat);
  }
  running.tick();
}
