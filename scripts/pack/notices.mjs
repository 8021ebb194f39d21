// The licences of all that a package holds, as a list for the page and with their texts as a file.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { licenseList } from '../licenses.mjs';
import { isForOneSystem, placesOf } from './native-packages.mjs';

/** Components that aren't npm packages, and the folders of their sources. */
const OTHER_SOURCES = { 'whisper.cpp': 'node_modules/nodejs-whisper/cpp/whisper.cpp' };

const PREFACE = `Where a component brings no text of its own, the standard text of the licence beside its name holds.
The notices of fonts, music, samples and stickers lie with them in app/assets.`;

function licenceTextsIn(folder) {
  if (!folder) return [];
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && /^(licen[cs]e|copying|notice|third-?party)/i.test(entry.name))
    .map(({ name }) => readFileSync(join(folder, name), 'utf8').trim());
}

export function writeNotices({ app, resources }, nativeFolders) {
  const listFile = join(app, 'ui', 'licenses.json');
  // Removes the native packages that the build has listed for its own machine.
  const built = JSON.parse(readFileSync(listFile, 'utf8')).filter(({ name }) => !isForOneSystem(name));
  const packed = licenseList({ files: nativeFolders, packages: [] });
  const list = [...new Map([...built, ...packed].map((entry) => [entry.name, entry])).values()];
  list.sort((one, other) => one.name.localeCompare(other.name, 'en'));
  writeFileSync(listFile, JSON.stringify(list));

  const notices = list.map(({ name, license }) => {
    const places = placesOf(name).flatMap((place) => [join(app, place), place]);
    const folder = OTHER_SOURCES[name] ?? places.find((place) => existsSync(place));
    return [`${name} (${license})`, ...licenceTextsIn(folder)].join('\n\n');
  });
  const text = [PREFACE, ...notices].join(`\n\n${'='.repeat(80)}\n\n`);
  writeFileSync(join(resources, 'THIRD-PARTY-NOTICES.txt'), `${text}\n`);
}
