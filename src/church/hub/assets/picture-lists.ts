// Lists the pictures in a folder by its index. A damaged index gives an empty list, and entries without a picture are
// left out.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from '#kit/file-facts.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';

const CHURCH_BACKDROP_LABELS = {
  'cross-hill': '십자가 언덕',
  'dawn-chapel': '새벽 예배당',
  'night-church': '밤 교회',
  'sky-church': '하늘 교회',
};

export const STICKER_ID_RE = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;
export const INDEX_FILE = 'index.json';

const readRecord = async (path: string) => asRecord(jsonOf(await readFile(path).catch(() => null))) ?? {};

async function readIndexItems(dir: string): Promise<Record<string, unknown>[]> {
  const { items } = await readRecord(join(dir, INDEX_FILE));
  return Array.isArray(items) ? items.map((item) => asRecord(item) ?? {}) : [];
}

const labelOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
const isSide = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0;

async function present<Row extends { label: string; path: string }>(rows: Row[]): Promise<Row[]> {
  const found = await Promise.all(rows.map(({ path }) => isFile(path)));
  return rows.filter(({ label }, at) => label && found[at]);
}

const listLabelled = (dir: string, labels: Record<string, unknown>) =>
  present(
    Object.entries(labels)
      .filter(([id]) => /^[a-z0-9-]+$/.test(id))
      .map(([id, label]) => ({ id, label: labelOf(label), path: join(dir, `${id}.png`) })),
  );

export const listChurchBackdrops = (dir: string) => listLabelled(dir, CHURCH_BACKDROP_LABELS);

export const listDenominationMarks = async (dir: string) =>
  listLabelled(dir, asRecord((await readRecord(join(dir, 'labels.json'))).order) ?? {});

/** Returns stickers and the artwork of the themes. When two entries have the same id, the first one is used. */
export async function listThumbStickers(dir: string) {
  const rows = await present(
    (await readIndexItems(dir)).flatMap(({ id, label, w, h }) =>
      typeof id === 'string' && STICKER_ID_RE.test(id) && isSide(w) && isSide(h)
        ? { id, label: labelOf(label), path: join(dir, `${id}.webp`), w, h }
        : [],
    ),
  );
  return rows.filter((row) => rows.find(({ id }) => id === row.id) === row);
}
