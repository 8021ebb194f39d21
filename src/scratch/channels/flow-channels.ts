/*
 * Binds the scratch request channels to the code that answers them, ignoring the event and passing
 * payloads on as received. Run state lives in the caller's `runs`, so starting, resuming, listing,
 * marking made and stopping all act on the same object.
 */
import type { RegisterHandle } from '#bridge/contract.ts';
import { askPlan } from './ask-plan.ts';
import { filmPictures } from './film-pictures.ts';
import type { FlowRuns } from './flow-runs.ts';
import type { KeptPage } from './kept-page.ts';
import { createPreviews } from './previews.ts';
import type { FlowServices } from './services.ts';
import type { Swaps } from './swaps.ts';

export function registerFlowChannels(
  handle: RegisterHandle,
  services: FlowServices,
  { runs, keptPage, swaps }: { runs: FlowRuns; keptPage: KeptPage; swaps: Pick<Swaps, 'fetchLater'> },
): void {
  // Built once per registration, so the asset and voice channels share one previews object.
  const previews = createPreviews(services);
  handle('qx:shorts:scratch:keep-page', (_event, revision) => keptPage.keep(revision));
  handle('qx:shorts:scratch:kept-page', async () => ({ page: await keptPage.load() }));
  handle('qx:shorts:scratch:plan', (_event, payload) => askPlan(payload, services));
  handle('qx:shorts:scratch:asset', (_event, payload) => previews.asset(payload));
  handle('qx:shorts:scratch:voice', (_event, payload) => previews.voice(payload));
  handle('qx:shorts:scratch:run', (_event, payload) => runs.run(payload));
  handle('qx:shorts:scratch:resume', (_event, payload) => runs.resume(payload));
  handle('qx:shorts:scratch:runs', async () => ({ ok: true, runs: await runs.list() }));
  handle('qx:shorts:scratch:pictures', (_event, payload) => filmPictures(payload, services));
  handle('qx:shorts:scratch:made', async (_event, payload) => {
    const ok = await runs.made(payload);
    // Runs only after `made` resolves truthy, and the reply doesn't wait for it. The template
    // makes the id a string: flow 7 becomes "7".
    if (ok) swaps.fetchLater(`${payload?.flow}`);
    return { ok };
  });
  // `Number` turns a boolean result into 0 or 1 and leaves a count unchanged.
  handle('qx:shorts:scratch:stop', (_event, payload) => ({ ok: true, stopped: Number(runs.stop(payload)) }));
}
