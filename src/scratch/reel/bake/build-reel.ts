/** Runs the ffmpeg pass that draws a reel. The file gets its name only when it is complete. */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { partPathOf } from '../../run/materials/place.ts';
import { type ReelRecipe, reelArgs, reelGraph } from '../graph/reel-args.ts';
import type { BakeJob } from './types.ts';

/**
 * A slow computer may draw for hours, as long as ffmpeg reports progress. A stopped ffmpeg gets time to end, because
 * Windows can't remove an open file.
 */
const PASS_LIMITS = {
  timeoutMs: 15 * 60_000,
  timesSilence: true,
  killSignal: 'SIGTERM',
  killGraceMs: 3000,
} as const;
/** Characters of output to keep, because a value may be split between two pieces. */
const KEPT_OUTPUT = 4096;

/** Rejects when ffmpeg fails or is stopped. 100 percent is reported after the file got its name. */
export async function buildReel(
  recipe: ReelRecipe,
  outPath: string,
  { run, ffmpegPath, signal, workDir }: Pick<BakeJob, 'run' | 'ffmpegPath' | 'signal' | 'workDir'>,
  onProgress?: (percent: number) => void,
): Promise<void> {
  let [told, output] = [-1, ''];
  function tell(percent: number): void {
    if (percent <= told) return;
    told = percent;
    try {
      onProgress?.(percent);
    } catch {
      // An error in the progress listener must not stop the reel.
    }
  }
  function onStdout(text: string): void {
    output = (output + text).slice(-KEPT_OUTPUT);
    const seconds = parseProgress(output);
    if (seconds !== null) tell(Math.min(99, Math.floor((seconds / recipe.plan.duration) * 100)));
  }

  signal.throwIfAborted();
  const { inputs, graph } = reelGraph(recipe);
  const handedGraph = await graphArgs(ffmpegPath, graph, join(workDir, 'graph.txt'));
  await replaceThrough(outPath, partPathOf(outPath), async (partPath) => {
    await run('ffmpeg', reelArgs(inputs, handedGraph, partPath), { ...PASS_LIMITS, onStdout });
    signal.throwIfAborted();
    if ((await stat(partPath)).size === 0) throw new Error('the reel is empty');
  });
  tell(100);
}
