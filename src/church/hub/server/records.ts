// Types of the server's answers for churches, and functions that rebuild each record from them. They return null for an
// invalid record.
import { asRecord } from '#shared/record.ts';

export const LIBRARY_SEASONS = [
  'advent',
  'christmas',
  'lent',
  'easter',
  'harvest',
  'yearend',
  'other',
] as const;
/** Moments of the service at which a video may be played. */
export const LIBRARY_SLOTS = ['intro', 'before-sermon', 'before-offering', 'other'] as const;
const LIBRARY_ASPECTS = ['16:9', '9:16'] as const;
const MARK_KINDS = ['symbol', 'denomination', 'upload'] as const;

/** File names under which churches' own marks are stored. */
export const MARK_FILE_RE = /^mark-[0-9a-f]{64}\.png$/;

const MAX_CHURCHES = 100;
const MAX_SERMONS = 100;
const MAX_LIBRARY_ITEMS = 500;
const MAX_PARTS = 128;

export interface ChurchMark {
  kind: (typeof MARK_KINDS)[number];
  /** For a symbol or a denomination, this is the id of a mark that ships with the edition. */
  value: string;
  imageUrl: string | null;
}

interface ChurchRow {
  id: string;
  name: string;
  role: string;
  mark: ChurchMark | null;
}

export interface ChurchProfile {
  churchName: string;
  denomination: string;
  denominationId: string | null;
  position: string;
  churches: ChurchRow[];
}

export interface SermonItem {
  id: string;
  title: string;
  scripture: string;
  date: string | null;
}

export interface SermonDetail extends SermonItem {
  content: string;
  /** True when the server has shortened the manuscript. */
  truncated: boolean;
}

export interface LibraryItem {
  id: string;
  title: string;
  season: (typeof LIBRARY_SEASONS)[number];
  slot: (typeof LIBRARY_SLOTS)[number];
  aspect: (typeof LIBRARY_ASPECTS)[number];
  durationS: number;
  sizeBytes: number;
  thumbUrl: string;
  previewUrl: string;
  // Only administrators receive these fields.
  published?: boolean;
  downloads?: number;
  hasOriginal?: boolean;
}

export interface LibraryLink extends Pick<LibraryItem, 'title' | 'aspect' | 'durationS' | 'sizeBytes'> {
  /** The address is valid for ten minutes. */
  url: string;
  sha256: string;
}

export interface MultipartTarget {
  uploadId: string;
  /** Size of every part except the last. */
  partBytes: number;
  parts: { partNumber: number; url: string }[];
}

interface LibraryUploadLinks {
  itemId: string;
  uploads: {
    main: MultipartTarget;
    preview: { url: string };
    thumb: { url: string };
    original?: MultipartTarget;
  };
}

export const isUuid = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value);

const isText = (value: unknown, most = 500): value is string =>
  typeof value === 'string' && value.length <= most;
