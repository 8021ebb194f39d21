// npm test: sets up, builds while it checks types, lint and import rules, then runs every test. Arguments go to the
// test runner.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { SetupError, setUp } from './setup.mjs';

async function run(command) {
  const child = spawn(command, {
    shell: true,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      PATH: `node_modules/.bin${process.platform === 'win32' ? ';' : ':'}${process.env.PATH}`,
    },
  });
  const [status] = await once(child, 'close');
  if (status !== 0) process.exit(status ?? 1);
}

chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  await setUp({ tests: true });
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
const { buildApplication } = await import('./build.mjs');
const checks = ['tsc', 'biome check .', 'node scripts/check-imports.mjs'];
await Promise.all([buildApplication(), ...checks.map(run)]);
// The build sets NODE_ENV to "production". With that, React has no `act`, and tests of the page can't import Node's
// modules.
delete process.env.NODE_ENV;
await run(`vitest run ${process.argv.slice(2).join(' ')}`);
