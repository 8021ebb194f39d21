/** How a filter graph is handed to ffmpeg. */
import { writeFile } from 'node:fs/promises';
import { runProcess } from '#kit/process/run-process.ts';

/** Windows takes command lines up to 32,767 characters. */
const MAX_INLINE_GRAPH = 8000;

/** By program path: the option that reads a graph from a file. */
const fileOptions = new Map<string, Promise<string>>();

/** ffmpeg 9 has dropped the only one that ffmpeg 5 and 6 know. */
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

/** Hands over a filter graph, a long one in a file. */
export async function graphArgs(ffmpegPath: string, graph: string, scriptPath: string): Promise<string[]> {
  if (graph.length <= MAX_INLINE_GRAPH) return ['-filter_complex', graph];
  await writeFile(scriptPath, graph);
  return [await fileOptionOf(ffmpegPath), scriptPath];
}
