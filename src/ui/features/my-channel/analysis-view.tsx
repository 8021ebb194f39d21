import type { ReactNode } from 'react';
import {
  type ChannelInsights,
  SECTION_NAMES,
  type SectionName,
  type Sections,
} from '#channel/plans/insight-records.ts';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { countText, percentText } from '#ui/kit/words/count-text.ts';
import styles from './analysis.module.css';
import { CHANNEL } from './ko-my-channel.ts';

/** The server's list items have no ids but a fixed order, so their index serves as key. */
export const listItems = <Item,>(items: readonly Item[], draw: (item: Item, index: number) => ReactNode) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: see above
  items.map((item, index) => <li key={index}>{draw(item, index)}</li>);

const shareOf = (value: number, whole: number) => `${whole > 0 ? (value / whole) * 100 : 0}%`;

function Bars({ rows, whole }: { rows: { label: string; value: number; text: string }[]; whole?: number }) {
  if (rows.length === 0) return <p>{CHANNEL.tooLittle}</p>;
  const best = Math.max(...rows.map(({ value }) => value));
  return (
    <ul className={styles.bars}>
      {listItems(rows, ({ label, value, text }) => (
        <>
          <span title={label}>{label}</span>
          <b>{text}</b>
          <i data-best={value === best || undefined} style={{ width: shareOf(value, whole ?? best) }} />
        </>
      ))}
    </ul>
  );
}

const averageBar = (label: string, { count, averageViews }: { count: number; averageViews: number }) => ({
  label: CHANNEL.counted(label, count),
  value: averageViews,
  text: CHANNEL.averageOf(countText(averageViews)),
});

const chips = (texts: string[]) =>
  texts.length > 0 && (
    <ul className={styles.chips}>
      {listItems(texts, (text) => (
        <Chip>{text}</Chip>
      ))}
    </ul>
  );

type Told = { [Name in SectionName]: NonNullable<Sections[Name]> };

const SECTION_VIEWS: { [Name in SectionName]: (value: Told[Name]) => ReactNode } = {
  patterns: (kinds) => <Bars rows={kinds.map((kind) => averageBar(kind.label, kind))} />,
  rhythm({ perWeek, weekdays, bestHour }) {
    const best = Math.max(...weekdays);
    return (
      <>
        <ul className={styles.week}>
          {listItems(weekdays, (count, day) => (
            <>
              <span>
                <i data-best={count === best || undefined} style={{ height: shareOf(count, best) }} />
              </span>
              {CHANNEL.weekdays[day]} {count}
            </>
          ))}
        </ul>
        <p>
          {CHANNEL.perWeek(perWeek)} {bestHour !== null && CHANNEL.bestHour(bestHour)}
        </p>
      </>
    );
  },
  split: ({ shorts, long }) => (
    <Bars rows={[averageBar(CHANNEL.shorts, shorts), averageBar(CHANNEL.long, long)]} />
  ),
  comments: ({ summary, tones, wishes }) => (
    <>
      <Bars
        whole={1}
        rows={tones.map(({ label, share }) => ({ label, value: share, text: percentText(share) }))}
      />
      <p>{summary}</p>
      {chips(wishes)}
    </>
  ),
  identity: ({ line, audience, strengths }) => (
    <>
      <strong className={styles.motto}>{line}</strong>
      {audience && <p>{CHANNEL.audience(audience)}</p>}
      {chips(strengths)}
    </>
  ),
  roadmap: (weeks) => (
    <ol className={styles.weeks}>
      {listItems(weeks, ({ goal, steps }, index) => (
        <>
          <b>{CHANNEL.week(index + 1)}</b>
          <strong>{goal}</strong>
          <ul>{listItems(steps, (step) => step)}</ul>
        </>
      ))}
    </ol>
  ),
};

const sectionView = <Name extends SectionName>(name: Name, value: Told[Name]) => SECTION_VIEWS[name](value);

function Card({ name, title, children }: { name: string; title: string; children: ReactNode }) {
  return (
    <section className={styles.card} data-section={name}>
      <h3>{title}</h3>
      {children}
    </section>
  );
}

interface AnalysisProps {
  insights: ChannelInsights;
  /** Shown beside the channel's name. */
  aside?: ReactNode;
  isExample?: true;
}

export function AnalysisView({
  insights: { channel, recent, top, topics, sections },
  aside,
  isExample,
}: AnalysisProps) {
  const figures = [
    [CHANNEL.subscribers, channel.subscribers === null ? CHANNEL.hidden : countText(channel.subscribers)],
    [CHANNEL.videos, countText(channel.videoCount)],
    [CHANNEL.allViews, countText(channel.viewCount)],
    [CHANNEL.average(recent.count), countText(recent.averageViews)],
    [CHANNEL.median, countText(recent.medianViews)],
    [CHANNEL.shortsShare, percentText(recent.shortsShare)],
  ];
  const topBars = top.map(({ title, views }) => ({
    label: title,
    value: views ?? 0,
    text: views === null ? CHANNEL.hidden : countText(views),
  }));
  return (
    <div className={styles.analysis} data-example={isExample}>
      <header>
        <h2>{channel.title}</h2>
        {aside}
      </header>
      <dl className={styles.figures}>
        {figures.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {top.length > 0 && (
        <Card name="top" title={CHANNEL.top}>
          <Bars rows={topBars} />
        </Card>
      )}
      {SECTION_NAMES.map((name) => {
        const value = sections[name];
        return (
          value && (
            <Card key={name} name={name} title={CHANNEL.sections[name]}>
              {sectionView(name, value)}
            </Card>
          )
        );
      })}
      {topics.length > 0 && (
        <Card name="topics" title={CHANNEL.topics}>
          <ul className={styles.weeks}>
            {listItems(topics, ({ title, reason }) => (
              <>
                <strong>{title}</strong>
                {reason}
              </>
            ))}
          </ul>
        </Card>
      )}
    </div>
  );
}
