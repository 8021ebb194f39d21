import * as nodeFs from 'node:fs';
import { hostname } from 'node:os';
import { join, resolve } from 'node:path';
import { renameSync, rmSync } from '#kit/patient-files.ts';
import { isProcessAlive } from '#kit/process/process-alive.ts';
import { spawnSync } from '#kit/process/programs.ts';
import { asRecord } from '#shared/record.ts';

/** The synchronous functions for files, passed as a parameter so that tests can make it fail. */
export const userDataFs = { ...nodeFs, renameSync, rmSync };
export type Fs = typeof userDataFs;

/** Files that the desktop layer creates in every folder as soon as it starts. */
const LITTER = new Set(['SingletonLock', 'SingletonSocket', 'SingletonCookie', 'Crashpad', '.DS_Store']);

/** Files that an earlier version of the application creates when it is started again after its data was moved. */
const RELAUNCH_LITTER = new Set([
  'logs',
  'Local State',
  'Preferences',
  'Cookies',
  'Cookies-journal',
  'Network Persistent State',
  'TransportSecurity',
  'Trust Tokens',
  'Trust Tokens-journal',
  'DIPS',
  'DIPS-journal',
  'DIPS-wal',
  'SharedStorage',
  'SharedStorage-wal',
  'Shared Dictionary',
  'blob_storage',
  'Cache',
  'Code Cache',
  'GPUCache',
  'DawnCache',
  'DawnGraphiteCache',
  'DawnWebGPUCache',
  'GrShaderCache',
  'ShaderCache',
  'Local Storage',
  'Session Storage',
  'WebStorage',
  'IndexedDB',
  'Service Worker',
  'VideoDecodeStats',
  'DevToolsActivePort',
  'Dictionaries',
  'window-state.json',
  '.updaterId',
  // Folder of the browser that shows the window.
  'browser',
]);
/** Whether a file or folder belongs to the desktop layer, and names none of the user's files. */
export const isOfDesktop = (name: string) => RELAUNCH_LITTER.has(name);

const RELAUNCH_PROGRAMS = new Set([
  'yt-dlp',
  'yt-dlp.download',
  'yt-dlp.exe',
  'yt-dlp.exe.download',
  '.DS_Store',
]);

/** Whether a folder contains any user data. A folder that can't be read counts as containing data. */
export function dirHasData(folder: string, { relaunched = false } = {}, fs: Fs = userDataFs): boolean {
  const holdsOnly = (name: string, allowed: ReadonlySet<string>) => {
    try {
      return fs.readdirSync(join(folder, name)).every((entry) => allowed.has(entry));
    } catch {
      return false;
    }
  };
  const isLitter = (name: string) =>
    LITTER.has(name) ||
    (name === 'logs' && holdsOnly(name, new Set())) ||
    (relaunched &&
      (RELAUNCH_LITTER.has(name) ||
        (name === 'bin' && holdsOnly(name, RELAUNCH_PROGRAMS)) ||
        (name === 'channel-watch.json' && isEmptyWatch(join(folder, name), fs))));
  return !fs.readdirSync(folder).every(isLitter);
}

function isEmptyWatch(path: string, fs: Fs): boolean {
  const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;
  try {
    const watch = asRecord(JSON.parse(fs.readFileSync(path, 'utf8')));
    return isEmptyList(watch?.channels) && (watch?.pending === undefined || isEmptyList(watch.pending));
  } catch {
    return false;
  }
}

type SocketState = 'connected' | 'refused' | 'missing' | 'unknown';

const CONNECT = `require('node:net').connect(process.argv[1])
  .on('connect', () => process.exit(0)).on('error', () => process.exit(1))`;

/**
 * Tests whether a running application answers at the folder's socket, which is normally used to report a second start.
 */
function socketStateOf(folder: string, fs: Fs = userDataFs): SocketState {
  let target: string;
  try {
    target = fs.readlinkSync(join(folder, 'SingletonSocket'));
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unknown';
  }
  const path = resolve(folder, target);
  if (!fs.existsSync(path)) return 'missing';
  // Connecting to a socket is asynchronous, but everything before the start must be synchronous. So a small separate
  // program does it.
  const { status, error } = spawnSync(process.execPath, ['-e', CONNECT, path], {
    stdio: 'ignore',
    timeout: 2000,
  });
  if (error) return (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'unknown' : 'connected';
  return status === 0 ? 'connected' : 'refused';
}

export interface FolderProbe {
  exists(folder: string): boolean;
  hasData(folder: string, options?: { relaunched?: boolean }): boolean;
  /** Whether an application is using the folder. Returns true when unsure, so that nothing is moved. */
  lockAlive(folder: string): boolean;
}

interface FolderProbeOptions {
  fs?: Fs;
  host?: string;
  isAlive?: (pid: number) => boolean;
  platform?: NodeJS.Platform;
  socketState?: (folder: string) => SocketState;
}

export function createFsProbe({
  fs = userDataFs,
  host = hostname(),
  isAlive = isProcessAlive,
  platform = process.platform,
  socketState = (folder) => socketStateOf(folder, fs),
}: FolderProbeOptions = {}): FolderProbe {
  const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

  const windowsLockAlive = (folder: string) => {
    try {
      fs.closeSync(fs.openSync(join(folder, 'lockfile'), 'r+'));
      return false;
    } catch (error) {
      return !isMissing(error);
    }
  };

  const lockAlive = (folder: string) => {
    let owner: string;
    try {
      owner = fs.readlinkSync(join(folder, 'SingletonLock'));
    } catch (error) {
      return !isMissing(error);
    }
    const [, ownerHost, pid] = /^(.*)-(\d+)$/.exec(owner) ?? [];
    if (ownerHost === host) return isAlive(Number(pid));
    // The machine's name may have changed with its network. The process id can't be trusted then, so the socket
    // decides.
    return !['refused', 'missing'].includes(socketState(folder));
  };

  return {
    exists: (folder) => fs.statSync(folder, { throwIfNoEntry: false })?.isDirectory() ?? false,
    hasData: (folder, options) => dirHasData(folder, options, fs),
    lockAlive: platform === 'win32' ? windowsLockAlive : lockAlive,
  };
}
