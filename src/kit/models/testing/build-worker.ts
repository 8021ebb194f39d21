import { createRequire } from 'node:module';
import { join } from 'node:path';
import { build } from 'esbuild';

/** Bundles a worker module into a test's folder. Packages with native programs are still found from there. */
export async function buildWorker(modulePath: string, folder: string): Promise<string> {
  const outfile = join(folder, 'worker.cjs');
  const { resolve } = createRequire(import.meta.url);
  await build({
    entryPoints: [modulePath],
    outfile,
    bundle: true,
    platform: 'node',
    supported: { 'dynamic-import': false },
    logLevel: 'error',
    plugins: [
      {
        name: 'installed',
        setup: (bundler) =>
          bundler.onResolve({ filter: /^(onnxruntime-node|sharp)$/ }, ({ path }) => ({
            path: resolve(path),
            external: true,
          })),
      },
    ],
  });
  return outfile;
}
