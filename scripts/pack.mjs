// npm run pack: makes the folder that runs without a checkout, its archive, and the feed file that offers it as an update.
import { createPrivateKey, createPublicKey } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { chdir, cwd, env } from 'node:process';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { FACE_MODEL } from './fetch-face-model.mjs';
import { SetupError, setUp } from './setup.mjs';

const USAGE = `npm run pack -- [options]
  --platform   linux-x64, win32-x64, darwin-x64 or darwin-arm64; this machine's without it
  --edition    pomka or church
  --channel    stable or beta
  --version    in place of the one in package.json
  --notes      a file that tells what is new
  --sign-key   a PEM file with the other half of QX_BUILD_UPDATE_PUBLIC_KEY (Ed25519)
  --bin        a folder whose files go to resources/bin: ffmpeg, ffprobe, yt-dlp and their licences
  --face-model the model's file, where the set-up could not fetch it
  --out        in place of dist/EDITION/CHANNEL`;

/**
 * The keys are the editions that `--edition` accepts, the values the files with their brand names.
 */
const EDITIONS = { pomka: 'src/brand-name.json', church: 'src/church/brand-name.json' };
const PATH_OPTIONS = ['notes', 'sign-key', 'bin', 'face-model', 'out'];

/**
 * A `SetupError` is shown as its message alone, while other errors are printed whole.
 */
function need(condition, message) {
  if (!condition) throw new SetupError(message);
}

function readOptions() {
  const text = (fallback) => ({ type: 'string', ...(fallback && { default: fallback }) });
  const options = {
    platform: text(`${process.platform}-${process.arch}`),
    edition: text('pomka'),
    channel: text('stable'),
    version: text(),
    help: { type: 'boolean' },
    ...Object.fromEntries(PATH_OPTIONS.map((name) => [name, text()])),
  };
  try {
    const { values } = parseArgs({ options });
    // npm changes to the project's folder, but INIT_CWD is the folder in which the user called it.
    for (const name of PATH_OPTIONS) values[name] &&= resolve(env.INIT_CWD ?? cwd(), values[name]);
    return values;
  } catch (error) {
    // An unknown option or a missing value ends up here, so the user sees the usage and no stack.
    throw new SetupError(`${error.message}\n${USAGE}`);
  }
}

/**
 * Returns the key that signs updates, or null for a package without updates. The key must match the public key in the
 * build.
 */
async function readSignKey(file, { publicKeyOf }) {
  // A variable of nothing but spaces counts as unset.
  const baked = env.QX_BUILD_UPDATE_PUBLIC_KEY?.trim();
  if (!baked && !file) return null;
  need(baked && file, '--sign-key and QX_BUILD_UPDATE_PUBLIC_KEY go together');
  const key = createPrivateKey(await readFile(file));
  need(key.asymmetricKeyType === 'ed25519', '--sign-key is no Ed25519 key');
  // Derives the public half from the private key and compares it with the one for the build, so a
  // mismatch shows up before anything is built.
  need(createPublicKey(key).equals(publicKeyOf(baked)), "--sign-key doesn't belong to the public key");
  return key;
}

