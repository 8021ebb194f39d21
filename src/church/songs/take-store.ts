/**
 * Stores the songs that the user hasn't put away, each in a folder of its own. They were paid for, and the server deletes
 * its copy after a day.
 */
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { placeInto } from '#scratch/run/materials/place.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord, isText } from '#shared/record.ts';
import type { KeptSong, SongMakeOption } from './requests.ts';

export interface SongTake {
  takeId: string;
  /** The user who ordered it. */
  account: string | null;
  jobId: string;
  /** When it was ordered, in milliseconds. */
  at: number;
  files: string[];
  seconds: (number | undefined)[];
  missed?: number;
  church: string;
  kind: string;
  option: SongMakeOption;
  /** The versions in the music library, by index. */
  kept: Record<number, KeptSong>;
}

interface TakeStoreOptions {
  dir: string;
  quitting: AbortSignal;
  /** The pauses after which a full disk is tried again. */
  patience: Patience;
  /** Called for each new song once it is stored. */
  onStored?(take: SongTake): void;
}

const RECORD = 'take.json';
const removeAll = (paths: readonly string[]) =>
  Promise.all(paths.map((path) => rm(path, { recursive: true, force: true }).catch(() => {})));

export function createTakeStore({ dir, quitting, patience, onStored }: TakeStoreOptions) {
  const folderOf = (takeId: string) => join(dir, takeId);
  const inTurn = createSerialQueue();
  /** The songs that are only in the temporary folder, which the next start empties. */
  const unstored = new Set<SongTake>();

  /** Removes the folder if a crash has left it without a record. After any other failure, the song may be whole. */
  async function readTake(takeId: string): Promise<SongTake | null> {
    const content = await readFile(join(folderOf(takeId), RECORD)).catch(async ({ code }) => {
      if (code === 'ENOENT') await removeAll([folderOf(takeId)]);
      return null;
    });
    const { version, ...take } = asRecord(jsonOf(content)) ?? {};
    const isWhole = version === 1 && take.takeId === takeId && Array.isArray(take.files);
    return isWhole && (take.files as unknown[]).every(isText) ? (take as unknown as SongTake) : null;
  }

  /** Rejects when the disk refuses. */
  async function write(take: SongTake): Promise<void> {
    await mkdir(folderOf(take.takeId), { recursive: true });
    await replaceFile(join(folderOf(take.takeId), RECORD), JSON.stringify({ version: 1, ...take }));
  }

  /** Moves the files of a song into its folder. Returns false if the disk refuses. They then stay where they are. */
  async function place(take: SongTake): Promise<boolean> {
    const folder = folderOf(take.takeId);
    const files: string[] = [];
    for (const [index, file] of take.files.entries()) {
      const placed = await placeInto(folder, file, `${index + 1}.mp3`);
      if (placed.ok) files.push(placed.path);
    }
    const isStored =
      files.length === take.files.length &&
      (await write({ ...take, files }).then(
        () => true,
        () => false,
      ));
    const leftovers = isStored ? take.files : [folder];
    if (isStored) take.files = files;
    await removeAll(leftovers);
    return isStored;
  }

  /** Returns whether the song is stored now. */
  const attempt = (take: SongTake) =>
    inTurn(async () => {
      if (unstored.has(take) && (await place(take))) {
        unstored.delete(take);
        onStored?.(take);
      }
      return !unstored.has(take);
    });

  return {
    attempt,
    /** Returns the songs of earlier runs, and removes what a crash has left. */
    async readAll(): Promise<SongTake[]> {
      const names = await readdir(dir).catch(() => []);
      const takes = await Promise.all(names.map(readTake));
      return takes.filter((take) => take !== null);
    },
    /** Stores a downloaded song. On a full disk it can be used all the same, and is stored once there is room. */
    async add(take: SongTake): Promise<void> {
      unstored.add(take);
      if (await attempt(take)) return;
      const endless = { ...patience, attempts: Number.POSITIVE_INFINITY };
      void untilFinal(() => attempt(take), Boolean, quitting, endless);
    },
    hasUnstored: () => unstored.size > 0,
    isStored: (take: SongTake) => !unstored.has(take),
    /** Writes what has changed. Rejects when the disk refuses. */
    update: (take: SongTake) => inTurn(() => (unstored.has(take) ? undefined : write(take))),
    remove(take: SongTake): Promise<unknown> {
      unstored.delete(take);
      return inTurn(() => removeAll([...take.files, folderOf(take.takeId)]));
    },
  };
}
