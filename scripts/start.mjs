// npm start: sets up, builds what changed, and runs the core in this very process.
import { chdir, cwd, env } from 'node:process';
import { fileURLToPath } from 'node:url';
import { isOnlyStart } from './only-start.mjs';
import { SetupError, setUp } from './setup.mjs';

// npm changes to the project's folder, but INIT_CWD is the folder in which the user called it.
const calledFrom = env.INIT_CWD ?? cwd();
chdir(fileURLToPath(new URL('..', import.meta.url)));

const isAlone = await isOnlyStart();
/**
 * Another start may be installing or building, and an open application still reads what this one would replace. Windows
 * even refuses to remove it halfway.
 */
function beforeChange() {
  if (isAlone) return;
  throw new SetupError(
    '앱이 이미 켜지는 중이거나 열려 있어요. 켜지는 중이면 잠시 기다려 주세요. 새 버전을 켜려면 열린 앱을 닫고 다시 실행해 주세요.',
  );
}

try {
  await setUp({ beforeChange });
  const { buildApplication } = await import('./build.mjs');
  const isNew = await buildApplication({ beforeChange });
  // The bundler's own process would stay as long as the application.
  if (isNew) (await import('esbuild')).stop();
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  process.exit(1);
}
// Paths in the arguments are relative to this folder.
chdir(calledFrom);
await import(new URL('../build/core/main.mjs', import.meta.url).href);
