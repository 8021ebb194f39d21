// The last step on an assembled package. It stops at whatever is missing, so that no release goes out incomplete.
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import * as plist from 'plist';
import { Data, NtExecutable, NtExecutableResource, Resource } from 'resedit';

const SHELL_LICENSE_FILES = { LICENSE: 'LICENSE.node.txt' };
const LOCALIZED_NAME_LANGS = ['ko', 'en'];
const WINDOWS_ICON = 'assets/icons/app.ico';
const WINDOWS_GUI_SUBSYSTEM = 2;

/** Makes the programs executable, since downloads don't keep their permissions. */
function makeExecutable({ bin }, log) {
  for (const name of existsSync(bin) ? readdirSync(bin) : []) {
    chmodSync(join(bin, name), 0o755);
    log(`[afterPack] 실행 권한 부여: bin/${name}`);
  }
}

function addShellLicense({ resources }, { version, distributions }, log) {
  const names = Object.keys(SHELL_LICENSE_FILES);
  const source = distributions.find(
    (folder) =>
      JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')).version.replace(/^v/, '') === version &&
      names.every((name) => existsSync(join(folder, name))),
  );
  if (!source) {
    throw new Error(
      `[afterPack] No distribution of Node ${version} holds ${names.join(', ')}: the application can't ship without the full open-source notices`,
    );
  }
  for (const name of names) copyFileSync(join(source, name), join(resources, SHELL_LICENSE_FILES[name]));
  log(`[afterPack] Node ${version} 라이선스 고지: ${source}`);
}

/**
 * Translates the application's name in Finder. The bundle's file name stays the same, or a new installation would add a
 * second application. Finder uses the translation only if the name in Info.plist equals the file name.
 */
function localizeName({ resources, infoPlist }, { displayName, productName }, log) {
  if (!displayName || displayName === productName) return;
  for (const language of LOCALIZED_NAME_LANGS) {
    const folder = join(resources, `${language}.lproj`);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'InfoPlist.strings'), `"CFBundleDisplayName" = "${displayName}";\n`);
  }
  try {
    const info = plist.parse(readFileSync(infoPlist, 'utf8'));
    const localized = { ...info, CFBundleDisplayName: productName, LSHasLocalizedDisplayName: true };
    writeFileSync(infoPlist, plist.build(localized));
  } catch (error) {
    throw new Error(`[afterPack] Info.plist 표시 이름을 못 고쳤다: ${error.message}`);
  }
  const languages = LOCALIZED_NAME_LANGS.join('·');
  log(
    `[afterPack] 맥 표시 이름 ${displayName}(${languages} InfoPlist.strings, 파일 이름 ${productName} 그대로)`,
  );
}

/** Sets the program's icon, and marks it as a program with windows, so that no console opens. */
function setWindowsIcon({ node }) {
  for (const path of [node, WINDOWS_ICON]) {
    if (!existsSync(path)) throw new Error(`[afterPack] Missing required file: ${path}`);
  }
  const program = NtExecutable.from(readFileSync(node), { ignoreCert: true });
  const resources = NtExecutableResource.from(program);
  const icons = Data.IconFile.from(readFileSync(WINDOWS_ICON)).icons.map(({ data }) => data);
  const [{ id, lang }] = Resource.IconGroupEntry.fromEntries(resources.entries);
  Resource.IconGroupEntry.replaceIconsForResource(resources.entries, id, lang, icons);
  resources.outputResource(program);
  program.newHeader.optionalHeader.subsystem = WINDOWS_GUI_SUBSYSTEM;
  writeFileSync(node, Buffer.from(program.generate()));
}

/** `shell` describes the packed Node: its version, and the folders in which its licence may be found. */
export function afterPack({ layout, brand, shell, log = console.log }) {
  if (layout.platform !== 'win32') makeExecutable(layout, log);
  addShellLicense(layout, shell, log);
  if (layout.platform === 'darwin') localizeName(layout, brand, log);
  if (layout.platform === 'win32') setWindowsIcon(layout);
}
