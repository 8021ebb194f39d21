// How long the start takes while both servers stall, against a start without servers. The goal is 1.05 times at most.
// node scripts/bench-start.mjs [rounds]
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';

await buildApplication();
const { startStandIn, createAuthStore, createSecrets, fileKeyStore } = await loadAppModules(`
  export * from './test/fixtures/stand-in/stand-in.ts';
  export * from './src/server/account/auth-store.ts';
  export * from './src/platform/system/secrets.ts';`);
const standIn = await startStandIn();
standIn.fail('/*', 'stall');

/** Returns the milliseconds until the page is usable. With servers, a user is signed in whose token must be renewed. */
async function timeStart(servers) {
  // Each start gets a new folder, so nothing that an earlier round stored can make a later one
  // faster.
  const folder = mkdtempSync(join(tmpdir(), 'bench-start-'));
  if (servers) {
    const secrets = createSecrets(() => fileKeyStore(join(folder, 'mock-keychain')));
    const vault = createAuthStore({
      file: join(folder, 'auth-session.bin'),
      secrets,
      onSealError: console.error,
    });
    // An expiry of 0 lies in 1970, so the access token has run out and the application has a
    // reason to ask the stalling server for a new one.
    vault.save({ accessToken: 'a', refreshToken: 'r', expiresAtMs: 0, email: null });
  }
  // The clock starts after the session is written, so both kinds of start are timed from the same
  // point.
  const startedAt = performance.now();
  const core = spawn(process.execPath, ['build/core/main.mjs', `--qx-user-data-dir=${folder}`], {
    env: { ...process.env, QX_DESKTOP_HEADLESS: '1', ...servers },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  // Listens from the beginning, so that an early end is noticed while waiting for the page. The
  // same promise is awaited again after the kill.
  const ended = once(core, 'close');
  await new Promise((ready, failed) => {
    // A line that begins with "ready " on the error output ends the wait. The close that follows
    // the kill also calls failed, which has no effect on a promise already settled.
    core.stderr.on('data', (text) => /^ready /m.test(text) && ready());
    void ended.then(() => failed(new Error('the application ended before its page stood')));
  });
  const ms = performance.now() - startedAt;
  core.kill('SIGTERM');
  await ended;
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  return ms;
}

const [plain, stalling] = [[], []];
// The two kinds take turns, so that a change in the load of the machine touches both alike.
for (let round = 0; round < Number(process.argv[2] ?? 9); round += 1) {
  plain.push(await timeStart(null));
  stalling.push(await timeStart(standIn.env));
}
standIn.close();
/**
 * With the default of 9 rounds this takes index 4, the middle one. An even number gives the upper
 * of the two middle values: 4 rounds give index 2.
 */
const [without, stalled] = [plain, stalling].map((times) => times.sort((a, b) => a - b)[times.length >> 1]);
console.log(`medians: ${without.toFixed(0)} ms without servers, ${stalled.toFixed(0)} ms while they stall`);
console.log(`${(stalled / without).toFixed(2)} times, at a load of ${loadavg()[0].toFixed(1)}`);
