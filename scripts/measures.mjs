// What the scripts that measure have in common.
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';

export const median = (values) => values.toSorted((one, other) => one - other)[values.length >> 1];

export async function millisecondsOf(work) {
  const from = performance.now();
  await work();
  return Math.round(performance.now() - from);
}

/** Returns a row of a process's status in MiB, such as `VmRSS`, or `VmHWM` for the most so far. Linux only. */
export const megabytesOf = (pid, field) =>
  Math.round(new RegExp(`${field}:\\s*(\\d+)`).exec(readFileSync(`/proc/${pid}/status`, 'utf8'))[1] / 1024);

/** Lets `VmHWM` begin anew. */
export const forgetPeak = (pid) => writeFileSync(`/proc/${pid}/clear_refs`, '5');

/** Starts a server that the application takes for its own, and for the store of results. */
export async function pretendServer(answer) {
  const server = createServer(answer);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const address = `http://127.0.0.1:${server.address().port}`;
  Object.assign(process.env, {
    QX_SERVER_URL: address,
    QX_RESULT_STORE_URL: address,
    QX_RESULT_STORE_SUFFIX: '.store.test',
    QX_DEV_ACCESS_TOKEN: 'bench',
  });
  return { address, close: () => server.close() };
}
