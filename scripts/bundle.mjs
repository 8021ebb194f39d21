import { exit } from 'node:process';
import { build } from 'esbuild';

/**
 * Bundles modules for a check. If some can't be bundled, it names them and ends the process. The messages of esbuild
 * itself advise to leave a missing file out.
 */
export async function bundle(options) {
  try {
    return await build({
      bundle: true,
      packages: 'external',
      platform: 'node',
      format: 'esm',
      write: false,
      logLevel: 'silent',
      ...options,
    });
  } catch (error) {
    for (const { text, location } of error.errors ?? [{ text: String(error) }]) {
      console.error(location ? `${location.file}:${location.line}: ${text}` : text);
    }
    exit(1);
  }
}
