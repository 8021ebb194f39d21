/** Replaces the picture or video of one scene, and bakes the whole reel again with unchanged times. */
import { randomBytes } from 'node:crypto';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import type { Waits } from '#ai/create/until-settled.ts';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import type { BakeAnswer, BakeInput, BakeScene, ReelPlan } from '#shared/scratch/bake.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type {
  CardsAnswer,
  RedrawStep,
  RevideoStep,
  SwapAnswer,
  SwapFailure,
  SwapResult,
  SwapTable,
} from '#shared/scratch/swap.ts';
import { bakeInputOf, showsCard } from '../bake-input.ts';
import { sceneFactsOf } from '../run-views.ts';
import { sceneMaterialOf } from '../scene-material.ts';
import type { StepHandlers } from '../step-handlers.ts';
import { redraw } from './redraw.ts';
import { type RevideoHands, revideo } from './revideo.ts';
import type { Press } from './send-step.ts';
import { cleanSwaps, filesFor, markLost, motionFor } from './swap-record.ts';

/** Seconds. */
const REEL_SLACK = 0.002;

export type Way =
  | { way: 'other'; file: unknown }
  | { way: 'new'; imageWith(waits: Waits): StepHandlers['image'] }
  | ({ way: 'video' } & RevideoHands);

interface Swap extends Press {
  projectId: string;
  /** The project's table of swaps, as sent by the page. */
  swaps: unknown;
  /** The corrected lines for which the project's cards were made. */
  said: readonly string[];
  base: string;
  bake(input: BakeInput): Promise<BakeAnswer>;
}

/** The times must be equal, because the project's cuts and captions wouldn't fit otherwise. */
const sameReel = (next: ReelPlan, first: ReelPlan) =>
  next.scenes.length === first.scenes.length &&
  next.scenes.every(({ start, end }, at) =>
    [start - first.scenes[at]!.start, end - first.scenes[at]!.end].every(
      (off) => Math.abs(off) <= REEL_SLACK,
    ),
  );

async function materialBy(
  how: Way,
  press: Press,
  swaps: SwapTable,
): Promise<{ ok: true; file: string; step?: RedrawStep | RevideoStep } | SwapFailure> {
  const { run, scene, persist } = press;
  const current = sceneMaterialOf(run, scene, swaps);
  if (how.way === 'new' && current?.kind === 'video') return failed('invalid');
  if (how.way === 'other') {
    const file = filesFor(run, scene).find((each) => each === how.file && each !== current?.file);
    return file ? { ok: true, file } : failed('invalid');
  }
  if (markLost(run, Date.now())) await persist();
  return how.way === 'new' ? redraw(press, how.imageWith) : revideo(press, swaps, how);
}

/**
 * Bakes the reel again when a card no longer says what its line says. The words on cards cost nothing, so no record of it is
 * kept.
 */
export async function renewCards(
  { run, swaps: table, said, bake }: Pick<Swap, 'run' | 'swaps' | 'said' | 'bake'>,
  lines: readonly string[],
): Promise<CardsAnswer> {
  if (!run.build?.reel) return failed('invalid');
  const swaps = cleanSwaps(run, table);
  const [shown, wanted] = [said, lines].map((each) => bakeInputOf(run, swaps, each)) as [
    BakeInput,
    BakeInput,
  ];
  const isSame = ({ word }: BakeScene, at: number) => word === shown.scenes[at]!.word || !showsCard(run, at);
  if (wanted.scenes.every(isSame)) return failed('same');
  const baked = await bake(wanted);
  if (!baked.ok) return baked;
  const { file, fingerprint, reel, words } = baked;
  if (sameReel(reel, run.build.reel)) return { ok: true, build: { file, fingerprint, words } };
  await rm(file.path, { force: true }).catch(() => {});
  return failed('changed');
}

/** The result is stored in the record before it is returned, because the page may be closed by then. */
export async function swapScene(swap: Swap, how: Way): Promise<SwapAnswer> {
  const { run, scene, signal, persist, projectId, base } = swap;
  if (!run.build?.reel || !isWholeWithin(scene, 0, run.plan.scenes.length - 1)) return failed('invalid');
  const swaps = cleanSwaps(run, swap.swaps);
  const material = await materialBy(how, swap, swaps);
  if (!material.ok) return material;

  const { file: image, step } = material;
  const motion = isMovie(image) ? 0 : motionFor(run, scene, image, swaps);
  const table = cleanSwaps(run, { ...swaps, [scene]: { image, motion } });
  const baked = await swap.bake(bakeInputOf(run, table, swap.said));
  if (!baked.ok) {
    // A broken file of another scene says nothing about the new one, which was just paid for.
    if (baked.reason !== 'material' || baked.scene !== scene || !step)
      return failed(signal.aborted ? 'cancelled' : baked.reason);
    step.bad = true;
    await persist();
    return failed('material');
  }
  const { file, fingerprint, reel, words } = baked;
  if (!sameReel(reel, run.build.reel)) {
    await rm(file.path, { force: true }).catch(() => {});
    return failed('changed');
  }

  const at = Date.now();
  const result: SwapResult = {
    key: `land-${at}-${randomBytes(3).toString('hex')}`,
    scene,
    image,
    motion,
    base,
    build: { file, fingerprint, reel, words },
    sceneFacts: sceneFactsOf(run, table),
    plan: { template: run.plan.template, scenes: run.plan.scenes.map(({ text }) => ({ text })) },
    language: run.language,
  };
  run.landing = { ...result, projectId, at };
  await persist();
  const isEarlier = Boolean(swap.ask) && step?.kind === 'image' && step.ask !== swap.ask;
  return { ok: true, isEarlier, ...result };
}
