/**
 * Copies a finished flow's pictures and videos into the folder of a new one, so that another version doesn't buy them
 * again.
 */
import { mkdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import { fileExists } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { isFlowFile, isMovie, scratchFlowOf } from '#shared/scratch/ids.ts';
import { SCENES_MAX } from '#shared/scratch/plan.ts';
import type { Material } from '#shared/scratch/run.ts';
import type { Seeded } from '#shared/scratch/swap.ts';
import { placeInto } from '../run/materials/place.ts';
import { runPathOf } from '../run/record/run-file.ts';
import { sceneMaterialOf } from '../run/scene-material.ts';
import { cleanSwaps, findRunFor } from '../run/swap/swap-record.ts';
import type { SeedAnswer } from './requests.ts';
import type { FlowServices } from './services.ts';

/** The user's own photos and clips aren't copied but read from their original place. */
const COPIED_KINDS = ['image', 'stock', 'video'];

/** The credit of a stock photo is stored in a file beside it, which is copied too. */
async function seedScene({ kind, file, credit }: Material, scene: number, from: string, to: string) {
  if (!COPIED_KINDS.includes(kind) || !isFlowFile(file)) return { kind };
  const name = `seed-${scene}${extname(file).toLowerCase()}`;
  const placed = await placeInto(to, join(from, file), name, credit && { credit });
  return placed.ok ? { kind: isMovie(name) ? 'video' : 'image', file: name } : null;
}

export async function seedFlow(
  payload: unknown,
  { root, log }: Pick<FlowServices, 'root' | 'log'>,
): Promise<SeedAnswer> {
  if (isChurch()) return failed('off');
  const { projectId, ...asked } = asRecord(payload) ?? {};
  const flow = scratchFlowOf(asked.flow);
  const wanted = new Set(listOf(asked.scenes).filter((scene) => isWholeWithin(scene, 0, SCENES_MAX - 1)));
  if (!isValidId(projectId) || !flow || wanted.size === 0) return failed('invalid');
  const found = await findRunFor(root, projectId);
  if (!found) return failed('notfound');
  const dir = join(root, flow);
  if (await fileExists(runPathOf(dir))) return failed('busy');
  await mkdir(dir, { recursive: true }).catch(() => {});

  const swaps = cleanSwaps(found.run, asked.swaps);
  const scenes: Record<number, Seeded[number]> = {};
  for (const scene of wanted) {
    const material = sceneMaterialOf(found.run, scene, swaps);
    scenes[scene] = material && (await seedScene(material, scene, found.dir, dir));
  }
  log('scratch-seed', `scenes ${wanted.size}`);
  return { ok: true, scenes };
}
