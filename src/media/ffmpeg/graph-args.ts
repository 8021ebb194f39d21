/** Passes a filter graph to ffmpeg, directly or in a file. */
import { writeFile } from 'node:fs/promises';
import { runProcess } from '#kit/process/run-process.ts';

/** Characters. Windows limits command lines to 32,767. */
const MAX_INLINE_GRAPH = 8000;

/** For each ffmpeg program, the option that reads a graph from a file. */
const fileOptions = new Map<string, Promise<string>>();

/** ffmpeg 9 removed the option that ffmpeg 5 and 6 support. */
function fileOptionOf(ffmpegPath: string): Promise<string> {
  const known = fileOptions.get(ffmpegPath);
  if (known) return known;
  const asked = runProcess(ffmpegPath, ['-hide_banner', '-h', 'long']).then(({ stdout }) =>
    stdout.includes('-filter_complex_script') ? '-filter_complex_script' : '-/filter_complex',
  );
  fileOptions.set(ffmpegPath, asked);
  asked.catch(() => fileOptions.delete(ffmpegPath));
  return asked;
}

/** Returns the arguments for a filter graph. A long graph is written to a file first. */
export async function graphArgs(ffmpegPath: string, graph: string, scriptPath: string): Promise<string[]> {
  if (graph.length <= MAX_INLINE_GRAPH) return ['-filter_complex', graph];
  await writeFile(scriptPath, graph);
  return [await fileOptionOf(ffmpegPath), scriptPath];
}
