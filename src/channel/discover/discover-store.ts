/**
 * The reference videos that the user saved. An entry consists of the video's id and a note, and for 30 days also of
 * facts about the video.
 */
import { failed, type OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { createExpiringList, nextSeq } from '../expiring-list.ts';
import {
  CHANNEL_TITLE_MAX,
  clip,
  countOf,
  isTime,
  isVideoId,
  KEEP_MS,
  VIDEO_TITLE_MAX,
} from '../fetched-fields.ts';
import { SAVED_NOTE_MAX } from './discover-request.ts';
import type { SavedVideo } from './requests.ts';

const SAVED_MAX = 500;

/**
 * `expired` isn't stored but derived from `seenAt`. `seq` orders entries that were saved at the
 * same moment.
 */
type Row = Omit<SavedVideo, 'expired'> & { seq: number };
type ItemAnswer = OkAnswer<{ item: SavedVideo }>;

/**
 * Unusable facts are blanked instead of rejecting the video. An empty record gives the form of an
 * expired entry, with an empty title and null views.
 */
const fetchedValues = (video: Record<string, unknown>, seenAt: string | null) => ({
  title: clip(video.title, VIDEO_TITLE_MAX),
  channelTitle: clip(video.channelTitle, CHANNEL_TITLE_MAX),
  publishedAt: isTime(video.publishedAt) ? video.publishedAt : '',
  views: countOf(video.views),
  seenAt,
});

/**
 * Checks a stored row. Null `seenAt` is valid and means that the facts are gone already, but a
 * missing one makes the row unusable.
 */
function cleanItem(value: unknown, nowMs: number, onExpired: () => void): Row | null {
  const row = asRecord(value) ?? {};
  const { id, savedAt, seenAt } = row;
  if (!isVideoId(id) || !isTime(savedAt) || (seenAt !== null && !isTime(seenAt))) return null;
  // Facts that are exactly `KEEP_MS` old still hold, and one millisecond later they don't. The id,
  // the note and the time of saving survive.
  const holds = seenAt !== null && nowMs - Date.parse(seenAt) <= KEEP_MS;
  // Called only when facts are lost now, not for a row that was blank before.
  if (seenAt !== null && !holds) onExpired();
  return {
    id,
    ...(holds ? fetchedValues(row, seenAt) : fetchedValues({}, null)),
    savedAt,
    note: clip(row.note, SAVED_NOTE_MAX),
    seq: finiteNumber(row.seq) ?? 0,
  };
}

const viewOf = ({ seq: _seq, ...row }: Row): SavedVideo => ({ ...row, expired: row.seenAt === null });

export type DiscoverStore = ReturnType<typeof createDiscoverStore>;

export function createDiscoverStore({ filePath, now = Date.now }: { filePath: string; now?: () => number }) {
  const list = createExpiringList({ filePath, now, clean: cleanItem });
  return {
    async list() {
      const { rows, corrupt } = await list.read();
      // Newest first. With equal times the higher `seq` wins.
      rows.sort((a, b) => Date.parse(b.savedAt) - Date.parse(a.savedAt) || b.seq - a.seq);
      return { items: rows.map(viewOf), corrupt };
    },

    async put(value: unknown, fetchedAt: unknown): Promise<ItemAnswer> {
      const video = asRecord(value) ?? {};
      const { id } = video;
      if (!isVideoId(id)) return failed('invalid');
      const savedAt = new Date(now()).toISOString();
      // A fetch time in the future would keep the facts too long, so it is replaced by the present
      // time, as is an unreadable one.
      const values = fetchedValues(
        video,
        isTime(fetchedAt) && Date.parse(fetchedAt) <= now() ? fetchedAt : savedAt,
      );
      return list.change<ItemAnswer>((rows) => {
        // Saving a known video again renews only its facts. The note, `savedAt` and `seq` stay, so
        // it keeps its place in the list, and the limit applies only to new videos.
        const at = rows.findIndex((row) => row.id === id);
        if (at < 0 && rows.length >= SAVED_MAX) return { answer: failed('full') };
        const row =
          at < 0 ? { id, ...values, savedAt, note: '', seq: nextSeq(rows) } : { ...rows[at]!, ...values };
        return {
          answer: { ok: true, item: viewOf(row) },
          rows: at < 0 ? [...rows, row] : rows.with(at, row),
        };
      });
    },

    remove: async (id: unknown) => ({ ok: isVideoId(id) && (await list.remove(id)) }),

    async note(id: unknown, text: unknown): Promise<ItemAnswer> {
      // An invalid id never reaches the list, and gives the same answer as one that isn't found.
      const row = isVideoId(id) && (await list.patch(id, { note: clip(text, SAVED_NOTE_MAX) }));
      return row ? { ok: true, item: viewOf(row) } : { ok: false };
    },

    idle: list.idle,
  };
}
