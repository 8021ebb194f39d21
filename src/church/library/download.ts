// Downloads an item from the storage into the cache, and copies it from there into the export folder.
import { copyFile, mkdir, mkdtemp } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { downloadModel } from '#kit/models/model-store.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import type { LibraryLink } from '../hub/server/records.ts';
import type { LibraryJob, LibraryServices } from './library.ts';
import { type LibraryCard, type LibraryOrder, TAIL_SECONDS } from './requests.ts';
import { fileNameOf } from './saved-name.ts';
import { addTail } from './tail/add-tail.ts';
import { tailCard } from './tail/tail-card.ts';

/**
 * For a named order, transfer adds the item's size to this, so a 100 MiB item asks for 164 MiB of
 * headroom.
 */
const DISK_HEADROOM = 64 * 1024 * 1024;
const TAIL_FOLDER_PREFIX = 'church-library-tail-';
/**
 * A file that arrives short or with the wrong hash is answered like a broken connection.
 */
const TRANSFER_REASONS = {
  'insufficient-disk': 'disk',
  network: 'network',
  short: 'network',
  'hash-mismatch': 'network',
  cancelled: 'cancelled',
  failed: 'failed',
};

type Saved = OkAnswer<{ path: string }>;

/**
 * Anything but a string becomes '', so a missing field and a blank one are treated alike.
 */
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
/**
 * Besides errors that were caught, this sorts the stderr text of a failed join, which saveNamed
 * wraps in an Error.
 */
const diskOrFailed = (error: unknown) => failed(errorFailCode(error) === 'space' ? 'disk' : 'failed');

/** Reads the card's fields. Texts and the mark's path are checked later, when the card is built. */
function cardOf(value: unknown): LibraryCard | null {
  const { name, message, contact, markPath } = asRecord(value) ?? {};
  // Only the name is required. Without one the whole card is null, and orderOf answers 'card'.
  if (!trimmed(name)) return null;
  return {
    name: trimmed(name),
    message: trimmed(message),
    contact: trimmed(contact),
    markPath: typeof markPath === 'string' && markPath ? markPath : null,
  };
}

/**
 * The id becomes a file name in the cache, so nothing but a UUID passes. It is put in lower case
 * so that both spellings of an id share one cached file. A plain order ignores any card it was
 * sent.
 */
export function orderOf(payload: unknown): OkAnswer<{ order: LibraryOrder }> {
  const { id, kind, card: told } = asRecord(payload) ?? {};
  if (!isUuid(id) || (kind !== 'plain' && kind !== 'named')) return failed('failed');
  if (kind === 'plain') return { ok: true, order: { id: id.toLowerCase(), kind } };
  const card = cardOf(told);
  return card ? { ok: true, order: { id: id.toLowerCase(), kind, card } } : failed('card');
}

/** Moves a file. To another disk it is copied, with a hidden name until the copy is complete. */
async function moveOut(from: string, to: string, signal: AbortSignal): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    // EXDEV means that the target is on another file system, where a rename can't work. Other
    // errors go on to the catch in download.
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    // For '/out/a.mp4' the hidden name is '/out/.a.part.mp4', in the same folder as the target.
    await replaceThrough(to, join(dirname(to), `.${basename(to, '.mp4')}.part.mp4`), async (hidden) => {
      await copyFile(from, hidden);
      // copyFile takes no signal, so a cancel during the copy is noticed only here, before the
      // file gets its final name.
      signal.throwIfAborted();
    });
  }
}

/** Never rejects. Data that has arrived stays in the cache for the next attempt. */
export async function download(
  services: LibraryServices,
  cacheDir: string,
  order: LibraryOrder,
  { signal, tools, push }: LibraryJob,
): Promise<Saved> {
  const fileName = `${order.id}.mp4`;
  const cached = join(cacheDir, fileName);
  // Null means a plain order. This one value decides the headroom, the file name, whether a tail
  // is joined, and the recorded length.
  const card = order.kind === 'named' ? order.card : null;

  const transfer = ({ url, sizeBytes, sha256 }: LibraryLink) =>
    downloadModel({
      manifest: {
        url,
        fileName,
        sizeBytes,
        sha256,
        // Joining the card makes a second file of this size.
        diskHeadroomBytes: DISK_HEADROOM + (card ? sizeBytes : 0),
        minTotalMemoryBytes: 0,
      },
      dir: cacheDir,
      signal,
      fetchImpl: services.fetchImpl,
      onProgress: ({ receivedBytes }) => push('download', Math.min(1, receivedBytes / sizeBytes)),
    });

  async function saveNamed({ name, ...lines }: LibraryCard, { aspect }: LibraryLink, out: string) {
    await mkdir(services.intakeTempDir, { recursive: true });
    const tempDir = await mkdtemp(join(services.intakeTempDir, TAIL_FOLDER_PREFIX));
    const joined = await addTail({
      src: cached,
      out,
      ending: { mode: 'brand-info', brandName: name, ...lines },
      aspect,
      tempDir,
      cardGraph: tailCard(services.cardGraph, name),
      tools,
      signal,
      onProgress: (ratio) => push('tail', ratio),
    });
    // The folder goes before the result is looked at, so a join that answers with a failure leaves
    // none behind either.
    await rm(tempDir, { recursive: true, force: true }).catch(() => {});
    services.log('church', `library tail: ${joined.ok ? joined.mode : joined.reason}`);
    if (joined.ok) return joined;
    // A fault in the card keeps its own reason. For the others, ffmpeg's text decides between
    // 'disk' and 'failed'.
    return joined.reason === 'card' ? failed('card') : diskOrFailed(new Error(joined.stderr));
  }

  async function save(): Promise<Saved> {
    push('download', null);
    const link = await services.client.libraryDownload(order);
    // The client isn't given the signal, so a cancel during the request takes effect here.
    signal.throwIfAborted();
    if (!link.ok) return failed(link.reason ?? 'network');
    const fetched = await transfer(link);
    signal.throwIfAborted();
    if (!fetched.ok) return failed(TRANSFER_REASONS[fetched.reason]);

    const dir = await services.exportDir();
    await mkdir(dir, { recursive: true });
    const path = await services.uniquePath(dir, fileNameOf(link.title, card?.name));
    if (card) {
      const named = await saveNamed(card, link, path);
      if (!named.ok) return named;
    } else await moveOut(cached, path, signal);
    // The film is already in place, so a failed record doesn't fail the order.
    await services.recordMade(path, link.durationS + (card ? TAIL_SECONDS : 0)).catch(() => {});
    // A rename has already taken the cached file away, while a join or a copy to another disk
    // leaves it. With force, both cases pass.
    await rm(cached, { force: true }).catch(() => {});
    return { ok: true, path };
  }

  const answer = await save().catch(diskOrFailed);
  if (answer.ok) return answer;
  // Renamed to a partial file, a complete copy is only checked again and not downloaded again.
  await rename(cached, `${cached}.part`)
    .catch(() => rm(cached, { force: true }))
    .catch(() => {});
  // After a cancel, whatever error it caused is answered as 'cancelled'. A cancel that comes too
  // late to stop the save changes nothing, because the success was returned above.
  return signal.aborted ? failed('cancelled') : answer;
}
