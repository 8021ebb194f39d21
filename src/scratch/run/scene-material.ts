/**
 * Finds what a scene finally shows: its own picture, a fallback, a borrowed picture, a preview, or one that the user
 * swapped in.
 */
import { isOneOf, isWholeWithin } from '#ai/create/field-rules.ts';
import { isFlowFile, isMovie } from '#shared/scratch/ids.ts';
import { MATERIAL_KINDS, type MaterialKind } from '#shared/scratch/plan.ts';
import type { Material, ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import type { SwapTable } from '#shared/scratch/swap.ts';
import { firstPictureScene, spokenScenes, stepSceneOf } from './record/run-steps.ts';

type MaterialStep = ScratchStep & { kind: MaterialKind; scene: number };

export const isMaterialStep = (step: ScratchStep): step is MaterialStep => isOneOf(MATERIAL_KINDS, step.kind);
export const isFinished = (step?: ScratchStep) => step?.status === 'done' || step?.status === 'failed';
export const fileOrNull = (name: unknown) => (isFlowFile(name) ? name : null);

export const materialStepsOn = (run: ScratchRun, scene: number) =>
  run.steps.filter(isMaterialStep).filter((step) => step.scene === scene);

/** A video made from a picture replaces that picture only once it has arrived. */
export function materialStepOf(run: ScratchRun, scene: number): MaterialStep | undefined {
  const steps = materialStepsOn(run, scene);
  return steps.find(({ from, status }) => from && status === 'done') ?? steps.find(({ from }) => !from);
}

/** Returns the step that produced the picture from which the scene's video starts. */
export const startStepOf = (run: ScratchRun, scene: number) =>
  materialStepsOn(run, scene).find(
    ({ kind, status }) => (kind === 'photo' || kind === 'image') && status === 'done',
  );

export const i2vStartOf = (run: ScratchRun, scene: number) => fileOrNull(startStepOf(run, scene)?.file);

/** Returns the picture that later ones in a cartoon or clay flow use as their reference. */
export function referenceOf(run: ScratchRun): string | null {
  const first = run.steps.find(
    ({ kind, ref, status }) => kind === 'image' && ref === false && status === 'done',
  );
  return fileOrNull(first ? first.file : run.scenes[firstPictureScene(run)]?.preview);
}

function ownMaterialOf(run: ScratchRun, scene: number): Material | null {
  const step = materialStepOf(run, scene);
  if (step?.status === 'done')
    return { kind: step.kind, file: step.file, card: step.card, credit: step.credit };
  if (step) return (step.status === 'failed' && step.fell) || null;
  const [kind, file] = [run.picks[scene], run.scenes[scene]?.preview];
  return isFlowFile(file) && (kind === 'image' || (kind === 'video' && isMovie(file)))
    ? { kind, file, credit: run.scenes[scene]?.credit }
    : null;
}

export const materialOf = (run: ScratchRun, scene: number) =>
  ownMaterialOf(run, scene) ?? ownMaterialOf(run, stepSceneOf(run, scene));

export function swapOf(swaps: SwapTable | null | undefined, scene: number): SwapTable[number] | null {
  const { image, motion } = swaps?.[scene] ?? {};
  return isFlowFile(image) ? { image, motion: isWholeWithin(motion, 0, 4) ? motion : 0 } : null;
}

export function sceneMaterialOf(run: ScratchRun, scene: number, swaps?: SwapTable | null): Material | null {
  const file = swapOf(swaps, scene)?.image;
  if (!file) return materialOf(run, scene);
  // The film's video may have been made from the user's photo.
  const start = startStepOf(run, scene);
  return { kind: start?.file === file ? start.kind : isMovie(file) ? 'video' : 'image', file };
}

/** In the recording of all lines, line k belongs to the scene in entry k. */
export const voiceLineScenes = (run: ScratchRun, { lines }: Pick<ScratchStep, 'lines'>): number[] =>
  Array.isArray(lines) && lines.every((scene) => isWholeWithin(scene, 0, run.plan.scenes.length - 1))
    ? lines
    : spokenScenes(run);

/** Returns the file and the tempo of the line that is heard in a scene. */
export function spokenIn(run: ScratchRun, scene: number): { file: string; tempo?: number } | null {
  const voices = run.steps.filter(({ kind, status }) => kind === 'scratch' && status === 'done');
  const all = voices.find(({ option }) => option === 'voice-all');
  const part = all?.parts?.[voiceLineScenes(run, all).indexOf(scene)];
  if (all && isFlowFile(part)) return { file: part, tempo: all.tempo };
  const own = voices.find((step) => step !== all && step.scene === scene && step.file);
  const { file, tempo } = own ?? run.scenes[scene]?.voicePreview ?? {};
  return isFlowFile(file) ? { file, tempo } : null;
}

export const voiceOf = (run: ScratchRun, scene: number) => spokenIn(run, scene)?.file ?? null;
