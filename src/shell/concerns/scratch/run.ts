import { join } from 'node:path';
import { createAiPendingStore } from '#ai/made/pending-store.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { untilFinal } from '#kit/patience.ts';
import { captureProcessOutput, HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { listProjectIds } from '#projects/usage-scan.ts';
import { registerFlowChannels } from '#scratch/channels/flow-channels.ts';
import { createFlowRuns } from '#scratch/channels/flow-runs.ts';
import { createKeptPage } from '#scratch/channels/kept-page.ts';
import type { FlowServices } from '#scratch/channels/services.ts';
import { registerSwapChannels } from '#scratch/channels/swap-channels.ts';
import { createSwaps } from '#scratch/channels/swaps.ts';
import { pruneRuns, sweepScratchParts } from '#scratch/run/record/clean-up.ts';
import { HELD_FOLDER } from '#shared/scratch/ids.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/**
 * Handles the script, the previews, the run and the swaps of a video without footage. Needs the intake and the source
 * library.
 */
export function buildScratchRun(core: Core): Concern {
  const { slots, log } = core;
  const { scratchIntake: intake, sourceLibrary } = slots;
  const root = core.folders.scratchRoot();
  const ffmpeg = () => core.resolveMediaBinary('ffmpeg');
  // These jobs have their own list. In that of the AI tab, the scenes' videos would be added to the library.
  const pending = createAiPendingStore(join(root, 'ai-jobs.json'), core.account.sessionUserId);

  const services: FlowServices = {
    client: slots.aiCreateClient,
    ledger: core.ledger,
    account: core.account.sessionUserId,
    stock: slots.stockClient,
    pending,
    intake,
    root,
    bake: slots.bakeScratchFlow,
    board: core.jobBoard,
    push: core.push,
    ffmpeg: (args, signal) => runProcess(ffmpeg(), args, { signal, timeoutMs: HANG_MS }),
    frameOf: (path) =>
      captureProcessOutput(
        ffmpeg(),
        [
          '-v',
          'error',
          '-f',
          'mov',
          '-i',
          path,
          '-frames:v',
          '1',
          '-c:v',
          'png',
          '-vf',
          'scale=240:-2',
          '-f',
          'image2pipe',
          '-',
        ],
        {
          timeoutMs: HANG_MS,
        },
      ),
    videoFileOf: (path) => sourceLibrary.createVideoFilePayload(path, { sourceType: 'local-file' }),
    noteSourceHandedOut: sourceLibrary.activity.noteSourceHandedOut,
    log,
  };
  const runs = createFlowRuns(services);
  const keptPage = createKeptPage(root, intake);
  const swaps = createSwaps(services);
  const quitting = new AbortController();
  /** Without a connection it isn't known whether the user has consented, so that is asked again. */
  const hasConsent = () => untilFinal(() => core.consentGate.isConfirmed('adult'), Boolean, quitting.signal);
  const isAtWork = (flow?: string) => runs.isRunning(flow) || swaps.isRunning(flow);
  core.busyTests.set(isAtWork, null);
  core.busyTests.set(runs.isMaking, 'late');
  const logRemoved = (kind: string) => (count: number) => count > 0 && log(kind, `removed ${count}`);

  return {
    register({ registerTrustedShortsHandle: handle }) {
      registerFlowChannels(handle, services, { runs, keptPage, swaps });
      registerSwapChannels(handle, services, swaps);
    },
    start() {
      void runs.continueAll(hasConsent);
      void swaps.fetchAll();
      const prune = async (files: string[]) => {
        const isNeeded = (folder: string) => files.some((path) => isPathInside(folder, path));
        const projects = await listProjectIds(core.folders.getProjectsRootDir());
        const flows = await pruneRuns(
          root,
          Date.now(),
          (flow) => isAtWork(flow) || isNeeded(join(root, flow)),
          (id) => !projects || projects.includes(id),
        );
        // Copies of photos that no page names any more.
        const held = join(root, HELD_FOLDER);
        const copies = await pruneRuns(held, Date.now(), (name) => isNeeded(join(held, name)));
        logRemoved('scratch-prune')(flows + copies);
      };
      // Nothing is removed until a start can tell what is needed.
      void keptPage.files().then(prune, () => {});
      void sweepScratchParts(sourceLibrary.sourceMediaDir, root, performance.timeOrigin).then(
        logRemoved('scratch-sweep'),
      );
    },
    stop() {
      quitting.abort();
      runs.stopAll();
      swaps.stopAll();
    },
    idle: () => Promise.all([runs.idle(), swaps.idle(), pending.idle(), keptPage.idle()]),
  };
}
