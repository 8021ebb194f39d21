// Free photos, videos and GIFs: their sources, the allowed hosts, and the check of search results.
import { isValidId } from './ids.ts';
import { asRecord, isFilledUpTo } from './record.ts';

const MIB = 1024 * 1024;

export const STOCK_KINDS = ['photo', 'video', 'gif'] as const;
export const STOCK_SOURCES = ['unsplash', 'pexels', 'pixabay', 'giphy', 'tenor'] as const;
export type StockKind = (typeof STOCK_KINDS)[number];
export type StockSource = (typeof STOCK_SOURCES)[number];

interface SourceRow {
  label: string;
  kinds: readonly StockKind[];
  /** The hosts of thumbnails and files. A star stands for a number, as `numbered` describes. */
  media: readonly string[];
  numbered?: RegExp;
  /** The hosts of the pages that a credit links to. */
  credit: readonly string[];
  /** The source wants to be notified of every download, at this address. */
  ping?: string;
}

const SOURCES: Record<StockSource, SourceRow> = {
  unsplash: {
    label: 'Unsplash',
    kinds: ['photo'],
    media: ['images.unsplash.com'],
    credit: ['unsplash.com'],
    ping: 'api.unsplash.com',
  },
  pexels: {
    label: 'Pexels',
    kinds: ['photo', 'video'],
    media: ['images.pexels.com', 'videos.pexels.com'],
    credit: ['pexels.com', 'www.pexels.com'],
  },
  pixabay: {
    label: 'Pixabay',
    kinds: ['photo', 'video'],
    media: ['pixabay.com', 'cdn.pixabay.com'],
    credit: ['pixabay.com'],
  },
  giphy: {
    label: 'GIPHY',
    kinds: ['gif'],
    media: ['*.giphy.com'],
    numbered: /^media\d{0,2}\.giphy\.com$/,
    credit: ['giphy.com'],
  },
  tenor: { label: 'Tenor', kinds: ['gif'], media: ['media.tenor.com'], credit: ['tenor.com'] },
};

/** The origins from which the page may load thumbnails. */
export const STOCK_MEDIA_ORIGINS = Object.values(SOURCES).flatMap(({ media }) =>
  media.map((host) => `https://${host}` as const),
);
export const STOCK_MAX_BYTES: Record<StockKind, number> = {
  photo: 20 * MIB,
  video: 300 * MIB,
  gif: 20 * MIB,
};
export const STOCK_PAGE_MAX = 5;
const URL_MAX = 1000;
const NAME_MAX = 80;
const CREDIT_MAX = 120;

export interface StockTarget {
  kind: StockKind;
  source: StockSource;
  id: string;
}

export interface StockQuery extends Omit<StockTarget, 'id'> {
  /** The search words. Empty for the list of popular items. */
  q: string;
  page: number;
}

export interface StockItem extends StockTarget {
  thumb: string;
  file: string;
  width: number;
  height: number;
  seconds?: number;
  /** `url` is the author's page, `sourceUrl` the page of the item. */
  credit: { name: string; url: string; sourceUrl: string };
  downloadPing?: string;
}

export interface CreditLine {
  text: string;
  url: string;
  sourceUrl: string;
}

export const stockSourceLabel = (source: StockSource) => SOURCES[source].label;
export const stockSourcesOf = (kind: StockKind, among: readonly StockSource[] = STOCK_SOURCES) =>
  among.filter((source) => SOURCES[source].kinds.includes(kind));
export const stockKeyOf = ({ source, kind, id }: StockTarget) => `${source}:${kind}:${id}`;

/** The host of an https address; empty for anything else. */
function httpsHost(value: unknown): string {
  if (typeof value !== 'string' || value.length > URL_MAX || !URL.canParse(value)) return '';
  const { protocol, username, password, port, hostname } = new URL(value);
  return protocol === 'https:' && !username && !password && !port ? hostname : '';
}

export function isStockMediaUrl(value: unknown, source: StockSource): boolean {
  const { media, numbered } = SOURCES[source];
  return numbered ? numbered.test(httpsHost(value)) : media.includes(httpsHost(value));
}

export const isCreditUrl = (value: unknown, among: readonly StockSource[] = STOCK_SOURCES): value is string =>
  among.some((source) => SOURCES[source].credit.includes(httpsHost(value)));

const isAmount = (value: unknown, max: number) => typeof value === 'number' && value > 0 && value <= max;

function recordOfOnly(value: unknown, keys: string): Record<string, unknown> | null {
  const record = asRecord(value);
  return record && Object.keys(record).every((key) => keys.split(' ').includes(key)) ? record : null;
}

function pickOffer(value: unknown): Omit<StockTarget, 'id'> | null {
  const record = asRecord(value);
  const kind = STOCK_KINDS.find((each) => each === record?.kind);
  const source = kind && stockSourcesOf(kind).find((each) => each === record?.source);
  return kind && source ? { kind, source } : null;
}

export function pickTarget(value: unknown): StockTarget | null {
  const [offer, id] = [pickOffer(value), asRecord(value)?.id];
  return offer && isValidId(id) ? { ...offer, id } : null;
}

/** Cleans search words for the server; null when they are too short or too long. */
export function normalizeText(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 400) return null;
  const words = value
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
    .toLowerCase();
  const { length } = [...words];
  return length >= 2 && length <= 60 ? words : null;
}

export function pickSearch(value: unknown): StockQuery | null {
  const offer = pickOffer(value);
  const { q: typed = '', page = 1 } = asRecord(value) ?? {};
  const q = typed === '' ? '' : normalizeText(typed);
  const isPage = typeof page === 'number' && Number.isInteger(page) && page >= 1 && page <= STOCK_PAGE_MAX;
  return offer && q !== null && isPage ? { ...offer, q, page } : null;
}

export function isStockItem(value: unknown): value is StockItem {
  const item = recordOfOnly(value, 'id source kind thumb file width height seconds credit downloadPing');
  const credit = recordOfOnly(item?.credit, 'name url sourceUrl');
  const source = pickTarget(item)?.source;
  if (!item || !credit || !source) return false;
  return (
    [item.thumb, item.file].every((url) => isStockMediaUrl(url, source)) &&
    [item.width, item.height].every((side) => isAmount(side, 20_000)) &&
    (item.seconds === undefined || isAmount(item.seconds, 86_400)) &&
    isFilledUpTo(credit.name, NAME_MAX) &&
    [credit.url, credit.sourceUrl].every((url) => isCreditUrl(url, [source])) &&
    (item.downloadPing === undefined || httpsHost(item.downloadPing) === SOURCES[source].ping)
  );
}

export function isCreditLine(value: unknown): value is CreditLine {
  const line = recordOfOnly(value, 'text url sourceUrl');
  return (
    line !== null &&
    isFilledUpTo(line.text, CREDIT_MAX) &&
    isCreditUrl(line.url) &&
    isCreditUrl(line.sourceUrl)
  );
}

/** The credit in the wording that each source requires. */
function stockCreditText({ kind, source, credit }: StockItem): string {
  if (kind === 'gif') return source === 'giphy' ? 'GIF via GIPHY' : 'via Tenor';
  return `${kind === 'video' ? 'Video' : 'Photo'} by ${credit.name} on ${stockSourceLabel(source)}`;
}

export const creditOf = (item: StockItem): CreditLine => ({
  text: stockCreditText(item),
  url: item.credit.url,
  sourceUrl: item.credit.sourceUrl,
});
