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
import { copyFile, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { argv, env } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { NODE_PACKAGES } from '../pack/assemble.mjs';
import { scratchPackage } from '../scratch-package.mjs';

export const USER = '김민수';
const PACKAGES = ['wine', 'wine64', 'locales', 'xz-utils'];
const FOLDERS = ['Desktop', 'Documents', 'Downloads', 'Music', 'Pictures', 'Videos'];
/** ffmpeg and what Wine lacks. `build-programs` makes it anew, which takes many minutes. */
const PROGRAMS = join(import.meta.dirname, 'programs.tar.xz');
const TEMP = `"C:\\\\users\\\\${USER}\\\\AppData\\\\Local\\\\Temp"`;
/** Wine has no fonts. Without an Arial, ffmpeg leaves out the shapes behind texts, since their styles name it. */
const FONT = 'Pretendard-Regular.otf';
const SETTINGS = `Windows Registry Editor Version 5.00

[HKEY_CURRENT_USER\\Software\\Wine]
"Version"="win10"

[HKEY_CURRENT_USER\\Environment]
"TEMP"=${TEMP}
"TMP"=${TEMP}

[HKEY_LOCAL_MACHINE\\Software\\Microsoft\\Windows NT\\CurrentVersion\\Fonts]
"Pretendard (TrueType)"="${FONT}"

[HKEY_CURRENT_USER\\Software\\Wine\\Fonts\\Replacements]
"Arial"="Pretendard"
`;

/** Ends what runs at the moment. Nothing that was started may outlive this process. */
let endRunning = () => {};
for (const signal of ['SIGINT', 'SIGTERM'])
  process.once(signal, () => {
    endRunning();
    process.exit(1);
  });

/** Runs one step of making the Windows. Its output is only shown if it fails. */
async function step(name, command, args, { deadline = Number.POSITIVE_INFINITY, ...options } = {}) {
  const start = Date.now();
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
  console.error(`${name}: ${Math.round((Date.now() - start) / 1000)} s`);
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

async function makeWindows(dir, deadline) {
  const options = { env: environment(dir), deadline };
  const drive = join(dir, 'drive_c');
  for (const name of await readdir(dir)) await rm(join(dir, name), { recursive: true });
  // Wine takes the code page, 949, from this locale.
  await step('making the Korean locale', 'localedef', ['-i', 'ko_KR', '-f', 'UTF-8', 'ko_KR.UTF-8']);
  await step('making a Windows', 'wineboot', ['-i'], options);
  const settings = join(dir, 'settings.reg');
  await writeFile(settings, `\ufeff${SETTINGS}`, 'utf16le');
  await step('setting its version, folders and font', 'wine', ['regedit', '/S', settings], options);
  await copyFile(
    join('node_modules/pretendard/dist/public/static', FONT),
    join(drive, 'windows/Fonts', FONT),
  );

  const home = join(drive, 'users', USER);
  await mkdir(join(home, 'AppData/Local/Temp'), { recursive: true });
  for (const name of FOLDERS) {
    // Wine makes links to folders of this machine.
    await rm(join(home, name), { recursive: true, force: true });
    await mkdir(join(home, name));
  }
  const tools = join(drive, 'Program Files/tools');
  await mkdir(tools, { recursive: true });
  await step('unpacking ffmpeg', 'tar', ['-xJf', PROGRAMS, '-C', tools], { deadline });
  await rename(join(tools, 'bcryptprimitives.dll'), join(drive, 'windows/system32/bcryptprimitives.dll'));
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
  const list = join(copy, 'files');
  await writeFile(list, [...new Set(stdout.split('\0').filter(existsSync))].join('\0'));
  await step('copying the checkout', 'xargs', ['-0', '-a', list, 'cp', '--parents', '-t', copy], {
    deadline,
  });

  const modules = join(copy, 'node_modules');
  const stamp = join(modules, 'made-from');
  if (existsSync(stamp) && readFileSync(stamp).equals(readFileSync('package-lock.json'))) return;
  // Most modules are the same on Windows, so they are taken from here. npm and Vite write into files whose names begin
  // with a dot, which would change those of the checkout.
  const names = (await readdir('node_modules')).filter((name) => name === '.bin' || !name.startsWith('.'));
  const taken = ['-t', modules, ...names.map((name) => join('node_modules', name))];
  await rm(modules, { recursive: true, force: true });
  await mkdir(modules);
  await step('linking the modules', 'cp', ['-al', ...taken]).catch(() =>
    step('copying the modules from another disk', 'cp', ['-a', ...taken], { deadline }),
  );
  const install =
    'install --prefer-offline --no-save --os=win32 --cpu=x64 --ignore-scripts --no-audit --no-fund --loglevel=error';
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
 * Makes the Windows in a folder if it isn't there, and lays the checkout into it. `run` returns what a command wrote to
 * standard error, its exit code, and whether it was stopped because the time was over.
 */
export async function windowsIn(folder, { deadline = Number.POSITIVE_INFINITY } = {}) {
  const dir = resolve(folder);
  if (`${dir}${sep}`.startsWith(`${resolve()}${sep}`)) throw new Error('DIR must lie outside the checkout');
  await mkdir(dir, { recursive: true });
  await installPackages(deadline);
  const made = join(dir, 'made');
  const wanted = createHash('sha256').update(readFileSync(PROGRAMS)).update(SETTINGS).digest('hex');
  if (!existsSync(made) || readFileSync(made, 'utf8') !== wanted) {
    await makeWindows(dir, deadline);
    await writeFile(made, wanted);
  }
  const checkout = join(dir, 'drive_c/checkout');
  await copyCheckout(checkout, deadline);

  async function run(command, { limitMs = Number.POSITIVE_INFINITY } = {}) {
    const last = Math.min(deadline, Date.now() + limitMs);
    const paths = ['out', 'err'].map((name) => join(dir, name));
    const files = paths.map((path) => openSync(path, 'w'));
    const options = { cwd: checkout, env: environment(dir), stdio: ['ignore', ...files], detached: true };
    const child = spawn('wine', command, options);
    // Ends everything that was started in this Windows. Programs whose server has crashed would wait for it for ever.
    endRunning = () => {
      spawnSync('wineserver', ['-k'], { env: environment(dir), timeout: 20_000 });
      try {
        process.kill(-child.pid, 'SIGKILL');
      } catch {
        // All have ended.
      }
    };
    const outputs = [follow(paths[0], process.stdout), follow(paths[1], process.stderr)];
    const end = once(child, 'exit');
    const ended = end.then(() => true);
    while (!(await Promise.race([ended, pause(200)])) && Date.now() < last)
      for (const print of outputs) print();
    const isLate = Date.now() >= last;
    endRunning();
    const [code] = await end;
    endRunning = () => {};
    for (const print of outputs) print();
    files.forEach(closeSync);
    return { isLate, code, errors: readFileSync(paths[1], 'utf8') };
  }
  return { home: join(dir, 'drive_c/users', USER), checkout, run };
}

if (import.meta.url === pathToFileURL(argv[1] ?? '').href) {
  const [dir, ...command] = argv.slice(2);
  if (command.length === 0) throw new Error('usage: node scripts/windows/on-windows.mjs DIR COMMAND…');
  const { run } = await windowsIn(dir);
  process.exitCode = (await run(command)).code ?? 1;
}
