// In CI all cores are busy, and an application's many processes lose a tenth of their time by moving between them. So
// each test process, with everything it starts, stays on one half of the cores.
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { cpus } from 'node:os';
import { env, pid, platform } from 'node:process';

/** Does nothing where `taskset` isn't installed, or if an earlier test file in this process chose the same cores. */
function stayOn(first: number, last: number): void {
  const cores = `${first}-${last}`;
  const isThere = readFileSync('/proc/self/status', 'utf8').includes(`Cpus_allowed_list:\t${cores}\n`);
  if (!isThere) spawnSync('taskset', ['-acp', cores, String(pid)]);
}

/** For tests whose programs must be as fast as they are for a user. */
export const useAllCores = () => platform === 'linux' && stayOn(0, cpus().length - 1);

const half = Math.floor(cpus().length / 2);
if (env.CI && platform === 'linux' && half >= 4) {
  const first = (Number(env.VITEST_POOL_ID) % 2) * half;
  stayOn(first, first + half - 1);
}