async function pack(options) {
  // Must come first: static imports would be loaded before the set-up had run, so `tar` and the
  // modules below are imported here.
  await setUp();
  const { create } = await import('tar');
  const { loadAppModules } = await import('./app-modules.mjs');
  const { assemble, NODE_PACKAGES } = await import('./pack/assemble.mjs');
  const { layoutOf } = await import('./pack/layout.mjs');
  const app = await loadAppModules(`
    export { hashFileWith } from './src/kit/hash-file.ts';
    export * from './src/platform/update/feed.ts';
    export { sanitizeVersion } from './src/server/update/feed-texts.ts';
    export { RELEASE_CHANNELS } from './src/server/update/release-channel.ts';
    export { brandFor } from './src/shared/brand.ts';`);

  const { edition, channel } = options;
  const version = options.version ?? JSON.parse(await readFile('package.json', 'utf8')).version;
  // `NODE_PACKAGES` decides which platforms can be packed. A wrong platform, edition or channel
  // prints the usage.
  need(NODE_PACKAGES[options.platform] && EDITIONS[edition] && app.RELEASE_CHANNELS.includes(channel), USAGE);
  // The version becomes part of the archive's name and the feed, so it is refused if cleaning
  // would change it.
  need(app.sanitizeVersion(version) === version, `"${version}" is no version`);
  const signKey = await readSignKey(options['sign-key'], app);
  const notes = options.notes ? await readFile(options.notes, 'utf8') : '';
  const file = options['face-model'] ?? FACE_MODEL.place;
  // The options, key, notes and model are checked up to here, so bad input stops the run while the
  // old build still exists.
  need(existsSync(file), `no package is made without the face model: ${file} is missing (see --face-model)`);
  // A model with another hash doesn't stop the run. `assemble` is told about it through
  // `isPinned`.
  const isPinned = (await app.hashFileWith('sha256', file)) === FACE_MODEL.sha256;

  // build.mjs reads its settings when it is imported. The old build is deleted, since a new one doesn't remove old
  // assets.
  Object.assign(env, { QX_FLAVOR: edition, QX_BUILD_RELEASE_CHANNEL: channel, QX_BUILD_VERSION: version });
  const { buildApplication, CARRIED_PACKAGES } = await import('./build.mjs');
  await rm('build', { recursive: true, force: true });
  await buildApplication();

  // "darwin-arm64" becomes "darwin" and "arm64".
  const [platform, arch] = options.platform.split('-');
  const target = { name: options.platform, platform, arch };
  const brand = app.brandFor(edition, JSON.parse(await readFile(EDITIONS[edition], 'utf8')));
  const out = options.out ?? resolve('dist', edition, channel);
  const layout = layoutOf(platform, join(out, target.name), brand.productName);
  const feed = join(out, app.feedFileName('latest', target.name));
  // Removes the feed along with the folder, so a run that fails later leaves no old feed beside a
  // half-made package.
  for (const path of [feed, layout.root]) await rm(path, { recursive: true, force: true });
  // Flaws don't stop the packing. They are listed at the end and mark the archive's name.
  const flaws = await assemble({
    layout,
    brand,
    target,
    version,
    packages: CARRIED_PACKAGES,
    binDir: options.bin,
    faceModel: { file, place: FACE_MODEL.place, isPinned },
  });

  // With version 1.2.0 for linux-x64, a flawed archive's name ends in
  // "-1.2.0-linux-x64-not-for-release.tar.gz".
  const mark = flaws.length > 0 ? '-not-for-release' : '';
  const archive = join(out, `${brand.packageName}-${version}-${target.name}${mark}.tar.gz`);
  // Packs from the parent folder, so the archive holds a single top folder and no paths of this
  // machine. `portable` leaves out details such as the file's owner.
  await create({ file: archive, cwd: dirname(layout.root), gzip: true, portable: true }, [
    basename(layout.root),
  ]);
  // Size and hash are taken from the archive on disk, so it must be complete by now and mustn't be
  // changed afterwards.
  const release = {
    appId: brand.appId,
    target: target.name,
    version,
    notes,
    file: basename(archive),
    size: (await stat(archive)).size,
    sha512: await app.hashFileWith('sha512', archive),
  };
  // `signKey` is null for a package without updates, and the feed file is written even then.
  await writeFile(feed, app.feedText(release, signKey));

  console.log([layout.root, archive, feed].join('\n'));
  // Warnings go to stderr, which leaves just the three paths on stdout.
  if (!signKey) console.error('Without a key this package takes no updates, and none takes its feed file.');
  for (const flaw of flaws) console.error(`NOT FOR RELEASE. ${flaw}`);
}

// Options are read before the folder changes, since without INIT_CWD the user's relative paths are
// resolved against the current one. From then on, paths such as "build" and "package.json" mean
// the project's.
try {
  const options = readOptions();
  chdir(fileURLToPath(new URL('..', import.meta.url)));
  // Help needs no set-up, so it is answered before `pack` starts one.
  if (options.help) console.log(USAGE);
  else await pack(options);
} catch (error) {
  console.error(error instanceof SetupError ? error.message : error);
  // A failure gives exit code 1, but a package with flaws still ends with 0.
  process.exit(1);
}
