// npm start: sets up, builds what changed, and runs the core in this very process.
import { chdir, cwd, env } from 'node:process';
import { fileURLToPath } from 'node:url';
import { SetupError, setUp } from './setup.mjs';

// npm itself has gone to the project's folder by now, and keeps where it was called.
const calledFrom = env.INIT_CWD ?? cwd();
chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  await setUp();
  const { buildApplication } = await import('./build.mjs');
  await buildApplication();
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
// The paths among the arguments are meant from there.
chdir(calledFrom);
await import(new URL('../build/core/main.mjs', import.meta.url).href);
