import { readFileSync } from 'node:fs';
import { loadavg } from 'node:os';

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

/** The first round warms both sides up. They take turns at going first, and each round gives a ratio of its own. */
export async function compare(name, rounds, plain, ours) {
  const times = [[], []];
  for (let round = 0; round <= rounds; round += 1) {
    for (const side of round % 2 ? [0, 1] : [1, 0]) {
      const start = performance.now();
      // What runs in the page tells its own time: the way there by remote control is no part of it.
      const told = await [plain, ours][side]();
      if (round > 0) times[side].push(told?.ms ?? performance.now() - start);
    }
  }
  const [base, own] = times.map(median);
  const ratio = median(times[1].map((time, round) => time / times[0][round]));
  console.log(
    `${name}: ${own.toFixed(0)} ms against ${base.toFixed(0)} ms, ${ratio.toFixed(2)} times (load ${loadavg()[0].toFixed(0)})`,
  );
}

/** Of a process and of its children that have ended. Linux only. */
export const cpuMs = (id) =>
  readFileSync(`/proc/${id}/stat`, 'utf8')
    .split(') ')[1]
    .split(' ')
    .slice(11, 15)
    .reduce((sum, ticks) => sum + 10 * ticks, 0);
