// Stores each card in its own folder, with an index that can always be rebuilt from the folders.

import { join } from 'node:path';
import { sweepFolder } from '#kit/prune-folder.ts';
import { asRecord } from '#shared/record.ts';
import { isDocument } from '../field-checks.ts';
import { kindAt, LEFTOVER_RE, namesIn, readJson, writeAtomic, writeRecord } from '../own-files.ts';
import { entryOf, isCardId, newestFirst, refsOfDoc, type ThumbCard, viewOf } from './card-record.ts';

const CARDS_DIR = 'church-thumbs';
const INDEX_FILE = 'index.json';
const DOC_FILE = 'doc.json';
const PREVIEW_FILE = 'preview.webp';

export function createCardFolders(userDataDir: string) {
  const root = join(userDataDir, CARDS_DIR);
  const indexPath = join(root, INDEX_FILE);
  const cardDir = (id: string) => join(root, id);
  const docPath = (id: string) => join(root, id, DOC_FILE);
  // The pattern for ids allows no dot, so index.json and other files with an extension drop out.
  const cardIds = async () => (await namesIn(root)).filter(isCardId);

  async function readCard(id: string): Promise<{ entry: ThumbCard; doc: object } | null> {
    // Both must be real: a symbolic link in place of the folder isn't followed.
    if ((await kindAt(cardDir(id))) !== 'folder' || (await kindAt(docPath(id))) !== 'file') return null;
    const { doc, ...fields } = asRecord((await readJson(docPath(id))).value) ?? {};
    // The folder's name overrides an id in the file, so a card can't claim the place of another.
    // The references are read from the document, because doc.json doesn't store them.
    const entry = entryOf({ ...fields, id });
    return entry && isDocument(doc) ? { entry: { ...entry, refs: refsOfDoc(doc) }, doc } : null;
  }

  async function readRows(): Promise<unknown[] | 'missing' | 'broken'> {
    const { value, fault } = await readJson(indexPath);
    const rows = asRecord(value)?.cards;
    if (Array.isArray(rows)) return rows;
    // A file that is valid JSON but has no list of cards is broken too.
    return fault === 'missing' ? 'missing' : 'broken';
  }

  // Returns a snapshot together with functions that write a changed list based on it. Reading and
  // writing must therefore happen in one turn of the caller's queue, or a change made in between
  // would be lost.
  async function readIndex() {
    const rows = await readRows();
    const fault = Array.isArray(rows) ? null : rows;
    const entries = Array.isArray(rows) ? rows.map(entryOf) : [];
    // Without a usable index, the list is rebuilt from the folders. Cards that can't be read are
    // left out.
    if (fault) for (const id of await cardIds()) entries.push((await readCard(id))?.entry ?? null);
    const byId = new Map<string, ThumbCard>();
    // If an id occurs twice, the first entry counts.
    for (const entry of entries) if (entry && !byId.has(entry.id)) byId.set(entry.id, entry);
    const cards = newestFirst([...byId.values()]);
    // The last argument is true for a broken index, whose old text is then kept in a .bak file.
    const write = (next: ThumbCard[]) =>
      writeRecord(indexPath, { cards: newestFirst(next) }, fault === 'broken');
    const without = (id: string) => cards.filter((card) => card.id !== id);

    return {
      cards,
      fault,
      byId,
      writeBack: () => write(cards),
      drop: (id: string) => write(without(id)),
      /** The card's own file is written first, because an index can be rebuilt but a document can't. */
      async put(entry: ThumbCard, doc: object) {
        await writeAtomic(docPath(entry.id), JSON.stringify({ version: 1, ...viewOf(entry), doc }));
        await write([...without(entry.id), entry]);
      },
    };
  }

  return {
    cardDir,
    previewPath: (id: string) => join(root, id, PREVIEW_FILE),
    readCard,
    readIndex,

    /** Returns the ids of photos used by cards, or null when this can't be determined. */
    async cardRefsText(): Promise<string | null> {
      const rows = await readRows();
      // No index and no cards means that no photo is in use. No index but some card folders means
      // that the use is unknown, so the answer is null.
      if (rows === 'missing') return (await cardIds()).length > 0 ? null : '';
      // The rows are taken unchecked, so the references of an entry that entryOf would refuse
      // still protect their photos.
      return rows === 'broken' ? null : rows.flatMap((row) => asRecord(row)?.refs ?? []).join('\n');
    },

    async sweepLeftovers(startedAt: number): Promise<void> {
      // The root is swept as well, because the index is written there.
      for (const dir of [root, ...(await cardIds()).map(cardDir)]) {
        if ((await kindAt(dir)) === 'folder') await sweepFolder(dir, LEFTOVER_RE, startedAt);
      }
    },
  };
}