const isFilled = (value: unknown, most: number): value is string => isText(value, most) && value !== '';
const isLink = (value: unknown): value is string => isText(value, 4096) && value.startsWith('https://');
const isWhole = (value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most;
const isDuration = (value: unknown): value is number =>
  typeof value === 'number' && value > 0 && value <= 86_400;
const isOneOf = <Word>(words: readonly Word[], value: unknown): value is Word =>
  words.includes(value as Word);

/** One invalid row makes the whole list invalid. */
function allOf<Row>(
  list: unknown,
  most: number,
  read: (row: unknown, at: number) => Row | null,
): Row[] | null {
  if (!Array.isArray(list) || list.length > most) return null;
  const rows = list.map(read);
  return rows.every((row) => row !== null) ? rows : null;
}

function readMark(told: unknown): ChurchMark | null {
  const { kind, value, imageUrl } = asRecord(told) ?? {};
  const isGood =
    isOneOf(MARK_KINDS, kind) && isFilled(value, 2048) && (imageUrl === null || isText(imageUrl, 2048));
  return isGood ? { kind, value, imageUrl } : null;
}

function readChurch(told: unknown): ChurchRow | null {
  const { id, name, role, mark: toldMark } = asRecord(told) ?? {};
  const mark = readMark(toldMark);
  return isText(id) && isText(name) && isText(role) && (mark || toldMark === null)
    ? { id, name, role, mark }
    : null;
}

export function readProfile(told: unknown): ChurchProfile | null {
  const { churchName, denomination, denominationId, position, churches: rows } = asRecord(told) ?? {};
  const churches = allOf(rows, MAX_CHURCHES, readChurch);
  if (!churches || !isText(churchName) || !isText(denomination) || !isText(position)) return null;
  if (denominationId !== null && !isText(denominationId)) return null;
  return { churchName, denomination, denominationId, position, churches };
}

function readSermon(told: unknown): SermonItem | null {
  const { id, title, scripture, date } = asRecord(told) ?? {};
  const isGood =
    isUuid(id) && isText(title, 2000) && isText(scripture, 2000) && (date === null || isText(date, 40));
  return isGood ? { id, title, scripture, date } : null;
}

export const readSermons = (told: unknown) => allOf(told, MAX_SERMONS, readSermon);

export function readSermonDetail(told: unknown): SermonDetail | null {
  const sermon = readSermon(told);
  const { content, truncated } = asRecord(told) ?? {};
  return sermon && isText(content, 20_000) && typeof truncated === 'boolean'
    ? { ...sermon, content, truncated }
    : null;
}

function readFilmFacts(told: unknown) {
  const { title, aspect, durationS, sizeBytes } = asRecord(told) ?? {};
  const isGood =
    isText(title, 200) && isOneOf(LIBRARY_ASPECTS, aspect) && isDuration(durationS) && isWhole(sizeBytes, 1);
  return isGood ? { title, aspect, durationS, sizeBytes } : null;
}

function readLibraryItem(told: unknown): LibraryItem | null {
  const { id, season, slot, thumbUrl, previewUrl, published, downloads, hasOriginal } = asRecord(told) ?? {};
  const facts = readFilmFacts(told);
  if (!facts?.title || !isUuid(id) || !isLink(thumbUrl) || !isLink(previewUrl)) return null;
  if (!isOneOf(LIBRARY_SEASONS, season) || !isOneOf(LIBRARY_SLOTS, slot)) return null;
  const item: LibraryItem = { id: id.toLowerCase(), ...facts, season, slot, thumbUrl, previewUrl };
  if (typeof published === 'boolean') item.published = published;
  if (isWhole(downloads, 0, 1e9)) item.downloads = downloads;
  if (typeof hasOriginal === 'boolean') item.hasOriginal = hasOriginal;
  return item;
}

/** Leaves out invalid items and keeps the others. */
export function readLibrary(told: unknown): { admin: boolean; items: LibraryItem[] } | null {
  const { admin, items } = asRecord(told) ?? {};
  if (typeof admin !== 'boolean' || !Array.isArray(items) || items.length > MAX_LIBRARY_ITEMS) return null;
  return { admin, items: items.flatMap((item) => readLibraryItem(item) ?? []) };
}

export function readLibraryLink(told: unknown): LibraryLink | null {
  const { url, sha256 } = asRecord(told) ?? {};
  const facts = readFilmFacts(told);
  return facts && isLink(url) && isText(sha256) && /^[0-9a-f]{64}$/.test(sha256)
    ? { url, sha256, ...facts }
    : null;
}

function readPlace(told: unknown): { url: string } | null {
  const url = asRecord(told)?.url;
  return isLink(url) ? { url } : null;
}

function readTarget(told: unknown): MultipartTarget | null {
  const { uploadId, partBytes, parts: rows } = asRecord(told) ?? {};
  const parts = allOf(rows, MAX_PARTS, (row, at) => {
    const place = readPlace(row);
    return place && asRecord(row)?.partNumber === at + 1 ? { partNumber: at + 1, url: place.url } : null;
  });
  return parts?.length && isFilled(uploadId, 1024) && isWhole(partBytes, 1)
    ? { uploadId, partBytes, parts }
    : null;
}

export function readUploadLinks(told: unknown): LibraryUploadLinks | null {
  const { itemId, uploads: places } = asRecord(told) ?? {};
  const sent = asRecord(places) ?? {};
  const [main, original] = [sent.main, sent.original].map(readTarget);
  const [preview, thumb] = [sent.preview, sent.thumb].map(readPlace);
  if (!isUuid(itemId) || !main || !preview || !thumb || (sent.original != null && !original)) return null;
  return { itemId: itemId.toLowerCase(), uploads: { main, preview, thumb, ...(original && { original }) } };
}
