// Stores the user's looks and preachers for thumbnails.
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { type Fields, isBetween, isDocument, isMoment, isShortText } from './field-checks.ts';
import { readJson, writeRecord } from './own-files.ts';
import type { ShareBox, ThumbLook, ThumbPreacher, ThumbStore } from './requests.ts';
import {
  isBasePhotoId,
  isPhotoId,
  MAX_LOOKS,
  MAX_PREACHERS,
  NAME_MAX,
  PREACHER_FIELD_MAX,
} from './thumb-limits.ts';

type RowOf<Row> = (value: unknown) => Row | null;

function lookOf(value: unknown): ThumbLook | null {
  const { id, name, doc, at } = asRecord(value) ?? {};
  const isValid = isValidId(id) && isShortText(name, NAME_MAX) && isDocument(doc) && isMoment(at);
  return isValid ? { id, name, doc, at } : null;
}

function boxOf(value: unknown): ShareBox | null {
  const { x, y, w, h } = asRecord(value) ?? {};
  const box = { x, y, w, h } as ShareBox;
  return Object.values(box).every((share) => isBetween(share, 0, 1)) && box.w > 0 && box.h > 0 ? box : null;
}

function preacherOf(value: unknown): ThumbPreacher | null {
  const { id, role, name, photoId = null, cutoutId = null, at, box } = asRecord(value) ?? {};
  if (!isValidId(id) || !isMoment(at)) return null;
  if (!isShortText(role, PREACHER_FIELD_MAX) || !isShortText(name, PREACHER_FIELD_MAX)) return null;
  if (photoId !== null && !isBasePhotoId(photoId)) return null;
  if (cutoutId !== null && !(isPhotoId(cutoutId) && cutoutId.endsWith('.cut'))) return null;
  const row = { id, role, name, photoId, cutoutId, at };
  const place = cutoutId && boxOf(box);
  return place ? { ...row, box: place } : row;
}

/** Skips only the invalid rows of a file that was edited by hand. */
const goodRows = <Row>(list: unknown, rowOf: RowOf<Row>, max: number): Row[] =>
  listOf(list)
    .flatMap((each) => rowOf(each) ?? [])
    .slice(0, max);

/** Accepts a list from the page only when all its rows are valid. */
function rowsOf<Row extends { id: string }>(list: unknown, rowOf: RowOf<Row>, max: number): Row[] | null {
  const rows = goodRows(list, rowOf, max);
  return Array.isArray(list) && new Set(rows.map(({ id }) => id)).size === list.length ? rows : null;
}

const listedId = (looks: ThumbLook[], id: unknown) => looks.find((look) => look.id === id)?.id ?? null;

export function createLookStore(path: string) {
  const inTurn = createSerialQueue();

  async function readStoreState() {
    const { value, fault } = await readJson(path);
    const root = asRecord(value) ?? {};
    const looks = goodRows(root.looks, lookOf, MAX_LOOKS);
    const preachers = goodRows(root.preachers, preacherOf, MAX_PREACHERS);
    const state: ThumbStore = { looks, preachers, defaultLookId: listedId(looks, root.defaultLookId) };
    return { state, fault };
  }

  async function set(sent: Fields): Promise<OkAnswer<ThumbStore>> {
    const { state, fault } = await readStoreState();
    if (fault === 'unreadable') return failed('write');
    const looks = sent.looks === undefined ? state.looks : rowsOf(sent.looks, lookOf, MAX_LOOKS);
    const preachers =
      sent.preachers === undefined ? state.preachers : rowsOf(sent.preachers, preacherOf, MAX_PREACHERS);
    if (!looks || !preachers) return failed('invalid');
    const isSent = sent.defaultLookId !== undefined;
    const defaultLookId = listedId(looks, isSent ? sent.defaultLookId : state.defaultLookId);
    if (isSent && defaultLookId !== sent.defaultLookId) return failed('invalid');
    const next = { looks, preachers, defaultLookId };
    return writeRecord(path, next, fault === 'corrupt').then(
      () => ({ ok: true, ...next }),
      () => failed('write'),
    );
  }

  return {
    async store(request: Fields): Promise<OkAnswer<ThumbStore>> {
      if (request.action !== 'get')
        return request.action === 'set' ? inTurn(() => set(request)) : failed('invalid');
      const { state, fault } = await readStoreState();
      // The page sends whole lists. From empty ones, its next change would delete everything that is in the file.
      return fault === 'unreadable' ? failed('unreadable') : { ok: true, ...state };
    },

    /**
     * Returns a text that contains the ids of all photos used by looks and preachers, or null when this can't be
     * determined.
     */
    async usedText(): Promise<string | null> {
      const { state, fault } = await readStoreState();
      return fault && fault !== 'missing' ? null : JSON.stringify([state.looks, state.preachers]);
    },
  };
}
