/** Checks for the fields of fetched videos and channels. Core and page use the same ones. */
import { isText } from '#shared/record.ts';

export const DAY_MS = 86_400_000;
/** How long figures and titles may be stored. The video site allows no longer. */
export const KEEP_MS = 30 * DAY_MS;
export const VIDEO_TITLE_MAX = 200;
export const CHANNEL_TITLE_MAX = 120;

export const isVideoId = (value: unknown): value is string => isText(value) && /^[\w-]{11}$/.test(value);
export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));
export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;
export const isCountOrNull = (value: unknown): value is number | null => value === null || isCount(value);
export const countOf = (value: unknown) => (isCount(value) ? Math.round(value) : null);
export const isOneOf = <Value>(values: readonly Value[], value: unknown): value is Value =>
  values.includes(value as Value);

/** The text on one line and shortened to `max` characters; empty for other values. */
export const clip = (value: unknown, max = Number.POSITIVE_INFINITY) =>
  isText(value) ? value.replace(/\s+/g, ' ').trim().slice(0, max) : '';

/** The text on one line. Null when it is empty, too long or contains control characters. */
export function cleanLine(value: unknown, max: number): string | null {
  const line = clip(value);
  return line && line.length <= max && !/\p{Cc}/u.test(line) ? line : null;
}

/** Keeps only the first of several rows with the same id. */
export function firstOfEachId<Row extends { id: string }>(rows: readonly Row[]): Row[] {
  const seen = new Set<string>();
  return rows.filter(({ id }) => !seen.has(id) && seen.add(id));
}
