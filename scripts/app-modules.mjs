import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/** The image library contains native code, so it isn't bundled. */
const nativeOutside = {
  name: 'native-outside',
  setup: ({ onResolve }) =>
    onResolve({ filter: /^sharp$/ }, ({ path }) => ({ path: import.meta.resolve(path), external: true })),
};

/**
 * Bundles modules of the application from their current sources, for use in scripts. `contents` has a line like `export
 * … from './src/…'` for each.
 */
export async function loadAppModules(contents) {
  const work = await mkdtemp(join(tmpdir(), 'modules-'));
  try {
    const outfile = join(work, 'modules.mjs');
    const resolveDir = fileURLToPath(new URL('..', import.meta.url));
    const output = { bundle: true, platform: 'node', format: 'esm', outfile, logLevel: 'error' };
    // The bundle lies in a temporary folder, but must look for packages from here.
    const define = { 'import.meta.url': JSON.stringify(import.meta.url) };
    // Packages in the CommonJS format load Node's own modules with `require`.
    const banner = {
      js: "const require = process.getBuiltinModule('node:module').createRequire(import.meta.url);",
    };
    await build({ banner, stdin: { contents, resolveDir }, define, plugins: [nativeOutside], ...output });
    return await import(pathToFileURL(outfile).href);
  } finally {
    await rm(work, { recursive: true });
  }
}
