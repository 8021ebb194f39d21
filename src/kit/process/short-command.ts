/**
 * Shortens a command line of ffmpeg that Windows would refuse. A film with many cuts or sounds can need more room than
 * there is.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, isAbsolute, join, relative } from 'node:path';
import { rmSync } from '../patient-files.ts';
import { spawnSync } from './programs.ts';

/** Characters. Windows has room for 32,767. */
const MAX_LENGTH = process.platform === 'win32' ? 32_000 : Infinity;
/** The quotes around an argument and the space behind it. */
const AROUND = 3;

export const isTooLong = (args: readonly string[], maxLength = MAX_LENGTH) =>
  args.reduce((length, arg) => length + arg.length + AROUND, 0) > maxLength;

const HELP = ['-hide_banner', '-h', 'long'];
/** For each ffmpeg program, the option that reads a graph from a file. */
const fileOptions = new Map<string, string>();

/** ffmpeg 9 removed the option that ffmpeg 5 and 6 support. */
function optionIn(ffmpegPath: string, help: string): string {
  const option = help.includes('-filter_complex_script') ? '-filter_complex_script' : '-/filter_complex';
  fileOptions.set(ffmpegPath, option);
  return option;
}

/** Returns the option that reads a filter graph from a file. `ask` runs the program and returns its output. */
export const graphFileOption = async (
  ffmpegPath: string,
  ask: (args: readonly string[]) => Promise<string>,
): Promise<string> => fileOptions.get(ffmpegPath) ?? optionIn(ffmpegPath, await ask(HELP));

const graphFileOptionNow = (ffmpegPath: string): string =>
  fileOptions.get(ffmpegPath) ??
  optionIn(ffmpegPath, spawnSync(ffmpegPath, HELP, { encoding: 'utf8' }).stdout ?? '');

/** Writes the graph to a file. Call `drop` when ffmpeg has ended. */
export function withGraphInFile(ffmpegPath: string, args: readonly string[]) {
  const at = args.indexOf('-filter_complex');
  if (at < 0) return { args, drop() {} };
  const file = join(mkdtempSync(join(tmpdir(), 'graph-')), 'graph.txt');
  writeFileSync(file, args[at + 1]!);
  return {
    args: args.toSpliced(at, 2, graphFileOptionNow(ffmpegPath), file),
    drop: () => rmSync(dirname(file), { recursive: true, force: true }),
  };
}

/** Names the inputs as they are seen from the folder that holds most of them. The program must be started there. */
export function fromTheirFolder(args: readonly string[]): { folder: string | undefined; named: string[] } {
  const isPath = (arg: string, at: number) => args[at - 1] === '-i' && isAbsolute(arg);
  const folders = args.filter(isPath).map((path) => dirname(path));
  const filesIn = (folder: string) => folders.filter((other) => other === folder).length;
  const [folder] = [...new Set(folders)].sort((one, other) => filesIn(other) - filesIn(one));
  const seen = (path: string) => {
    const near = relative(folder!, path);
    return near.length < path.length ? near : path;
  };
  return { folder, named: args.map((arg, at) => (isPath(arg, at) ? seen(arg) : arg)) };
}
