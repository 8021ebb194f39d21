// npm start: sets up, builds what changed, and runs the core in this very process.
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { SetupError, setUp } from './setup.mjs';

chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  await setUp();
  const { buildApplication } = await import('./build.mjs');
  await buildApplication();
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
await import(new URL('../build/core/main.mjs', import.meta.url).href);
