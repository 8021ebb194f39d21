// Runs a command of this checkout on a Korean Windows: Wine, with Windows' own Node, modules and ffmpeg.
//
//     node scripts/windows/on-windows.mjs DIR COMMAND…      as root on Debian
//     node scripts/windows/on-windows.mjs ~/win node node_modules/vitest/vitest.mjs run src/kit
//
// DIR, outside the checkout, keeps the Windows. The first run makes it, which takes some minutes. The command runs in a
// copy of the checkout, C:\checkout, which is laid anew each time; C:\ is DIR/drive_c. Wine 8 has no windows with pages,
// and its names of programs and its processes differ here and there, so a failure may be Wine's own.
import { execFile, spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, existsSync, openSync, readFileSync } from 'node:fs';
import { copyFile, cp, mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import { argv, env } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { NODE_PACKAGES } from '../pack/assemble.mjs';
import { scratchPackage } from '../scratch-package.mjs';

export const USER = '김민수';
const OWN_FILES = import.meta.dirname;
const PACKAGES = [
  ...['wine', 'wine64', 'locales', 'g++-mingw-w64-x86-64-posix', 'libz-mingw-w64-dev'],
  ...['dpkg-dev', 'make', 'meson', 'nasm', 'ninja-build', 'pkg-config', 'xz-utils'],
];
const FOLDERS = ['Desktop', 'Documents', 'Downloads', 'Music', 'Pictures', 'Videos'];
const PROGRAMS = ['ffmpeg.exe', 'ffprobe.exe', 'taskkill.exe', 'bcryptprimitives.dll'];

/** Ends what runs at the moment. Nothing that was started may outlive this process. */
let endRunning = () => {};
for (const signal of ['SIGINT', 'SIGTERM'])
  process.once(signal, () => {
    endRunning();
    process.exit(1);
  });

/** Runs one step of making the Windows. Its output is only shown if it fails. */
async function step(name, command, args, { deadline = Number.POSITIVE_INFINITY, ...options } = {}) {
  console.error(`${name} …`);
  // A group of its own can be ended as a whole.
  const child = spawn(command, args, { ...options, detached: true, stdio: ['ignore', 'pipe', 'pipe'] });
  endRunning = () => process.kill(-child.pid, 'SIGKILL');
  let said = '';
  for (const output of [child.stdout, child.stderr])
    output.setEncoding('utf8').on('data', (text) => {
      said = (said + text).slice(-2000);
    });
  let isLate = false;
  const limit = setTimeout(
    () => {
      isLate = true;
      endRunning();
    },
    Math.min(deadline - Date.now(), 2 ** 31 - 1),
  );
  const [code] = await once(child, 'close').catch(({ message }) => [message]);
  clearTimeout(limit);
  endRunning = () => {};
  if (code === 0) return;
  const end = isLate ? 'it took too long' : said.trimEnd().split('\n').slice(-5).join('\n') || code;
  throw new Error(`${name} failed: ${end}`);
}

function environment(dir) {
  const kept = Object.entries(env).filter(([name]) => /^(CI|QX_\w+)$/.test(name));
  return {
    ...Object.fromEntries(kept),
    PATH: env.PATH,
    HOME: dir,
    USER,
    LC_ALL: 'ko_KR.UTF-8',
    WINEPREFIX: dir,
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml=',
    WINEPATH: 'C:\\Program Files\\tools',
    NODE_OPTIONS: '--require "C:/checkout/scripts/windows/wine.cjs"',
    // Otherwise the thread with which onnxruntime reports on its use hangs in Wine 8, and its process, too.
    ORT_DISABLE_TELEMETRY: '1',
  };
}

/** Building takes minutes, so the programs are kept beside the Windows until their sources change. */
async function makePrograms(dir, deadline) {
  const names = (await readdir(OWN_FILES)).filter((name) => !/js$/.test(name)).sort();
  const sources = names.map((name) => readFileSync(join(OWN_FILES, name)));
  const wanted = createHash('sha256').update(Buffer.concat(sources)).digest('hex');
  const stamp = join(dir, 'programs', 'made-from');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return false;
  await rm(join(dir, 'programs'), { recursive: true, force: true });
  await step('building ffmpeg for Windows', join(OWN_FILES, 'build-programs'), [dir], { deadline });
  await writeFile(stamp, wanted);
  return true;
}

async function makeWindows(dir, deadline) {
  const options = { env: environment(dir), deadline };
  const drive = join(dir, 'drive_c');
  for (const name of await readdir(dir))
    if (name !== 'programs') await rm(join(dir, name), { recursive: true });
  // Wine takes the code page, 949, from this locale.
  await step('making the Korean locale', 'localedef', ['-i', 'ko_KR', '-f', 'UTF-8', 'ko_KR.UTF-8']);
  await step('making a Windows', 'wineboot', ['-i'], options);
  const setValue = (key, name, data) =>
    step(`setting ${name}`, 'wine', ['reg', 'add', key, '/f', '/v', name, '/d', data], options);
  await setValue('HKCU\\Software\\Wine', 'Version', 'win10');
  for (const name of ['TEMP', 'TMP'])
    await setValue('HKCU\\Environment', name, `C:\\users\\${USER}\\AppData\\Local\\Temp`);

  const home = join(drive, 'users', USER);
  await mkdir(join(home, 'AppData/Local/Temp'), { recursive: true });
  for (const name of FOLDERS) {
    // Wine makes links to folders of this machine.
    await rm(join(home, name), { recursive: true, force: true });
    await mkdir(join(home, name));
  }
  const tools = join(drive, 'Program Files/tools');
  await mkdir(tools, { recursive: true });
  for (const name of PROGRAMS)
    await copyFile(
      join(dir, 'programs', name),
      join(name.endsWith('.dll') ? join(drive, 'windows/system32') : tools, name),
    );
  const node = await scratchPackage(...NODE_PACKAGES['win32-x64']);
  await copyFile(join(node, 'bin/node.exe'), join(tools, 'node.exe'));
}

async function copyCheckout(copy, deadline) {
  await mkdir(copy, { recursive: true });
  for (const name of await readdir(copy))
    if (name !== 'node_modules') await rm(join(copy, name), { recursive: true });
  const { stdout } = await promisify(execFile)(
    'git',
    ['ls-files', '-z', '--cached', '--others', '--exclude-standard'],
    { maxBuffer: 2 ** 28 },
  );
  for (const file of new Set(stdout.split('\0').filter(existsSync))) {
    await mkdir(dirname(join(copy, file)), { recursive: true });
    await cp(file, join(copy, file));
  }
  const stamp = join(copy, 'node_modules/made-from');
  if (existsSync(stamp) && readFileSync(stamp).equals(readFileSync('package-lock.json'))) return;
  const install = 'ci --os=win32 --cpu=x64 --ignore-scripts --no-audit --no-fund --loglevel=error';
  await step('installing the modules for Windows', 'npm', install.split(' '), { cwd: copy, deadline });
  await copyFile('package-lock.json', stamp);
}

/** Prints what was added to a file since the last call. Node on Wine can't write to this machine's pipes. */
function follow(path, output) {
  let printed = 0;
  return () => {
    const bytes = readFileSync(path);
    output.write(bytes.subarray(printed));
    printed = bytes.length;
  };
}

async function installPackages(deadline) {
  if (spawnSync('dpkg', ['-s', ...PACKAGES]).status === 0) return;
  const apt = ['-o', 'DPkg::Lock::Timeout=500', '-o', 'Acquire::Retries=3', '-qq'];
  const install = [...apt, 'install', '-y', '--no-install-recommends', ...PACKAGES];
  const options = { env: { ...env, DEBIAN_FRONTEND: 'noninteractive' } };
  await step("reading Debian's lists", 'apt-get', [...apt, 'update'], { ...options, deadline });
  await step('downloading Wine', 'apt-get', [...install, '--download-only'], { ...options, deadline });
  // An installation that is cut off would leave the machine's packages broken, so it has no time limit.
  await step('installing Wine', 'apt-get', install, options);
}

/**
 * Makes the Windows in a folder if it isn't there, and lays the checkout into it. `run` returns a command's exit code, or
 * null when the time was over.
 */
export async function windowsIn(folder, { deadline = Number.POSITIVE_INFINITY } = {}) {
  const dir = resolve(folder);
  if (`${dir}${sep}`.startsWith(`${resolve()}${sep}`)) throw new Error('DIR must lie outside the checkout');
  await mkdir(dir, { recursive: true });
  await installPackages(deadline);
  const made = join(dir, 'made');
  if ((await makePrograms(dir, deadline)) || !existsSync(made)) {
    await rm(made, { force: true });
    await makeWindows(dir, deadline);
    await writeFile(made, '');
  }
  const checkout = join(dir, 'drive_c/checkout');
  await copyCheckout(checkout, deadline);

  async function run(command, { limitMs = Number.POSITIVE_INFINITY } = {}) {
    const last = Math.min(deadline, Date.now() + limitMs);
    const paths = ['out', 'err'].map((name) => join(dir, name));
    const files = paths.map((path) => openSync(path, 'w'));
    const child = spawn('wine', command, {
      cwd: checkout,
      env: environment(dir),
      stdio: ['ignore', ...files],
    });
    // Ends everything that was started in this Windows.
    endRunning = () => spawnSync('wineserver', ['-k'], { env: environment(dir) });
    const outputs = [follow(paths[0], process.stdout), follow(paths[1], process.stderr)];
    const end = once(child, 'exit');
    const ended = end.then(() => true);
    while (!(await Promise.race([ended, pause(200)])) && Date.now() < last)
      for (const print of outputs) print();
    const isLate = child.exitCode === null;
    endRunning();
    const [code] = await end;
    endRunning = () => {};
    for (const print of outputs) print();
    files.forEach(closeSync);
    return isLate ? null : code;
  }
  return { home: join(dir, 'drive_c/users', USER), checkout, run };
}

if (import.meta.url === pathToFileURL(argv[1] ?? '').href) {
  const [dir, ...command] = argv.slice(2);
  if (command.length === 0) throw new Error('usage: node scripts/windows/on-windows.mjs DIR COMMAND…');
  const { run } = await windowsIn(dir);
  process.exitCode = (await run(command)) ?? 1;
}
