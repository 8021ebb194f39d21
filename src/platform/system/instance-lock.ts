import { createHash } from 'node:crypto';
import { closeSync, constants, mkdirSync, mkdtempSync, openSync, readlinkSync, symlinkSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { hostname, tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import { isProcessAlive } from '#kit/process/process-alive.ts';
import { spawnSync } from '#kit/process/programs.ts';

const LOCK = 'SingletonLock';
const SOCKET = 'SingletonSocket';
const SOCKET_DIR = 'desktop-instance-';
/** The longest path of a Unix socket that works on every system. */
const MAX_SOCKET_PATH = 100;
/** A Windows flag that keeps others from opening the file while it is open. Node has no constant for it. */
const EXCLUSIVE = 0x10000000;

/**
 * A script that sends its second argument to the running application, and fails when nobody accepts it. It runs as a
 * separate program, since this start has to wait for the answer. The other application may itself be starting, so the
 * script tries for a second.
 */
const HAND_OVER = `
const [, place, text] = process.argv;
const deadline = Date.now() + 1000;
const address = () => { try { return require('node:fs').readlinkSync(place); } catch { return place; } };
(function hand() {
  const socket = require('node:net').connect(address());
  socket.on('connect', () => socket.write(text));
  socket.on('data', () => process.exit(0));
  socket.on('error', () => (Date.now() < deadline ? setTimeout(hand, 50) : process.exit(1)));
})();
`;
const HAND_OVER_MS = 5000;

interface LockOptions {
  userDataDir: string;
  argv: readonly string[];
  onSecondInstance(argv: string[]): void;
}

/**
 * Locks the user-data folder for this process, and returns whether that succeeded. If another process has the lock, it
 * has received this one's arguments when the function returns. The lock of a process that has ended is taken over.
 */
export function takeInstanceLock({ userDataDir, argv, onSecondInstance }: LockOptions): boolean {
  mkdirSync(userDataDir, { recursive: true });
  const server = createServer((socket) => {
    let text = '';
    socket.setEncoding('utf8').on('error', () => {});
    socket.on('data', (chunk) => {
      text += chunk;
      if (!text.endsWith('\n')) return;
      const argv = argumentsOf(text);
      // Data in an unknown form is ignored, because any program of the user can write to this socket.
      if (!argv) return void socket.destroy();
      socket.end('taken\n');
      onSecondInstance(argv);
    });
  });
  return process.platform === 'win32'
    ? lockOnWindows(server, userDataDir, argv)
    : lockByLinks(server, userDataDir, argv);
}

function argumentsOf(text: string): string[] | null {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv) && argv.every((each) => typeof each === 'string') ? argv : null;
  } catch {
    return null;
  }
}

function handOver(place: string, argv: readonly string[]): boolean {
  const { status, error } = spawnSync(
    process.execPath,
    ['-e', HAND_OVER, place, `${JSON.stringify(argv)}\n`],
    {
      stdio: 'ignore',
      timeout: HAND_OVER_MS,
    },
  );
  // A timeout means that the other application is running but too busy to answer, so it keeps the lock.
  return status === 0 || error !== undefined;
}

function lockByLinks(server: Server, userDataDir: string, argv: readonly string[]): boolean {
  const lock = join(userDataDir, LOCK);
  const socketLink = join(userDataDir, SOCKET);
  const me = `${hostname()}-${process.pid}`;
  while (!tryLink(me, lock)) {
    const holder = readLink(lock);
    if (holder === null) continue;
    if (isAlive(holder) && handOver(socketLink, argv)) return false;
    // Removes only the lock that was checked, since another start may have replaced it in the meantime.
    if (readLink(lock) === holder) rmSync(lock, { force: true });
  }

  const lastSocket = readLink(socketLink);
  if (lastSocket && basename(dirname(lastSocket)).startsWith(SOCKET_DIR)) {
    rmSync(dirname(lastSocket), { recursive: true, force: true });
  }
  rmSync(socketLink, { force: true });
  const dir = makeSocketDir();
  const socket = join(dir, SOCKET);
  // The socket accepts connections immediately, although the event for that comes later.
  server.listen(socket);
  symlinkSync(socket, socketLink);
  process.once('exit', () => {
    rmSync(dir, { recursive: true, force: true });
    if (readLink(lock) !== me) return;
    rmSync(socketLink, { force: true });
    rmSync(lock, { force: true });
  });
  return true;
}

function makeSocketDir(): string {
  const name = join(tmpdir(), SOCKET_DIR);
  return mkdtempSync(name.length + SOCKET.length < MAX_SOCKET_PATH - 8 ? name : join('/tmp', SOCKET_DIR));
}

function tryLink(target: string, path: string): boolean {
  try {
    symlinkSync(target, path);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

function readLink(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}

/**
 * Whether the lock's owner may still be running. For an owner on another computer, with a shared folder, only its
 * socket can tell.
 */
function isAlive(holder: string): boolean {
  const [, host, pid] = /^(.*)-(\d+)$/.exec(holder) ?? [];
  return host !== hostname() || isProcessAlive(Number(pid));
}

function lockOnWindows(server: Server, userDataDir: string, argv: readonly string[]): boolean {
  const pipe = `\\\\.\\pipe\\desktop-${createHash('sha256').update(resolve(userDataDir).toLowerCase()).digest('hex').slice(0, 32)}`;
  try {
    // The file stays open, and the system closes it when the process ends in any way.
    const file = openSync(join(userDataDir, 'lockfile'), constants.O_RDWR | constants.O_CREAT | EXCLUSIVE);
    process.once('exit', () => closeSync(file));
  } catch {
    handOver(pipe, argv);
    return false;
  }
  server.listen(pipe);
  return true;
}
