// In CI every core is busy, and a walk's many processes lose a tenth of their time by wandering over all of them. So
// each test process, with all that it starts, stays on one half.
import { spawnSync } from 'node:child_process';
import { cpus } from 'node:os';
import { env, pid, platform } from 'node:process';

/** Without the program everything goes on as before. */
const stayOn = (first: number, last: number) =>
  spawnSync('taskset', ['-acp', `${first}-${last}`, String(pid)]);

/** For a walk whose programs must not be slower than they are for a user. */
export const useAllCores = () => platform === 'linux' && stayOn(0, cpus().length - 1);

const half = Math.floor(cpus().length / 2);
if (env.CI && platform === 'linux' && half >= 4) {
  const first = (Number(env.VITEST_POOL_ID) % 2) * half;
  stayOn(first, first + half - 1);
}
