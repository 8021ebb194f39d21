/** Makes another portrait, picture or clip for the user, and updates the finished video. Earlier attempts are kept. */
import { join } from 'node:path';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { type DramaStep, MAX_NOTE, REDRAW_CAP, STEP_KINDS, type StepKind } from '../drama-types.ts';
import { addStep, callStep } from './call-step.ts';
import type { EpisodeWork } from './episode-work.ts';
import { doBuild } from './stages.ts';
import { becomesClip, isOpen, nextTry, stepsOf } from './steps.ts';

/** Returns null when no further attempt is allowed. */
async function again(
  work: EpisodeWork,
  kind: StepKind,
  index: number,
  wish: Pick<DramaStep, 'note' | 'asked'> = {},
) {
  const attempt = nextTry(work.item, kind, index);
  const last = stepsOf(work.item, kind, index).at(-1);
  // A finished episode isn't continued by a run. So the same redraw continues an interrupted attempt, which may already
  // be paid for.
  const isCutShort =
    work.item.status === 'done' && last && isOpen(last) && !last.stale && last.note === wish.note;
  if (!isCutShort && attempt > REDRAW_CAP[kind]) return null;
  const step = isCutShort ? last : addStep(work, { step: kind, index, try: attempt, ...wish });
  await callStep(work, step);
  if (step.status === 'done' && kind === 'scene') delete work.item.fallbacks?.[index];
  return step;
}

/** Also redraws everything that was made from the redrawn picture. */
async function follow(work: EpisodeWork, { step: kind, index: at, note }: DramaStep): Promise<void> {
  const plan = work.item.plan!;
  for (const [index, scene] of plan.scenes.entries()) {
    const isConcerned = kind === 'cast' ? scene.cast.includes(at) : kind === 'scene' && index === at;
    if (!isConcerned) continue;
    if (kind === 'cast' && (await again(work, 'scene', index))?.status !== 'done') continue;
    if (!becomesClip(plan, scene)) continue;
    for (const clip of stepsOf(work.item, 'clip', index)) clip.stale = true;
    await again(work, 'clip', index, { note });
  }
}

export async function redrawNow(
  work: EpisodeWork,
  what: unknown,
  at: unknown,
  wording: string,
): Promise<OkAnswer<{ file: string; video: string | null }>> {
  const { item } = work;
  const { plan } = item;
  if (!plan || !isMemberOf(STEP_KINDS, what)) return failed('invalid');
  if (!isWholeWithin(at, 0, (what === 'cast' ? plan.cast : plan.scenes).length - 1)) return failed('invalid');
  if (what === 'clip' && plan.scenes[at]!.video !== true) return failed('invalid');

  const note = what === 'cast' ? '' : wording.replace(/\s+/g, ' ').trim().slice(0, MAX_NOTE);
  const step = await again(work, what, at, { note: note || undefined, asked: what === 'clip' || undefined });
  if (!step) return failed('cap');
  if (!step.file) return failed(step.why ?? 'upstream');
  // This is set early, so that the new material can still be added to the video if the rest is interrupted.
  if (item.status === 'done') item.rebuild = true;
  await work.save();
  if (item.status === 'done') {
    await follow(work, step);
    if (!(await doBuild(work))) return failed('build');
  }
  return { ok: true, file: join(work.dir, step.file), video: item.video ?? null };
}
