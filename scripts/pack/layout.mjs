// Where things lie in a package, and the launcher that starts it. All that belongs to one version lies in the
// resources folder, which an update swaps; a launcher that finds none puts the retired one back.
import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';

/** `root` is what the user gets: a folder, on macOS the bundle. */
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
    /** A plain Node, since the core starts its workers with it. */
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

/** Without arguments it leaves no console window behind; with some it waits for the exit code. */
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
 * It brings its own C library, so that it runs wherever Node does. File managers take one that may lie anywhere in memory
 * for a library, and don't start it.
 */
const compileLauncher = (launcher) =>
  promisify(execFile)('cc', ['-O2', '-s', '-static', '-no-pie', '-o', launcher, 'scripts/pack/launcher.c']);

/** Answers whether a double-click starts it. */
export async function writeLauncher({ platform, productName, launcher }) {
  const texts = {
    // A program that Finder starts doesn't know where Homebrew puts ffmpeg.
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
