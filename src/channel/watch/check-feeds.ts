/** Compares the feed of each channel with its state at the last check. */
import { type ChannelFeed, type FeedItem, newestFirst } from './feed-reader.ts';
import { type FeedSource, fetchFeed } from './fetch-feed.ts';
import type { NewVideoRow, WatchScreen } from './requests.ts';
import { ALERTS_MAX, firstOfEach } from './watch-rules.ts';
import { mayBePending, type WatchedChannel, type WatchState, type WatchStore } from './watch-store.ts';

interface FeedsOfStore extends FeedSource {
  store: Pick<WatchStore, 'read' | 'update'>;
}

interface FeedCheck extends FeedsOfStore {
  nowMs: number;
  /** The id of the only channel to check. Without it all channels are checked. */
  only?: string;
  screen: WatchScreen | null;
}

async function readFeeds(channels: readonly WatchedChannel[], source: FeedSource) {
  const feeds = new Map<string, ChannelFeed>();
  for (const { id } of channels) {
    const feed = await fetchFeed(id, source);
    if (feed) feeds.set(id, feed);
  }
  return feeds;
}

/**
 * The videos since the last check. The first check of a channel returns none, because the user would get all of its old
 * videos.
 */
function newItems({ lastSeenId, lastSeenAt }: WatchedChannel, items: FeedItem[]): FeedItem[] {
  if (lastSeenId === null) return [];
  const at = items.findIndex(({ videoId }) => videoId === lastSeenId);
  if (at >= 0) return items.slice(0, at);
  if (lastSeenAt) return items.filter(({ publishedAt }) => Date.parse(publishedAt) > Date.parse(lastSeenAt));
  return lastSeenId === '' ? items : [];
}

/**
 * Remembers the newest video. It never goes back to an older one, which would happen when the newest video is deleted.
 */
function moveBaseline(channel: WatchedChannel, newest: FeedItem | undefined): void {
  const isLater = newest && !(Date.parse(newest.publishedAt) < Date.parse(channel.lastSeenAt));
  if (channel.lastSeenId !== null && !isLater) return;
  channel.lastSeenId = newest?.videoId ?? '';
  channel.lastSeenAt = newest?.publishedAt ?? '';
}

const rowOf = ({ id, title, autoDraft }: WatchedChannel, item: FeedItem): NewVideoRow => ({
  channelId: id,
  channelTitle: title,
  ...item,
  ...(autoDraft && { autoDraft }),
});

const unheardOf = (state: WatchState, rows: readonly NewVideoRow[]) =>
  newestFirst(
    firstOfEach(
      rows.filter((row) => mayBePending(state, row)),
      ({ videoId }) => videoId,
    ),
  );

/** Adds new videos to the home screen. Those that will become drafts are left out. */
function announce(state: WatchState, rows: readonly NewVideoRow[]): NewVideoRow[] {
  const alerts = unheardOf(state, rows).slice(0, ALERTS_MAX);
  state.pending.unshift(...alerts.filter(({ autoDraft }) => !autoDraft));
  return alerts;
}

/**
 * Checks the feeds. Returns the new videos to announce, newest first, and how many feeds were read. Rejects when the
 * store can't be used.
 */
export async function checkFeeds(check: FeedCheck): Promise<{ alerts: NewVideoRow[]; checked: number }> {
  const { store, nowMs, only, screen } = check;
  const targets = (await store.read()).channels.filter(({ id }) => (only ?? id) === id);
  const feeds = await readFeeds(targets, check);

  // The list is read again here, because channels may have been added or removed in the meantime.
  const found = await store.update((state) => {
    const rows = state.channels.flatMap((channel) => {
      const feed = feeds.get(channel.id);
      if (!feed) return [];
      channel.title ||= feed.title;
      const items = newItems(channel, feed.items);
      moveBaseline(channel, feed.items[0]);
      return items.map((item) => rowOf(channel, item));
    });
    if (only === undefined) state.checkedAt = nowMs;
    return screen ? unheardOf(state, rows) : announce(state, rows);
  });
  if (!screen || found.length === 0) return { alerts: found, checked: feeds.size };

  const passed = await screen.sort(found).catch(() => []);
  return { alerts: await store.update((state) => announce(state, passed)), checked: feeds.size };
}

export type NewestAnswer = { ok: true; item: NewVideoRow } | { ok: false; reason: 'none' | 'feed' };

/** The newest video of all channels with automatic drafts. This doesn't change what counts as seen. */
export async function newestOnAuto(source: FeedsOfStore): Promise<NewestAnswer> {
  const targets = (await source.store.read()).channels.filter(({ autoDraft }) => autoDraft);
  if (targets.length === 0) return { ok: false, reason: 'none' };
  const feeds = await readFeeds(targets, source);
  const [item] = newestFirst(
    targets.flatMap((channel) => {
      const feed = feeds.get(channel.id);
      return feed?.items[0] ? rowOf({ ...channel, title: channel.title || feed.title }, feed.items[0]) : [];
    }),
  );
  return item ? { ok: true, item } : { ok: false, reason: 'feed' };
}
