import { readFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { median } from './measures.mjs';

/**
 * Compares the times of two functions. The first round only warms them up. They alternate in going first, and each
 * round gives its own ratio.
 */
export async function compare(name, rounds, plain, ours) {
  const times = [[], []];
  for (let round = 0; round <= rounds; round += 1) {
    for (const side of round % 2 ? [0, 1] : [1, 0]) {
      const start = performance.now();
      // A function that runs in the page returns its own time, which excludes the remote control of the browser.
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

/** Returns the processor time of a process and its ended children. Works only on Linux. */
export const cpuMs = (id) =>
  readFileSync(`/proc/${id}/stat`, 'utf8')
    .split(') ')[1]
    .split(' ')
    .slice(11, 15)
    .reduce((sum, ticks) => sum + 10 * ticks, 0);
