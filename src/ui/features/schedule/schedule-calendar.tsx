import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react';
import { type DragEvent, useEffect, useMemo, useRef, useState } from 'react';
import {
  addDays,
  clockText,
  dateOfKey,
  dayText,
  goodWeekdays,
  isChangeable,
  jobsByDay,
  jobTime,
  monthGrid,
  WEEKDAY_NAMES,
  weekStrip,
} from '#channel/publish/rules/calendar-days.ts';
import { jobTone } from '#channel/publish/rules/job-reasons.ts';
import { localDay } from '#shared/local-time.ts';
import { asRecord } from '#shared/record.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialJob } from '#shared/social.ts';
import { useEarlierFilms } from '#ui/features/posts/earlier-posts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { Offline, SignedInScreen } from '#ui/features/posts/post-parts.tsx';
import { posts, refreshPosts, usePosts } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { go, type Place } from '#ui/places/place.ts';
import { calendarWork, dropOnDay } from './job-actions.ts';
import { type DragProps, JobRow } from './job-row.tsx';
import { CALENDAR_COPY } from './ko-schedule.ts';
import styles from './schedule.module.css';

type View = keyof typeof CALENDAR_COPY.views;

const VIEW_KEY = 'calendar-view';
const VIEWS = Object.entries(CALENDAR_COPY.views).map(([value, label]) => ({ value: value as View, label }));
const MONTH_CHIPS = 2;
const SAID_MS = 4000;

const readCalendarView = (): View => (asRecord(readKept(VIEW_KEY))?.view === 'week' ? 'week' : 'month');

/** Opens with the month of the post that the place names, or with today's. */
export function ScheduleCalendar({ place }: { place: Place }) {
  const [view, setView] = useState(readCalendarView);
  const [turnedTo, setShown] = useState<Date | null>(null);
  const named = useStore(posts, ({ jobs }) => jobs.find(({ id }) => id === place.id));
  const shown = turnedTo ?? (named ? new Date(jobTime(named)) : new Date());
  const [selected, setSelected] = useState<string | null>(null);
  const show = (date: Date) => {
    setShown(date);
    setSelected(null);
  };
  const step = (by: number) =>
    show(view === 'week' ? addDays(shown, 7 * by) : new Date(shown.getFullYear(), shown.getMonth() + by, 1));
  const select = (key: string | null) => {
    setSelected(key);
    if (key) setShown(dateOfKey(key));
  };
  const changeView = (next: View) => {
    setView(next);
    writeKept(VIEW_KEY, { view: next });
  };
  const tools = (
    <div className={styles.steps}>
      <IconButton icon={<ChevronLeft size={16} />} label={CALENDAR_COPY.before} onClick={() => step(-1)} />
      <h3 className="figures">{CALENDAR_COPY.month(shown)}</h3>
      <IconButton icon={<ChevronRight size={16} />} label={CALENDAR_COPY.after} onClick={() => step(1)} />
      <Button onClick={() => show(new Date())}>{CALENDAR_COPY.today}</Button>
      <Segmented label={CALENDAR_COPY.view} value={view} choices={VIEWS} onChange={changeView} />
    </div>
  );
  return (
    <SignedInScreen title={CALENDAR_COPY.title} tools={tools}>
      <Calendar view={view} shown={shown} selected={selected} onSelect={select} />
    </SignedInScreen>
  );
}

interface CalendarProps {
  view: View;
  shown: Date;
  selected: string | null;
  onSelect(key: string | null): void;
}

