/**
 * Starts programs as Node does, but on Windows without the console window that would flash up. All code uses these
 * functions instead of Node's own, which the lint rules refuse.
 */
import * as node from 'node:child_process';

type Arguments = readonly string[];

export const spawn = ((command: string, args: Arguments = [], options: node.SpawnOptions = {}) =>
  node.spawn(command, args, { windowsHide: true, ...options })) as typeof node.spawn;

export const spawnSync = ((command: string, args: Arguments = [], options: node.SpawnSyncOptions = {}) =>
  node.spawnSync(command, args, { windowsHide: true, ...options })) as typeof node.spawnSync;

export const fork = (module: string, options: node.ForkOptions = {}) =>
  node.fork(module, { windowsHide: true, ...options } as node.ForkOptions);

type Heard = (error: node.ExecFileException | null, stdout: string, stderr: string) => void;

/** Runs a program and passes on its output. */
export const execFile = (command: string, args: Arguments, options: node.ExecFileOptions, heard: Heard) =>
  node.execFile(command, args, { windowsHide: true, ...options, encoding: 'utf8' }, heard);
