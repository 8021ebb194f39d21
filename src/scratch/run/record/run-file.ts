import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isListOf, isOneOf, isWholeWithin } from '#ai/create/field-rules.ts';
import { keepSpareCopy, readOrSpare } from '#kit/spare-copy.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import { scratchFlowOf } from '#shared/scratch/ids.ts';
import { PICKS, SCENES_MAX } from '#shared/scratch/plan.ts';
import { RUN_STATUSES, type ScratchRun, STEP_STATUSES } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import { writeWhole } from '../materials/place.ts';
import { isServerStep } from './run-steps.ts';

export const runPathOf = (dir: string) => join(dir, 'run.json');

export async function saveRun(dir: string, run: ScratchRun): Promise<void> {
  await writeWhole(runPathOf(dir), JSON.stringify(run));
  await keepSpareCopy(runPathOf(dir));
}

/** Steps contain no other records before their request id. */
const STEP_ID = /"key":"([\w-]+)"[^{}]*?"requestId":"([^"]+)"/g;

/**
 * Returns the request ids of a flow's steps by their keys, as far as a damaged record and the files beside the voices
 * still tell them.
 */
export async function requestIdsIn(dir: string): Promise<ReadonlyMap<string, string>> {
  const ids = new Map<string, string>();
  for (const name of await readdir(dir)) {
    const [, key] = /^(voice-(?:\d+|all))\.json$/.exec(name) ?? [];
    const beside = key && asRecord(jsonOf(await readFile(join(dir, name))))?.requestId;
    if (isUuid(beside)) ids.set(key!, beside);
  }
  const text = await readFile(runPathOf(dir), 'utf8');
  // The steps of the film before it was corrected come behind its own.
  for (const [, key, id] of [...text.matchAll(STEP_ID)].reverse()) if (isUuid(id)) ids.set(key!, id);
  return ids;
}

function isStep(value: unknown): boolean {
  const { key, status, scene, kind, requestId } = asRecord(value) ?? {};
  if (typeof key !== 'string' || !isOneOf(STEP_STATUSES, status)) return false;
  if (key === 'bake' || key === 'project') return true;
  return (
    isWholeWithin(scene, 0, SCENES_MAX - 1) &&
    (isServerStep({ kind }) ? isUuid(requestId) : isOneOf(PICKS, kind))
  );
}

function isRun(value: unknown): value is ScratchRun {
  const { v, flow, status, plan, picks, scenes, steps } = asRecord(value) ?? {};
  const lines = asRecord(plan)?.scenes;
  return (
    v === 1 &&
    scratchFlowOf(flow) !== null &&
    isOneOf(RUN_STATUSES, status) &&
    isListOf(lines, 1, SCENES_MAX) &&
    lines.every((scene) => typeof asRecord(scene)?.text === 'string') &&
    [picks, scenes].every((list) => isListOf(list, lines.length, lines.length)) &&
    Array.isArray(steps) &&
    steps.every(isStep)
  );
}

/** Like `loadRun`, but rejects when there is a record that can't be read now. */
export const readRun = (dir: string): Promise<ScratchRun | null> =>
  readOrSpare(runPathOf(dir), (text) => {
    const stored = jsonOf(text);
    return isRun(stored) ? stored : null;
  });

/** Loads the stored record. Only its structure is checked, so file names in it must be checked before they are used. */
export const loadRun = (dir: string): Promise<ScratchRun | null> => readRun(dir).catch(() => null);
