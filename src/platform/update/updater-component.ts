import { existsSync, writeFileSync } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { text } from 'node:stream/consumers';
import { switchesOf } from '#kit/command-line.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { spawn } from '#kit/process/programs.ts';
import { createEvents } from '../events.ts';
import type { Shell, Updater, UpdaterEvents, UpdaterSettings } from '../types.ts';
import { feedFileName, isUpdate, type Release, readFeed } from './feed.ts';
import { retiredDirOf } from './swap.ts';
import type { SwapOrder } from './swap-program.ts';

const MAX_FEED_BYTES = 256 * 1024;
const STALL_MS = 30_000;
const PROGRESS_MS = 250;

interface ComponentOptions {
  shell: Pick<Shell, 'version' | 'installRoot' | 'resourcesDir' | 'appDir' | 'on' | 'quit'>;
  /** The Node program and its arguments, with which the new version is started. */
  argv: readonly string[];
  stallMs?: number;
}

/**
 * Replaces a system error's message by its code. The message contains a path, whose words could be mistaken for the
 * type of error.
 */
function withoutPath(error: unknown): unknown {
  const { code } = error as NodeJS.ErrnoException;
  return typeof code === 'string' ? Object.assign(new Error(code, { cause: error }), { code }) : error;
}

/** Until `quitAndInstall` it writes only to its own folder beside the installation. */
export function createUpdaterComponent({ shell, argv, stallMs = STALL_MS }: ComponentOptions): Updater {
  const { installRoot, resourcesDir } = shell;
  const events = createEvents<UpdaterEvents>();
  const target = `${process.platform}-${process.arch}`;
  const workDir = join(dirname(installRoot), `.${basename(installRoot)}.update`);
  const newRoot = join(workDir, 'new');
  /**
   * A file that the application writes before it quits for an update. If the same version finds it later, the update
   * wasn't installed.
   */
  const farewell = join(workDir, `left-by-${shell.version}`);
  /**
   * The Node program that runs the exchange. Windows can't move the folder of a running program, so a copy outside it
   * is used there.
   */
  const swapNode = process.platform === 'win32' ? join(workDir, 'node.exe') : process.execPath;
  let settings: UpdaterSettings;
  let found: Release | null = null;
  let swept: Promise<unknown> = Promise.resolve();
  let installsAtQuit = false;

  async function clearAway(): Promise<void> {
    // Renamed before deleting, so that a partly deleted release is never taken for a complete one.
    await rename(newRoot, `${newRoot}-dropped`).catch(() => {});
    for (const dir of [workDir, retiredDirOf(resourcesDir)]) {
      await rm(dir, { recursive: true, force: true, maxRetries: 5 });
    }
  }

  async function fetchRelease(release: Release): Promise<void> {
    const { bodyOf, saveArchive, unpackArchive } = await import('./archive.ts');
    await swept;
    await clearAway();
    // Fails when another program has created the folder in the meantime.
    await mkdir(workDir, { mode: 0o700 });

    const archive = join(workDir, 'release.tar.gz');
    const total = release.size;
    const startedAt = Date.now();
    let toldAt = 0;
    const body = bodyOf(`${settings.feedUrl}/${encodeURIComponent(release.file)}`, total, stallMs);
    await saveArchive(body, archive, release, (transferred) => {
      if (Date.now() - toldAt < PROGRESS_MS && transferred < total) return;
      toldAt = Date.now();
      const bytesPerSecond = Math.round((transferred * 1000) / Math.max(1, toldAt - startedAt));
      events.emit('progress', { percent: (100 * transferred) / total, transferred, total, bytesPerSecond });
    });

    const unpacked = join(workDir, 'unpacked');
    await mkdir(unpacked);
    await unpackArchive(archive, unpacked);
    await rm(archive);
    // The new version is started with this version's command line, so it must contain the same files.
    const needed = argv.slice(0, 2).filter((path) => isPathInside(installRoot, path));
    if (!needed.every((path) => existsSync(join(unpacked, relative(installRoot, path))))) {
      throw new Error('integrity: the archive holds no application');
    }
    if (swapNode !== process.execPath) await copyFile(process.execPath, swapNode);
    await rename(unpacked, newRoot);
  }

  function startSwap(): void {
    try {
      writeFileSync(farewell, '');
    } catch {
      // This file only helps to notice a failed update. On a full disk it can't be written, but the update may still
      // succeed.
    }
    // The old version's folder will be removed. On Windows that fails while it is a program's working directory.
    const isDoomed = process.cwd() === resourcesDir || isPathInside(resourcesDir, process.cwd());
    const cwd = isDoomed ? installRoot : process.cwd();
    const order: SwapOrder = { installRoot, resourcesDir, newRoot, command: [...switchesOf(argv)], cwd };
    const program = join(shell.appDir, 'core', 'update-swap.mjs');
    spawn(swapNode, [program, JSON.stringify(order)], {
      cwd: installRoot,
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    }).on('error', () => {});
  }

  return {
    on: events.on,

    configure(wanted) {
      settings = wanted;
      if (existsSync(farewell)) queueMicrotask(() => events.emit('install-failed'));
      // Deletes the remains of the last update or of an interrupted one.
      swept = clearAway().catch(() => {});
      shell.on('quit', () => installsAtQuit && startSwap());
      shell.on('quit-refused', () => {
        if (installsAtQuit) events.emit('install-refused');
        installsAtQuit = false;
      });
    },

    async check() {
      events.emit('checking');
      const { bodyOf } = await import('./archive.ts');
      const url = `${settings.feedUrl}/${feedFileName(settings.channel, target)}`;
      const release = readFeed(await text(bodyOf(url, MAX_FEED_BYTES, stallMs)), { ...settings, target });
      const { version, notes, size } = release;
      found = isUpdate(version, shell.version) ? release : null;
      if (found) events.emit('available', { version, notes, bytes: size });
      else events.emit('up-to-date', { version });
    },

    async download() {
      const release = found;
      if (!release) throw new Error('no check has found an update');
      try {
        await fetchRelease(release);
      } catch (error) {
        await clearAway().catch(() => {});
        throw withoutPath(error);
      }
      events.emit('downloaded', { version: release.version, notes: release.notes });
    },

    quitAndInstall() {
      if (!existsSync(newRoot)) return events.emit('error', new Error('the downloaded update is gone'));
      installsAtQuit = true;
      shell.quit();
    },
  };
}
