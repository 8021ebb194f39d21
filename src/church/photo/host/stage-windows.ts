/** The stage page in hidden windows. Every failure's message begins with its word. */
import { isAbsolute } from 'node:path';
import { TimeLimitError, unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { Shell, Win } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import type { StageAssets, StagePlan } from '../../photo-stage/plan/stage-plan.ts';
import { type RunFolder, STAGE_URL, type StageFolders, serveStage, stageRequestOk } from './stage-routes.ts';

/**
 * The limits only end what hangs: a stop or a dead window ends a bake at once. They are wide because the windows and
 * the encoder share the machine, the load includes the start of their browser, and one late step of thousands would
 * throw away the whole film. Both stay below the three minutes after which a call to the browser fails by itself.
 */
export const BUILD_LIMIT_MS = 170_000;
export const FRAME_LIMIT_MS = 120_000;
const RUN_ID = /^[A-Za-z0-9-]{1,80}$/;
/** Five times as fast as a PNG, and 48 dB from it. */
const CAPTURE = { format: 'jpeg', quality: 95 } as const;
/** The first animation frame only begins to draw: a capture after it sometimes takes the picture before. */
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
  /** Answers true, and doesn't wait for the drawing, when the frame equals that of the moment `before`. */
  seek(t: number, before?: number): Promise<boolean>;
  grab(): Promise<Uint8Array>;
  /** The browser keeps decoded photos long after their scenes have gone. */
  forgetPhotos(): Promise<void>;
  evaluate(expression: string): Promise<unknown>;
}

/** Waits for work that heeds neither a signal nor a limit. */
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
        // The page's own message stands between the error's name and its stack.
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
 * Lends `work` the same stage in several windows, none of which outlives it. The signal that it gets also fires when
 * one of them dies, since a dead window never answers.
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
  const session = { inMemory: true, allow, media: serveStage(roots) } as const;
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
    // A command to a dying browser may fail before its end is told.
    throw ending.signal.aborted ? ending.signal.reason : error;
  } finally {
    signal?.removeEventListener('abort', stop);
    ending.abort();
    for (const win of windows) win.destroy();
  }
}
