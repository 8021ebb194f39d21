/** Passes a filter graph to ffmpeg, directly or in a file. */
import { writeFile } from 'node:fs/promises';
import { runProcess } from '#kit/process/run-process.ts';
import { graphFileOption } from '#kit/process/short-command.ts';

/** Characters. Windows limits command lines to 32,767. */
const MAX_INLINE_GRAPH = 8000;

/** Returns the arguments for a filter graph. A long graph is written to a file first. */
export async function graphArgs(ffmpegPath: string, graph: string, scriptPath: string): Promise<string[]> {
  if (graph.length <= MAX_INLINE_GRAPH) return ['-filter_complex', graph];
  await writeFile(scriptPath, graph);
  const ask = async (args: readonly string[]) => (await runProcess(ffmpegPath, args)).stdout;
  return [await graphFileOption(ffmpegPath, ask), scriptPath];
}
