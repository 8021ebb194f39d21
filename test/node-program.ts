import { build } from 'esbuild';

/** Bundles TypeScript source that imports our modules into one Node program, for tests that need a second process. */
export async function nodeProgram(source: string, resolveDir: string): Promise<string> {
  const { outputFiles } = await build({
    stdin: { contents: source, resolveDir, loader: 'ts' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
  });
  return outputFiles[0]!.text;
}
