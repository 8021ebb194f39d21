import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isListOf, isOneOf, isWholeWithin } from '#ai/create/field-rules.ts';
import { unlessMissing } from '#kit/file-facts.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import { scratchFlowOf } from '#shared/scratch/ids.ts';
import { PICKS, SCENES_MAX } from '#shared/scratch/plan.ts';
import { RUN_STATUSES, type ScratchRun, STEP_STATUSES } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import { writeWhole } from '../materials/place.ts';
import { isServerStep } from './run-steps.ts';

export const runPathOf = (dir: string) => join(dir, 'run.json');

export const saveRun = (dir: string, run: ScratchRun): Promise<void> =>
  writeWhole(runPathOf(dir), JSON.stringify(run));

/** Returns the file's content unchecked, or undefined when it is missing or invalid JSON. */
export const readRunFile = (dir: string): Promise<unknown> =>
  readFile(runPathOf(dir)).then(jsonOf, () => null);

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
export async function readRun(dir: string): Promise<ScratchRun | null> {
  const stored = jsonOf(await readFile(runPathOf(dir)).catch(unlessMissing));
  return isRun(stored) ? stored : null;
}

/** Loads the stored record. Only its structure is checked, so file names in it must be checked before they are used. */
export const loadRun = (dir: string): Promise<ScratchRun | null> => readRun(dir).catch(() => null);