function Calendar({ view, shown, selected, onSelect }: CalendarProps) {
  const { loaded, jobs, isOffline, ledger, broken } = usePosts();
  const { working, outcome } = useStore(calendarWork, (state) => state);
  const earlierOf = useEarlierFilms();
  const now = useNow(10_000);
  const dragged = useRef<SocialJob | null>(null);
  const [over, setOver] = useState<string | null>(null);
  const byDay = useMemo(
    () =>
      jobsByDay(jobs.filter(({ status, platform }) => status !== 'canceled' && isSocialPlatform(platform))),
    [jobs],
  );
  useEffect(() => {
    // An error message stays until the user closes it.
    if (!outcome || outcome.failed) return;
    const timer = setTimeout(() => calendarWork.set({ outcome: null }), SAID_MS);
    return () => clearTimeout(timer);
  }, [outcome]);

  if (!loaded) return <PanelState kind="loading" title={CALENDAR_COPY.loading} />;
  if (isOffline && jobs.length === 0) return <Offline onRetry={refreshPosts} />;

  const days = view === 'month' ? monthGrid(shown) : weekStrip(shown);
  /** The grid of a month begins and ends with days of others. */
  const isOutside = (date: Date) => view === 'month' && date.getMonth() !== shown.getMonth();
  const listedDays = selected ? [selected] : days.filter((date) => !isOutside(date)).map(localDay);
  const listed = listedDays.flatMap((key) => byDay.get(key) ?? []);
  const good = goodWeekdays(jobs);
  const dragOf = (job: SocialJob): DragProps => ({
    draggable: isChangeable(job, now),
    onDragStart({ dataTransfer }) {
      dragged.current = job;
      dataTransfer.effectAllowed = 'move';
    },
    onDragEnd() {
      dragged.current = null;
      setOver(null);
    },
  });
  const dropOf = (key: string) => ({
    onDragOver(event: DragEvent) {
      if (!dragged.current) return;
      event.preventDefault();
      setOver(key);
    },
    onDrop() {
      if (dragged.current) void dropOnDay(dragged.current, key);
      dragged.current = null;
      setOver(null);
    },
  });
  /** When a job is moved by its buttons, the list scrolls to it, so that the user can press again. */
  const move = async (job: SocialJob, key: string) => {
    if ((await dropOnDay(job, key)) && !listedDays.includes(key)) onSelect(key);
  };
  const warning = isOffline ? CALENDAR_COPY.stale : broken && POSTS.ledgerBroken;

  return (
    <div className={styles.layout}>
      <div className={styles.grid} data-view={view}>
        {view === 'month' && WEEKDAY_NAMES.map((name) => <small key={name}>{name}</small>)}
        {days.map((date) => {
          const key = localDay(date);
          const own = byDay.get(key) ?? [];
          const chips = view === 'month' ? own.slice(0, MONTH_CHIPS) : own;
          const isGood = good.includes(date.getDay());
          return (
            <button
              key={key}
              type="button"
              className={styles.day}
              title={isGood ? CALENDAR_COPY.goodDay : undefined}
              aria-label={`${dayText(date)} ${CALENDAR_COPY.count(own.length)}`}
              aria-pressed={key === selected}
              aria-current={key === localDay(new Date(now)) ? 'date' : undefined}
              data-day={key}
              data-good={isGood || undefined}
              data-over={key === over || undefined}
              data-outside={isOutside(date) || undefined}
              onClick={() => onSelect(key === selected ? null : key)}
              {...dropOf(key)}
            >
              <span className={styles.date}>
                {view === 'week' && WEEKDAY_NAMES[date.getDay()]} <b className="figures">{date.getDate()}</b>
                {view === 'week' && own.length > 0 && <small>{CALENDAR_COPY.count(own.length)}</small>}
              </span>
              {chips.map((job) => (
                <span
                  key={job.id}
                  className={styles.chip}
                  data-chip={job.id}
                  data-tone={jobTone({ job }, now)}
                  title={job.title}
                  {...dragOf(job)}
                >
                  <span className="figures">{`${clockText(jobTime(job))} ${PLATFORM_NAMES[job.platform]}`}</span>
                  {view === 'week' && <b>{job.title}</b>}
                </span>
              ))}
              {own.length > chips.length && <small>{CALENDAR_COPY.more(own.length - chips.length)}</small>}
            </button>
          );
        })}
      </div>
      <section className={styles.side}>
        <h3>{selected ? dayText(dateOfKey(selected)) : CALENDAR_COPY.inView[view]}</h3>
        <OutcomeLine outcome={warning ? { text: warning, failed: true } : null} />
        {listed.length === 0 && (
          <PanelState
            kind="empty"
            icon={<CalendarDays size={22} />}
            title={CALENDAR_COPY.empty}
            text={CALENDAR_COPY.emptyNext}
            action={{ label: CALENDAR_COPY.pick, onClick: () => go({ screen: 'exports' }) }}
          />
        )}
        <ul>
          {listed.map((job) => (
            <JobRow
              key={job.id}
              job={job}
              isEarlier={earlierOf(job) !== null}
              ledger={ledger}
              now={now}
              drag={dragOf(job)}
              onMove={(key) => move(job, key)}
            />
          ))}
        </ul>
      </section>
      {working?.isSending && <Toast text={CALENDAR_COPY.sending} />}
      {outcome && (
        <Toast
          text={outcome.text}
          tone={outcome.failed ? 'fail' : undefined}
          onClose={() => calendarWork.set({ outcome: null })}
        />
      )}
    </div>
  );
}
