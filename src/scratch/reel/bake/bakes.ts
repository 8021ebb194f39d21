/** Manages the running bakes, one for each flow. Each can be stopped. */
import { join } from 'node:path';
import type { RegisterHandle } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { causeOf } from '#kit/process/failure-cause.ts';
import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { failed } from '#shared/answer.ts';
import type { BakeInput } from '#shared/scratch/bake.ts';
import { scratchFlowOf } from '#shared/scratch/ids.ts';
import { SCENES_MAX } from '#shared/scratch/plan.ts';
import { writeFailure } from '../../run/materials/place.ts';
import { bakeFlow, type FlowBakeServices } from './bake-flow.ts';
import type { BakeJob, BakeScratchFlow } from './types.ts';

export interface BakeServices extends FlowBakeServices, Pick<BakeJob, 'fontsDir' | 'plain' | 'log'> {
  createWorkDir(): Promise<string>;
  dropWorkDir(dir: string): Promise<unknown>;
}

export type Bakes = ReturnType<typeof createBakes>;

export function createBakes(services: BakeServices) {
  const { scratchRoot, fontsDir, plain, log, resolveMediaBinary } = services;
  const scratchBuilds = new Map<string, AbortController>();

  const bakeScratchFlow: BakeScratchFlow = async (input, options = {}) => {
    const flow = scratchFlowOf(input?.flow);
    const count = Array.isArray(input?.scenes) ? input.scenes.length : 0;
    if (!flow || count < 1 || count > SCENES_MAX) return failed('invalid');
    // This check and the `set` below run without an `await` between them, so two calls for the
    // same flow can't both get through.
    if (scratchBuilds.has(flow)) return failed('busy');

    const controller = new AbortController();
    const { signal } = controller;
    const stop = () => controller.abort();
    scratchBuilds.set(flow, controller);
    // A signal that is already aborted sends no further `abort` event, so the listener below would
    // miss it.
    if (options.signal?.aborted) stop();
    options.signal?.addEventListener('abort', stop);
    // `signal` comes last, so a step can replace the time limit through `limits` but can't detach
    // its program from the bake.
    const run: BakeJob['run'] = (program, args, limits) =>
      runProcess(resolveMediaBinary(program), args, { timeoutMs: HANG_MS, ...limits, signal });

    // Stays empty when `createWorkDir` fails, and the cleanup then has no folder to remove.
    let workDir = '';
    try {
      workDir = await services.createWorkDir();
      const dir = join(scratchRoot, flow);
      const ffmpegPath = resolveMediaBinary('ffmpeg');
      const job = { dir, workDir, fontsDir, plain, signal, ffmpegPath, run, log };
      // The `await` is needed. Without it, a rejection would bypass the `catch`, and the working
      // folder would be dropped while the bake still uses it.
      return await bakeFlow(input, options, job, services);
    } catch (error) {
      // After a stop, whatever error comes out counts as cancelled, since a stopped program can
      // fail in many ways. The answer is chosen before `stop()` below, which would otherwise make
      // each failure look cancelled.
      const answer = signal.aborted ? failed('cancelled') : writeFailure(error);
      log('scratch-build', `${answer.reason} scenes ${count}: ${causeOf(error)}`);
      // Stops other steps that are still running after one has failed.
      stop();
      return answer;
    } finally {
      // The caller's signal may live longer than this bake and would keep the listener and its
      // controller.
      options.signal?.removeEventListener('abort', stop);
      if (workDir) await services.dropWorkDir(workDir);
      scratchBuilds.delete(flow);
    }
  };

  return {
    bakeScratchFlow,
    /** Stops all bakes when no flow is given. Returns how many were told to stop. */
    stopBakes(flow: string | null = null): number {
      // Aborting doesn't remove an entry. The bake does that itself when it ends, so a second call
      // before then counts it again.
      const meant = [...scratchBuilds].filter(([each]) => flow === null || each === flow);
      for (const [, controller] of meant) controller.abort();
      return meant.length;
    },
  };
}

export function registerBakeChannels(handle: RegisterHandle, { bakeScratchFlow, stopBakes }: Bakes): void {
  handle('qx:shorts:scratch:build', (event, payload) => {
    // Every field is checked by the bake itself.
    const input = payload as BakeInput;
    return bakeScratchFlow(input, {
      send: (percent) => pushToAsker(event, 'qx:shorts:scratch:progress', { flow: input.flow, percent }),
    });
  });
  handle('qx:shorts:scratch:build-cancel', (_, payload) => ({
    ok: true,
    stopped: stopBakes(scratchFlowOf(payload?.flow)),
  }));
}
