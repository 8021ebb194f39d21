// npm test: sets up, builds while it checks types, lint and import rules, then runs every test. Arguments go to the
// test runner.
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { check, run } from './check.mjs';
import { SetupError, setUp } from './setup.mjs';

chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  await setUp({ tests: true });
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
const { buildApplication } = await import('./build.mjs');
await Promise.all([buildApplication(), check()]);
// The build sets NODE_ENV to "production". With that, React has no `act`, and tests of the page can't import Node's
// modules.
delete process.env.NODE_ENV;
await run(`vitest run ${process.argv.slice(2).join(' ')}`);
