// Builds the application into build/: core/ (Node), ui/ (the page) and assets/.
import { cp, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { copyFonts } from './fonts.mjs';

const STAMP = 'build/stamp.json';
const SOURCES = ['src', 'assets', 'scripts', 'package-lock.json', 'vite.config.ts'];

/** Programs of the core: the main one, and those that it starts as worker processes. */
const CORE_ENTRIES = { main: 'src/shell/main.ts' };

async function newestChange(path) {
  const info = await stat(path);
  if (!info.isDirectory()) return info.mtimeMs;
  const names = await readdir(path);
  const times = await Promise.all(names.map((name) => newestChange(join(path, name))));
  return Math.max(info.mtimeMs, ...times);
}

/** Changed files and removed ones both show in the newest time of a file or folder. */
async function stampOfSources() {
  return String(Math.max(...(await Promise.all(SOURCES.map(newestChange)))));
}

async function buildCore() {
  const { build } = await import('esbuild');
  await build({
    entryPoints: CORE_ENTRIES,
    outdir: 'build/core',
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    sourcemap: 'linked',
    logLevel: 'error',
    external: ['@napi-rs/keyring'],
    banner: {
      js: "import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);",
    },
  });
}

/** A plain script: the desktop layer runs it before the page's own. */
async function buildBridgeScript() {
  const { build } = await import('esbuild');
  await build({
    entryPoints: ['src/bridge/page-script.ts'],
    outdir: 'build/core',
    bundle: true,
    format: 'iife',
    platform: 'browser',
    minify: true,
    logLevel: 'error',
  });
}

async function buildPage() {
  const { build } = await import('vite');
  await build({ logLevel: 'error' });
}

export async function buildApplication({ quiet = false } = {}) {
  const stamp = await stampOfSources();
  if ((await readFile(STAMP, 'utf8').catch(() => '')) === stamp) return;
  if (!quiet) console.error('building …');
  await rm(STAMP, { force: true });
  await rm('build/core', { recursive: true, force: true });
  await mkdir('build/assets', { recursive: true });
  await Promise.all([
    buildCore(),
    buildBridgeScript(),
    buildPage(),
    copyFonts('build/assets/fonts'),
    cp('assets', 'build/assets', { recursive: true, force: true }),
  ]);
  await writeFile(STAMP, stamp);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await buildApplication();
