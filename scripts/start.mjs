// npm start: sets up, builds what changed, and runs the core in this very process.
import { chdir, cwd, env } from 'node:process';
import { fileURLToPath } from 'node:url';
import { SetupError, setUp } from './setup.mjs';

// npm changes to the project's folder, but INIT_CWD is the folder in which the user called it.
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
// Paths in the arguments are relative to this folder.
chdir(calledFrom);
await import(new URL('../build/core/main.mjs', import.meta.url).href);
