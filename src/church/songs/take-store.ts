/**
 * Stores the songs that the user hasn't put away, each in a folder of its own. They were paid for, and the server deletes
 * its copy after a day.
 */
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { placeInto } from '#scratch/run/materials/place.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord, isText } from '#shared/record.ts';
import type { KeptSong, SongMakeOption } from './requests.ts';

export interface SongTake {
  takeId: string;
  /** The user who ordered it. */
  account: string | null;
  jobId: string;
  files: string[];
  seconds: (number | undefined)[];
  missed?: number;
  church: string;
  kind: string;
  option: SongMakeOption;
  /** The versions in the music library, by index. */
  kept: Record<number, KeptSong>;
}

const RECORD = 'take.json';
const removeAll = (paths: readonly string[]) =>
  Promise.all(paths.map((path) => rm(path, { recursive: true, force: true }).catch(() => {})));

export function createTakeStore(dir: string) {
  const folderOf = (takeId: string) => join(dir, takeId);

  async function readTake(takeId: string): Promise<SongTake | null> {
    const text = await readFile(join(folderOf(takeId), RECORD), 'utf8').catch(() => '');
    const { version, ...take } = asRecord(jsonOf(text)) ?? {};
    const isWhole = version === 1 && take.takeId === takeId && Array.isArray(take.files);
    return isWhole && (take.files as unknown[]).every(isText) ? (take as unknown as SongTake) : null;
  }

  /** Rejects when the disk refuses. */
  async function write(take: SongTake): Promise<void> {
    await mkdir(folderOf(take.takeId), { recursive: true });
    await replaceFile(join(folderOf(take.takeId), RECORD), JSON.stringify({ version: 1, ...take }));
  }

  return {
    write,
    /** Returns the songs of earlier runs, and removes what a crash has left. */
    async readAll(): Promise<SongTake[]> {
      const names = await readdir(dir).catch(() => []);
      const takes = await Promise.all(names.map(readTake));
      await removeAll(names.filter((_, index) => !takes[index]).map(folderOf));
      return takes.filter((take) => take !== null);
    },
    /** Moves downloaded songs into their folder. On a full disk they stay where they are, until the application ends. */
    async add(take: SongTake): Promise<SongTake> {
      const folder = folderOf(take.takeId);
      const files: string[] = [];
      for (const [index, file] of take.files.entries()) {
        const placed = await placeInto(folder, file, `${index + 1}.mp3`);
        if (placed.ok) files.push(placed.path);
      }
      const stored = { ...take, files };
      const isStored =
        files.length === take.files.length &&
        (await write(stored).then(
          () => true,
          () => false,
        ));
      await removeAll(isStored ? take.files : [folder]);
      return isStored ? stored : take;
    },
    remove: ({ takeId, files }: SongTake) => removeAll([...files, folderOf(takeId)]),
  };
}
