// Downloads yt-dlp into the checkout on Debian 12, whose own version can't read our lists of formats. The package comes
// from the backports of the machine's Debian source. It is only unpacked, so the machine's own packages don't change.
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';

export const PYTHON = '/usr/bin/python3';

const RELEASE = 'bookworm';
const KEYRING = '/usr/share/keyrings/debian-archive-keyring.gpg';
const PROGRAM = '.qx-bin/yt-dlp';
const MODULES = 'yt-dlp-modules';
/**
 * This file marks that a download was tried. It is tried once after each installation of the packages, so that a start
 * without a network doesn't wait every time.
 */
const TRIED = 'node_modules/.yt-dlp-tried';
const STEP_TIMEOUT_MS = 120_000;
const LAUNCHER = `#!${PYTHON}
import os, sys
sys.path.insert(0, os.path.join(os.path.dirname(os.path.realpath(__file__)), '${MODULES}'))
from yt_dlp import main
main()
`;

const output = async (command, args, cwd) =>
  (await promisify(execFile)(command, args, { cwd, timeout: STEP_TIMEOUT_MS })).stdout;

async function debianSource() {
  if (!existsSync('/usr/bin/apt-get')) return undefined;
  const targets = ['indextargets', '--no-release-info', '--format', '$(RELEASE) $(REPO_URI)'];
  return (await output('apt-get', targets))
    .split('\n')
    .map((line) => line.split(' '))
    .find(([release]) => release === `${RELEASE}-updates` || release === `${RELEASE}-backports`)?.[1];
}

async function unpack(source, folder) {
  for (const name of ['lists/partial', 'cache']) mkdirSync(join(folder, name), { recursive: true });
  const list = join(folder, 'sources.list');
  writeFileSync(list, `deb [signed-by=${KEYRING}] ${source} ${RELEASE}-backports main\n`);
  const settings = [
    `Dir::Etc::SourceList=${list}`,
    'Dir::Etc::SourceParts=-',
    `Dir::State::Lists=${folder}/lists`,
    `Dir::Cache=${folder}/cache`,
  ].flatMap((setting) => ['-o', setting]);
  await output('apt-get', [...settings, '-qq', 'update']);
  await output('apt-get', [...settings, '-qq', 'download', `yt-dlp/${RELEASE}-backports`], folder);
  await output(
    'dpkg-deb',
    ['-x', readdirSync(folder).find((name) => name.endsWith('.deb')), 'files'],
    folder,
  );

  const modules = join('.qx-bin', MODULES);
  rmSync(modules, { recursive: true, force: true });
  renameSync(join(folder, 'files/usr/lib/python3/dist-packages'), modules);
  // The launcher is written last, so that its existence means that the installation is complete.
  writeFileSync(join(folder, 'launcher'), LAUNCHER, { mode: 0o755 });
  renameSync(join(folder, 'launcher'), PROGRAM);
}

/**
 * Never throws. Without this yt-dlp the application downloads its own, and tests that need one are skipped with a
 * message.
 */
export async function fetchYtDlp({ again }) {
  if (existsSync(PROGRAM) || (existsSync(TRIED) && !again)) return;
  writeFileSync(TRIED, '');
  let folder;
  try {
    const source = await debianSource();
    if (!source) return;
    console.error('링크의 영상을 받는 yt-dlp를 내려받고 있어요 …');
    mkdirSync('.qx-bin', { recursive: true });
    folder = resolve(mkdtempSync('.qx-bin/fetch-'));
    await unpack(source, folder);
  } catch (error) {
    console.error(`yt-dlp는 앱이 켜진 뒤에 받을게요 (${error.stderr || error.message})`);
  } finally {
    if (folder) rmSync(folder, { recursive: true, force: true });
  }
}
