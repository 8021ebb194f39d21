// Lists the library's items. Thumbnails and previews are kept on this computer as long as their item is listed.
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { eachLimit } from '#kit/each-limit.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import { readCapped } from '#server/http-call.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { isUuid } from '#shared/uuid.ts';
import type { LibraryItem } from '../hub/server/records.ts';
import type { LibraryServices } from './library.ts';
import type { LibraryRow } from './requests.ts';

/** Shorter than the ten minutes for which the server's signed links are valid. */
const LIST_FRESH_MS = 8 * 60_000;
const THUMB_PARALLEL = 4;
const THUMB_MAX_BYTES = 2 * 1024 * 1024;
const PREVIEW_MAX_BYTES = 10 * 1024 * 1024;
/** How long a download may send nothing. */
const STALL_MS = 30_000;
const ID_LENGTH = 36;

interface ListingServices extends Pick<LibraryServices, 'client' | 'mediaUrl' | 'fetchImpl' | 'now'> {
  previewsDir: string;
  cacheDir: string;
  /** Returns the id of the item that is being downloaded. */
  busyId(): string | undefined;
}

const viewOf = ({ thumbUrl, previewUrl, ...facts }: LibraryItem, thumb: string | null): LibraryRow => ({
  ...facts,
  thumb,
});

export function createListing({
  client,
  mediaUrl,
  fetchImpl,
  now,
  previewsDir,
  cacheDir,
  busyId,
}: ListingServices) {
  let last: { at: number; admin: boolean; items: LibraryItem[] } | null = null;
  const previewFetches = new Map<string, Promise<boolean>>();

  const fetchToFile = (url: string, path: string, maxBytes: number) =>
    withTimeLimit(STALL_MS, undefined, async (signal, restart) => {
      const response = await fetchImpl(url, { redirect: 'error', signal });
      const bytes = await readCapped(response, maxBytes, restart);
      if (!response.ok || !bytes?.length) return false;
      await mkdir(previewsDir, { recursive: true });
      await replaceFile(path, bytes);
      return true;
    }).catch(() => false);

  async function thumbOf({ id, thumbUrl }: LibraryItem): Promise<string | null> {
    const path = join(previewsDir, `${id}-thumb.jpg`);
    const isThere = (await fileSize(path)) > 0 || (await fetchToFile(thumbUrl, path, THUMB_MAX_BYTES));
    return isThere ? mediaUrl(path) : null;
  }

  /** Removes files of items that are no longer listed. All file names in both folders begin with the item's id. */
  async function prune(items: readonly LibraryItem[]): Promise<void> {
    const listed = new Set(items.map(({ id }) => id));
    for (const dir of [previewsDir, cacheDir]) {
      for (const name of await readdir(dir).catch(() => [])) {
        const id = name.slice(0, ID_LENGTH).toLowerCase();
        if (listed.has(id) || id === busyId() || previewFetches.has(id)) continue;
        await rm(join(dir, name), { recursive: true, force: true }).catch(() => {});
      }
    }
  }

  async function list(): Promise<OkAnswer<{ admin: boolean; items: LibraryRow[] }>> {
    const answer = await client.libraryList();
    if (!answer.ok) return answer;
    const { admin, items } = answer;
    last = { at: now(), admin, items };
    const rows = await eachLimit(items, THUMB_PARALLEL, async (item) => viewOf(item, await thumbOf(item)));
    await prune(items);
    return { ok: true, admin, items: rows };
  }

  async function fetchPreview(id: string, path: string): Promise<boolean> {
    const isFresh = last !== null && now() - last.at <= LIST_FRESH_MS;
    if (!isFresh && !(await list()).ok) return false;
    const item = last?.items.find((each) => each.id === id);
    return item !== undefined && fetchToFile(item.previewUrl, path, PREVIEW_MAX_BYTES);
  }

  return {
    list,

    async preview(asked: unknown): Promise<OkAnswer<{ url: string }>> {
      if (!isUuid(asked)) return { ok: false };
      const id = asked.toLowerCase();
      const path = join(previewsDir, `${id}-preview.mp4`);
      if ((await fileSize(path)) === 0) {
        const fetching =
          previewFetches.get(id) ?? fetchPreview(id, path).finally(() => previewFetches.delete(id));
        previewFetches.set(id, fetching);
        if (!(await fetching)) return { ok: false };
      }
      return { ok: true, url: mediaUrl(path) };
    },

    isAdmin: () => last?.admin === true,

    /** Makes the next preview load the list again. */
    markStale(): void {
      if (last) last.at = Number.NEGATIVE_INFINITY;
    },
  };
}
