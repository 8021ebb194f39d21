/** Tells what was drawn for a film, also when it was stopped or finished without the page. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { isFlowFile, isMovie, scratchFlowOf } from '#shared/scratch/ids.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { swapStepsOf } from '../run/record/clean-up.ts';
import { loadRun } from '../run/record/run-file.ts';
import { materialOf, materialStepsOn } from '../run/scene-material.ts';
import { ownVideosOf, pictureFiles } from '../run/swap/swap-record.ts';
import type { PicturesAnswer } from './requests.ts';
import type { FlowServices } from './services.ts';
import { scratchThumbOf } from './thumbs.ts';

function orderFor(run: ScratchRun, scene: number): string | undefined {
  const { status, requestId } = materialStepsOn(run, scene)[0] ?? {};
  return run.picks[scene] === 'image' && status === 'sent' ? requestId : undefined;
}

/** Whether the film has a picture of the scene's own, and not another one's or what took the place of one that failed. */
const isDrawn = (run: ScratchRun, scene: number) =>
  run.scenes[scene]!.preview !== undefined ||
  (run.picks[scene] === 'image' && materialStepsOn(run, scene)[0]?.status === 'done');

export async function filmPictures(
  payload: unknown,
  { root, frameOf }: Pick<FlowServices, 'root' | 'frameOf'>,
): Promise<PicturesAnswer> {
  const flow = scratchFlowOf(asRecord(payload)?.flow);
  const dir = join(root, flow ?? '');
  const run = flow ? await loadRun(dir) : null;
  if (!run) return failed('notfound');
  const steps = [...run.steps, ...swapStepsOf(run)];
  const scenes = [...run.plan.scenes.keys()];
  const videos = [...scenes.flatMap((scene) => ownVideosOf(run, scene)), ...(run.revideos ?? [])];
  const shown = scenes.map((scene) => materialOf(run, scene));
  const files = new Set([
    ...pictureFiles(run),
    ...run.scenes.map(({ preview }) => preview),
    ...videos.flatMap(({ start, file }) => [start, file]),
    // A video may also have been made from words alone.
    ...shown.map((material) => (material?.kind === 'video' ? material.file : undefined)),
  ]);
  const pictures = [...files].filter(isFlowFile).map(async (file) => ({
    file,
    // No request has brought the copies that another version has made of a film's pictures.
    requestId: steps.find((step) => step.file === file)?.requestId ?? randomUUID(),
    thumb:
      (await scratchThumbOf(join(dir, file), isMovie(file) ? frameOf : undefined).catch(() => null)) ??
      undefined,
  }));
  return {
    ok: true,
    projectId: run.projectId ?? undefined,
    scenes: scenes.map((scene) => ({
      id: run.plan.scenes[scene]!.id,
      text: run.plan.scenes[scene]!.text,
      prompt: run.scenes[scene]!.prompt,
      file: shown[scene]?.file,
      isDrawn: isDrawn(run, scene),
      ordered: orderFor(run, scene),
    })),
    pictures: await Promise.all(pictures),
  };
}
