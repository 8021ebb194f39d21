/**
 * Copies a finished flow's pictures and videos into the folder of a new one, so that another version doesn't buy
 * them again. The user's own photos and videos are named as the flow still has them, since he may have moved them.
 */
import { mkdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import { fileExists } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { isFlowFile, isMovie, scratchFlowOf } from '#shared/scratch/ids.ts';
import { SCENES_MAX } from '#shared/scratch/plan.ts';
import type { Material, ScratchRun } from '#shared/scratch/run.ts';
import type { Seeded } from '#shared/scratch/swap.ts';
import { addPicked, type PickedPaths } from '../intake/picked-paths.ts';
import { placeInto } from '../run/materials/place.ts';
import { readRun } from '../run/record/run-file.ts';
import { sceneMaterialOf } from '../run/scene-material.ts';
import { cleanSwaps, findRunFor } from '../run/swap/swap-record.ts';
import type { SeedAnswer } from './requests.ts';
import type { FlowServices } from './services.ts';

interface Seeding {
  run: ScratchRun;
  from: string;
  to: string;
  picked: PickedPaths;
}

/** Returns null for a file that can't be copied. */
async function seedScene(
  { run, from, to, picked }: Seeding,
  scene: number,
  { kind, file, credit }: Material,
): Promise<Seeded[number] | 'space'> {
  if (!isFlowFile(file)) return { kind };
  const stored = join(from, file);
  const { photo, clip } = run.scenes[scene]!;
  if (kind === 'photo') {
    // The cuts recognise a photo by the name of its file.
    const path = photo && (await fileExists(photo)) ? photo : stored;
    await addPicked(picked.scratchPickedPhotos, path);
    return { kind, photo: path };
  }
  if (kind === 'own-video') {
    await addPicked(picked.scratchPickedVideos, stored);
    return { kind, clip: clip && { ...clip, path: stored, start: 0, end: clip.end - clip.start } };
  }
  // The new flow gets a copy of this one's files, too. Those seeded for an earlier version must not replace its own.
  const name = `seed-${basename(to)}-${scene}${extname(file).toLowerCase()}`;
  // The credit of a stock photo is stored in a file beside it, which is copied too.
  const placed = await placeInto(to, stored, name, credit && { credit });
  if (placed.ok) return { kind: isMovie(name) ? 'video' : 'image', file: name, credit };
  return placed.reason === 'space' ? 'space' : null;
}

export async function seedFlow(
  payload: unknown,
  { root, intake: picked, log }: Pick<FlowServices, 'root' | 'intake' | 'log'>,
): Promise<SeedAnswer> {
  if (isChurch()) return failed('off');
  const { projectId, ...asked } = asRecord(payload) ?? {};
  const flow = scratchFlowOf(asked.flow);
  const wanted = new Set(listOf(asked.scenes).filter((scene) => isWholeWithin(scene, 0, SCENES_MAX - 1)));
  if (!isValidId(projectId) || !flow || wanted.size === 0) return failed('invalid');
  const found = await findRunFor(root, projectId);
  if (!found) return failed('notfound');
  const dir = join(root, flow);
  // A film whose record is damaged is begun anew, with what is still there of it.
  if (await readRun(dir)) return failed('busy');
  await mkdir(dir, { recursive: true }).catch(() => {});

  const { run } = found;
  const swaps = cleanSwaps(run, asked.swaps);
  const seeding = { run, from: found.dir, to: dir, picked };
  const scenes: Record<number, Seeded[number]> = {};
  for (const scene of wanted) {
    const material = sceneMaterialOf(run, scene, swaps);
    const seeded = material && (await seedScene(seeding, scene, material));
    // The new version would show text cards instead of its pictures.
    if (seeded === 'space') return failed('space');
    scenes[scene] = seeded;
  }
  for (const { photo } of run.spares ?? []) await addPicked(picked.scratchPickedPhotos, photo);
  log('scratch-seed', `scenes ${wanted.size}`);
  return { ok: true, scenes, spares: run.spares };
}
