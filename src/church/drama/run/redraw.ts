/** Makes another portrait, picture or clip for the user, and updates the finished video. Earlier attempts are kept. */
import { join } from 'node:path';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { type DramaStep, MAX_NOTE, REDRAW_CAP, STEP_KINDS, type StepKind } from '../drama-types.ts';
import { addStep, callStep } from './call-step.ts';
import { type EpisodeWork, hasSound } from './episode-work.ts';
import { doBuild } from './stages.ts';
import { becomesClip, isOpen, lostRedraws, nextTry, noteRedrawn, stepKey, stepsOf } from './steps.ts';

type Wish = Pick<DramaStep, 'note' | 'asked' | 'after'>;

/** Returns null when no further attempt is allowed. */
async function again(work: EpisodeWork, kind: StepKind, index: number, wish: Wish = {}) {
  const { item } = work;
  const attempt = nextTry(item, kind, index);
  const last = stepsOf(item, kind, index).at(-1);
  const isLast = attempt > REDRAW_CAP[kind];
  // What was certainly never ordered doesn't count as an attempt, and is made as it is wished now. It still stands for
  // the redraw that it would have followed.
  const isUnsent = last?.status === 'todo';
  if (isUnsent) {
    const { note, asked, after = last.after } = wish;
    Object.assign(last, { note, asked, after, stale: undefined });
  }
  // The same redraw continues an interrupted attempt, which may already be paid for.
  const isCutShort =
    last &&
    !last.stale &&
    (isOpen(last) || item.redrawn?.includes(stepKey(last))) &&
    (isUnsent || isLast || (last.note === wish.note && last.after === wish.after));
  if (!isCutShort && isLast) return null;
  const step = isCutShort ? last : addStep(work, { step: kind, index, try: attempt, ...wish });
  await callStep(work, step);
  if (step.status === 'done' && kind === 'scene') delete item.fallbacks?.[index];
  return step;
}

/**
 * Makes a part anew because of a redraw. What an interrupted attempt has begun is completed instead, and what the user
 * has had made from the redraw meanwhile is kept.
 */
async function remake(work: EpisodeWork, kind: StepKind, index: number, wish: Wish & { after: string }) {
  const steps = stepsOf(work.item, kind, index);
  const begun = steps.find(
    ({ after, status, from }) => after === wish.after || (status === 'done' && from?.includes(wish.after)),
  );
  if (begun) {
    await callStep(work, begun);
    return begun;
  }
  if (kind === 'clip') for (const clip of steps) clip.stale = true;
  return again(work, kind, index, wish);
}

/** Also redraws everything that was made from the redrawn picture. */
async function follow(work: EpisodeWork, redrawn: DramaStep): Promise<void> {
  const { step: kind, index: at, note } = redrawn;
  const plan = work.item.plan!;
  for (const [index, scene] of plan.scenes.entries()) {
    const isConcerned = kind === 'cast' ? scene.cast.includes(at) : kind === 'scene' && index === at;
    if (!isConcerned) continue;
    const picture =
      kind === 'cast' ? await remake(work, 'scene', index, { after: stepKey(redrawn) }) : redrawn;
    if (picture?.status === 'done' && becomesClip(plan, scene))
      await remake(work, 'clip', index, { note, after: stepKey(picture) });
  }
}

/** Fetches what earlier redraws have ordered. */
async function fetchLost(work: EpisodeWork): Promise<void> {
  for (const step of lostRedraws(work.item, work.now())) await callStep(work, step);
}

/** Fetches what earlier redraws have ordered, makes what follows from them, and joins the video. */
export async function completeRedraws(work: EpisodeWork): Promise<boolean> {
  const { item } = work;
  await fetchLost(work);
  if (!(await hasSound(work))) return false;
  for (const step of item.steps.filter((each) => item.redrawn?.includes(stepKey(each))))
    await follow(work, step);
  return doBuild(work);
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
  // The scenes are being drawn from the portrait that the user has seen. Afterwards, all of them follow a new one.
  if (what === 'cast' && item.castOk && item.status !== 'done') return failed('drawing');
  if (!(await hasSound(work))) return failed('source');

  const note = what === 'cast' ? '' : wording.replace(/\s+/g, ' ').trim().slice(0, MAX_NOTE);
  const wish = { note: note || undefined, asked: what === 'clip' || undefined };
  // A clip is made from the latest picture, which may not be here yet.
  await fetchLost(work);
  const step = await again(work, what, at, wish);
  if (!step) return failed('cap');
  if (!step.file) return failed(step.why ?? 'upstream');
  // The episode may have been finished, or the step been ordered because of another redraw.
  if (item.status === 'done') noteRedrawn(item, step);
  await work.save();
  if (item.status === 'done' && !(await completeRedraws(work))) return failed('build');
  return { ok: true, file: join(work.dir, step.file), video: item.video ?? null };
}
