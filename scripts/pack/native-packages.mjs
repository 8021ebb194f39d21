// Copies the packages that aren't bundled, in the versions that the lock file has for the target's system.
import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { cp, mkdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { extract } from 'tar';
import { scratchArchive } from '../scratch-package.mjs';

const LOCKED = JSON.parse(readFileSync(new URL('../../package-lock.json', import.meta.url), 'utf8')).packages;

const nameOf = (place) => place.replace(/^.*node_modules\//, '');

/**
 * The folders of a package according to the lock file. For another system's package they don't exist in the checkout.
 */
export const placesOf = (name) => Object.keys(LOCKED).filter((place) => nameOf(place) === name);
export const isForOneSystem = (name) => placesOf(name).some((place) => LOCKED[place].os);

/** Finds a package that another one imports, in the same order as Node. */
function placeFrom(from, name) {
  const place = `${from && `${from}/`}node_modules/${name}`;
  if (LOCKED[place]) return place;
  return from ? placeFrom(from.slice(0, Math.max(0, from.lastIndexOf('/node_modules/'))), name) : null;
}

function placesFor(names, { platform, arch }) {
  const fits = ({ os = [platform], cpu = [arch], libc = ['glibc'] }) =>
    os.includes(platform) && cpu.includes(arch) && libc.includes('glibc');
  const places = new Set(names.map((name) => placeFrom('', name)));
  for (const place of places) {
    const { dependencies, optionalDependencies } = LOCKED[place];
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const found = placeFrom(place, name);
      if (found && fits(LOCKED[found])) places.add(found);
    }
  }
  return [...places];
}

/** Returns whether a file is only for other systems, since some packages contain the programs of all. */
function isForOthers(name, file, { platform, arch }) {
  if (name === 'onnxruntime-node') {
    const [top, , system = platform, processor = arch] = file.split('/');
    return top === 'bin' && (system !== platform || processor !== arch);
  }
  const system = name === 'trash' && { 'lib/macos-trash': 'darwin', 'lib/windows-trash.exe': 'win32' }[file];
  return Boolean(system) && system !== platform;
}

async function fetchInto(place, folder) {
  const { version, integrity } = LOCKED[place];
  const file = await scratchArchive(nameOf(place), version);
  if (`sha512-${createHash('sha512').update(readFileSync(file)).digest('base64')}` !== integrity) {
    throw new Error(`${file} is not the file that package-lock.json names`);
  }
  await mkdir(folder, { recursive: true });
  await extract({ file, cwd: folder, strip: 1, preserveOwner: false });
}

/** Copies the packages. Returns the folders that were created in `appDir`. */
export async function copyNativePackages(names, target, appDir) {
  const places = placesFor(names, target);
  for (const place of places) {
    const folder = join(appDir, place);
    const isWanted = (path) => {
      const file = relative(place, path).replaceAll('\\', '/');
      return file !== 'node_modules' && !isForOthers(nameOf(place), file, target);
    };
    if (existsSync(place)) await cp(place, folder, { recursive: true, dereference: true, filter: isWanted });
    else await fetchInto(place, folder);
  }
  return places.map((place) => join(appDir, place));
}
