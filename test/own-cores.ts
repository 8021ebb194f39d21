// In CI every core is busy, and a walk's many processes lose a tenth of their time by wandering over all of them. So
// each test process, with all that it starts, stays on one half.
import { spawnSync } from 'node:child_process';
import { cpus } from 'node:os';
import { env, pid, platform } from 'node:process';

const half = Math.floor(cpus().length / 2);
if (env.CI && platform === 'linux' && half >= 4) {
  const first = (Number(env.VITEST_POOL_ID) % 2) * half;
  // Without the program it goes on everywhere.
  spawnSync('taskset', ['-acp', `${first}-${first + half - 1}`, String(pid)]);
}
