/** Tells what was drawn for a film, also when it was stopped or finished without the page. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { asRecord } from '#shared/record.ts';
import { isFlowFile, scratchFlowOf } from '#shared/scratch/ids.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { swapStepsOf } from '../run/record/clean-up.ts';
import { loadRun } from '../run/record/run-file.ts';
import { stepSceneOf } from '../run/record/run-steps.ts';
import { materialOf, materialStepsOn } from '../run/scene-material.ts';
import { ownVideosOf, pictureFiles } from '../run/swap/swap-record.ts';
import type { PicturesAnswer } from './requests.ts';
import { scratchThumbOf } from './thumbs.ts';

function drawnFor(run: ScratchRun, scene: number) {
  if (run.picks[scene] !== 'image' || stepSceneOf(run, scene) !== scene) return {};
  const { kind, file } = materialOf(run, scene) ?? {};
  const { status, requestId, sentAt = run.at } = materialStepsOn(run, scene)[0] ?? {};
  return {
    // A picture that failed is replaced by other material.
    file: kind === 'image' && isFlowFile(file) ? file : undefined,
    ordered: status === 'sent' && requestId ? { requestId, at: sentAt } : undefined,
  };
}

/** The film's videos that were made from a picture, with that picture. */
const videosIn = (run: ScratchRun) =>
  [...run.plan.scenes.keys()]
    .flatMap((scene) => ownVideosOf(run, scene))
    .concat((run.revideos ?? []).flatMap(({ file, start }) => (isFlowFile(file) ? { file, start } : [])));

export async function filmPictures(payload: unknown, root: string): Promise<PicturesAnswer> {
  const flow = scratchFlowOf(asRecord(payload)?.flow);
  const dir = join(root, flow ?? '');
  const run = flow && !isChurch() ? await loadRun(dir) : null;
  if (!run) return failed('notfound');
  const steps = [...run.steps, ...swapStepsOf(run)];
  const videos = videosIn(run);
  const shown = [
    ...[...pictureFiles(run), ...videos.map(({ start }) => start)].map((file) => ({ file, start: file })),
    ...videos,
  ];
  const pictures = shown
    .filter(({ file }, at) => shown.findIndex((other) => other.file === file) === at)
    .map(async ({ file, start }) => ({
      file,
      // No request has brought the copies that another version has made of a film's pictures.
      requestId: steps.find((step) => step.file === file)?.requestId ?? randomUUID(),
      thumb: (await scratchThumbOf(join(dir, start))) ?? undefined,
    }));
  return {
    ok: true,
    projectId: run.projectId ?? undefined,
    scenes: run.plan.scenes.map(({ id }, scene) => ({
      id,
      prompt: run.scenes[scene]!.prompt,
      ...drawnFor(run, scene),
    })),
    pictures: await Promise.all(pictures),
  };
}
