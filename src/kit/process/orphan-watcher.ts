import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';

/**
 * Each line of its input lists the running programs as "SIGNAL:pid". The input ends with this process, however that
 * goes; then those of the last line get their signal, and a second later the ones that could ignore it are killed.
 */
const SCRIPT = `
while read -r line; do living=$line; done
for each in $living; do
  kill -s "\${each%:*}" "\${each#*:}" && [ "\${each%:*}" != KILL ] && asked="$asked \${each#*:}"
done
[ -n "$asked" ] && sleep 1 && kill -s KILL $asked`;

let watcher: Socket | null = null;

/**
 * Tells a small program outside this process which programs to end when this process is killed or runs out of memory,
 * and so can't end them itself. It is started with the first of them.
 */
export function watchForOrphans(programs: readonly (readonly [pid: number, signal: NodeJS.Signals])[]): void {
  // There Node puts its programs into a job, which the system ends with it.
  if (process.platform === 'win32') return;
  if (programs.length > 0) watcher ??= startWatcher();
  watcher?.write(`${programs.map(([pid, signal]) => `${signal.slice('SIG'.length)}:${pid}`).join(' ')}\n`);
}

function startWatcher(): Socket | null {
  // In a group of its own, so that a signal to the group of this process doesn't take it along.
  const child = spawn('/bin/sh', ['-c', SCRIPT], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
    cwd: '/',
  });
  const forget = () => {
    watcher = null;
  };
  child.on('error', forget).on('exit', forget).unref();
  // Missing when the system has no descriptor left.
  const input = child.stdin as Socket | undefined;
  return input?.on('error', () => {}).unref() ?? null;
}
