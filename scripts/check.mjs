// npm run check: runs every check that needs neither a build nor a test, all at once.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { argv, chdir, platform } from 'node:process';
import { fileURLToPath, pathToFileURL } from 'node:url';

const CHECKS = [
  'tsc',
  'biome check .',
  'node scripts/check-imports.mjs',
  'node scripts/check-pages.mjs',
  'node scripts/check-requests.mjs',
  'node scripts/check-scripts.mjs',
];

/** Runs a command with the project's own tools. */
async function statusOf(command) {
  const child = spawn(command, {
    shell: true,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      PATH: `node_modules/.bin${platform === 'win32' ? ';' : ':'}${process.env.PATH}`,
    },
  });
  const [status] = await once(child, 'close');
  return status ?? 1;
}

/** Runs a command, and ends this process if it fails. */
export async function run(command) {
  const status = await statusOf(command);
  if (status !== 0) process.exit(status);
}

/** Ends this process if a check fails, but only when all of them have told what they found. */
export async function check() {
  const statuses = await Promise.all(CHECKS.map(statusOf));
  if (statuses.some((status) => status !== 0)) process.exit(1);
}

if (import.meta.url === pathToFileURL(argv[1] ?? '').href) {
  chdir(fileURLToPath(new URL('..', import.meta.url)));
  await check();
}
