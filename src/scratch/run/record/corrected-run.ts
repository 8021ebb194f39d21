/**
 * Lets the user correct the script of a film that was stopped or is finished. What was ordered for it and still fits isn't
 * ordered again, and the pictures that no longer fit wait in the editor.
 */
import { basename } from 'node:path';
import { pictureWordsOf } from '#editing/scratch/plan/plan-edits.ts';
import { PHRASES } from '#editing/scratch/run/prompt-phrases.ts';
import { same } from '#shared/project/checks/fields.ts';
import { withoutNumbers } from '#shared/scratch/prices.ts';
import type { ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import type { RedrawStep, RevideoStep } from '#shared/scratch/swap.ts';
import { i2vStartOf } from '../scene-material.ts';
import { unlessEmpty } from './new-run.ts';
import { imageOptionOf, isServerStep } from './run-steps.ts';

function isMostlySame(one = '', other = ''): boolean {
  const [words, others] = [one.split(' '), other.split(' ')];
  return 2 * words.filter((word) => others.includes(word)).length >= Math.max(words.length, others.length);
}

/** What a step's picture or video is made of and must show. Null for a voice, which must say every word. */
function pictureOf({ plan, picks, scenes }: ScratchRun, { kind, option, scene = 0 }: ScratchStep) {
  if (kind === 'scratch') return null;
  const { photo, productScene, place, people } = scenes[scene]!;
  const shown = pictureWordsOf(plan.scenes[scene]!.text);
  return [kind, option, picks[scene], photo && basename(photo), productScene, place, people, shown];
}

/** What the server was asked for with a step, wherever its scene stands in the film. */
function orderOf(run: ScratchRun, step: ScratchStep): unknown {
  const { plan, scenes, voiceId, language } = run;
  const { kind, option, scene = 0, lines = [scene] } = step;
  if (kind === 'scratch') return [option, voiceId, language, lines.map((line) => plan.scenes[line]?.text)];
  const { prompt, videoPrompt } = scenes[scene]!;
  return [
    pictureOf(run, step),
    // Without the first scene, the next one's picture sets the look. It was drawn in that of the first.
    withoutNumbers(prompt.replace(PHRASES.reference, '').trim()),
    // Pictures show no writing, so another price or time needs no other picture.
    withoutNumbers(videoPrompt),
  ];
}

/** `before` is the record of the film, and `now` that of the corrected script. */
export function correctedRun(before: ScratchRun, now: ScratchRun): ScratchRun {
  const lineOf = ({ plan }: ScratchRun, { scene = 0 }: ScratchStep) => plan.scenes[scene]?.text;
  const isOrder = (known: ScratchStep, step: ScratchStep) => same(orderOf(before, known), orderOf(now, step));
  /** Another day or name in a line changes its description, and nothing that can be seen. */
  const isPicture = (known: ScratchStep, step: ScratchStep) =>
    known.kind !== 'scratch' &&
    same(pictureOf(before, known), pictureOf(now, step)) &&
    isMostlySame(lineOf(before, known), lineOf(now, step));
  let ordered = before.steps.filter(isServerStep);
  let steps = now.steps;
  for (const fits of [isOrder, isPicture])
    steps = steps.map((step) => {
      if (!isServerStep(step) || before.steps.some(({ requestId }) => requestId === step.requestId))
        return step;
      const fitting = ordered.filter(
        (known) =>
          fits(known, step) &&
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
  const videos = before.steps.flatMap((step): RevideoStep[] => {
    const { kind, from, status, file, requestId, sentAt, scene = 0, key } = step;
    const [start, model] = [i2vStartOf(before, scene), before.i2v?.model];
    const isOrdered = requestId && (status === 'done' || status === 'sent');
    if (
      kind !== 'video' ||
      !from ||
      !start ||
      !model ||
      !isOrdered ||
      steps.some((own) => own.requestId === requestId)
    )
      return [];
    const received = status === 'done' && ({ file, used: true } as const);
    return [{ key, kind, model, start, scene, requestId, status, sentAt, ...received }];
  });
  const revideos = [...(before.revideos ?? []), ...videos]
    .flatMap((step) => {
      const scene = sceneWith(step.start);
      if (scene >= 0) return { ...step, scene };
      return step.scene < now.scenes.length ? step : [];
    })
    .map((step, at) => ({ ...step, key: `revideo-${at}` }));
  return { ...now, steps, redraws: unlessEmpty(redraws), revideos: unlessEmpty(revideos) };
}
