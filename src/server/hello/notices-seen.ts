import { join } from 'node:path';
import { readSmallRecord, writeSmallFile } from '../small-files.ts';
import { isNoticeId } from './stored-hello.ts';

const SEEN_MAX = 200;

export type NoticesSeen = ReturnType<typeof createNoticesSeen>;

export function createNoticesSeen(userDataDir: string) {
  const file = join(userDataDir, 'notices-seen.json');

  /** The ids of seen notices, oldest first. */
  function list(): string[] {
    const { ids } = readSmallRecord(file);
    return Array.isArray(ids) ? ids.filter(isNoticeId).slice(-SEEN_MAX) : [];
  }

  return {
    list,
    /** Records that a notice was seen. Returns whether it was written. */
    add(id: unknown): boolean {
      if (!isNoticeId(id)) return false;
      const ids = [...list().filter((each) => each !== id), id].slice(-SEEN_MAX);
      return writeSmallFile(file, JSON.stringify({ v: 1, ids }));
    },
  };
}
