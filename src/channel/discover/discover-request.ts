/** Checks search requests of the page before they are sent to the server. */
import { asRecord } from '#shared/record.ts';
import { cleanLine, isOneOf } from '../fetched-fields.ts';
import type { DiscoverFilters } from './requests.ts';

const DISCOVER_REGIONS = ['KR', 'US', 'JP', 'GB', 'IN'] as const;
/** The video site's numbers for categories; 0 stands for all. */
const DISCOVER_CATEGORIES = ['0', '10', '17', '20', '22', '23', '24', '25', '26', '27', '28'] as const;
const DISCOVER_ORDERS = ['relevance', 'viewCount', 'date'] as const;
const DISCOVER_PERIODS = ['all', 'day', 'week', 'month'] as const;
const DISCOVER_LANGS = ['any', 'ko', 'en', 'ja'] as const;
export const SEARCH_TEXT_MAX = 60;
export const SAVED_NOTE_MAX = 100;

/**
 * Null for anything that is shorter than two characters after cleaning, so a single syllable isn't
 * searched for.
 */
export function searchText(value: unknown): string | null {
  const text = cleanLine(value, SEARCH_TEXT_MAX);
  return text && text.length >= 2 ? text : null;
}

/**
 * Region and category are required, and a wrong one rejects the whole request. Unknown values of
 * the other filters are only dropped: a length other than 'long' becomes undefined. A payload that
 * isn't a record fails at the region.
 */
export function pickPopular(payload: unknown): DiscoverFilters | null {
  const { region, category, license, length, lang, period } = asRecord(payload) ?? {};
  if (!isOneOf(DISCOVER_REGIONS, region) || !isOneOf(DISCOVER_CATEGORIES, category)) return null;
  return {
    region,
    category,
    license: license === 'cc' ? license : undefined,
    length: length === 'long' ? length : undefined,
    lang: isOneOf(DISCOVER_LANGS, lang) && lang !== 'any' ? lang : undefined,
    period: license === 'cc' && isOneOf(DISCOVER_PERIODS, period) && period !== 'all' ? period : undefined,
  };
}

/**
 * The period is read from the payload again, because `pickPopular` drops it without the 'cc'
 * licence and when it is 'all'. A search for 'week' without a licence still needs it. The result
 * is built field by field, so additional fields of the payload aren't sent.
 */
export function pickSearch(payload: unknown) {
  const filters = pickPopular(payload);
  const { q: typed, order, period } = asRecord(payload) ?? {};
  const q = searchText(typed);
  if (!filters || !q || !isOneOf(DISCOVER_ORDERS, order) || !isOneOf(DISCOVER_PERIODS, period)) return null;
  const { region, category, license, length, lang } = filters;
  return { q, region, category, order, period, license, length, lang };
}

/**
 * The kind is needed because channel and video searches go to the same path.
 */
export function pickChannels(payload: unknown) {
  const { q: typed, region } = asRecord(payload) ?? {};
  const q = searchText(typed);
  return q && isOneOf(DISCOVER_REGIONS, region) ? { kind: 'channels', q, region } : null;
}
