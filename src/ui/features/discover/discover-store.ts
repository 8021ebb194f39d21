// The current search and its results. The store outlives the screen, so that returning needs no new search.
import { searchText } from '#channel/discover/discover-request.ts';
import { type ChannelRow, isChannelRow, isVideoRow, type VideoRow } from '#channel/discover/found-records.ts';
import type { DiscoverAnswer } from '#channel/discover/requests.ts';
import { countOf, firstOfEachId, isTime } from '#channel/fetched-fields.ts';
import { failed } from '#shared/answer.ts';
import { listOf } from '#shared/record.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** A video search also looks for channels while more than this many channel searches are left for the day. */
const KEPT_CHANNEL_SEARCHES = 3;
const POPULAR_KEEP_MS = 10 * 60_000;

export interface Found<Row> {
  status: 'ok';
  rows: Row[];
  fetchedAt: string;
  /** Whether the server has applied the filter for reusable videos. Set only when the user asked for them. */
  cc?: boolean;
  leftToday: number | null;
}

export type Result<Row> = Found<Row> | { status: 'loading' } | { status: 'fail'; reason?: string };

const LOADING = { status: 'loading' } as const;
const FIRST_FILTERS = {
  region: 'KR',
  category: '0',
  order: 'relevance',
  period: 'all',
  lang: 'any',
  reusable: false,
  long: false,
};

type Filters = typeof FIRST_FILTERS;

export const discover = createStore({
  tab: 'popular' as 'popular' | 'search' | 'saved',
  finder: 'videos' as 'videos' | 'channels',
  layout: 'cards' as 'cards' | 'table',
  q: '',
  isQueryWrong: false,
  /** The last query sent. */
  asked: null as string | null,
  filters: FIRST_FILTERS,
  popular: null as Result<VideoRow> | null,
  videos: null as Result<VideoRow> | null,
  channels: null as Result<ChannelRow> | null,
  /** The channels of the videos found. */
  topChannels: null as Found<ChannelRow> | null,
  knowsLong: false,
  findsChannels: false,
});

let searches = 0;
let popularAsked = { number: 0, key: '', at: 0 };
let lastChannels: { key: string; found: Found<ChannelRow> } | null = null;

async function resultOf<Row extends { id: string }>(
  asking: Promise<DiscoverAnswer>,
  isRow: (value: unknown) => value is Row,
): Promise<Result<Row>> {
  const answer = await asking.catch(() => failed('unavailable'));
  if (!answer.ok) return { status: 'fail', reason: answer.reason };
  // Even an outdated response shows which filters the server supports.
  if (answer.long !== undefined) discover.set({ knowsLong: answer.long });
  if (answer.channels) discover.set({ findsChannels: true });
  const { items, fetchedAt, leftToday } = answer.result;
  const rows = firstOfEachId(listOf(items).filter(isRow));
  if (rows.length === 0 && listOf(items).length > 0) return { status: 'fail', reason: 'failed' };
  const time = isTime(fetchedAt) ? fetchedAt : new Date().toISOString();
  return { status: 'ok', rows, fetchedAt: time, cc: answer.reuse, leftToday: countOf(leftToday) };
}

function filterFields() {
  const { reusable, long, ...chosen } = discover.get().filters;
  return { ...chosen, license: reusable ? 'cc' : undefined, length: long ? 'long' : undefined };
}

export async function loadPopular(): Promise<void> {
  const fields = filterFields();
  const key = JSON.stringify(fields);
  const isFresh = key === popularAsked.key && Date.now() - popularAsked.at < POPULAR_KEEP_MS;
  if (isFresh && discover.get().popular?.status !== 'fail') return;
  const number = popularAsked.number + 1;
  popularAsked = { number, key, at: Date.now() };
  discover.set({ popular: LOADING });
  const popular = await resultOf(qxDesktop!.shorts.discover.popular(fields), isVideoRow);
  if (number === popularAsked.number) discover.set({ popular });
}

const channelKey = (q: string) => `${discover.get().filters.region} ${q}`;
const keptChannels = (q: string) => (lastChannels?.key === channelKey(q) ? lastChannels.found : null);

async function findChannels(q: string): Promise<Result<ChannelRow>> {
  const key = channelKey(q);
  const { region } = discover.get().filters;
  const found =
    keptChannels(q) ?? (await resultOf(qxDesktop!.shorts.discover.channels({ q, region }), isChannelRow));
  if (found.status === 'ok') lastChannels = { key, found };
  return found;
}

/** Sends a query with the current filters. Responses to earlier queries are ignored. */
export async function search(typed: string): Promise<void> {
  const q = searchText(typed);
  discover.set({ isQueryWrong: !q });
  if (!q) return;
  const number = ++searches;
  const { finder, findsChannels } = discover.get();
  if (finder === 'channels') {
    discover.set({ asked: q, videos: null, channels: LOADING });
    const channels = await findChannels(q);
    if (number === searches) discover.set({ channels });
    return;
  }
  discover.set({ asked: q, videos: LOADING, topChannels: keptChannels(q) });
  if (findsChannels && (lastChannels?.found.leftToday ?? Number.POSITIVE_INFINITY) > KEPT_CHANNEL_SEARCHES) {
    void findChannels(q).then((found) => {
      if (number === searches && found.status === 'ok') discover.set({ topChannels: found });
    });
  }
  const videos = await resultOf(qxDesktop!.shorts.discover.search({ q, ...filterFields() }), isVideoRow);
  if (number === searches) discover.set({ videos });
}

/** Repeats the open tab's request. */
export function askAgain(): void {
  const { tab, asked } = discover.get();
  if (tab === 'popular') void loadPopular();
  else if (asked) void search(asked);
}

export function setFilters(change: Partial<Filters>): void {
  discover.set({ filters: { ...discover.get().filters, ...change } });
  // The other tab's results were found with other filters, so they are cleared.
  if (discover.get().tab === 'popular') {
    searches += 1;
    discover.set({ asked: null, videos: null, channels: null, topChannels: null });
  }
  askAgain();
}

export function setFinder(finder: 'videos' | 'channels'): void {
  discover.set({ finder });
  askAgain();
}
