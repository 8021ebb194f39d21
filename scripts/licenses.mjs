// The list of what ships with the application, made from what its bundles really hold.
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { PICTURE_MODELS } from './picture-models.mjs';

/** Licences that were read, and whose terms the application keeps. Any other fails the build. */
const KNOWN =
  `0BSD Apache-2.0 BlueOak-1.0.0 BSD-2-Clause BSD-3-Clause BSL-1.0 CC-BY-3.0 CC-BY-4.0 CC0-1.0 FTL GPL-2.0-or-later ISC
  LGPL-2.1-or-later LGPL-3.0-or-later MIT MIT-0 MIT-Modern-Variant MPL-2.0 NTP OFL-1.1 Unlicense Zlib`.split(
    /\s+/,
  );
/** With these the component's source has to be offered. */
const WITH_SOURCE = /GPL|MPL/;

/** What the core starts as child programs. */
const PROGRAMS = [
  { name: 'FFmpeg', license: 'GPL-2.0-or-later' },
  { name: 'whisper.cpp', license: 'MIT' },
  { name: 'yt-dlp', license: 'Unlicense' },
];

/** What stickers and emoji are made from; see assets/stickers/STICKERS-NOTICE.md. */
const EMOJI_SETS = [
  { name: 'emojibase-data', license: 'MIT' },
  { name: 'Fluent Emoji', license: 'MIT' },
  { name: 'Noto Emoji', license: 'Apache-2.0' },
];

/** See assets/church/THUMB-PICTURES-NOTICE.md. */
const CHURCH_SETS =
  process.env.QX_FLAVOR === 'church' ? [{ name: 'game-icons.net', license: 'CC-BY-3.0' }] : [];

const manifestOf = (folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** The folder of the package that a file belongs to; null for our own code. */
function packageFolderOf(file) {
  const [folder] =
    /^.*node_modules\/(?:@[^/]+\/)?[^/]+/.exec(file.replaceAll('\\', '/').replace(/^\0/, '')) ?? [];
  return folder ? resolve(folder) : null;
}

/** Where Node would find a package from a folder; null when it isn't installed, as one for another system. */
function findPackage(name, from) {
  const folder = join(from, 'node_modules', name);
  if (existsSync(folder)) return folder;
  return dirname(from) === from ? null : findPackage(name, dirname(from));
}

/** Packages that ship as they are bring all that they depend on. */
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

/** `files` went into bundles or were copied; `packages` are loaded from their own folders. */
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
