/** Calculates with days of the local calendar. Adding 24 hours would be wrong on days when the clocks change. */
import { localDay } from '#shared/local-time.ts';
import { SCHEDULE_LEAD_MS, type SocialJob } from '#shared/social.ts';

export const WEEKDAY_NAMES = ['일', '월', '화', '수', '목', '금', '토'] as const;
/** The number of days with posts from which on a weekday counts as a habit. */
const HABIT_POSTS = 3;

const two = (value: number) => String(value).padStart(2, '0');

export const dateOfKey = (key: string) => new Date(`${key}T00:00`);

export function addDays(date: Date, days: number): Date {
  const later = new Date(date);
  later.setDate(date.getDate() + days);
  return later;
}

/** The time of day, such as "09:05"; empty for an invalid time. */
export function clockText(time: string | null | undefined): string {
  const date = new Date(time ?? '');
  return Number.isNaN(date.getTime()) ? '' : `${two(date.getHours())}:${two(date.getMinutes())}`;
}

/** A date in the form of a date and time field. */
export const fieldTime = (date: Date) => `${localDay(date)}T${clockText(date.toISOString())}`;

/** Names the year, too, unless it is this one: a post that is a year away would look like one of today. */
export function dayText(date: Date): string {
  const [year, day] = [date.getFullYear(), `${date.getMonth() + 1}월 ${date.getDate()}일`];
  return year === new Date().getFullYear() ? day : `${year}년 ${day}`;
}
export const scheduleText = (time: string) => `${dayText(new Date(time))} ${clockText(time)}`;

export const isAhead = (time: string | null | undefined, now: number, by = 0) =>
  Date.parse(time ?? '') > now + by;

/** The time at which the calendar shows a job. */
export const jobTime = (job: SocialJob) => job.scheduledAt || job.createdAt || job.updatedAt || '';

/** Whether a job can still be changed. The server allows that only while the job waits for its time. */
export const isChangeable = (job: SocialJob, now: number) =>
  job.status === 'queued' && isAhead(job.scheduledAt, now, SCHEDULE_LEAD_MS);

/** Lets the earliest come first. */
export const byJobTime = (one: SocialJob, other: SocialJob) =>
  Date.parse(jobTime(one)) - Date.parse(jobTime(other)) || 0;

/** The jobs of each day, in the given order. */
export function jobsByDay(jobs: readonly SocialJob[]): Map<string, SocialJob[]> {
  const days = new Map<string, SocialJob[]>();
  for (const job of jobs.filter((each) => clockText(jobTime(each)))) {
    const key = localDay(new Date(jobTime(job)));
    days.set(key, [...(days.get(key) ?? []), job]);
  }
  return days;
}

/** The days of one or more weeks, beginning with the Sunday before a date. */
export const weekStrip = (date: Date, weeks = 1) =>
  Array.from({ length: 7 * weeks }, (_, place) => addDays(date, place - date.getDay()));

export function monthGrid(date: Date): Date[] {
  const first = new Date(date.getFullYear(), date.getMonth(), 1);
  const days = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
  return weekStrip(first, Math.ceil((first.getDay() + days) / 7));
}

/** The same time of day on another day. */
export function movedTime(job: SocialJob, key: string, now: number) {
  const from = new Date(jobTime(job));
  if (localDay(from) === key) return { refusal: 'same-day' } as const;
  if (!isChangeable(job, now)) return { refusal: 'fixed' } as const;
  const to = dateOfKey(key);
  to.setHours(from.getHours(), from.getMinutes(), from.getSeconds());
  const isInTime = to.getTime() > now + SCHEDULE_LEAD_MS;
  return isInTime ? { scheduledAt: to.toISOString() } : ({ refusal: 'past' } as const);
}

/** The one or two weekdays on which the user posts most. */
export function goodWeekdays(jobs: readonly SocialJob[]): number[] {
  const posted = jobs.filter(({ status }) => status === 'done').map((job) => new Date(jobTime(job)));
  const daysOn = (weekday: number) =>
    new Set(posted.filter((day) => day.getDay() === weekday).map(localDay)).size;
  const habits = [...WEEKDAY_NAMES.keys()].filter((weekday) => daysOn(weekday) >= HABIT_POSTS);
  return habits.sort((one, other) => daysOn(other) - daysOn(one)).slice(0, 2);
}
