/**
 * Reads a shop or café from the data block in its mobile map page. The data is untrusted: only known fields are used,
 * each limited in length, and missing ones are never invented.
 */
import { asRecord, listOf } from '#shared/record.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { pathSteps, SITES } from './sites.ts';

const PLACE_ID = /^\d{4,15}$/;
const BLOCK_NAME = '__APOLLO_STATE__';
/** Largest distance in characters between the start of the block's name and its "{". */
const BLOCK_REACH = 40;
const APOLLO_MAX = 2 * 2 ** 20;
const PLACE_MENUS_MAX = 30;
const PLACE_PHOTOS_MAX = 20;
const PRICE_LIMIT = 10_000_000;

const SPACE_TITLE =
  /^(?:외부|내부|매장|실내|실외|인테리어|전경|풍경|뷰|입구|외관|좌석|테라스|루프탑|공간|분위기)/;
/** Photos of menus, price lists and receipts are skipped, because pictures of text make no good scene. */
const SKIP_TITLE = /^(?:메뉴|가격표|영수증)/;
const MENU_KEY = /^(?:Menu|PlaceDetail_Menu|PlaceMenuItem):/;
const DELIVERY_MENU_KEY = /^PlaceDetail_BaeminMenu:/;

type Fields = Record<string, unknown>;

interface PlaceMenu {
  name: string;
  price?: number;
}

interface PlacePhoto {
  src: string;
  title: string;
  /** True when the photo shows the inside or outside of the place. */
  space: boolean;
}

interface PlaceFacts {
  name: string;
  category: string;
  address: string;
  description: string;
  menus: PlaceMenu[];
  hours: string[];
  conveniences: string[];
  photos: PlacePhoto[];
}

export function placeIdOf(url: URL): string | null {
  const { desktop, mobile, inMap, maps } = SITES.place;
  const steps = pathSteps(url);
  const query = url.searchParams;
  let id: string | null | undefined;
  if ([desktop, mobile, inMap].includes(url.hostname)) {
    id = steps[0] === 'share' ? query.get('id') : steps[1];
  } else if (maps.includes(url.hostname)) {
    const named = steps.includes('place') ? steps[steps.indexOf('place') + 1] : undefined;
    id = named ?? (query.get('pinId') || query.get('id'));
  }
  return id && PLACE_ID.test(id) ? id : null;
}

export function placeHomeUrl(url: URL): URL | null {
  const id = placeIdOf(url);
  return id ? new URL(`https://${SITES.place.mobile}/place/${id}/home`) : null;
}

export function parseBlock(json: string): Fields | null {
  try {
    return asRecord(JSON.parse(json));
  } catch {
    return null;
  }
}

/** Finds the data block in the source of a page. */
export function apolloOf(page: string): Fields | null {
  const named = page.indexOf(BLOCK_NAME);
  const start = named < 0 ? -1 : page.indexOf('{', named);
  if (start < 0 || start - named > BLOCK_REACH) return null;
  const end = Math.min(page.length, start + APOLLO_MAX);
  let depth = 0;
  let isInString = false;
  for (let at = start; at < end; at += 1) {
    const mark = page[at];
    if (mark === '"') isInString = !isInString;
    else if (isInString) at += mark === '\\' ? 1 : 0;
    else if (mark === '{') depth += 1;
    else if (mark === '}' && --depth === 0) return parseBlock(page.slice(start, at + 1));
  }
  return null;
}

const cleaned = (value: unknown, limit: number) =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, limit) : '';
const fieldsOf = (value: unknown) => asRecord(value) ?? {};

const firstUnder = (fields: Fields, prefix: string) =>
  asRecord(Object.entries(fields).find(([key]) => key.startsWith(prefix))?.[1]);

/** Returns a record, or the entry of the data block that it refers to. */
function followed(block: Fields, value: unknown): Fields {
  const { __ref: key } = fieldsOf(value);
  return fieldsOf(typeof key === 'string' ? block[key] : value);
}

function priceOf(value: unknown): number | undefined {
  const written = asRecord(value)?.displayText ?? value;
  if (typeof written !== 'string' && typeof written !== 'number') return undefined;
  // Ranges such as "500~900" are refused, because their digits would be joined to a wrong price.
  if (/\d\D*[~∼～-]\D*\d/.test(String(written).slice(0, 60))) return undefined;
  const price = Number(String(written).replace(/\D/g, ''));
  return price > 0 && price < PRICE_LIMIT ? price : undefined;
}

