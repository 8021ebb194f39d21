/** Finds, reads and writes the record of a finished flow and its swaps. */
import { join } from 'node:path';
import type { AiFeatures } from '#ai/create/ai-features.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { isFlowFile } from '#shared/scratch/ids.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import type { OrderedVideo, SwapInfo, SwapStep, SwapTable } from '#shared/scratch/swap.ts';
import { flowFoldersIn, planExpiredOf, SERVER_KEEP_MS, swapStepsOf } from '../record/clean-up.ts';
import { loadRun, saveRun } from '../record/run-file.ts';
import { imageOptionOf } from '../record/run-steps.ts';
import { fileOrNull, i2vStartOf, materialOf, sceneMaterialOf, swapOf, voiceOf } from '../scene-material.ts';

/** Most pictures that the server draws for one script, including those of the original flow. */
const PLAN_IMAGES_MAX = 12;
const MOTIONS = 4;

export interface FoundRun {
  dir: string;
  run: ScratchRun;
}

const receivedFiles = (steps: readonly { status: string; file?: string; bad?: true }[]) => [
  ...new Set(
    steps.flatMap(({ status, file, bad }) => (status === 'done' && !bad && isFlowFile(file) ? file : [])),
  ),
];

const pictureSteps = ({ steps }: ScratchRun) => steps.filter(({ kind }) => kind === 'image');

/**
 * The pictures that were there before the film was begun. Another version of a film takes over those of the first one,
 * and no step of its own has made them. A stock photo stays in its scene, which names the photographer.
 */
const earlierPictures = ({ picks, scenes }: ScratchRun) =>
  scenes.flatMap(({ preview, credit }, scene) =>
    picks[scene] === 'image' && !credit && isFlowFile(preview) ? preview : [],
  );

export const pictureFiles = (run: ScratchRun) => [
  ...new Set([...earlierPictures(run), ...receivedFiles([...pictureSteps(run), ...(run.redraws ?? [])])]),
];

/** The videos that the scene had before the film's script was corrected, and that the film shows nowhere. */
function earlierVideosOf(run: ScratchRun, scene: number): string[] {
  const { id } = run.plan.scenes[scene]!;
  const isOfScene = (version: ScratchRun, at?: number) =>
    id !== undefined && version.plan.scenes[at ?? -1]?.id === id;
  const taken = [...run.steps, ...(run.revideos ?? [])].map(({ file }) => file);
  const files = (run.earlier ?? []).flatMap((version) =>
    receivedFiles(version.steps.filter((step) => step.kind === 'video' && isOfScene(version, step.scene))),
  );
  return [...new Set(files)].filter((file) => !taken.includes(file));
}

/**
 * What can take the place of a scene's first material: any drawn picture, the one from which the film has made the
 * scene's video, and the videos that were made for it since.
 */
const replacementsFor = (run: ScratchRun, scene: number) => [
  ...earlierVideosOf(run, scene),
  ...pictureFiles(run),
  ...ownVideosOf(run, scene).map(({ start }) => start),
  ...receivedFiles((run.revideos ?? []).filter((step) => step.scene === scene)),
];

/** What a scene can show without an order. */
export const filesFor = (run: ScratchRun, scene: number) => [
  ...replacementsFor(run, scene),
  fileOrNull(materialOf(run, scene)?.file),
];

/**
 * Cleans the table of swaps sent by the page. A scene whose entry names its first material, or a file that the flow
 * never received, shows its first material.
 */
export function cleanSwaps(run: ScratchRun, raw: unknown): SwapTable {
  return Object.fromEntries(
    run.plan.scenes.flatMap((_, scene) => {
      const swap = swapOf(raw as SwapTable | null, scene);
      return swap && replacementsFor(run, scene).includes(swap.image) ? [[scene, swap]] : [];
    }),
  );
}

/** Whether a result is still expected or has arrived. */
const isGood = ({ status, bad }: SwapStep) =>
  status === 'todo' || status === 'sent' || (status === 'done' && !bad);

/** Whether a result is still expected, or has arrived but was never in the project. */
const isOpen = (step: SwapStep) => isGood(step) && !(step.status === 'done' && step.used);

/** What somebody else has ordered can only be fetched with his sign-in, until it has arrived. */
export const isFor = (user: string | null, run: ScratchRun, { status, account = run.account }: SwapStep) =>
  status === 'done' || !user || !account || account === user;

export const pendingRedraw = (run: ScratchRun, scene: number, user: string | null) =>
  run.redraws?.find((step) => step.scene === scene && isOpen(step) && isFor(user, run, step));

export const videosOf = (run: ScratchRun, scene: number, user: string | null) =>
  (run.revideos ?? []).filter((step) => step.scene === scene && isGood(step) && isFor(user, run, step));

