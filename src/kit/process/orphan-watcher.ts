import type { Socket } from 'node:net';
import { spawn } from './programs.ts';

/**
 * A shell script that ends programs after this process is gone. Each line of its input lists the running programs as
 * "SIGNAL:pid". The input closes when this process ends in any way. The programs of the last line then get their
 * signals, and after a second those that could ignore them are killed.
 */
const SCRIPT = `
while read -r line; do living=$line; done
for each in $living; do
  kill -s "\${each%:*}" "\${each#*:}" && [ "\${each%:*}" != KILL ] && asked="$asked \${each#*:}"
done
[ -n "$asked" ] && sleep 1 && kill -s KILL $asked`;

let watcher: Socket | null = null;

/**
 * Tells the watcher script which programs to end when this process can't do it, because it was killed or ran out of
 * memory. The script starts with the first program.
 */
export function watchForOrphans(programs: readonly (readonly [pid: number, signal: NodeJS.Signals])[]): void {
  // On Windows, Node adds its programs to a job that the system ends together with this process.
  if (process.platform === 'win32') return;
  if (programs.length > 0) watcher ??= startWatcher();
  watcher?.write(`${programs.map(([pid, signal]) => `${signal.slice('SIG'.length)}:${pid}`).join(' ')}\n`);
}

function startWatcher(): Socket | null {
  // The script gets its own process group, so that a signal to this process's group doesn't end it, too.
  const child = spawn('/bin/sh', ['-c', SCRIPT], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
    cwd: '/',
  });
  const forget = () => {
    watcher = null;
  };
  child.on('error', forget).on('exit', forget).unref();
  // Undefined when the system has no file descriptors left.
  const input = child.stdin as Socket | undefined;
  return input?.on('error', () => {}).unref() ?? null;
}
