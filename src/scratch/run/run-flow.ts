/**
 * Runs a flow from its record to the finished reel: voices, pictures, videos, then the bake. Resuming uses the same
 * function.
 */
import { basename } from 'node:path';
import { eachLimit } from '#kit/each-limit.ts';
import { fileSize } from '#kit/file-facts.ts';
import { notSaved } from '#kit/not-saved.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { BakeAnswer, BakeInput, ScratchBuild, SpareFile } from '#shared/scratch/bake.ts';
import type { RunAnswer } from '#shared/scratch/run.ts';
import { bakeInputOf, buildOf, originOf } from './bake-input.ts';
import { doStep, failStep, Pause, pauseIfStopped, type Running, type SceneStep } from './do-step.ts';
import { photoFor } from './materials/own-photo.ts';
import { writeFailure } from './materials/place.ts';
import { voicePartId } from './materials/voices.ts';
import { planExpiredOf, SERVER_KEEP_MS } from './record/clean-up.ts';
import { saveRun } from './record/run-file.ts';
import { isServerStep, stepSceneOf } from './record/run-steps.ts';
import { resultOf } from './run-views.ts';
import { isMaterialStep, materialStepOf, voiceLineScenes } from './scene-material.ts';
import { takeSpokenLines } from './spoken-before.ts';

const IMAGE_LANES = 2;
/** Number for the files of spare photos. The scenes' own photos have lower numbers. */
const FIRST_SPARE = 80;
/** A flow that is stopped for this reason goes on after the next start. */
export const QUITTING = 'quitting';

export interface FlowOptions extends Pick<Running, 'run' | 'dir' | 'assets' | 'signal' | 'onStep'> {
  bake(input: BakeInput): Promise<BakeAnswer>;
  /** Called after every step, and when the run begins and ends. */
  onProgress(): void;
  save?: typeof saveRun;
}

/** Runs steps in parallel lanes. After a pause no new step starts, but running ones are finished. */
async function inLanes(running: Running, steps: SceneStep[], width: number): Promise<void> {
  const pauses: unknown[] = [];
  await eachLimit(steps, width, (step) =>
    pauses.length > 0 ? null : doStep(running, step).catch((pause) => pauses.push(pause)),
  );
  if (pauses.length > 0) throw pauses[0];
}

/**
 * When the recording of all lines couldn't be split, each line is requested separately, with an id that a resume finds
 * again.
 */
async function addVoiceParts({ run, persist }: Running): Promise<void> {
  const all = run.steps.find(({ option }) => option === 'voice-all');
  if (
    all?.status !== 'done' ||
    Array.isArray(all.parts) ||
    run.steps.some(({ option }) => option === 'voice-part')
  )
    return;
  const set = all.requestId!;
  const parts = voiceLineScenes(run, all).map(
    (scene, fix): SceneStep => ({
      key: `voice-${scene}`,
      kind: 'scratch',
      option: 'voice-part',
      scene,
      fix,
      set,
      requestId: voicePartId(set, fix),
      status: 'todo',
    }),
  );
  run.steps.splice(run.steps.indexOf(all) + 1, 0, ...parts);
  await persist();
}

async function gather(running: Running): Promise<void> {
  const { run } = running;
  await takeSpokenLines(running);
  const voices = () => run.steps.filter(({ kind }) => kind === 'scratch') as SceneStep[];
  await inLanes(running, voices(), 1);
  await addVoiceParts(running);
  await inLanes(running, voices(), 1);

  const materials = run.steps.filter(isMaterialStep);
  const reference = materials.find(({ kind, ref }) => kind === 'image' && ref === false);
  if (reference && run.look !== 'photo') await doStep(running, reference);
  await inLanes(
    running,
    materials.filter(({ kind }) => kind !== 'video'),
    IMAGE_LANES,
  );
  await inLanes(
    running,
    materials.filter(({ kind }) => kind === 'video'),
    1,
  );
}

async function spareFilesOf({ run, dir }: Running): Promise<SpareFile[] | undefined> {
  const files: SpareFile[] = [];
  for (const [at, { photo, kind }] of (run.spares ?? []).entries()) {
    const copy = await photoFor(photo, FIRST_SPARE + at, dir);
    if (copy.ok) files.push({ file: basename(copy.path), kind, origin: originOf(photo) });
    else if (copy.reason === 'space') throw new Pause('space');
  }
  return files.length > 0 ? files : undefined;
}

/** When the bake refuses a picture or video, its fallback is used and the bake is repeated. */
async function bakeReel(running: Running, bake: FlowOptions['bake']): Promise<ScratchBuild> {
  const { run } = running;
  run.spareFiles ??= await spareFilesOf(running);
  for (let left = run.plan.scenes.length; ; left -= 1) {
    pauseIfStopped(running);
    const baked = await bake(bakeInputOf(run));
    if (baked.ok) return buildOf(baked);
    pauseIfStopped(running);
    const { reason, scene } = baked;
    const refused =
      reason === 'material' && scene !== undefined && materialStepOf(run, stepSceneOf(run, scene));
    if (!refused || refused.fell?.kind === 'card' || left === 0) throw new Pause(reason);
    if (isServerStep(refused) && refused.status === 'done') refused.reserved = true;
    await failStep(running, refused, reason, true);
  }
}

/**
 * Fetches the results of steps that were sent before the flow was paused. Returns whether the server may hold nothing
 * more of them.
 */
export async function fetchSteps({
  run,
  dir,
  assets,
  signal,
  persist,
}: Pick<Running, 'run' | 'dir' | 'assets' | 'signal' | 'persist'>): Promise<boolean> {
  const running: Running = {
    run,
    dir,
    assets,
    signal,
    persist,
    stockTried: new Set(),
    onStep() {},
    tick() {},
  };
  const isHeld = (step: SceneStep) =>
    isServerStep(step) && step.status === 'sent' && Date.now() - (step.sentAt ?? run.at) < SERVER_KEEP_MS;
  // One that the server never answers must not keep the others waiting until they are deleted.
  const received = (run.steps as SceneStep[]).filter(isHeld).map((step) =>
    doStep(running, step).then(
      () => true,
      () => false,
    ),
  );
  return (await Promise.all(received)).every(Boolean);
}

/** Changes the record directly and saves it after every change. Never rejects: every failure becomes a pause. */
export async function runScratch(options: FlowOptions): Promise<RunAnswer> {
  const { run, dir, assets, signal, onStep, onProgress, save = saveRun } = options;
  const inTurn = createSerialQueue();
  const persist = () => inTurn(() => save(dir, run));
  const running: Running = {
    run,
    dir,
    assets,
    signal,
    onStep,
    persist,
    stockTried: new Set(),
    tick: onProgress,
  };

  try {
    run.status = 'running';
    run.stalledAt = undefined;
    if (planExpiredOf(run, Date.now())) run.planExpired = true;
    await persist();
    onProgress();
    await gather(running);

    const step = run.steps.find(({ key }) => key === 'bake');
    const earlier =
      step?.status === 'done' && (await fileSize(run.build?.file?.path ?? '')) > 0 ? run.build : null;
    const build = earlier ?? (await bakeReel(running, options.bake));
    if (step) step.status = 'done';
    run.build = build;
    run.status = 'built';
    await persist();
    onProgress();
    return { ok: true, ...resultOf(run), build };
  } catch (error) {
    run.status = signal.reason === QUITTING ? 'running' : 'paused';
    await persist().catch(notSaved('paused video without footage'));
    onProgress();
    const reason = error instanceof Pause ? error.message : writeFailure(error).reason;
    return { ok: false, paused: true, reason, ...resultOf(run) };
  }
}
