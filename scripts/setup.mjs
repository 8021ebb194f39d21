// Brings a machine to the point where the application runs: packages, then programs. Plain Node, since nothing
// is installed yet; on a machine that is already set up it takes a few milliseconds.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, resolve } from 'node:path';
import { buildWhisper } from './build-whisper.mjs';
import { fetchFaceModel } from './fetch-face-model.mjs';
import { fetchYtDlp, PYTHON } from './fetch-yt-dlp.mjs';

const STAMP = 'node_modules/.set-up-for';

/**
 * The programs that are needed, and the Debian package of each. Those marked `tests` are only needed for the checks.
 */
const PROGRAMS = [
  { name: 'ffmpeg', debian: 'ffmpeg' },
  { name: 'ffprobe', debian: 'ffmpeg' },
  {
    name: 'chromium',
    // Without the second package, the browser's own texts wouldn't be in Korean.
    debian: ['chromium', 'chromium-l10n'],
    others: ['google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chromium-browser'],
  },
  { name: 'zenity', debian: 'zenity', others: ['kdialog'] },
  { name: 'cmake', debian: 'cmake' },
  { name: 'make', debian: 'make' },
  { name: 'c++', debian: 'g++' },
  { name: PYTHON, debian: 'python3' },
  { name: 'ots-sanitize', debian: 'opentype-sanitizer', tests: true },
  { name: 'woff2_decompress', debian: 'woff2', tests: true },
  { name: 'espeak-ng', debian: 'espeak-ng', tests: true },
  { name: 'pdffonts', debian: 'poppler-utils', tests: true },
  { name: 'qpdf', debian: 'qpdf', tests: true },
  { name: 'hunspell', debian: ['hunspell', 'hunspell-ko'], tests: true },
  { name: 'Xvfb', debian: 'xvfb', tests: true },
];

const onPath = (name) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(resolve(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });

/** Runs an installer. Its long output is only shown if it fails. */
async function run(command, args) {
  const options = {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { DEBIAN_FRONTEND: 'noninteractive', ...process.env },
  };
  // On Windows npm is a batch file, which only a shell can start.
  const child =
    process.platform === 'win32'
      ? spawn([command, ...args].join(' '), { ...options, shell: true })
      : spawn(command, args, options);
  let said = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      said += text;
    });
  }
  const [status] = await once(child, 'close').catch((error) => [error.message]);
  if (status === 0) return;
  const end = said.trimEnd().split('\n').slice(-20).join('\n');
  throw new SetupError(`${end}\n"${[command, ...args].join(' ')}" failed (${status})`);
}

export class SetupError extends Error {}

async function installPackages(beforeChange) {
  const wanted = createHash('sha256')
    .update(readFileSync('package-lock.json'))
    .update(process.version)
    .digest('hex');
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === wanted) return;
  await beforeChange?.();
  console.error('앱에 필요한 파일을 내려받고 있어요. 처음에는 몇 분 걸려요 …');
  await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']).catch(({ message }) => {
    throw new SetupError(
      `${message}\n\n앱에 필요한 파일을 다 받지 못했어요. 인터넷 연결과 디스크의 남은 자리를 확인하고 다시 실행해 주세요.`,
    );
  });
  writeFileSync(STAMP, wanted);
}

async function installPrograms(withTests) {
  const missing = PROGRAMS.filter(
    ({ name, others = [], tests }) => (withTests || !tests) && ![name, ...others].some(onPath),
  );
  if (missing.length === 0) return;
  const packages = [...new Set(missing.flatMap(({ debian }) => debian))];
  const root = process.getuid?.() === 0;
  if (!existsSync('/usr/bin/apt-get') || !(root || onPath('sudo'))) {
    throw new SetupError(`먼저 설치해 주세요: ${packages.join(', ')}`);
  }
  console.error(`없는 프로그램을 설치하고 있어요: ${packages.join(', ')} …`);
  const apt = (...args) => {
    const command = ['apt-get', '-o', 'DPkg::Lock::Timeout=500', '-qq', ...args];
    return root ? run(command[0], command.slice(1)) : run('sudo', ['-E', ...command]);
  };
  await apt('update');
  await apt('install', '-y', '--no-install-recommends', ...packages);
}

/** Checks for the Node versions that the tools require, since others fail with unhelpful messages. */
function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  // These remove no file on Windows whose path has Korean letters, and report success or crash.
  if (process.platform === 'win32' && (major === 23 || (major === 24 && minor < 14) || major === 25)) {
    throw new SetupError(
      `Node.js ${process.version}은 Windows에서 한글 이름의 폴더에 있는 파일을 못 지워요. 「winget install OpenJS.NodeJS.LTS」로 새 버전을 설치하고 새 터미널에서 다시 실행해 주세요.`,
    );
  }
  if (major > 22 || (major === 22 && minor >= 13) || (major === 20 && minor >= 19)) return;
  throw new SetupError(
    `Node.js ${process.version}은 이 앱에 너무 오래됐어요. 20.19나 22.13, 또는 더 새 버전을 설치하고 새 터미널에서 다시 실행해 주세요.`,
  );
}

/** What keeps whisper-cli away where users have no compiler of their own, and what they can do about it. */
function whisperAdvice() {
  if (process.platform === 'win32')
    return '백신이 whisper-cli.exe를 막았을 수 있어요. 백신에서 허용한 뒤 다시 실행해 주세요.';
  return onPath('cmake')
    ? '「xcode-select --install」로 Apple의 명령어 도구를 설치한 뒤 다시 실행해 주세요.'
    : '「brew install cmake」를 실행한 뒤 다시 실행해 주세요.';
}

/** Everything but speech recognition works without whisper-cli, so on Windows and on a Mac the application starts. */
async function prepareWhisper() {
  try {
    await buildWhisper();
  } catch (error) {
    if (process.platform === 'linux') throw error;
    if (onPath('cmake') || process.platform === 'win32') console.error(error.message);
    console.error(`지금은 받아쓰기를 할 수 없어요. ${whisperAdvice()}`);
  }
}

/** `beforeChange` is called when the packages are out of date, and can refuse by throwing. */
export async function setUp({ tests = false, beforeChange } = {}) {
  checkNode();
  const installed = await Promise.allSettled([
    installPackages(beforeChange),
    process.platform === 'linux' && installPrograms(tests),
  ]);
  const failed = installed.find(({ status }) => status === 'rejected');
  if (failed) throw failed.reason;
  // Runs all at once, since a download only waits, and without a network takes some seconds to fail.
  await Promise.all([prepareWhisper(), fetchFaceModel(), fetchYtDlp({ again: tests })]);
}