function menusOf(block: Fields, keys: RegExp): PlaceMenu[] {
  const menus = new Map<string, PlaceMenu>();
  for (const [key, entry] of Object.entries(block)) {
    if (menus.size === PLACE_MENUS_MAX) break;
    const name = keys.test(key) ? cleaned(fieldsOf(entry).name, 60) : '';
    if (name && !menus.has(name)) menus.set(name, { name, price: priceOf(fieldsOf(entry).price) });
  }
  return [...menus.values()];
}

function spanOf(times: unknown): string {
  const [start, end] = ['start', 'end'].map((key) => cleaned(fieldsOf(times)[key], 8));
  return start && end ? `${start}~${end}` : '';
}

/** Days with the same opening hours share a line. */
function hoursOf(detail: Fields): string[] {
  const records = listOf(detail.newBusinessHours)
    .slice(0, 3)
    .flatMap((week) => listOf(fieldsOf(week).businessHours).slice(0, 14).map(fieldsOf));
  const daysByLine = new Map<string, string[]>();
  for (const record of records) {
    const day = cleaned(record.day, 10);
    const span = spanOf(record.businessHours) || cleaned(record.description, 40);
    if (!day || !span) continue;
    const breaks = listOf(record.breakHours).map(spanOf).filter(Boolean);
    const line = breaks.length > 0 ? `${span} (쉬는 시간 ${breaks.join(', ')})` : span;
    daysByLine.set(line, [...(daysByLine.get(line) ?? []), day]);
  }
  return [...daysByLine].map(([line, days]) => `${days.join('·')} ${line}`);
}

function photosOf(block: Fields, detail: Fields): PlacePhoto[] {
  const offered = [
    ...listOf(followed(block, detail.topPhotos).items)
      .map((item) => followed(block, item))
      .filter(({ video, mediaFormat }) => !video && (!mediaFormat || mediaFormat === 'image'))
      .map((item) => [item.originalUrl || item.thumbnailUrl, item.title]),
    ...listOf(followed(block, detail.images).images)
      .map(fieldsOf)
      .map((item) => [item.origin || item.url, item.infoTitle]),
  ];
  const photos = new Map<string, PlacePhoto>();
  for (const [address, written] of offered) {
    if (photos.size === PLACE_PHOTOS_MAX) break;
    const src = webUrlOf(address, 2000)?.href;
    const title = cleaned(written, 40);
    if (!src || photos.has(src) || SKIP_TITLE.test(title)) continue;
    photos.set(src, { src, title, space: SPACE_TITLE.test(title) });
  }
  // Usually only the first few photos are used, so photos of the place itself follow right after the main photo.
  const [main, ...others] = photos.values();
  return main ? [main, ...others.sort((one, other) => Number(other.space) - Number(one.space))] : [];
}

/** Returns null when the data doesn't come from a place's home page. */
export function placeFactsOf(block: Fields | null): PlaceFacts | null {
  if (!block) return null;
  const detail = firstUnder(fieldsOf(block.ROOT_QUERY), 'placeDetail(');
  const base = detail ? followed(block, detail.base) : firstUnder(block, 'PlaceDetailBase:');
  const name = cleaned(base?.name, 100);
  if (!base || !name) return null;
  const menus = menusOf(block, MENU_KEY);
  return {
    name,
    category: cleaned(base.category, 60),
    address: cleaned(base.roadAddress, 120) || cleaned(base.address, 120),
    description: cleaned(detail?.description, 600),
    menus: menus.length > 0 ? menus : menusOf(block, DELIVERY_MENU_KEY),
    hours: hoursOf(detail ?? {}),
    conveniences: listOf(base.conveniences)
      .map((each) => cleaned(each, 30))
      .filter(Boolean)
      .slice(0, 10),
    photos: photosOf(block, detail ?? {}),
  };
}

/** Returns the text from which the script is written. */
export function placeText(facts: PlaceFacts): string {
  const line = (label: string, value: string) => (value ? [`${label}: ${value}`] : []);
  const list = (label: string, items: string[]) =>
    items.length > 0 ? [`${label}:`, ...items.map((item) => `- ${item}`)] : [];
  const menuLine = ({ name, price }: PlaceMenu) =>
    price ? `${name} ${price.toLocaleString('en-US')}원` : name;
  const { photos } = facts;
  const spaces = photos.filter(({ space }) => space).length;
  const ofSpaces = spaces > 0 ? `(가게 안·밖 ${spaces}장)` : '';
  return [
    ...line('가게 이름', facts.name),
    ...line('분류', facts.category),
    ...line('주소', facts.address),
    ...line('가게 소개', facts.description),
    ...list('메뉴와 값', facts.menus.map(menuLine)),
    ...list('영업시간', facts.hours),
    ...line('편의', facts.conveniences.join(', ')),
    ...line('사진', photos.length > 0 ? `가게 사진 ${photos.length}장${ofSpaces}` : ''),
  ].join('\n');
}
