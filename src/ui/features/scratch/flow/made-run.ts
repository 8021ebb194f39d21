import { projectFromRun } from '#editing/scratch/made/made-project.ts';
import { reviewNotes } from '#editing/scratch/made/review-notes.ts';
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import type { RunAnswer } from '#shared/scratch/run.ts';
import { RESULT } from '../ko-scratch.ts';
import { keepReviewNotes, reviewStore } from '../review-store.ts';

export type BuiltAnswer = Extract<RunAnswer, { ok: true }>;

/** All versions of a film have its title, so the later ones are called by the words at their top as well. */
async function nameFor({ title, hook }: ScratchPlan): Promise<string> {
  const others = await qxDesktop!.project.list();
  return hook && others.some(({ name }) => name === title) ? `${hook} · ${title}` : title;
}

/**
 * Returns the project's id. `create` overwrites, so it must not run when the project is only temporarily unreadable.
 */
async function madeProjectOf(result: BuiltAnswer): Promise<string | null> {
  const id = result.projectId ?? result.build.projectId;
  const loaded = await qxDesktop!.project.load({ id });
  if (loaded.ok) return id;
  if (loaded.reason !== 'not-found') return null;
  const project = projectFromRun(result, id, new Date().toISOString());
  if (!project.source) return null;
  const name = await nameFor(result.plan);
  return (await qxDesktop!.project.create({ id, name, project: { ...project, name } })).ok ? id : null;
}

/** Saves the run's project unless it exists, and marks the run as finished. Returns the project's id. Never throws. */
export async function openMadeRun(result: BuiltAnswer): Promise<string | null> {
  const projectId = await madeProjectOf(result).catch(() => null);
  if (!projectId) return null;
  // If this fails, the run stays listed, and opening it again finds the project.
  await qxDesktop!.shorts.scratch.made({ flow: result.flow, projectId }).catch(() => {});
  const { plan, language, build, sceneFacts } = result;
  keepReviewNotes(projectId, reviewNotes(plan, language, build.reel, sceneFacts));
  return projectId;
}

/** Says in one line which scenes have no voice, and how many the editor lists for another look. */
export function lacksOf({ silent = [], plan }: BuiltAnswer, projectId: string): string | null {
  const voices =
    silent.length === plan.scenes.length ? RESULT.allSilent : silent.length > 0 && RESULT.silent(silent);
  const notes = reviewStore.get().byProject[projectId];
  return [voices, notes && RESULT.review(notes.length)].filter(Boolean).join(' · ') || null;
}
