// Where the files of a package are, and the launcher that starts it. Everything that belongs to one version is in the
// resources folder, which an update replaces. If that folder is missing, the launcher restores the previous one.
import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';

/** Returns the paths in a package. `root` is the folder that the user gets, or the bundle on macOS. */
export function layoutOf(platform, folder, productName) {
  const isMac = platform === 'darwin';
  const root = join(folder, isMac ? `${productName}.app` : productName);
  const resources = isMac ? join(root, 'Contents', 'Resources') : join(root, 'resources');
  const launchers = {
    darwin: join('Contents', 'MacOS', productName),
    linux: productName,
    win32: `${productName}.cmd`,
  };
  return {
    platform,
    productName,
    root,
    resources,
    app: join(resources, 'app'),
    bin: join(resources, 'bin'),
    launcher: join(root, launchers[platform]),
    /** An ordinary Node program, since the core also starts its workers with it. */
    node: join(resources, platform === 'win32' ? `${productName}.exe` : 'node'),
    infoPlist: join(root, 'Contents', 'Info.plist'),
  };
}

const shellLauncher = (resources, more = '') => `#!/bin/sh
self=$(readlink -f "$0" 2>/dev/null) || self=$0
resources="$(dirname "$self")/${resources}"
[ -d "$resources" ] || mv "$resources.old" "$resources"
unset NODE_OPTIONS
${more}exec "$resources/node" "$resources/app/core/main.mjs" "$@"
`;

/**
 * Without arguments, this script starts the application and closes its console. With arguments, it waits for the exit
 * code.
 */
const windowsLauncher = (productName) => {
  const command = `"%~dp0resources\\${productName}.exe" "%~dp0resources\\app\\core\\main.mjs"`;
  return `@echo off
setlocal
if not exist "%~dp0resources\\" ren "%~dp0resources.old" resources
set NODE_OPTIONS=
if "%~1"=="" start "" ${command} & exit /b
${command} %*
`.replaceAll('\n', '\r\n');
};

/**
 * Builds the launcher for Linux. It is linked statically, so that it runs wherever Node does. It has a fixed address in
 * memory, since file managers take other programs for libraries and refuse to start them.
 */
const compileLauncher = (launcher) =>
  promisify(execFile)('cc', ['-O2', '-s', '-static', '-no-pie', '-o', launcher, 'scripts/pack/launcher.c']);

/** Writes the launcher. Returns whether a double-click can start it. */
export async function writeLauncher({ platform, productName, launcher }) {
  const texts = {
    // Programs started by Finder don't find an ffmpeg that Homebrew has installed.
    darwin: shellLauncher('../Resources', 'export PATH="$PATH:/opt/homebrew/bin:/usr/local/bin"\n'),
    linux: shellLauncher('resources'),
    win32: windowsLauncher(productName),
  };
  await mkdir(dirname(launcher), { recursive: true });
  const isCompiled = platform === 'linux' && `${process.platform}-${process.arch}` === 'linux-x64';
  if (isCompiled) await compileLauncher(launcher);
  else await writeFile(launcher, texts[platform], { mode: 0o755 });
  return isCompiled || platform !== 'linux';
}
