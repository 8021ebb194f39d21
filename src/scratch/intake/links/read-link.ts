/**
 * Reads a link that the user gave. The page is first downloaded directly. Shops that refuse this or build their page by
 * script are then opened in a hidden window. Nothing here writes to the log.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { failed } from '#shared/answer.ts';
import {
  type LinkFacts,
  type LinkFailure,
  type LinkText,
  SCRATCH_TEXT_MAX,
} from '#shared/scratch/read-types.ts';
import { tidyLines } from '../markup.ts';
import { type FetchDeps, fetchPage } from './network/guarded-fetch.ts';
import { linkFactsOf, pageMedia } from './page-media.ts';
import { withDescription } from './page-text.ts';
import { apolloOf, parseBlock, placeFactsOf, placeIdOf, placeText } from './place-page.ts';
import { type SavedLinkMedia, type SaveOptions, saveLinkMedia } from './save-media.ts';
import { appStoreOf, isShopHost } from './sites.ts';
import { type HostTurns, takeWindowTurn } from './window/link-window.ts';
import { LOGIN_PAGE, type ShownPage, WINDOW_TEXT_MIN, type WindowAnswer } from './window/window-answer.ts';

/** A page with less text than this probably loads the rest by script. */
const LINK_THIN_TEXT = 500;
/** A page with a price but fewer photos than this probably loads the rest by script too. */
const PRODUCT_PHOTOS_MIN = 3;
const REFUSALS = [403, 429];

export interface LinkMediaOptions extends SaveOptions {
  windowOn?: boolean;
  openWindow?(url: string): Promise<WindowAnswer>;
  /** The caller keeps this object between calls. */
  seen?: HostTurns;
  now?(): number;
}

export interface ReadLink extends LinkText, SavedLinkMedia {
  facts: LinkFacts;
  via: 'fetch' | 'window';
  /** Set for the page of an app store. */
  app?: true;
  /** Set for the map page of a place. */
  place?: true;
}

/** Members' pages lead to a login, whose few words would become the film's material. */
const isWalled = ({ text, url }: LinkText) => text.length < LINK_THIN_TEXT && LOGIN_PAGE.test(url);

type FullDeps = FetchDeps & { media: LinkMediaOptions };

/** Also returns null when no window may be opened. */
async function showInWindow(url: URL, media: LinkMediaOptions): Promise<ShownPage | null> {
  const { windowOn, openWindow, seen = new Map(), now = Date.now } = media;
  if (!windowOn || !openWindow || !takeWindowTurn(seen, url.hostname, now())) return null;
  const answer = await openWindow(url.href).catch(() => null);
  return answer && !answer.blocked ? answer : null;
}

/** Without the data block there is no result, because the plain text of such a page contains only the map's menus. */
async function readPlace(url: URL, html: string, deps: FullDeps): Promise<ReadLink | LinkFailure> {
  const fetched = placeFactsOf(apolloOf(html));
  const place = fetched ?? placeFactsOf(parseBlock((await showInWindow(url, deps.media))?.apollo ?? ''));
  if (!place) return { ok: false, reason: 'blocked', place: true };
  return {
    ok: true,
    url: url.href,
    title: place.name,
    text: placeText(place).slice(0, SCRATCH_TEXT_MAX),
    facts: {},
    ...(await saveLinkMedia(place.photos, [], deps, deps.media)),
    via: fetched ? 'fetch' : 'window',
    place: true,
  };
}

async function readShown(url: URL, fetched: LinkText | null, deps: FullDeps): Promise<ReadLink | null> {
  const shown = await showInWindow(url, deps.media);
  if (!shown) return null;
  const videos = shown.videos.map(({ src }) => src);
  const saved = await saveLinkMedia(shown.images, videos, deps, deps.media);
  const hasMedia = saved.images.length + saved.videos.length > 0;
  if (!hasMedia && tidyLines(shown.text).length < WINDOW_TEXT_MIN) return null;
  const text = fetched && fetched.text.length > shown.text.length ? fetched.text : shown.text;
  return {
    ok: true,
    url: url.href,
    title: shown.title || (fetched?.title ?? ''),
    text: tidyLines(text),
    facts: linkFactsOf(shown),
    ...saved,
    via: 'window',
  };
}

async function readWithMedia(link: string, deps: FullDeps): Promise<ReadLink | LinkFailure> {
  const page = await fetchPage(link, deps);
  const isRefusal = !page.ok && REFUSALS.includes(page.status ?? 0);
  if (!page.ok && !isRefusal && !page.html) return failed(page.reason);
  const url = new URL(page.url!);
  if (placeIdOf(url)) return readPlace(url, page.html ?? '', deps);

  const marked = (read: ReadLink): ReadLink => (appStoreOf(url) ? { ...read, app: true } : read);
  const isShop = isRefusal || isShopHost(url.hostname);
  if (!page.ok) {
    const shown = await readShown(url, null, deps);
    if (shown) return marked(shown);
    return isShop ? { ok: false, reason: 'blocked', shop: true } : failed('failed');
  }

  // A large page was just scanned for its text, so other work gets a turn before the second scan.
  await nextTurn();
  const { images, videos, facts } = await pageMedia(page.html, page.url);
  const hasFewPhotos = facts.price !== undefined && images.length < PRODUCT_PHOTOS_MIN;
  const wantsWindow = isShop || hasFewPhotos || page.text.length < LINK_THIN_TEXT;
  const shown = wantsWindow ? await readShown(url, page, deps) : null;
  if (!shown && isWalled(page)) return { ...failed('blocked'), ...(isShop && { shop: true }) };
  return marked(
    shown ?? {
      ok: true,
      url: page.url,
      title: page.title,
      text: await withDescription(page.text, page.html),
      facts,
      ...(await saveLinkMedia(images, videos, deps, deps.media)),
      via: 'fetch',
    },
  );
}

/** Without `media`, only title and text are read. Rejects only when a file can't be written. */
export function readLink(link: string, deps: FullDeps): Promise<ReadLink | LinkFailure>;
export function readLink(link: string, deps: FetchDeps): Promise<LinkText | LinkFailure>;
export async function readLink(
  link: string,
  { media, ...deps }: FetchDeps & Partial<FullDeps>,
): Promise<LinkText | LinkFailure> {
  if (media) return readWithMedia(link, { ...deps, media });
  const page = await fetchPage(link, deps);
  if (!page.ok) return failed(page.reason);
  if (isWalled(page)) return failed('blocked');
  return { ok: true, url: page.url, title: page.title, text: page.text };
}
