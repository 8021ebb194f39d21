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
import type { RedrawStep, RevideoStep, SwapStep } from '#shared/scratch/swap.ts';
import { i2vStartOf } from '../scene-material.ts';
import { swapStepsOf } from './clean-up.ts';
import { unlessEmpty } from './new-run.ts';
import { imageOptionOf, isServerStep } from './run-steps.ts';

/** What a picture or video is made of. */
function materialOf({ picks, scenes }: ScratchRun, { kind, option, scene = 0 }: ScratchStep) {
  const { photo, productScene, place, people } = scenes[scene]!;
  return [kind, option, picks[scene], photo && basename(photo), productScene, place, people];
}

/** What a picture or video is made of and must show. */
const pictureOf = (run: ScratchRun, step: ScratchStep) => [
  ...materialOf(run, step),
  pictureWordsOf(run.plan.scenes[step.scene!]!.text),
];

/** What the server was asked for with a picture or video, wherever its scene stands in the film. */
function orderOf(run: ScratchRun, step: ScratchStep): unknown {
  const { prompt, videoPrompt } = run.scenes[step.scene!]!;
  return [
    pictureOf(run, step),
    // Without the first scene, the next one's picture sets the look. It was drawn in that of the first.
    withoutNumbers(prompt.replace(PHRASES.reference, '').trim()),
    // Pictures show no writing, so another price or time needs no other picture.
    withoutNumbers(videoPrompt),
  ];
}

const idOf = ({ plan }: ScratchRun, { scene }: ScratchStep) => plan.scenes[scene!]?.id;
const lineOf = ({ plan }: ScratchRun, { scene }: ScratchStep) => plan.scenes[scene!]?.text;
const isOrdered = (step: ScratchStep) => isServerStep(step) && step.kind !== 'scratch';

const VERSIONS_KEPT = 10;

/** The film before each correction, the last version first. */
const versionsOf = ({ earlier = [], ...before }: ScratchRun): ScratchRun[] =>
  [{ ...before, build: null, redraws: undefined, revideos: undefined, landing: undefined }, ...earlier].slice(
    0,
    VERSIONS_KEPT,
  );

/** What was on its way may have arrived since for the editor. */
function asArrived(step: ScratchStep, swapSteps: readonly SwapStep[]): ScratchStep {
  const arrived = swapSteps.find(
    ({ requestId, status }) => requestId === step.requestId && status === 'done',
  );
  return step.status === 'sent' && arrived ? { ...step, status: 'done', file: arrived.file } : step;
}

/** Gives the steps of the corrected script the pictures and videos that were ordered for an earlier version. */
function withEarlierOrders(
  now: ScratchRun,
  versions: readonly ScratchRun[],
  swapSteps: readonly SwapStep[],
): ScratchStep[] {
  const isOrder = (version: ScratchRun, known: ScratchStep, step: ScratchStep) =>
    same(orderOf(version, known), orderOf(now, step));
  /** As with a picture that was drawn ahead, a scene keeps what it shows until the user asks for something else. */
  const isOfScene = (version: ScratchRun, known: ScratchStep, step: ScratchStep) =>
    idOf(now, step) !== undefined &&
    idOf(version, known) === idOf(now, step) &&
    same(materialOf(version, known), materialOf(now, step));
  // A scene may show a picture as one that was drawn ahead.
  const isPreview = ({ file }: SwapStep) => now.scenes.some(({ preview }) => file && preview === file);
  const taken = new Set(
    [...now.steps, ...(now.redraws ?? []).filter(isPreview)].map(({ requestId }) => requestId),
  );
  const orders = versions.flatMap((version) =>
    version.steps.filter(isOrdered).map((known) => ({ version, known })),
  );
  /** An order that several versions have taken over stands in the last one as it is now. */
  const asNow = ({ requestId }: ScratchStep) =>
    orders.find(({ known }) => known.requestId === requestId)!.known;
  let { steps } = now;
  for (const fits of [isOrder, isOfScene])
    steps = steps.map((step) => {
      if (!isOrdered(step) || orders.some(({ known }) => known.requestId === step.requestId)) return step;
      const fitting = orders.flatMap(({ version, known }) => {
        // In place of a picture that failed stands a card with the line.
        const isShown = known.status !== 'failed' || lineOf(version, known) === lineOf(now, step);
        return isShown && !taken.has(known.requestId) && fits(version, known, step) ? known : [];
      });
      const kept = fitting.find(({ key }) => key === step.key) ?? fitting[0];
      if (!kept) return step;
      taken.add(kept.requestId);
      const { key, scene, lines, ref } = step;
      return { ...asArrived(asNow(kept), swapSteps), key, scene, lines, ref };
    });
  return steps;
}

/** Returns the record of another version, which has copies of the film's pictures already. It says many of its lines. */
export const versionRun = (film: ScratchRun, now: ScratchRun): ScratchRun => ({
  ...now,
  earlier: versionsOf(film),
});

/** `before` is the record of the film, and `now` that of the corrected script. */
export function correctedRun(before: ScratchRun, now: ScratchRun): ScratchRun {
  const earlier = versionsOf(before);
  const steps = withEarlierOrders(now, earlier, swapStepsOf(before));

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
    const isPaid = requestId && (status === 'done' || status === 'sent');
    if (kind !== 'video' || !from || !start || !model || !isPaid) return [];
    const received = status === 'done' && ({ file, used: true } as const);
    return [{ key, kind, model, start, scene, requestId, status, sentAt, ...received }];
  });
  const revideos = [...(before.revideos ?? []), ...videos]
    .filter(({ requestId }) => steps.every((step) => step.requestId !== requestId))
    .flatMap((step) => {
      const scene = sceneWith(step.start);
      if (scene >= 0) return { ...step, scene };
      return step.scene < now.scenes.length ? step : [];
    })
    .map((step, at) => ({ ...step, key: `revideo-${at}` }));
  return { ...now, steps, redraws: unlessEmpty(redraws), revideos: unlessEmpty(revideos), earlier };
}
