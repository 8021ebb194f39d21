// The account and the day for which the two daily limits count.
import { createHash } from 'node:crypto';
import { isTimeText } from '../watch/watch-rules.ts';

const matching =
  (form: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && form.test(value);

export const isAccountTag = matching(/^[0-9a-f]{8}$/);
export const isDay = matching(/^\d{4}-\d{2}-\d{2}$/);
export const isTicket = matching(/^[0-9a-f-]{36}$/);
export const isDraftProjectId = matching(/^[\w-]{1,80}$/);
export const isJobId = matching(/^[\w:.-]{1,120}$/);

/** A short hash of the account's id, so that the id itself isn't stored. */
export const accountTag = (userId: string | null | undefined): string | null =>
  userId ? createHash('sha256').update(userId).digest('hex').slice(0, 8) : null;

export const isoTime = (ms: number) => new Date(ms).toISOString();

/** A valid time, or the year 1970 when it can't be read. */
export const timeOrEpoch = (value: unknown) => (isTimeText(value) ? value : isoTime(0));
