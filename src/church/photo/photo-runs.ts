/** Manages the open run, which is the folder of the photo video in progress, and allows one job at a time. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import type { Win } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { PhotoLook } from '../photo-stage/plan/photo-look.ts';
import type { RunFolder } from './host/stage-routes.ts';
import type { PhotoFailure } from './requests.ts';
import { isDiskFull } from './tools.ts';

export interface PhotoRun extends RunFolder {
  /** Keyed by their `file`. */
  files: Map<string, PhotoLook>;
  /** Number for the next photo or clip. It is part of file names, so it is never used twice. */
  nextNumber: number;
}

interface PhotoJob {
  controller: AbortController;
  window?: Win;
  /** A run that was closed during this job. It is removed when the job has ended. */
  closeRun?: PhotoRun;
}

export type Fields = Record<string, unknown>;

export type PhotoRuns = ReturnType<typeof createPhotoRuns>;

export function createPhotoRuns(deps: Pick<ChurchDeps, 'makeTempDir' | 'removeTempFor'>) {
  let current: PhotoRun | null = null;
  let job: PhotoJob | null = null;
  let removal: Promise<unknown> = Promise.resolve();
  const watched = new WeakSet<Win>();

  async function endRun(): Promise<void> {
    if (current) removal = deps.removeTempFor(join(current.workDir, 'stage.mp4'));
    current = null;
    await removal;
  }

  /** Stops the job when its window is gone, because nobody would receive the result. */
  function stopWhenGone(window: Win): void {
    if (watched.has(window)) return;
    watched.add(window);
    const stop = () => void (job?.window === window && job.controller.abort());
    window.on('closed', stop);
    window.page.on('gone', stop);
  }

  const cancel = () => job?.controller.abort();
  const runOf = (runId: unknown) => (current?.id === runId ? current : null);

  return {
    current: () => current,
    runOf,
    isBusy: () => job !== null,
    cancel,
    endRun,

    async openRun(): Promise<PhotoRun> {
      await endRun();
      current = { id: randomUUID(), workDir: await deps.makeTempDir(), files: new Map(), nextNumber: 1 };
      return current;
    },

    /** The next job may start only after this one has removed its files. Errors become answers. */
    async asJob<Answer>(
      { window }: AskerEvent,
      work: (signal: AbortSignal) => Promise<Answer>,
    ): Promise<Answer | PhotoFailure> {
      if (job) return failed('busy');
      const own: PhotoJob = { controller: new AbortController(), window };
      if (window) stopWhenGone(window);
      job = own;
      try {
        return await work(own.controller.signal);
      } catch (error) {
        if (own.controller.signal.aborted) return failed('canceled');
        return isDiskFull(error) ? { ok: false, reason: 'failed', cause: 'disk-full' } : failed('failed');
      } finally {
        job = null;
        if (own.closeRun === current) await endRun();
      }
    },

    /** Returns false for any run except the current one. */
    async close(runId: unknown): Promise<boolean> {
      const run = runOf(runId);
      if (!run) return false;
      cancel();
      if (job) job.closeRun = run;
      else await endRun();
      return true;
    },

    quit(): void {
      cancel();
      void endRun();
    },
    idle: () => removal,
  };
}
