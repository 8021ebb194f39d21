import { type ReactNode, useState } from 'react';
import { type ChannelRow, channelRates, type VideoRow, videoRates } from '#channel/discover/found-records.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { countText, percentText } from '#ui/kit/words/count-text.ts';
import { go } from '#ui/places/place.ts';
import styles from './discover.module.css';
import { discover, type Found, setFinder } from './discover-store.ts';
import { DISCOVER, METRIC_NAMES } from './ko-discover.ts';
import type { Saved } from './use-saved.ts';
import { SaveButton, videoFacts } from './video-cards.tsx';

const STRIP_MAX = 3;

type Metric = keyof typeof METRIC_NAMES;
type Sort = { column: Metric; dir: 'ascending' | 'descending' } | null;

function monthText(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '–' : `${date.getFullYear()}. ${date.getMonth() + 1}.`;
}

const FORMATS: Record<Metric, (value: number, row: { publishedAt: string }) => string> = {
  perDay: countText,
  subRatio: DISCOVER.times,
  likeRate: percentText,
  commentRate: percentText,
  avgViews: countText,
  viewsPerSub: countText,
  ageDays: (_days, { publishedAt }) => monthText(publishedAt),
};

/** Each press on a column switches from highest first to lowest first to the server's order. */
function nextSort(sort: Sort, column: Metric): Sort {
  if (sort?.column !== column) return { column, dir: 'descending' };
  return sort.dir === 'descending' ? { column, dir: 'ascending' } : null;
}

interface TableProps<Row> {
  head: string;
  rows: Row[];
  ratesOf(row: Row, nowMs: number): Partial<Record<Metric, number | null>>;
  name(row: Row): ReactNode;
  tool(row: Row): ReactNode;
}

/** Shows only columns for which some row has a value. Rows without a value always come last. */
function RateTable<Row extends { id: string; publishedAt: string }>(props: TableProps<Row>) {
  const [sort, setSort] = useState<Sort>(null);
  const lines = props.rows.map((row) => ({ row, rates: props.ratesOf(row, Date.now()) }));
  const columns = (Object.keys(METRIC_NAMES) as Metric[]).filter((column) =>
    lines.some(({ rates }) => typeof rates[column] === 'number'),
  );
  if (sort) {
    const sign = sort.dir === 'ascending' ? 1 : -1;
    const rank = ({ rates }: (typeof lines)[number]) =>
      sign * (rates[sort.column] ?? sign * Number.MAX_VALUE);
    lines.sort((a, b) => rank(a) - rank(b));
  }
  return (
    <table className={styles.table}>
      <thead>
        <tr>
          <th>{props.head}</th>
          {columns.map((column) => {
            const dir = sort?.column === column ? sort.dir : 'none';
            return (
              <th key={column} aria-sort={dir}>
                <button type="button" data-disc-sort={column} onClick={() => setSort(nextSort(sort, column))}>
                  {METRIC_NAMES[column]} {{ descending: '↓', ascending: '↑', none: '' }[dir]}
                </button>
              </th>
            );
          })}
          <td />
        </tr>
      </thead>
      <tbody>
        {lines.map(({ row, rates }) => (
          <tr key={row.id}>
            <th scope="row">{props.name(row)}</th>
            {columns.map((column) => {
              const value = rates[column] ?? null;
              return <td key={column}>{value === null ? '–' : FORMATS[column](value, row)}</td>;
            })}
            <td>{props.tool(row)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

export function VideoTable({ found, saved }: { found: Found<VideoRow>; saved: Saved }) {
  return (
    <RateTable
      head={DISCOVER.video}
      rows={found.rows}
      ratesOf={videoRates}
      name={(video) => (
        <>
          <button
            type="button"
            title={DISCOVER.openHint}
            data-disc-row-open
            onClick={() => saved.open(video.id)}
          >
            {video.title}
          </button>
          <span>{videoFacts(video)}</span>
        </>
      )}
      tool={(video) => (
        <SaveButton video={video} saved={saved} onToggle={() => saved.toggleSaved(video, found.fetchedAt)} />
      )}
    />
  );
}

const subscribersOf = ({ subscribers }: ChannelRow) =>
  subscribers === null ? DISCOVER.hiddenSubscribers : DISCOVER.subscribers(countText(subscribers));

const analyseButton = ({ id, title }: ChannelRow) => (
  <Button
    aria-label={DISCOVER.analyseLabel(title)}
    data-disc-channel
    onClick={() => go({ screen: 'channel', id })}
  >
    {DISCOVER.analyse}
  </Button>
);

export function ChannelTable({ found }: { found: Found<ChannelRow> }) {
  return (
    <RateTable
      head={DISCOVER.channel}
      rows={found.rows}
      ratesOf={channelRates}
      name={(channel) => (
        <>
          {channel.title}
          <span>
            {subscribersOf(channel)} · {DISCOVER.views(countText(channel.viewCount))}
          </span>
        </>
      )}
      tool={analyseButton}
    />
  );
}

export function TopChannels() {
  const rows = useStore(discover, ({ topChannels }) => topChannels?.rows);
  if (!rows?.length) return null;
  return (
    <section className={styles.strip} aria-label={DISCOVER.topChannels}>
      <h3>{DISCOVER.topChannels}</h3>
      <Button kind="quiet" data-disc-chan-more onClick={() => setFinder('channels')}>
        {DISCOVER.moreChannels}
      </Button>
      <ul>
        {rows.slice(0, STRIP_MAX).map((channel) => (
          <li key={channel.id}>
            <strong>{channel.title}</strong>
            <span>{subscribersOf(channel)}</span>
            {analyseButton(channel)}
          </li>
        ))}
      </ul>
    </section>
  );
}
