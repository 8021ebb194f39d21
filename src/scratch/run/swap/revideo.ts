/** Requests a new video for one scene of a finished flow. It starts from the picture that the scene shows. */

import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { textUpTo } from '#shared/record.ts';
import { type RevideoStep, type SwapTable, videoFor, videoStartOf } from '#shared/scratch/swap.ts';
import { derivedId, type SceneClient } from '../materials/ai-job.ts';
import { aiVideoFor, type ScenePending } from '../materials/ai-video.ts';
import { startCheckFor, type Verdict } from '../materials/picture-check.ts';
import { checkListOf, scenePromptOf } from '../prompts.ts';
import { fileOrNull, sceneMaterialOf } from '../scene-material.ts';
import { type Press, type Received, sendStep, waitsFor } from './send-step.ts';
import { ownVideosOf, videosOf } from './swap-record.ts';

const SECONDS = 5;

/**
 * Only a new order reads the model from here. A stored step keeps the model it was ordered with,
 * so fetchRevideo needs just the client and pending.
 */
export interface RevideoHands {
  client: SceneClient;
  pending: ScenePending;
  model: string;
}

/** What the scene shows, unless no video can be made of it. */
function shownIn({ run, scene }: Press, swaps: SwapTable): string | null {
  const { kind, file } = sceneMaterialOf(run, scene, swaps) ?? {};
  return kind === 'own-video' || kind === 'card' ? null : fileOrNull(file);
}

/**
 * Checks the start picture, and once more if the first try ends as unchecked. Each try has a fresh
 * random id, so the second is not tied to the first. If it is unchecked again, revideo reports the
 * picture as unfit.
 */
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

export async function revideo(
  press: Press,
  swaps: SwapTable,
  hands: RevideoHands,
): Promise<Received | { ok: true; file: string; step?: undefined }> {
  const { run, scene, signal, ask, user } = press;
  const { client, model } = hands;
  // The film's own video comes first and has no requestId; the ordered steps that follow have one.
  // The test on open below relies on this difference.
  const videos = [...ownVideosOf(run, scene), ...videosOf(run, scene, user)];
  const wish = { shown: shownIn(press, swaps), wish: ask };
  const start = videoStartOf(videos, wish.shown);
  if (!start) return failed('nostart');

  // This is searched before the picture is checked, since a failed check must not block a video that is already paid
  // for.
  const open = videoFor(videos, wish);
  // The film's own video already has its file, so there is nothing to send. An ordered step goes
  // on to fetchRevideo, even when it is done, because sendStep then returns its stored file.
  if (open && !('requestId' in open)) return { ok: true, file: open.file };
  const verdict = !open && run.check ? await checkStart(press, client, start) : null;
  // The check can take a while. Stopping here after a cancel leaves no new step in the record.
  if (signal.aborted) return failed('cancelled');
  if (verdict && !verdict.ok) return { ...failed('unfit'), why: verdict.why };

  run.revideos ??= [];
  // An open step is reused as it is, with its requestId, start and note, and must not be pushed
  // again, or its key would appear twice.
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

/**
 * Start, model and note come from the step and not from the press, so a later fetch by
 * fetchOrdered repeats the order's own values.
 */
export function fetchRevideo(
  press: Press,
  step: RevideoStep,
  { client, pending }: Pick<RevideoHands, 'client' | 'pending'>,
): Promise<Received> {
  const { run, dir, scene, signal } = press;
  const { model, start, note } = step;
  // The || makes an empty prompt fall back to the scene prompt too, not just a missing one.
  const prompt = textUpTo(run.scenes[scene]?.videoPrompt, AI_PROMPT_MAX) || scenePromptOf(run, scene);
  const wish = { prompt, seconds: SECONDS, model, refImage: join(dir, start), note };
  const waits = waitsFor(press, step);
  // A thrown error becomes the answer unavailable, which sendStep keeps as held. The step stays
  // sent under the same requestId and can be fetched later.
  return sendStep(press, step, () =>
    aiVideoFor({ client, waits, requestId: step.requestId, dir, signal }, pending, wish).catch(() =>
      failed('unavailable'),
    ),
  );
}
