// Manages the list of the user's thumbnails. Cards refer to photos by id, and the photos are stored separately.
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { type Fields, isDocument } from '../field-checks.ts';
import { fileProblem, kindAt, writeAtomic } from '../own-files.ts';
import { bytesOf, mimeOf } from '../picture-bytes.ts';
import type { ThumbCardView } from '../requests.ts';
import { isThumbSize } from '../thumb-limits.ts';
import { createCardFolders } from './card-folders.ts';
import { headOfDoc, isCardId, nameOf, refsOfDoc, type ThumbCard, viewOf } from './card-record.ts';

const PREVIEW_MAX_BYTES = 1_048_576;

type CardAnswer = OkAnswer<{ card: ThumbCardView }>;

interface CardServices {
  userDataDir: string;
  /** Removes the given photos if nothing else uses them. */
  forgetPhotos(ids: string[]): Promise<unknown>;
  now?: () => number;
}

const isPreview = (bytes: Buffer) => bytes.length <= PREVIEW_MAX_BYTES && mimeOf(bytes) === 'image/webp';

/**
 * Changes run one after another, because each reads the whole index and writes it back. Two at
 * once would overwrite each other's entry. Requests are checked for their form before they join
 * the queue, and for the state of the disk during their turn.
 */
export function createThumbCards({ userDataDir, forgetPhotos, now = Date.now }: CardServices) {
  const { cardDir, previewPath, readCard, readIndex, sweepLeftovers } = createCardFolders(userDataDir);
  const inTurn = createSerialQueue();
  // An error thrown by the work becomes the answer 'write'. Refusals that the work returns pass
  // through unchanged.
  const change = <Answer>(work: () => Promise<Answer>) => inTurn(work).catch(() => failed('write'));
  // A folder is fine, and so is nothing, because saving creates the folder. A file or a symbolic
  // link in its place is not.
  const isInTheWay = async (id: string) => ['file', 'other'].includes(await kindAt(cardDir(id)));
  const removeFolder = (id: string) => rm(cardDir(id), { recursive: true, force: true });

  /** Uses the entry in the index, which may be newer than the card's own. */
  async function find(id: string) {
    const card = await readCard(id);
    if (!card) return null;
    const index = await readIndex();
    return { index, doc: card.doc, entry: index.byId.get(id) ?? card.entry };
  }

  return {
    sweepLeftovers,
    /** Resolves when all requested changes are on the disk. */
    idle: () => inTurn(() => {}),

    // Listing waits its turn too, because it may write a repaired index.
    list: () =>
      inTurn(async (): Promise<OkAnswer<{ cards: ThumbCardView[] }>> => {
        const { cards, fault, writeBack } = await readIndex();
        // A missing index is written only when cards were found, so an empty store stays without
        // files. If the write fails, the list is still complete and is returned.
        if (fault === 'broken' || (fault && cards.length > 0)) await writeBack().catch(() => {});
        return { ok: true, cards: cards.map(viewOf) };
      }),

    async save({ id, doc, size, ai, saved, preview }: Fields): Promise<CardAnswer> {
      // Without a new preview, the earlier picture stays.
      const picture = preview === undefined || preview === null ? null : bytesOf(preview);
      if (!isCardId(id) || !isDocument(doc) || (picture && !isPreview(picture))) return failed('invalid');
      if (size !== undefined && !isThumbSize(size)) return failed('invalid');
      return change(async () => {
        if (await isInTheWay(id)) return failed('invalid');
        const index = await readIndex();
        const [earlier, at] = [index.byId.get(id), now()];
        // Fields that the request leaves out come from the earlier entry. updatedAt grows with
        // every save even if the clock stands still or goes back: with 1000 stored and 1000 on the
        // clock, it becomes 1001. Once set, ai stays true.
        const entry: ThumbCard = {
          id,
          name: earlier?.name ?? null,
          ...headOfDoc(doc),
          size: size ?? earlier?.size ?? 'wide',
          createdAt: earlier?.createdAt ?? at,
          updatedAt: Math.max(at, (earlier?.updatedAt ?? 0) + 1),
          savedAt: saved === true ? at : (earlier?.savedAt ?? null),
          ai: ai === true || Boolean(earlier?.ai),
          preview: Boolean(picture || earlier?.preview),
          previewAt: picture ? at : (earlier?.previewAt ?? 0),
          refs: refsOfDoc(doc),
        };
        // The picture comes before the entry, so the index doesn't announce a preview that failed
        // to be written.
        if (picture) await writeAtomic(previewPath(id), picture);
        await index.put(entry, doc);
        return { ok: true, card: viewOf(entry) };
      });
    },

    async open({ id }: Fields): Promise<OkAnswer<{ card: ThumbCardView; doc: object }>> {
      if (!isCardId(id)) return failed('invalid');
      const found = await find(id);
      return found ? { ok: true, card: viewOf(found.entry), doc: found.doc } : failed('missing');
    },

    async preview({ id }: Fields): Promise<OkAnswer<{ bytes: Uint8Array; mime: string }>> {
      if (!isCardId(id)) return failed('invalid');
      const path = previewPath(id);
      // The folder is checked as well, so a picture behind a linked folder is reported as missing.
      const problem = (await kindAt(cardDir(id))) === 'folder' ? await fileProblem(path) : 'missing';
      if (problem) return failed(problem);
      // The size is asked first, so that a huge file isn't read into memory. The bytes are checked
      // again below, where their type is known too.
      if ((await fileSize(path)) > PREVIEW_MAX_BYTES) return failed('invalid');
      const bytes = await readFile(path).catch(() => null);
      if (!bytes) return failed('missing');
      return isPreview(bytes) ? { ok: true, bytes, mime: 'image/webp' } : failed('invalid');
    },

    // A copy without a name in the request gets none, while rename refuses such a request.
    async copy({ id, name: sent = null }: Fields): Promise<CardAnswer> {
      const name = nameOf(sent);
      if (!isCardId(id) || name === undefined) return failed('invalid');
      return change(async () => {
        const found = await find(id);
        if (!found) return failed('missing');
        const { index, doc, entry: source } = found;
        // Title, size and ai are taken over, but the copy counts as not saved. The first card in
        // the index is the newest, so one more than its updatedAt puts the copy at the top: after
        // 1001 comes 1002. The preview is announced only if its file is usable.
        const entry: ThumbCard = {
          ...source,
          id: randomUUID(),
          name,
          createdAt: now(),
          updatedAt: Math.max(now(), (index.cards[0]?.updatedAt ?? 0) + 1),
          savedAt: null,
          preview: source.preview && !(await fileProblem(previewPath(id))),
          refs: refsOfDoc(doc),
        };
        try {
          if (entry.preview) await writeAtomic(previewPath(entry.id), await readFile(previewPath(id)));
          await index.put(entry, doc);
        } catch (error) {
          // If just the index failed, the finished folder would turn up as a card at the next
          // rebuild. The id is new, so nothing older is deleted. The error then goes on to change,
          // which answers 'write'.
          await removeFolder(entry.id);
          throw error;
        }
        return { ok: true, card: viewOf(entry) };
      });
    },

    async rename({ id, name: sent }: Fields): Promise<CardAnswer> {
      const name = nameOf(sent);
      if (!isCardId(id) || name === undefined) return failed('invalid');
      return change(async () => {
        const found = await find(id);
        if (!found) return failed('missing');
        // updatedAt is kept, so the card keeps its place in the list.
        const entry = { ...found.entry, name };
        await found.index.put(entry, found.doc);
        return { ok: true, card: viewOf(entry) };
      });
    },

    async remove({ id }: Fields): Promise<OkAnswer> {
      if (!isCardId(id)) return failed('invalid');
      return change(async () => {
        if (await isInTheWay(id)) return failed('invalid');
        const index = await readIndex();
        // A card that the index lacks can still be removed, and its own file then tells which
        // photos it used.
        const entry = index.byId.get(id) ?? (await readCard(id))?.entry;
        // A folder whose document can't be read has no entry but is still removed. 'missing' is
        // left for ids with nothing on the disk.
        if (!entry && (await kindAt(cardDir(id))) === 'nothing') return failed('missing');
        // The index must lose the card before the photos are examined, or they would still count
        // as used.
        await index.drop(id);
        await removeFolder(id);
        // This runs within the queue's turn, so forgetPhotos must not wait for a queued method
        // such as list, or both would wait forever. Its failure doesn't undo the removal and isn't
        // reported.
        if (entry?.refs.length) await forgetPhotos(entry.refs).catch(() => {});
        return { ok: true };
      });
    },
  };
}
