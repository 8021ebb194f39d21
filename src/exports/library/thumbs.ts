/** Makes a small picture of each film in the library when the page asks for it, but never during a render. */
import { randomBytes } from 'node:crypto';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileSize } from '#kit/file-facts.ts';
import { rename, rm } from '#kit/patient-files.ts';

const THUMB_LIMIT = 2;
const BUSY_WAIT_MS = 1000;
/** The moments to try, in seconds. A film shorter than the first one has no frame there. */
const SEEK_SECONDS = ['0.8', '0'];
/** Matches the name of a thumbnail: the entry's id, the film's size, and the time of its last change. */
const FINISHED = /^([\w-]{1,64})-\d+-(\d+)\.jpg$/;
const PARTIAL = /^([\w-]{1,64})\.[0-9a-f]{8}\.part\.jpg$/;

function createThumbQueue(isBusy: () => boolean, waitMs: number) {
  const pending = new Map<string, Promise<string | null>>();
  const waiting: (() => void)[] = [];
  let active = 0;

  const inLane = async (job: () => Promise<string | null>) => {
    for (;;) {
      if (isBusy()) await sleep(waitMs);
      else if (active >= THUMB_LIMIT) await new Promise<void>((wake) => waiting.push(wake));
      else break;
    }
    active += 1;
    try {
      return await job();
    } finally {
      active -= 1;
      waiting.shift()?.();
    }
  };

  return {
    run(key: string, job: () => Promise<string | null>): Promise<string | null> {
      const task = pending.get(key) ?? inLane(job).finally(() => pending.delete(key));
      pending.set(key, task);
      return task;
    },
    pendingIds: () => new Set(pending.keys()),
  };
}

const remove = (path: string) =>
  rm(path).then(
    () => true,
    () => false,
  );

/** Deletes old thumbnails, except the newest of each entry and those being made. Returns how many were deleted. */
async function sweepThumbs(dir: string, keepIds: ReadonlySet<string>, busyIds: ReadonlySet<string>) {
  const files = (await readdir(dir).catch(() => [])).sort().flatMap((name) => {
    const [, id, time] = FINISHED.exec(name) ?? PARTIAL.exec(name) ?? [];
    return id ? { name, id, time } : [];
  });
  const finished = files
    .filter(({ time }) => time)
    .sort((one, other) => Number(one.time) - Number(other.time));
  const newest = new Map(finished.map(({ id, name }) => [id, name]));
  let count = 0;
  for (const { name, id } of files) {
    const stays = busyIds.has(id) || (keepIds.has(id) && newest.get(id) === name);
    if (!stays && (await remove(join(dir, name)))) count += 1;
  }
  return count;
}

interface ThumbServices {
  dir: string;
  ffmpeg(args: string[]): Promise<unknown>;
  isExporting(): boolean;
  log(message: string): void;
  waitMs?: number;
}

export type LibraryThumbs = ReturnType<typeof createLibraryThumbs>;

export function createLibraryThumbs({ dir, ffmpeg, isExporting, log, waitMs = BUSY_WAIT_MS }: ThumbServices) {
  const queue = createThumbQueue(isExporting, waitMs);
  let isSwept = false;

  const makeLibraryThumb = async (video: string, target: string, id: string): Promise<string | null> => {
    await mkdir(dir, { recursive: true });
    const partial = join(dir, `${id}.${randomBytes(4).toString('hex')}.part.jpg`);
    for (const seek of SEEK_SECONDS) {
      try {
        await ffmpeg([
          ...['-hide_banner', '-loglevel', 'error', '-threads', '2', '-ss', seek, '-i', video],
          // Programs that read a JPEG expect BT.601 colours.
          ...['-map', '0:v:0', '-frames:v', '1', '-vf', 'scale=360:-2:out_color_matrix=bt601'],
          ...['-q:v', '5', '-y', partial],
        ]);
      } catch {
        continue;
      }
      if ((await fileSize(partial)) === 0) continue;
      await rename(partial, target);
      for (const name of await readdir(dir)) {
        if (FINISHED.exec(name)?.[1] === id && name !== basename(target)) await remove(join(dir, name));
      }
      return target;
    }
    await remove(partial);
    return null;
  };

  return {
    /**
     * The path of a film's thumbnail; null when none can be made. An existing one is returned immediately, even during
     * an export.
     */
    async libraryThumbFor(video: string, id: string): Promise<string | null> {
      const info = await stat(video).catch(() => null);
      if (!info?.isFile()) return null;
      const target = join(dir, `${id}-${info.size}-${Math.floor(info.mtimeMs)}.jpg`);
      if ((await fileSize(target)) > 0) return target;
      return queue.run(id, () => makeLibraryThumb(video, target, id)).catch(() => null);
    },

    async sweepLibraryThumbsOnce(rows: readonly { id: string }[]): Promise<void> {
      if (isSwept) return;
      isSwept = true;
      const count = await sweepThumbs(dir, new Set(rows.map(({ id }) => id)), queue.pendingIds());
      if (count > 0) log(`thumbs swept ${count}`);
    },
  };
}
