/**
 * Cleans up at the start: removes old flows and incomplete files, and first warns the user when something paid for
 * would be lost.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { notSaved } from '#kit/not-saved.ts';
import { rm } from '#kit/patient-files.ts';
import { FLOW_RE } from '#shared/scratch/ids.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { readRun, runPathOf, saveRun } from './run-file.ts';
import { isServerStep } from './run-steps.ts';

const DAY_MS = 24 * 60 * 60_000;
const KEEP_MS = 7 * DAY_MS;
const STALL_GRACE_MS = 3 * DAY_MS;
/** The server keeps a script, or a result that was never downloaded, for this long. */
const PLAN_MS = 7 * DAY_MS;
export const SERVER_KEEP_MS = DAY_MS;

export const planExpiredOf = ({ planExpired, planId, at }: ScratchRun, nowMs: number) =>
  planExpired === true || (Boolean(planId) && nowMs - at > PLAN_MS);

export const stalledRun = ({ status, stalledAt }: ScratchRun) =>
  status !== 'done' && Number.isFinite(stalledAt);

export const swapStepsOf = ({ redraws, revideos }: ScratchRun) =>
  [redraws, revideos].flatMap((steps) => (Array.isArray(steps) ? steps.filter(Boolean) : []));

/** Whether a new picture or video was requested that isn't in the project yet. */
const holdsRedraw = (run: ScratchRun) =>
  Boolean(run.landing) ||
  swapStepsOf(run).some(({ status, used, bad }) => status === 'sent' || (status === 'done' && !used && !bad));

function holdsResults(run: ScratchRun): boolean {
  // The user can still take the film's project back from the trash.
  if (run.status === 'done') return holdsRedraw(run) || run.projectId !== null;
  const paid = run.steps.filter((step) => isServerStep(step) && step.option !== 'voice-part');
  return (
    run.status === 'built' ||
    // Pictures that were drawn before the film was begun.
    swapStepsOf(run).some(({ status }) => status === 'done') ||
    paid.some(({ status, reserved }) => status === 'done' || (status === 'failed' && reserved))
  );
}

export const modifiedAt = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => null,
  );

/** Returns the names of the folders of all flows, including the one for files without a flow. */
export async function flowFoldersIn(root: string): Promise<string[]> {
  const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory() && FLOW_RE.test(entry.name)).map(({ name }) => name);
}

async function verdictOn(
  dir: string,
  nowMs: number,
  hasProject: (id: string) => boolean,
): Promise<'keep' | 'remove' | { stall: ScratchRun }> {
  const run = await readRun(dir);
  if (run?.status === 'done' && run.projectId && hasProject(run.projectId)) return 'keep';
  const isOld = nowMs - ((await modifiedAt(runPathOf(dir))) ?? (await modifiedAt(dir)) ?? nowMs) > KEEP_MS;
  if (!run || !holdsResults(run)) return isOld ? 'remove' : 'keep';

  const sent = swapStepsOf(run).filter(({ status }) => status === 'sent');
  const waiting = sent.filter(({ sentAt }) => nowMs - sentAt! <= SERVER_KEEP_MS);
  if (Number.isFinite(run.stalledAt))
    return nowMs - run.stalledAt! > STALL_GRACE_MS && waiting.length === 0 ? 'remove' : 'keep';
  if (!isOld) return 'keep';
  for (const step of sent) if (step.kind === 'image' && !waiting.includes(step)) step.status = 'lost';
  // Writing the record makes it look recent, and a running film that looks recent is continued by itself.
  return { stall: { ...run, stalledAt: nowMs, status: run.status === 'running' ? 'paused' : run.status } };
}

/**
 * A finished film needs its flow as long as its project is there: whoever changes one of its pictures would otherwise have to
 * pay for the whole film again. Returns the number of removed folders. Never rejects.
 */
export async function pruneRuns(
  root: string,
  nowMs: number,
  isActive: (flow: string) => boolean,
  hasProject: (id: string) => boolean = () => false,
): Promise<number> {
  let removed = 0;
  for (const flow of await flowFoldersIn(root)) {
    const dir = join(root, flow);
    const verdict = await verdictOn(dir, nowMs, hasProject).catch(() => 'keep' as const);
    // Whether the flow is active is checked last, because the user may have resumed it meanwhile.
    if (verdict === 'keep' || isActive(flow)) continue;
    if (verdict === 'remove')
      removed += await rm(dir, { recursive: true }).then(
        () => 1,
        () => 0,
      );
    else await saveRun(dir, verdict.stall).catch(notSaved('stalled video without footage'));
  }
  return removed;
}

/** Removes incomplete files of an earlier run. Files changed since `startedMs` belong to this run and stay. */
export async function sweepScratchParts(sourceDir: string, root: string, startedMs: number): Promise<number> {
  const flowDirs = (await flowFoldersIn(root)).map((flow) => join(root, flow));
  let removed = 0;
  for (const dir of [sourceDir, ...flowDirs]) {
    const begins = dir === sourceDir ? '.scratch-' : '.';
    for (const name of await readdir(dir).catch(() => [])) {
      const path = join(dir, name);
      const isLeft =
        name.startsWith(begins) &&
        name.endsWith('.part') &&
        ((await modifiedAt(path)) ?? startedMs) < startedMs;
      if (isLeft)
        removed += await rm(path).then(
          () => 1,
          () => 0,
        );
    }
  }
  return removed;
}
