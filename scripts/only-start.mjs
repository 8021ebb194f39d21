// Tells whether the application is being started or is open from this folder, which must be the current one. That shows
// in a socket, which unlike a file can't outlive its process.
import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { cwd, platform } from 'node:process';

const isWindows = platform === 'win32';

const happens = (emitter, event) =>
  new Promise((answer) => {
    emitter.once(event, () => answer(true)).once('error', () => answer(false));
  });

/** Returns false while another process has got true. */
export async function isOnlyStart() {
  // The path is relative, since the system limits its length.
  const address = isWindows
    ? `\\\\.\\pipe\\checkout-${createHash('sha256').update(cwd().toLowerCase()).digest('hex')}`
    : '.cache/start';
  if (await happens(connect(address), 'connect')) return false;
  if (!isWindows) {
    mkdirSync('.cache', { recursive: true });
    // A process that was killed has left the name of its socket.
    rmSync(address, { force: true });
  }
  const server = createServer((socket) => socket.destroy());
  // Some disks, such as a Mac's USB sticks, take no sockets. There the application must start all the same.
  await happens(server.listen(address).unref(), 'listening');
  return true;
}
