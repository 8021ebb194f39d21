/** Runs the stages of an episode. Each does only what is still open, so that an episode continues where it stopped. */
import type { DramaItem, DramaStep, SendStatus, StepKind } from '../drama-types.ts';
import { ask } from './ask.ts';
import { addStep, callStep } from './call-step.ts';
import { type EpisodeWork, hasSound, Stop } from './episode-work.ts';
import { buildScenes, isHeld, isOpen, isPlan, nextTry, planSteps, sceneFallbacks, stepsOf } from './steps.ts';

/** Number of steps that are sent at the same time. The server accepts at most three. */
const LANES = { cast: 2, scene: 2, clip: 3 };

export async function doPlan(work: EpisodeWork): Promise<void> {
  const { item } = work;
  const { segment, style, mode, model } = item;
  const note = (planStatus: SendStatus) => {
    Object.assign(item, { planStatus, planSentAt: work.now() });
    return work.save();
  };
  work.tell({ step: 'plan', done: 0, total: 1 });
  const body = {
    step: 'plan',
    requestId: item.planReq,
    segment,
    story: item.story ?? undefined,
    style,
    mode,
    model,
    veil: item.veil === true,
    title: item.title || undefined,
    scripture: item.scripture || undefined,
  } as const;
  const isRepeat = isHeld(item.planStatus, work.now(), item.planSentAt);
  const answer = await ask(work, body, { isRepeat, note }).catch(async (error) => {
    if (error instanceof Stop && error.nextId) {
      item.planReq = error.nextId;
      await note('todo').catch(() => {});
    }
    throw error;
  });
  const { plan, planToken } = answer.ok ? answer.body : ({} as Record<string, unknown>);
  if (isPlan(plan) && typeof planToken === 'string') {
    item.plan = plan;
    item.planToken = planToken;
    item.planStatus = 'done';
    item.steps = planSteps(plan, work.makeId);
  } else {
    item.planStatus = 'failed';
    item.status = 'failed';
    item.why = answer.ok ? 'upstream' : answer.reason;
  }
  await work.save();
}

/** A portrait whose first attempt fails gets one more. */
async function callWithRetry(work: EpisodeWork, step: DramaStep): Promise<boolean> {
  if (await callStep(work, step)) return true;
  const isFirstPortrait = step.step === 'cast' && nextTry(work.item, 'cast', step.index) === 1;
  return isFirstPortrait && callStep(work, addStep(work, { step: 'cast', index: step.index, try: 1 }));
}

async function doStage(work: EpisodeWork, kind: StepKind, total: number): Promise<void> {
  const steps = stepsOf(work.item, kind);
  const open = steps.filter(isOpen);
  let done = steps.filter(({ status }) => status === 'done').length;
  work.tell({ step: kind, done, total });
  for (let at = 0; at < open.length; at += LANES[kind]) {
    // Requests that were sent are paid for, so all steps of a group are completed even when one of them stops the run.
    const ends = await Promise.allSettled(
      open.slice(at, at + LANES[kind]).map(async (step) => {
        if (await callWithRetry(work, step)) done += 1;
        work.tell({ step: kind, done, total });
      }),
    );
    for (const end of ends) if (end.status === 'rejected') throw end.reason;
  }
}

/** If this fails for a finished episode, the earlier video stays and the episode is marked for another attempt. */
export async function doBuild(work: EpisodeWork): Promise<boolean> {
  const { item, dir } = work;
  const isAgain = item.status === 'done';
  work.tell({ step: 'build', done: 0, total: 1 });
  const scenes = buildScenes(item, dir);
  const hasPicture = scenes.some(({ image, clip }) => image || clip);
  const onProgress = (ratio: number) => work.tell({ step: 'build', ratio });
  const built = hasPicture ? await work.build({ item, dir, scenes, onProgress }) : null;
  if (!built?.ok) {
    if (isAgain) item.rebuild = true;
    else item.status = hasPicture ? 'build-failed' : 'failed';
    if (item.status === 'failed') item.why = 'no-picture';
    await work.save();
    return false;
  }
  const video = (await work.persist(built.path)) ?? built.path;
  const { rebuild, redrawn } = item;
  Object.assign(item, {
    video,
    status: 'done',
    rebuild: undefined,
    redrawn: undefined,
    doneAt: work.now(),
  } satisfies Partial<DramaItem>);
  await work.save().catch((error) => {
    // The user hears that it failed. The same redraw must then be completed instead of being ordered again.
    Object.assign(item, { rebuild, redrawn });
    throw error;
  });
  work.tell({ step: 'done', done: 1, total: 1, video });
  return true;
}

export async function runItem(
  work: EpisodeWork,
  castWait: (work: EpisodeWork) => Promise<void>,
): Promise<void> {
  const { item } = work;
  if (!(await hasSound(work))) throw new Stop('source');
  item.status = 'running';
  if (!item.plan) await doPlan(work);
  if (!item.plan) return;
  await doStage(work, 'cast', item.plan.cast.length);
  await castWait(work);
  await doStage(work, 'scene', item.plan.scenes.length);
  item.fallbacks = sceneFallbacks(item);
  await work.save();
  const clips = stepsOf(item, 'clip');
  if (clips.some(isOpen)) await doStage(work, 'clip', clips.length);
  await doBuild(work);
}
