import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  closeSync,
  constants,
  mkdirSync,
  mkdtempSync,
  openSync,
  readlinkSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { createServer, type Server } from 'node:net';
import { hostname, tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { isProcessAlive } from '#kit/process/process-alive.ts';

const LOCK = 'SingletonLock';
const SOCKET = 'SingletonSocket';
const SOCKET_DIR = 'desktop-instance-';
/** A Unix socket's path has room for about this much on every system. */
const MAX_SOCKET_PATH = 100;
/** Of Windows: while it is open, nobody else opens the file. Node has no name for it. */
const EXCLUSIVE = 0x10000000;

/**
 * Hands over its second argument, and fails when nobody takes it. A program of its own, since the start can't go on
 * before the answer. The holder may itself have begun this very moment, so a refusal counts only after a second.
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
 * Makes this process the only one on a user-data folder, and answers whether it is. A process that comes second has
 * handed its arguments to the first when this returns. The lock of a process that has died is taken over.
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
      // Any program of the user's can write here.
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
      windowsHide: true,
    },
  );
  // A holder that is too busy to answer still holds.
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
    // Only the very lock that was looked at: another start may have taken it over meanwhile.
    if (readLink(lock) === holder) rmSync(lock, { force: true });
  }

  const lastSocket = readLink(socketLink);
  if (lastSocket && basename(dirname(lastSocket)).startsWith(SOCKET_DIR)) {
    rmSync(dirname(lastSocket), { recursive: true, force: true });
  }
  rmSync(socketLink, { force: true });
  const dir = makeSocketDir();
  const socket = join(dir, SOCKET);
  // Accepts from here on, though its event comes later.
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

/** A holder on another machine, on a shared folder, can only be asked over its socket. */
function isAlive(holder: string): boolean {
  const [, host, pid] = /^(.*)-(\d+)$/.exec(holder) ?? [];
  return host !== hostname() || isProcessAlive(Number(pid));
}

function lockOnWindows(server: Server, userDataDir: string, argv: readonly string[]): boolean {
  const pipe = `\\\\.\\pipe\\desktop-${createHash('sha256').update(resolve(userDataDir).toLowerCase()).digest('hex').slice(0, 32)}`;
  try {
    // Closed by the system when the process ends, however it ends.
    const file = openSync(join(userDataDir, 'lockfile'), constants.O_RDWR | constants.O_CREAT | EXCLUSIVE);
    process.once('exit', () => closeSync(file));
  } catch {
    handOver(pipe, argv);
    return false;
  }
  server.listen(pipe);
  return true;
}
