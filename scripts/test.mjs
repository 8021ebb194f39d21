// npm test: sets up, then checks types, lint and import rules, then runs every test. Arguments go to the test runner.
import { spawnSync } from 'node:child_process';
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { SetupError, setUp } from './setup.mjs';

chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  await setUp({ tests: true });
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
const { buildApplication } = await import('./build.mjs');
await buildApplication();

for (const command of [
  'tsc',
  'biome check .',
  'node scripts/check-imports.mjs',
  `vitest run ${process.argv.slice(2).join(' ')}`,
]) {
  const { status } = spawnSync(command, {
    shell: true,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      PATH: `node_modules/.bin${process.platform === 'win32' ? ';' : ':'}${process.env.PATH}`,
    },
  });
  if (status !== 0) process.exit(status ?? 1);
}
