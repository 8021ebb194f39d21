/** Requests a new picture for one scene of a finished flow. */
import { randomUUID } from 'node:crypto';
import type { Waits } from '#ai/create/until-settled.ts';
import { failed } from '#shared/answer.ts';
import type { RedrawStep } from '#shared/scratch/swap.ts';
import { REF_URL_MS } from '../materials/ai-job.ts';
import { planExpiredOf } from '../record/clean-up.ts';
import { firstPictureScene, imageOptionOf } from '../record/run-steps.ts';
import { referenceOf } from '../scene-material.ts';
import type { StepHandlers } from '../step-handlers.ts';
import { closeStep, type Press, type Received, sendStep, waitsFor } from './send-step.ts';
import { pendingRedraw, redrawFull } from './swap-record.ts';

function addRedraw({ run, scene, ask }: Press): RedrawStep {
  run.redraws ??= [];
  const step: RedrawStep = {
    key: `redraw-${run.redraws.length}`,
    kind: 'image',
    option: imageOptionOf(run),
    scene,
    requestId: randomUUID(),
    status: 'todo',
    ref: run.look !== 'photo',
    ask,
  };
  run.redraws.push(step);
  return step;
}

/** An unfinished request of the scene is completed first, with its original wish. */
export async function redraw(
  press: Press,
  imageWith: (waits: Waits) => StepHandlers['image'],
): Promise<Received> {
  const { run, scene, user } = press;
  const isExpired = planExpiredOf(run, Date.now());
  const pending = pendingRedraw(run, scene, user);
  // An expired plan or a full run blocks new orders only. A pending step passes both checks, so a
  // picture that was already ordered can still be fetched.
  if (!pending && isExpired) return failed('expired');
  if (!pending && redrawFull(run)) return failed('full');
  const step = pending ?? addRedraw(press);
  if (step.status === 'todo' && isExpired) return closeStep(press, step, 'expired');
  return fetchRedraw(press, step, imageWith);
}

/**
 * Also called by fetchOrdered for steps already sent, which skips the expiry and limit checks
 * above.
 */
export function fetchRedraw(
  press: Press,
  step: RedrawStep,
  imageWith: (waits: Waits) => StepHandlers['image'],
): Promise<Received> {
  const { run, dir, scene, signal } = press;
  // The picture that is being replaced can't be its own reference.
  const ref = step.ref && firstPictureScene(run) !== scene ? referenceOf(run) : null;
  const image = imageWith(waitsFor(press, step));
  return sendStep(press, step, async () => {
    // Before the first upload refAt is undefined, the difference is NaN and the comparison false,
    // so no URL is passed.
    const refUrl = ref && Date.now() - step.refAt! < REF_URL_MS ? step.refUrl : undefined;
    const answer = await image({ step: { ...step, ref: ref !== null }, run, dir, signal, ref, refUrl });
    // A reused URL keeps its old refAt, so reuse never extends its age. The change is saved by the
    // next persist in sendStep.
    if (answer.refUrl && answer.refUrl !== refUrl)
      Object.assign(step, { refUrl: answer.refUrl, refAt: Date.now() });
    return answer;
  });
}