/** The video that the film itself has made from a picture of the scene. It was in the project from the beginning. */
export function ownVideosOf(run: ScratchRun, scene: number): (OrderedVideo & { file: string })[] {
  const { kind, file } = materialOf(run, scene) ?? {};
  const start = run.i2v && i2vStartOf(run, scene);
  return kind === 'video' && isFlowFile(file) && start ? [{ start, file, used: true }] : [];
}

export const isOverdue = ({ status, sentAt }: SwapStep, nowMs: number) =>
  status === 'sent' && nowMs - sentAt! > SERVER_KEEP_MS;

function pendingKind(step: SwapStep | undefined, nowMs: number) {
  if (step?.status === 'done') return 'sure';
  if (step?.status !== 'sent') return undefined;
  if (isOverdue(step, nowMs)) return 'lost';
  return step.reserved ? 'sure' : 'unsure';
}

/** Closes requests whose results the server no longer keeps. Returns whether there were any. */
export function markLost(run: ScratchRun, nowMs: number): boolean {
  const overdue = swapStepsOf(run).filter((step) => isOverdue(step, nowMs));
  for (const step of overdue) step.status = 'lost';
  return overdue.length > 0;
}

export function redrawFull(run: ScratchRun): boolean {
  const own = pictureSteps(run).filter(
    ({ status, reserved }) => status !== 'todo' && (status !== 'failed' || reserved),
  );
  const redrawn = run.redraws?.filter(({ status }) => status !== 'failed') ?? [];
  return own.length + redrawn.length >= PLAN_IMAGES_MAX;
}

export function swapInfo(run: ScratchRun, nowMs: number, user: string | null): SwapInfo {
  const scenes = run.plan.scenes.map(({ text }, scene): SwapInfo['scenes'][number] => {
    const material = sceneMaterialOf(run, scene);
    const kind = pendingKind(pendingRedraw(run, scene, user), nowMs);
    const videos = videosOf(run, scene, user).filter((step) => pendingKind(step, nowMs) === 'sure');
    const last = run.redraws?.findLast((step) => step.scene === scene);
    return {
      got: material?.kind ?? 'card',
      spoken: voiceOf(run, scene) ? text : undefined,
      file: fileOrNull(material?.file),
      pending: kind === 'lost' ? undefined : kind,
      lost: kind === 'lost' || last?.status === 'lost' || undefined,
      videos: [
        ...ownVideosOf(run, scene),
        ...videos.map(({ start, note, file, used }) => ({ start, note, file, used })),
        ...earlierVideosOf(run, scene).map((file) => ({ start: null, file, used: true as const })),
      ],
    };
  });
  return { scenes, images: pictureFiles(run), expired: planExpiredOf(run, nowMs), full: redrawFull(run) };
}

export function redrawOn(features: Pick<AiFeatures, 'on'> | null, run: ScratchRun): boolean {
  const on = features?.on ?? [];
  return on.includes('scratch') && (imageOptionOf(run) !== 'basic' || on.includes('image'));
}

/** Each further scene that shows the same picture crops and moves it differently. */
export function motionFor(run: ScratchRun, scene: number, file: string, swaps: SwapTable): number {
  const others = run.plan.scenes.filter(
    (_, at) => at !== scene && sceneMaterialOf(run, at, swaps)?.file === file,
  );
  return others.length === 0 ? 0 : ((others.length - 1) % MOTIONS) + 1;
}

/** When the page refused the result, its picture or video stays open. The next press then uses it without a request. */
export function markLanded(run: ScratchRun, key: string, applied: boolean): boolean {
  const { landing } = run;
  if (landing?.key !== key) return false;
  // A picture that was ordered for the scene may also have been chosen among those that are there.
  for (const step of swapStepsOf(run))
    if (applied && step.scene === landing.scene && step.file === landing.image) step.used = true;
  run.landing = undefined;
  return true;
}

export async function findRunFor(root: string, projectId: string): Promise<FoundRun | null> {
  for (const flow of await flowFoldersIn(root)) {
    const dir = join(root, flow);
    const run = await loadRun(dir);
    if (run?.status === 'done' && run.projectId === projectId && run.build?.reel) return { dir, run };
  }
  return null;
}

/** Saving clears the mark for removal, because the flow is in use. */
export function persistRun(dir: string, run: ScratchRun): Promise<void> {
  run.stalledAt = undefined;
  return saveRun(dir, run);
}

const runLocks = createKeyedQueue();

/**
 * Lets only one caller at a time read, change and write a record. `work` receives the record as it is on the disk at
 * that moment.
 */
export const withRunLock = <Result>(
  { dir, run }: FoundRun,
  work: (run: ScratchRun) => Promise<Result> | Result,
) => runLocks.inTurn(dir, async () => work((await loadRun(dir)) ?? run));
