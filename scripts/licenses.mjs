// Makes the list of third-party software from what the application's bundles really contain.
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { PICTURE_MODELS } from './picture-models.mjs';

/** Licences whose terms were checked and are met. Any other licence fails the build. */
const KNOWN =
  `0BSD Apache-2.0 BlueOak-1.0.0 BSD-2-Clause BSD-3-Clause BSL-1.0 CC-BY-3.0 CC-BY-4.0 CC0-1.0 FTL GPL-2.0-or-later ISC
  LGPL-2.1-or-later LGPL-3.0-or-later MIT MIT-0 MIT-Modern-Variant MPL-2.0 NTP OFL-1.1 Unlicense Zlib ZPL-2.1`.split(
    /\s+/,
  );
/** Licences that require offering the component's source. */
const WITH_SOURCE = /GPL|MPL/;

/** Programs that the core starts. */
const PROGRAMS = [
  { name: 'FFmpeg', license: 'GPL-2.0-or-later' },
  { name: 'whisper.cpp', license: 'MIT' },
  { name: 'yt-dlp', license: 'Unlicense' },
  // Part of the whisper-cli for Windows.
  { name: 'mingw-w64', license: 'ZPL-2.1 AND MIT' },
];

/** The sources of the stickers and emoji; see assets/stickers/STICKERS-NOTICE.md. */
const EMOJI_SETS = [
  { name: 'emojibase-data', license: 'MIT' },
  { name: 'Fluent Emoji', license: 'MIT' },
  { name: 'Noto Emoji', license: 'Apache-2.0' },
];

/** The sources of the church thumbnails' pictures; see assets/church/THUMB-PICTURES-NOTICE.md. */
const CHURCH_SETS =
  process.env.QX_FLAVOR === 'church' ? [{ name: 'game-icons.net', license: 'CC-BY-3.0' }] : [];

const manifestOf = (folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** Returns the folder of the package that a file belongs to, or null for the application's own code. */
function packageFolderOf(file) {
  const [folder] =
    /^.*node_modules\/(?:@[^/]+\/)?[^/]+/.exec(file.replaceAll('\\', '/').replace(/^\0/, '')) ?? [];
  return folder ? resolve(folder) : null;
}

/**
 * Finds a package as Node does, starting from a folder. Returns null if it isn't installed, for example because it is
 * for another system.
 */
function findPackage(name, from) {
  const folder = join(from, 'node_modules', name);
  if (existsSync(folder)) return folder;
  return dirname(from) === from ? null : findPackage(name, dirname(from));
}

/** Adds all dependencies of packages that ship unbundled. */
function withDependencies(names) {
  const folders = new Set(names.map((name) => resolve('node_modules', name)));
  for (const folder of folders) {
    const { dependencies, optionalDependencies } = manifestOf(folder);
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const found = findPackage(name, folder);
      if (found) folders.add(found);
    }
  }
  return [...folders];
}

function entryOf({ name, license }) {
  const identifiers = typeof license === 'string' ? license.match(/[\w.+-]+/g) : null;
  if (!identifiers?.every((each) => [...KNOWN, 'AND', 'OR'].includes(each))) {
    throw new Error(
      `${name} would ship without a known licence (${JSON.stringify(license)}): see licenses.mjs`,
    );
  }
  return { name, license, ...(WITH_SOURCE.test(license) && { source: true }) };
}

/** Lists the licences. `files` were bundled or copied, and `packages` ship in their own folders. */
export function licenseList({ files, packages }) {
  const folders = new Set([
    ...files.flatMap((file) => packageFolderOf(file) ?? []),
    ...withDependencies(packages),
  ]);
  const entries = [
    ...PROGRAMS,
    ...EMOJI_SETS,
    ...CHURCH_SETS,
    ...PICTURE_MODELS,
    ...[...folders].map(manifestOf),
  ].map(entryOf);
  const byName = new Map(entries.map((entry) => [entry.name, entry]));
  return [...byName.values()].sort((one, other) => one.name.localeCompare(other.name, 'en'));
}
