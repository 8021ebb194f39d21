import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/** The image library is native code, and is loaded from where it lies. */
const nativeOutside = {
  name: 'native-outside',
  setup: ({ onResolve }) =>
    onResolve({ filter: /^sharp$/ }, ({ path }) => ({ path: import.meta.resolve(path), external: true })),
};

/** The application's own modules as they are now, for scripts: what `export … from './src/…'` lines name. */
export async function loadAppModules(contents) {
  const work = await mkdtemp(join(tmpdir(), 'modules-'));
  try {
    const outfile = join(work, 'modules.mjs');
    const resolveDir = fileURLToPath(new URL('..', import.meta.url));
    const output = { bundle: true, platform: 'node', format: 'esm', outfile, logLevel: 'error' };
    // What looks for files beside itself finds the packages from here too.
    const define = { 'import.meta.url': JSON.stringify(import.meta.url) };
    // Packages in the older module form ask for Node's own modules by `require`.
    const banner = {
      js: "const require = process.getBuiltinModule('node:module').createRequire(import.meta.url);",
    };
    await build({ banner, stdin: { contents, resolveDir }, define, plugins: [nativeOutside], ...output });
    return await import(pathToFileURL(outfile).href);
  } finally {
    await rm(work, { recursive: true });
  }
}
