/** The checks of single fields in what is fetched about videos and channels. Core and page use the same. */

export const DAY_MS = 86_400_000;
/** The video site lets nobody hold its figures and titles for longer. */
export const KEEP_MS = 30 * DAY_MS;
export const VIDEO_TITLE_MAX = 200;
export const CHANNEL_TITLE_MAX = 120;

export const isText = (value: unknown): value is string => typeof value === 'string';
export const isVideoId = (value: unknown): value is string => isText(value) && /^[\w-]{11}$/.test(value);
export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));
export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;
export const isCountOrNull = (value: unknown): value is number | null => value === null || isCount(value);
export const countOf = (value: unknown) => (isCount(value) ? Math.round(value) : null);
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
export const isOneOf = <Value>(values: readonly Value[], value: unknown): value is Value =>
  values.includes(value as Value);

/** On one line, and cut to its length. Empty for what is no text. */
export const clip = (value: unknown, max = Number.POSITIVE_INFINITY) =>
  isText(value) ? value.replace(/\s+/g, ' ').trim().slice(0, max) : '';

/** On one line, and never cut: null for what is empty, too long or holds a control character. */
export function cleanLine(value: unknown, max: number): string | null {
  const line = clip(value);
  return line && line.length <= max && !/\p{Cc}/u.test(line) ? line : null;
}

/** Of rows with the same id the first stays. */
export function firstOfEachId<Row extends { id: string }>(rows: readonly Row[]): Row[] {
  const seen = new Set<string>();
  return rows.filter(({ id }) => !seen.has(id) && seen.add(id));
}
