/** Requests a new video for one scene of a finished flow. It starts from the picture that the scene shows. */

import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { textUpTo } from '#shared/record.ts';
import { isVideoFor, type RevideoStep, type SwapTable } from '#shared/scratch/swap.ts';
import { derivedId, type SceneClient } from '../materials/ai-job.ts';
import { aiVideoFor, type ScenePending } from '../materials/ai-video.ts';
import { startCheckFor, type Verdict } from '../materials/picture-check.ts';
import { checkListOf, scenePromptOf } from '../prompts.ts';
import { fileOrNull, i2vStartOf, sceneMaterialOf } from '../scene-material.ts';
import { type Press, type Received, sendStep, waitsFor } from './send-step.ts';
import { isFor, isOpen } from './swap-record.ts';

const SECONDS = 5;

export interface RevideoHands {
  client: SceneClient;
  pending: ScenePending;
  model: string;
}

function startOf({ run, scene }: Press, swaps: SwapTable): string | null {
  const { kind, file } = sceneMaterialOf(run, scene, swaps) ?? {};
  if (kind === 'video') return i2vStartOf(run, scene);
  return kind === 'image' || kind === 'photo' || kind === 'stock' ? fileOrNull(file) : null;
}

async function checkStart(
  { run, dir, scene, signal, waits }: Press,
  client: SceneClient,
  start: string,
): Promise<Verdict> {
  const check = (attempt: number) =>
    startCheckFor(
      { client, waits, dir, signal, requestId: derivedId(randomUUID(), `revideo-check-${attempt}`) },
      { file: join(dir, start), material: checkListOf(run, scene) },
    );
  const first = await check(0);
  return !first.ok && first.why === 'unchecked' ? check(1) : first;
}

function openRequestOf({ run, scene, ask, user }: Press, start: string, model: string) {
  const same = (run.revideos ?? []).filter(
    (step) =>
      isOpen(step) &&
      isFor(user, run, step) &&
      step.scene === scene &&
      isVideoFor(step, { start, model, wish: ask }),
  );
  return same.find(({ status }) => status === 'done') ?? same[0];
}

export async function revideo(press: Press, swaps: SwapTable, hands: RevideoHands): Promise<Received> {
  const { run, scene, signal, ask } = press;
  const { client, model } = hands;
  const start = startOf(press, swaps);
  if (!start) return failed('nostart');

  // An unfinished request is searched before the picture is checked, since a failed check must not block a video that
  // is already paid for.
  const open = openRequestOf(press, start, model);
  const verdict = !open && run.check ? await checkStart(press, client, start) : null;
  if (signal.aborted) return failed('cancelled');
  if (verdict && !verdict.ok) return { ...failed('unfit'), why: verdict.why };

  run.revideos ??= [];
  const step: RevideoStep = open ?? {
    key: `revideo-${run.revideos.length}`,
    kind: 'video',
    scene,
    requestId: randomUUID(),
    model,
    start,
    status: 'todo',
    note: ask,
  };
  if (!open) run.revideos.push(step);
  return fetchRevideo(press, step, hands);
}

export function fetchRevideo(
  press: Press,
  step: RevideoStep,
  { client, pending }: Pick<RevideoHands, 'client' | 'pending'>,
): Promise<Received> {
  const { run, dir, scene, signal } = press;
  const { model, start, note } = step;
  const prompt = textUpTo(run.scenes[scene]?.videoPrompt, AI_PROMPT_MAX) || scenePromptOf(run, scene);
  const wish = { prompt, seconds: SECONDS, model, refImage: join(dir, start), note };
  const waits = waitsFor(press, step);
  return sendStep(press, step, () =>
    aiVideoFor({ client, waits, requestId: step.requestId, dir, signal }, pending, wish).catch(() =>
      failed('unavailable'),
    ),
  );
}
