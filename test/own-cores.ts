// In CI all cores are busy, and an application's many processes lose a tenth of their time by moving between them. So
// each test process, with everything it starts, stays on one half of the cores.
import { spawnSync } from 'node:child_process';
import { cpus } from 'node:os';
import { env, pid, platform } from 'node:process';

/** Does nothing where `taskset` isn't installed. */
const stayOn = (first: number, last: number) =>
  spawnSync('taskset', ['-acp', `${first}-${last}`, String(pid)]);

/** For tests whose programs must be as fast as they are for a user. */
export const useAllCores = () => platform === 'linux' && stayOn(0, cpus().length - 1);

const half = Math.floor(cpus().length / 2);
if (env.CI && platform === 'linux' && half >= 4) {
  const first = (Number(env.VITEST_POOL_ID) % 2) * half;
  stayOn(first, first + half - 1);
}
