/**
 * Lets the user correct the script of a film that was stopped or is finished. What was ordered for it and still fits isn't
 * ordered again, and the pictures that no longer fit wait in the editor.
 */
import { basename } from 'node:path';
import { same } from '#shared/project/checks/fields.ts';
import { withoutNumbers } from '#shared/scratch/prices.ts';
import type { ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import type { RedrawStep } from '#shared/scratch/swap.ts';
import { imageOptionOf, isServerStep } from './run-steps.ts';

/** What the server was asked for with a step. */
function orderOf({ plan, picks, scenes, voiceId, language }: ScratchRun, step: ScratchStep): unknown {
  const { key, option, scene = 0, lines = [scene] } = step;
  if (step.kind === 'scratch')
    return [key, option, voiceId, language, lines.map((line) => plan.scenes[line]?.text)];
  const { prompt, videoPrompt, photo, productScene, place, people } = scenes[scene]!;
  // Pictures show no writing, so another price or time needs no other picture.
  return [
    key,
    option,
    picks[scene],
    withoutNumbers(prompt),
    withoutNumbers(videoPrompt),
    photo && basename(photo),
    productScene,
    place,
    people,
  ];
}

/** `before` is the record of the film, and `now` that of the corrected script. */
export function correctedRun(before: ScratchRun, now: ScratchRun): ScratchRun {
  const isSameLine = ({ scene = 0 }: ScratchStep) =>
    before.plan.scenes[scene]?.text === now.plan.scenes[scene]?.text;
  const steps = now.steps.map((step) => {
    const known = before.steps.find(({ key }) => key === step.key);
    const isKept =
      known &&
      isServerStep(step) &&
      same(orderOf(before, known), orderOf(now, step)) &&
      // In place of a picture that failed stands a card with the line.
      (known.status !== 'failed' || isSameLine(step));
    return isKept ? known : step;
  });

  const [option, ref] = [imageOptionOf(now), now.look !== 'photo'];
  const replaced = before.steps.flatMap((step): Omit<RedrawStep, 'key'>[] => {
    const { kind, status, file, requestId, sentAt, scene = 0 } = step;
    if (kind !== 'image' || !requestId || (status !== 'done' && status !== 'sent')) return [];
    const at = Math.min(scene, now.scenes.length - 1);
    const received = status === 'done' && ({ file, used: true } as const);
    return [{ kind, option, ref, scene: at, requestId, status, sentAt, ...received }];
  });
  const known = [...(before.redraws ?? []), ...(now.redraws ?? []), ...replaced];
  const redraws = known
    .filter(({ requestId }, at) => known.findIndex((other) => other.requestId === requestId) === at)
    .filter(({ requestId }) => steps.every((step) => step.requestId !== requestId))
    .map((redraw, at) => ({ ...redraw, key: `redraw-${at}` }));
  const revideos = before.revideos?.filter(({ scene }) => scene < now.scenes.length);
  return { ...now, steps, redraws: redraws.length > 0 ? redraws : undefined, revideos };
}
