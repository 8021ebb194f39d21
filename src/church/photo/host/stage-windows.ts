/** Runs the stage page in hidden windows. The message of every error begins with a code word. */
import { isAbsolute } from 'node:path';
import { TimeLimitError, unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { Shell, Win } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import type { StageAssets, StagePlan } from '../../photo-stage/plan/stage-plan.ts';
import { type RunFolder, STAGE_URL, type StageFolders, serveStage, stageRequestOk } from './stage-routes.ts';

/**
 * These limits only end operations that hang, because a stop or a crashed window ends a bake at once. They are
 * generous, because the windows share the machine with the encoder, loading includes the start of the browser, and one
 * late step out of thousands would lose the whole film. Both are below the three minutes after which a call to the
 * browser fails by itself.
 */
export const BUILD_LIMIT_MS = 170_000;
export const FRAME_LIMIT_MS = 120_000;
const RUN_ID = /^[A-Za-z0-9-]{1,80}$/;
/** JPEG captures are five times as fast as PNG, and almost identical (PSNR 48 dB). */
const CAPTURE = { format: 'jpeg', quality: 95 } as const;
/**
 * Waits for two animation frames. After the first one, drawing has only begun, and a capture may still contain the
 * previous picture.
 */
const DRAWN =
  'new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(() => drawn(false))))';

export interface StagePlace {
  createWindow: Shell['createWindow'];
  folders: StageFolders;
}

export interface StageInput {
  run: RunFolder;
  plan: StagePlan;
  assets: StageAssets;
  signal?: AbortSignal;
}

export interface Stage {
  total: number;
  /** Returns true without waiting for the drawing when the frame equals that of the moment `before`. */
  seek(t: number, before?: number): Promise<boolean>;
  grab(): Promise<Uint8Array>;
  /** Frees decoded photos, which the browser would keep long after their scenes have ended. */
  forgetPhotos(): Promise<void>;
  evaluate(expression: string): Promise<unknown>;
}

/** Adds a time limit and a signal to work that supports neither. */
export async function within<Result>(
  step: string,
  limitMs: number,
  signal: AbortSignal | undefined,
  work: () => Promise<Result>,
): Promise<Result> {
  signal?.throwIfAborted();
  return withTimeLimit(limitMs, signal, (over) => unlessAborted(work(), over)).catch((error) => {
    throw error instanceof TimeLimitError ? new Error(`timeout:${step}`) : error;
  });
}

async function openStage({ page }: Win, { plan, assets }: StageInput, signal: AbortSignal): Promise<Stage> {
  const run = (step: string, limitMs: number, script: string) =>
    within(step, limitMs, signal, () =>
      page.run(script).catch((error: Error) => {
        // Keeps only the page's own message, without the error's name and stack.
        throw new Error(error.message.split('\n')[0]!.replace(/^Error: /, ''));
      }),
    );
  await within('load', BUILD_LIMIT_MS, signal, () => page.loadURL(STAGE_URL));
  const built = await run(
    'build',
    BUILD_LIMIT_MS,
    `__build(${JSON.stringify(plan)}, ${JSON.stringify(assets)})`,
  );
  const total = asRecord(built)?.total;
  if (typeof total !== 'number' || !(total > 0)) throw new Error('build-total');
  return {
    total,
    seek: async (t, before) =>
      (await run('seek', FRAME_LIMIT_MS, `__seek(${t}, ${before}).then((same) => same || ${DRAWN})`)) ===
      true,
    grab: () => within('capture', FRAME_LIMIT_MS, signal, () => page.capture(CAPTURE)),
    forgetPhotos: () => within('release', FRAME_LIMIT_MS, signal, () => page.releaseMemory()),
    evaluate: (expression) => run('evaluate', FRAME_LIMIT_MS, expression),
  };
}

/**
 * Opens the same stage in several windows for `work`, and closes them afterwards. The signal passed to `work` also
 * fires when a window crashes, because it would never answer.
 */
export async function withStages<Result>(
  { createWindow, folders }: StagePlace,
  input: StageInput,
  count: number,
  work: (stages: Stage[], signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const { run, plan, signal } = input;
  const { width, height } = plan;
  if (![width, height].every((side) => side > 0 && side % 2 === 0)) throw new Error('plan-size');
  if (!RUN_ID.test(run.id) || !isAbsolute(run.workDir)) throw new Error('run-id');
  signal?.throwIfAborted();

  const roots = { ...folders, run };
  const allow = (url: string) => stageRequestOk(url, roots) !== null;
  const session = { allow, media: serveStage(roots) };
  const ending = new AbortController();
  const stop = () => ending.abort(signal?.reason);
  const onGone = () => ending.abort(new Error('render-gone'));
  const windows: Win[] = [];
  signal?.addEventListener('abort', stop);
  try {
    while (windows.length < count) {
      const win = createWindow({ width, height, title: '', show: false, session });
      windows.push(win);
      win.on('closed', onGone);
      win.page.on('gone', onGone);
    }
    const stages = await Promise.all(windows.map((win) => openStage(win, input, ending.signal)));
    return await work(stages, ending.signal);
  } catch (error) {
    // A command to a crashing browser may fail before the crash is reported, so the crash is thrown instead if there
    // was one.
    throw ending.signal.aborted ? ending.signal.reason : error;
  } finally {
    signal?.removeEventListener('abort', stop);
    ending.abort();
    for (const win of windows) win.destroy();
  }
}
