/**
 * Lets the user correct the script of a film that was stopped or is finished. What was ordered for it and still fits isn't
 * ordered again, and the pictures that no longer fit wait in the editor.
 */
import { basename } from 'node:path';
import { PHRASES } from '#editing/scratch/run/prompt-phrases.ts';
import { same } from '#shared/project/checks/fields.ts';
import { withoutNumbers } from '#shared/scratch/prices.ts';
import type { ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import type { RedrawStep } from '#shared/scratch/swap.ts';
import { imageOptionOf, isServerStep } from './run-steps.ts';

/** What the server was asked for with a step, wherever its scene stands in the film. */
function orderOf({ plan, picks, scenes, voiceId, language }: ScratchRun, step: ScratchStep): unknown {
  const { kind, option, scene = 0, lines = [scene] } = step;
  if (kind === 'scratch') return [option, voiceId, language, lines.map((line) => plan.scenes[line]?.text)];
  const { prompt, videoPrompt, photo, productScene, place, people } = scenes[scene]!;
  return [
    kind,
    option,
    picks[scene],
    // Without the first scene, the next one's picture sets the look. It was drawn in that of the first.
    withoutNumbers(prompt.replace(PHRASES.reference, '').trim()),
    // Pictures show no writing, so another price or time needs no other picture.
    withoutNumbers(videoPrompt),
    photo && basename(photo),
    productScene,
    place,
    people,
  ];
}

/** `before` is the record of the film, and `now` that of the corrected script. */
export function correctedRun(before: ScratchRun, now: ScratchRun): ScratchRun {
  const lineOf = ({ plan }: ScratchRun, { scene = 0 }: ScratchStep) => plan.scenes[scene]?.text;
  let ordered = before.steps.filter(isServerStep);
  const steps = now.steps.map((step) => {
    if (!isServerStep(step)) return step;
    const fitting = ordered.filter(
      (known) =>
        same(orderOf(before, known), orderOf(now, step)) &&
        // In place of a picture that failed stands a card with the line.
        (known.status !== 'failed' || lineOf(before, known) === lineOf(now, step)),
    );
    const kept = fitting.find(({ key }) => key === step.key) ?? fitting[0];
    if (!kept) return step;
    ordered = ordered.filter((known) => known !== kept);
    const { key, scene, lines, ref } = step;
    return { ...kept, key, scene, lines, ref };
  });

  const [option, ref] = [imageOptionOf(now), now.look !== 'photo'];
  const replaced = before.steps.flatMap((step): Omit<RedrawStep, 'key'>[] => {
    const { kind, status, file, requestId, sentAt, scene = 0 } = step;
    if (kind !== 'image' || !requestId || (status !== 'done' && status !== 'sent')) return [];
    const received = status === 'done' && ({ file, used: true } as const);
    return [{ kind, option, ref, scene, requestId, status, sentAt, ...received }];
  });
  const known = [...(before.redraws ?? []), ...(now.redraws ?? []), ...replaced];
  const redraws = known
    .filter(({ requestId }, at) => known.findIndex((other) => other.requestId === requestId) === at)
    .filter(({ requestId }) => steps.every((step) => step.requestId !== requestId))
    .map((redraw, at) => ({
      ...redraw,
      key: `redraw-${at}`,
      scene: Math.min(redraw.scene, now.scenes.length - 1),
    }));
  /** A video is offered for the scene that shows the picture from which it was made. */
  const sceneWith = (picture: string) =>
    steps.find(({ file }) => file === picture)?.scene ??
    now.scenes.findIndex(({ preview }) => preview === picture);
  const revideos = before.revideos?.flatMap((step) => {
    const scene = sceneWith(step.start);
    if (scene >= 0) return { ...step, scene };
    return step.scene < now.scenes.length ? step : [];
  });
  return { ...now, steps, redraws: redraws.length > 0 ? redraws : undefined, revideos };
}
