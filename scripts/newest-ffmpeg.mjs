// Puts the newest ffmpeg of Debian's next release beside the machine's own, which stays as it is: for tests with both.
//   node scripts/newest-ffmpeg.mjs FOLDER     makes FOLDER/bin/ffmpeg and FOLDER/bin/ffprobe, about 300 MB
// It takes the packages from where this machine's own come from, and needs no root rights.
import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';

const SOURCES = '/etc/apt/sources.list.d/debian.sources';
const KEYS = '/usr/share/keyrings/debian-archive-keyring.gpg';

const [folder] = process.argv.slice(2);
if (!folder) throw new Error('usage: node scripts/newest-ffmpeg.mjs FOLDER');
const at = (...parts) => resolve(folder, ...parts);

const execute = promisify(execFile);
async function run(task, command, ...args) {
  try {
    return (await execute(command, args, { maxBuffer: 2 ** 26 })).stdout;
  } catch (error) {
    const said = (error.stderr || error.message).trim().split('\n').slice(-10).join('\n');
    console.error(`the newest ffmpeg: ${task} failed\n${said}`);
    process.exit(1);
  }
}

/** Downloads ffmpeg with all libraries that it needs, as if this machine had none of them. */
async function fetchPackages() {
  const archive = /^URIs: *(\S+)/m.exec(readFileSync(SOURCES, 'utf8'))?.[1];
  for (const path of ['state/lists/partial', 'cache/archives/partial'])
    mkdirSync(at(path), { recursive: true });
  writeFileSync(at('state/status'), '');
  writeFileSync(at('sources.list'), `deb [signed-by=${KEYS}] ${archive} testing main\n`);
  const options = [
    `Dir::State=${at('state')}`,
    `Dir::State::status=${at('state/status')}`,
    `Dir::Cache=${at('cache')}`,
    `Dir::Etc::sourcelist=${at('sources.list')}`,
    'Dir::Etc::sourceparts=-',
    'APT::Sandbox::User=',
    'Acquire::Retries=3',
  ].flatMap((option) => ['-o', option]);
  await run("reading Debian's list", 'apt-get', '-qq', ...options, 'update');
  const install = ['--yes', '--download-only', '--no-install-recommends', 'install', 'ffmpeg'];
  await run('the download', 'apt-get', '-qq', ...options, ...install);
}

async function unpack() {
  const packages = readdirSync(at('cache/archives')).filter((name) => name.endsWith('.deb'));
  for (const name of packages)
    await run(`unpacking ${name}`, 'dpkg-deb', '-x', at('cache/archives', name), at('root'));
}

/** Writes launchers that run the programs with the downloaded loader and libraries. */
function writePrograms() {
  const libraries = at(
    'root/usr/lib',
    readdirSync(at('root/usr/lib')).find((name) => name.endsWith('-linux-gnu')),
  );
  const loader = join(
    libraries,
    readdirSync(libraries).find((name) => /^ld-linux.*\.so/.test(name)),
  );
  const places = [libraries, ...['pulseaudio', 'blas', 'lapack'].map((name) => join(libraries, name))].join(
    ':',
  );
  mkdirSync(at('bin'), { recursive: true });
  for (const name of ['ffmpeg', 'ffprobe']) {
    const start = `exec "${loader}" --library-path "${places}" "${at('root/usr/bin', name)}" "$@"`;
    writeFileSync(at('bin', name), `#!/bin/sh\n${start}\n`, { mode: 0o755 });
  }
}

rmSync(at('root'), { recursive: true, force: true });
await fetchPackages();
await unpack();
writePrograms();
for (const path of ['cache', 'state']) rmSync(at(path), { recursive: true });
console.log((await run('its first start', at('bin/ffmpeg'), '-version')).split('\n')[0]);
