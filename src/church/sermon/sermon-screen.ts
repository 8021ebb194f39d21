/**
 * Examines every new video before it is announced. Churches schedule Sunday's stream days in advance, so it is in the
 * feed long before it can be watched. Such videos wait here, and videos too short for a sermon are dropped.
 */
import { join } from 'node:path';
import { isVideoId } from '#channel/fetched-fields.ts';
import type { NewVideoRow, WatchScreen } from '#channel/watch/requests.ts';
import { firstOfEach, isChannelId } from '#channel/watch/watch-rules.ts';
import { createJsonStore } from '#kit/json-store.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { getCompactProcessMessage } from '#projects/downloads/download-failure.ts';
import { youtubeFailCode, youtubeLiveCode } from '#shared/fail-codes.ts';
import { between, integer } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';

const NOTIFY_TITLE = '이번 주 설교가 올라왔어요';
const HELD_FILE = 'church-sermon-held.json';
const MIN_SERMON_SECONDS = 600;
const HELD_MAX_MS = 10 * 24 * 60 * 60_000;
const HELD_MAX = 10;
/** Enough for the content of five feeds and all waiting videos. */
const HELD_RAW_MAX = 85;
const PROBE_MAX_PER_RUN = 5;
/** Equals about one day of checks. */
const PROBE_FAIL_MAX = 8;
/** Failures that aren't caused by the video. */
const UNCOUNTED = ['live', 'network', 'tool', 'blocked'];

interface HeldSermon {
  row: NewVideoRow;
  firstAt: number;
  /** Number of failed reads caused by the video itself. */
  fails: number;
}

const cut = (value: unknown, max: number) => (typeof value === 'string' ? value.slice(0, max) : '');
const idOf = ({ row }: HeldSermon) => row.videoId;
const positive = between(Number.MIN_VALUE, Number.MAX_VALUE);

function cleanRow(value: unknown): NewVideoRow[] {
  const { channelId, channelTitle, videoId, title, publishedAt } = asRecord(value) ?? {};
  if (!isChannelId(channelId) || !isVideoId(videoId)) return [];
  return [
    {
      channelId,
      channelTitle: cut(channelTitle, 120),
      videoId,
      title: cut(title, 200),
      publishedAt: cut(publishedAt, 40),
    },
  ];
}

function cleanHeld(list: unknown): HeldSermon[] {
  const entries = listOf(list).flatMap((value) => {
    const entry = asRecord(value) ?? {};
    const firstAt = positive(entry.firstAt);
    const fails = Math.min(integer(0)(entry.fails) ?? 0, PROBE_FAIL_MAX);
    return firstAt ? cleanRow(entry.row).map((row) => ({ row, firstAt, fails })) : [];
  });
  return firstOfEach(entries, idOf).slice(0, HELD_RAW_MAX);
}

function sermonVerdict(meta: Record<string, unknown>): 'ready' | 'drop' | 'hold' {
  const seconds = positive(meta.duration);
  if (youtubeLiveCode(meta) || seconds === null) return 'hold';
  return seconds < MIN_SERMON_SECONDS ? 'drop' : 'ready';
}

const probeMiss = (error: unknown) =>
  UNCOUNTED.includes(youtubeFailCode(getCompactProcessMessage(error))) ? 'hold' : 'miss';

/**
 * Removes new videos that weren't read first, so that many short videos never displace the stream that has been
 * waiting.
 */
function trim(held: HeldSermon[], unread: readonly HeldSermon[] = []): HeldSermon[] {
  const posted = ({ row }: HeldSermon) => Date.parse(row.publishedAt) || 0;
  const going = held
    .toSorted(
      (one, other) =>
        Number(unread.includes(other)) - Number(unread.includes(one)) ||
        one.firstAt - other.firstAt ||
        posted(one) - posted(other),
    )
    .slice(0, Math.max(0, held.length - HELD_MAX));
  return held.filter((entry) => !going.includes(entry));
}

export function createSermonScreen(
  { userDataDir, readMetadata }: Pick<ChurchDeps, 'userDataDir' | 'readMetadata'>,
  now = Date.now,
): WatchScreen {
  const store = createJsonStore<HeldSermon[]>({
    filePath: join(userDataDir, HELD_FILE),
    parse: ({ held }) => cleanHeld(held),
    empty: () => [],
    toJson: (held) => ({ held }),
  });
  const inTurn = createSerialQueue();
  /** Videos that were read in this check. */
  const read = new Set<string>();

  const load = async () => (await store.read()).state;
  const isFresh = ({ firstAt }: HeldSermon) => now() - firstAt < HELD_MAX_MS;
  const save = (state: HeldSermon[]) => store.change(() => ({ answer: undefined, state }));

  /** Reads the videos one after another, until the limit of this check is reached. */
  async function judge(held: HeldSermon[], targets: readonly HeldSermon[]) {
    const ready: NewVideoRow[] = [];
    const gone = new Set<HeldSermon>();
    for (const entry of targets.slice(0, PROBE_MAX_PER_RUN - read.size)) {
      read.add(idOf(entry));
      const link = `https://www.youtube.com/watch?v=${idOf(entry)}`;
      const verdict = await readMetadata(link).then(sermonVerdict, probeMiss);
      if (verdict === 'ready') ready.push(entry.row);
      if (verdict === 'miss') entry.fails += 1;
      if (verdict === 'miss' ? entry.fails >= PROBE_FAIL_MAX : verdict !== 'hold') gone.add(entry);
    }
    return { ready, left: held.filter((entry) => !gone.has(entry)) };
  }

  async function sort(given: NewVideoRow[]): Promise<NewVideoRow[]> {
    read.clear();
    const rows = given.flatMap(cleanRow);
    if (rows.length === 0) return [];
    const waiting = (await load()).filter(isFresh);
    const firstAt = now();
    const held = firstOfEach([...waiting, ...rows.map((row) => ({ row, firstAt, fails: 0 }))], idOf);
    const fresh = held.slice(waiting.length);
    // Saved before anything is read, so that no entry is lost when the application quits meanwhile.
    await save(held.slice(0, HELD_RAW_MAX));
    const { ready, left } = await judge(held, fresh);
    const unread = fresh.filter((entry) => !read.has(idOf(entry)));
    await save(trim(left, unread));
    return ready;
  }

  async function recheck(): Promise<NewVideoRow[]> {
    const stored = await load();
    if (stored.length === 0) return [];
    const held = stored.filter(isFresh);
    const targets = held
      .filter((entry) => !read.has(idOf(entry)))
      .sort((one, other) => one.firstAt - other.firstAt);
    const { ready, left } = await judge(held, targets);
    await save(trim(left));
    return ready;
  }

  return {
    notifyTitle: NOTIFY_TITLE,
    sort: (rows) => inTurn(() => sort(rows)),
    recheck: () => inTurn(() => recheck().finally(() => read.clear())),
  };
}
