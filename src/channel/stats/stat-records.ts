/** The rules by which client and store check figures. */
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import { isTime } from '../fetched-fields.ts';
import type { MyStat } from './requests.ts';

/** The most posts in one request, and in its answer. */
export const JOBS_MAX = 100;

export interface MyStatsResult {
  fetchedAt: string;
  stale: boolean;
  items: MyStat[];
}

export const isJobId = (value: unknown): value is string => isUuid(value) && value === value.toLowerCase();
export const isStatTime = (value: unknown): value is string => isTime(value) && value.length <= 40;
const isWhole = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0;

export function isMyStat(value: unknown): value is MyStat {
  const stat = asRecord(value) ?? {};
  const { jobId, state, views, likes, publishedAt } = stat;
  const keys = Object.keys(stat).length;
  if (!isJobId(jobId)) return false;
  if (state !== 'ok') return keys === 2 && (state === 'gone' || state === 'unknown');
  return (
    keys === 5 &&
    isWhole(views) &&
    (likes === null || isWhole(likes)) &&
    (publishedAt === null || isStatTime(publishedAt))
  );
}

/** Checks an answer. One invalid item makes the whole answer invalid. */
export function myStatsResultOf(value: unknown): MyStatsResult | null {
  const { fetchedAt, stale, items } = asRecord(value) ?? {};
  const isList = Array.isArray(items) && items.length <= JOBS_MAX && items.every(isMyStat);
  return isList && isStatTime(fetchedAt) && typeof stale === 'boolean' ? { fetchedAt, stale, items } : null;
}
