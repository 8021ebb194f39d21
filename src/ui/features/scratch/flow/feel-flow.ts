import { withFilmLines } from '#editing/scratch/made/film-lines.ts';
import { swapsOf } from '#editing/scratch/made/swap-panel.ts';
import { factsOf } from '#editing/scratch/plan/picks.ts';
import {
  BASE_FEEL,
  baseFeel,
  FEELS,
  type FeelChoice,
  feelChoices,
  feelRunRequest,
  feelScript,
} from '#editing/scratch/run/feels.ts';
import { runRequest } from '#editing/scratch/run/run-request.ts';
import { withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { ScratchRunRequest } from '#shared/scratch/run.ts';
import type { Seeded } from '#shared/scratch/swap.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { keepInMindWhile } from '#ui/editor/project/activity.ts';
import { MESSAGES } from '../ko-scratch.ts';
import { callPlan } from './ask-plan.ts';
import { page, scratchBridge, scriptsNow, thisDraft } from './page-state.ts';
import { openMade, startRun } from './run-flow.ts';
import { type FirstTake, hasFeels, runs, type Take, writtenFeels } from './run-state.ts';

keepInMindWhile(page, ({ isUnkept }) => isUnkept && hasFeels(runs.get()), 'script');

export const choicesOf = ({ first, feel }: Take) => feelChoices(feel, writtenFeels.get(first.run), first.run);

/** The first film's run, with what the user has corrected in the film since. */
async function runNow({ run, projectId }: FirstTake) {
  const loaded = projectId ? await qxDesktop!.project.load({ id: projectId }).catch(() => null) : null;
  return loaded?.ok ? withFilmLines(run, loaded.project as Project) : run;
}

/** Asks for other versions of a run. The same run gets those that are there. */
async function fetchFeels({ request }: FirstTake, run: ScratchRunRequest): Promise<void> {
  if (writtenFeels.has(run)) return;
  const feels = { planId: run.planId!, base: baseFeel(run), ids: FEELS.map(({ id }) => id) };
  const answer = await callPlan({ ...request, feels });
  if (answer.ok && feelChoices(BASE_FEEL.id, answer.feels, run).length > 0)
    writtenFeels.set(run, answer.feels!);
}

export async function askFeels(): Promise<void> {
  const { made, feels } = runs.get();
  if (!made?.take?.first.run.planId || feels?.state === 'loading') return;
  const { take } = made;
  const loading = { state: 'loading' } as const;
  runs.set({ feels: loading });
  const run = await runNow(take.first);
  if (runs.get().feels !== loading) return;
  await fetchFeels(take.first, run);
  const isWritten = writtenFeels.has(run);
  if (isWritten && runs.get().made === made)
    runs.set({ made: { ...made, take: { ...take, first: { ...take.first, run } } } });
  if (runs.get().feels !== loading) return;
  // Without versions of the corrected film, those of the earlier one are all that the user has.
  const failed = writtenFeels.has(take.first.run) ? 'earlier' : 'failed';
  runs.set({ feels: { state: isWritten ? 'ready' : failed } });
}

/**
 * Pictures that the user changed in the editor are used in the new version as well. The same version always has the same
 * flow, so a press after a power cut goes on with what is being made, or opens it, and doesn't pay for another one.
 */
async function seed(projectId: string, { run }: FirstTake, choice: FeelChoice) {
  const loaded = await qxDesktop!.project.load({ id: projectId });
  const swaps = swapsOf(loaded.ok ? (loaded.project as Project).source?.scratch : undefined);
  const flow = `${choice.key}-${fnv1aKey(JSON.stringify([run.flow, choice, swaps]))}`;
  const scenes = [...new Set(choice.scenes.map(({ from }) => from))];
  const answer = await scratchBridge().seed({ projectId, flow, scenes, swaps });
  if (answer.ok) return { flow, seeded: answer };
  // The core already has a record of this version.
  return answer.reason === 'busy' ? { flow, seeded: null } : null;
}

/** Puts the version's script behind the others, where whoever wants to correct its film finds it. */
function keepScript(
  { request, run: made }: FirstTake,
  choice: FeelChoice,
  run: ScratchRunRequest,
  seeded: Seeded,
): void {
  // The first film's script may have been corrected since. It still has the material from which it was written.
  const known = scriptsNow().find((script) => same(script.request, request));
  if (!known) return;
  const { input, settings, at } = known;
  const photos = factsOf(request, input.photos);
  const planned = feelScript(made, choice, run, seeded, photos, input.videos);
  const script = {
    planned,
    request,
    input,
    at,
    voiceId: run.voiceId ?? '',
    settings: { ...settings, flow: run.flow },
    isUsed: true,
  } as const;
  page.set({ earlierScripts: withReplaced(page.get().earlierScripts, script) });
}

export async function runFeel(): Promise<void> {
  const { made, feels, progress } = runs.get();
  const choice = made?.take && choicesOf(made.take).find(({ key }) => key === feels?.picked);
  const first = made?.take?.first;
  if (!choice || !first?.projectId || !feels || feels.isStarting || progress) return;
  // This version already exists, so it is only opened.
  if (choice.key === BASE_FEEL.id) {
    const { flow, plan } = first.run;
    return openMade({
      flow,
      projectId: first.projectId,
      title: plan.title,
      take: { first, feel: choice.key },
    });
  }

  const isCurrent = thisDraft();
  runs.set({ feels: { ...feels, isStarting: true, failure: undefined } });
  // The page tells that these were written before the film was corrected. Whoever presses again wants them all the same.
  const isCorrected = feels.state === 'ready' && !same(await runNow(first), first.run);
  if (runs.get().made !== made) return;
  if (isCorrected) return runs.set({ feels: { ...feels, state: 'earlier' } });
  const begun = await seed(first.projectId, first, choice).catch(() => null);
  if (runs.get().made !== made) return;
  if (!begun || !isCurrent())
    return runs.set({ feels: { ...feels, failure: begun ? undefined : MESSAGES.feelFailed } });
  const { flow, seeded } = begun;
  const start = { flow, title: first.run.plan.title, take: { first, feel: choice.key } };
  if (!seeded) return startRun({ ...start, isResume: true }, () => scratchBridge().resume({ flow }));
  const { scenes, spares } = seeded;
  const run = runRequest({ ...feelRunRequest(first.run, choice, scenes, flow), spares });
  keepScript(first, choice, run, scenes);
  // The lines that both films say aren't read anew.
  await startRun(start, () => scratchBridge().run({ ...run, from: first.run.flow }));
  // Nothing was begun.
  if (runs.get().paused?.hasRecord === false)
    page.set({ earlierScripts: page.get().earlierScripts.filter(({ settings }) => settings.flow !== flow) });
}
