// Builds the application into build/: core/ (Node), ui/ (the page), assets/, and what the edition is called.
// QX_FLAVOR=church builds the church edition, QX_BUILD_CHANNEL=dev marks a build of the development branch.
// Addresses and keys are baked from the variables of SETTINGS; the repository holds none.
import { spawnSync } from 'node:child_process';
import { cp, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { copyEbookFonts, copyFonts, FONT_SOURCES } from './fonts.mjs';
import { licenseList } from './licenses.mjs';
import { copyPictureModels } from './picture-models.mjs';

const STAMP = 'build/stamp.json';
const SOURCES = ['src', 'assets', 'scripts', 'package-lock.json', 'vite.config.ts'];

/** Programs of the core: the main one, those that it starts as worker processes, and commands for maintenance. */
const CORE_ENTRIES = {
  main: 'src/shell/main.ts',
  'face-worker': 'src/vision/detect/face-worker.ts',
  'caption-align-worker': 'src/captions/align/caption-align-worker.ts',
  'word-worker': 'src/transcribe/words/word-worker.ts',
  'refine-worker': 'src/vision/masks/refine-worker.ts',
  'text-worker': 'src/vision/finders/text-worker.ts',
  'voice-separation-worker': 'src/audio/plates/voice-separation-worker.ts',
  'voice-clusters-worker': 'src/audio/speakers/voice-clusters-worker.ts',
  'woff2-worker': 'src/media/fonts/woff2/woff2-worker.ts',
  'sticker-worker': 'src/media/sticker-key/sticker-worker.ts',
  'thumb-cutout-worker': 'src/church/thumbs/cutout/thumb-cutout-worker.ts',
  'update-swap': 'src/platform/update/swap-program.ts',
  'rollback-user-data': 'src/shell/userdata/rollback.ts',
};

/** Packages that aren't bundled, since they contain native programs. */
const UNBUNDLED = ['@napi-rs/keyring', 'onnxruntime-node', 'sharp', 'trash'];
/**
 * The packages whose folders ship with the application. Besides the unbundled ones, the core reads a file of msgpackr
 * while it runs.
 */
export const CARRIED_PACKAGES = [...UNBUNDLED, 'msgpackr'];

/**
 * These variables are separate from those that configure a running application, so a trial with another server never
 * ends up in a build.
 */
const SETTINGS = Object.fromEntries(
  Object.entries({
    serverBaseUrl: 'QX_BUILD_SERVER_URL',
    supabaseUrl: 'QX_BUILD_SUPABASE_URL',
    supabaseAnonKey: 'QX_BUILD_SUPABASE_ANON_KEY',
    resultStoreSuffix: 'QX_BUILD_RESULT_STORE_SUFFIX',
    updateFeedUrl: 'QX_BUILD_UPDATE_FEED_URL',
    updatePublicKey: 'QX_BUILD_UPDATE_PUBLIC_KEY',
    releaseChannel: 'QX_BUILD_RELEASE_CHANNEL',
    version: 'QX_BUILD_VERSION',
    sentryDsn: 'QX_BUILD_SENTRY_DSN',
    posthogKey: 'QX_BUILD_POSTHOG_KEY',
    posthogHost: 'QX_BUILD_POSTHOG_HOST',
  }).map(([setting, variable]) => [setting, process.env[variable]?.trim() ?? '']),
);

async function newestChange(path) {
  const info = await stat(path);
  if (!info.isDirectory()) return info.mtimeMs;
  const names = await readdir(path);
  const times = await Promise.all(names.map((name) => newestChange(join(path, name))));
  return Math.max(info.mtimeMs, ...times);
}

/**
 * Returns a text that changes with the sources and settings. A changed or deleted file shows in the newest time of all
 * files and folders.
 */
async function stampOfSources() {
  const newest = Math.max(...(await Promise.all(SOURCES.map(newestChange))));
  return [newest, process.env.QX_FLAVOR, process.env.QX_BUILD_CHANNEL, JSON.stringify(SETTINGS)].join(' ');
}

const inputsOf = ({ outputs }) => Object.values(outputs).flatMap(({ inputs }) => Object.keys(inputs));

/** The core reads its version from package.json. A release can replace it. */
const withVersion = {
  name: 'version',
  setup: (build) =>
    build.onLoad({ filter: /package\.json$/ }, async ({ path }) => {
      if (path !== resolve('package.json')) return null;
      const manifest = { ...JSON.parse(await readFile(path, 'utf8')), version: SETTINGS.version };
      return { contents: JSON.stringify(manifest), loader: 'json' };
    }),
};

/** Returns the files that went into the bundles, for the list of licences. */
async function buildCore() {
  const { build } = await import('esbuild');
  const { metafile } = await build({
    metafile: true,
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
    external: UNBUNDLED,
    plugins: SETTINGS.version ? [withVersion] : [],
    banner: {
      js: "import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);",
    },
  });
  return inputsOf(metafile);
}

/**
 * Builds the script that connects the page to the core. It isn't a module, since it must run before the page's own
 * scripts.
 */
async function buildBridgeScript() {
  const { build } = await import('esbuild');
  const { metafile } = await build({
    metafile: true,
    entryPoints: ['src/bridge/page-script.ts'],
    outdir: 'build/core',
    bundle: true,
    format: 'iife',
    platform: 'browser',
    minify: true,
    logLevel: 'error',
  });
  return inputsOf(metafile);
}

/** Builds the hidden page on which photo videos are drawn: stage.html with its style sheet and its script. */
async function buildPhotoStage() {
  const { build } = await import('esbuild');
  const page = 'src/church/photo-stage/page';
  await build({
    entryPoints: ['stage.html', 'stage.css', 'stage-page.ts'].map((file) => ({
      in: `${page}/${file}`,
      out: 'stage',
    })),
    outdir: 'build/church/photo-stage',
    loader: { '.html': 'copy' },
    bundle: true,
    format: 'iife',
    logLevel: 'error',
  });
}

/** Loads a module of the application that the build itself needs. */
async function load(module) {
  const { build } = await import('esbuild');
  const { outputFiles } = await build({ entryPoints: [module], bundle: true, format: 'esm', write: false });
  return import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`);
}

function shortCommit() {
  const { stdout } = spawnSync('git', ['rev-parse', '--short=12', 'HEAD'], { encoding: 'utf8' });
  return stdout?.trim().slice(0, 12) || null;
}

/** Writes what the core reads first: the names of both editions, and which one this is. */
async function writeEdition() {
  const { brandFor, GPL_SOURCE_URL } = await load('src/shared/brand.ts');
  const { normalizeFlavor } = await load('src/shared/edition.ts');
  const { runtimeConfigText } = await load('src/shell/start/runtime-config.ts');
  const { applyReleaseChannel, RELEASE_CHANNELS } = await load('src/server/update/release-channel.ts');
  const releaseChannel = SETTINGS.releaseChannel || 'stable';
  if (!RELEASE_CHANNELS.includes(releaseChannel)) throw new Error(`no release channel "${releaseChannel}"`);
  const flavor = normalizeFlavor(process.env.QX_FLAVOR);
  const nameFiles = { pomka: 'brand-name.json', church: 'church/brand-name.json' };
  const brand = brandFor(flavor, JSON.parse(await readFile(join('src', nameFiles[flavor]), 'utf8')));
  const config = {
    flavor,
    channel: process.env.QX_BUILD_CHANNEL === 'dev' ? 'dev' : 'production',
    buildCommit: shortCommit(),
    updateChannel: 'production',
    releaseChannel,
    // Updates can't be verified without a public key, so such a build never looks for them.
    updateFeedUrl:
      SETTINGS.updatePublicKey &&
      applyReleaseChannel((SETTINGS.updateFeedUrl || brand.updateFeedUrl).replace(/\/$/, ''), releaseChannel),
    updatePublicKey: SETTINGS.updatePublicKey,
    generatedAt: null,
    serverBaseUrl: SETTINGS.serverBaseUrl || brand.serverBaseUrl,
    supabaseUrl: SETTINGS.supabaseUrl || brand.supabaseUrl,
    supabaseAnonKey: SETTINGS.supabaseAnonKey,
    resultStoreSuffix: SETTINGS.resultStoreSuffix,
    privacyUrl: brand.privacyUrl,
    termsUrl: brand.termsUrl,
    gplSourceUrl: GPL_SOURCE_URL,
  };
  await writeFile('build/runtime-config.cjs', runtimeConfigText(config));
  const { sentryDsn, posthogKey, posthogHost } = SETTINGS;
  await writeFile('build/build-config.json', JSON.stringify({ sentryDsn, posthogKey, posthogHost }));
  // A checkout can run as either edition, so it needs the name files of both.
  for (const file of Object.values(nameFiles)) await cp(join('src', file), join('build', file));
}

async function buildPage() {
  const { build } = await import('vite');
  const files = [];
  const noteInputs = {
    name: 'note-inputs',
    generateBundle(_, bundle) {
      for (const { moduleIds, originalFileNames } of Object.values(bundle)) {
        files.push(...(moduleIds ?? originalFileNames.map((name) => join('src/ui', name))));
      }
    },
  };
  await build({ logLevel: 'error', plugins: [noteInputs], worker: { plugins: () => [noteInputs] } });
  return files;
}

const isShipped = (path) => process.env.QX_FLAVOR === 'church' || path !== join('assets', 'church');

/**
 * Returns whether anything had to be built. `beforeChange` is called when the build is out of date, and can refuse by
 * throwing.
 */
export async function buildApplication({ quiet = false, beforeChange } = {}) {
  const stamp = await stampOfSources();
  if ((await readFile(STAMP, 'utf8').catch(() => '')) === stamp) return false;
  await beforeChange?.();
  if (!quiet) console.error('앱을 준비하고 있어요 …');
  await rm(STAMP, { force: true });
  for (const dir of ['build/core', 'build/assets/church']) await rm(dir, { recursive: true, force: true });
  await mkdir('build/assets', { recursive: true });
  const [core, bridge, page] = await Promise.all([
    buildCore(),
    buildBridgeScript(),
    buildPage(),
    buildPhotoStage(),
    writeEdition(),
    copyFonts('build/assets/fonts'),
    copyEbookFonts('build/assets/ebook-fonts'),
    copyPictureModels('build/assets'),
    cp('assets', 'build/assets', { recursive: true, force: true, filter: isShipped }),
  ]);
  const licenses = licenseList({
    files: [...core, ...bridge, ...page, ...FONT_SOURCES],
    packages: UNBUNDLED,
  });
  await writeFile('build/ui/licenses.json', JSON.stringify(licenses));
  await writeFile(STAMP, stamp);
  return true;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await buildApplication();
