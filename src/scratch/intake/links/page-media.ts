/** Finds the pictures, videos and product facts in a downloaded page. */
import type { LinkFacts } from '#shared/scratch/read-types.ts';
import { attrOf, scanTagsInTurns } from '../markup.ts';
import { outsideUrl } from './network/outside-address.ts';
import { articleBodyRegion, BLOG_BODY_CLASS, classRegion, elementRegion } from './page-text.ts';
import { otherProductHref, positive, productFacts, salePrice, storeShotOf } from './product-rules.ts';
import { appStoreOf, isUnder, SITES } from './sites.ts';

export const FOUND_MAX = { images: 60, videos: 5 };
export const LINK_IMAGE_MIN_WIDTH = 300;
/** Addresses of streaming playlists, which are no video files. */
export const STREAM_LIST = /\.(?:m3u8|mpd)(?:\?|$)/i;

const JSON_LD_BLOCKS_MAX = 10;
const JSON_LD_CHARS_MAX = 200 * 1024;

interface FoundMedia {
  images: string[];
  videos: string[];
  facts: LinkFacts;
}

function jsonLdBlocks(html: string): string[] {
  const blocks: string[] = [];
  let at = 0;
  while (blocks.length < JSON_LD_BLOCKS_MAX) {
    const named = html.indexOf('application/ld+json', at);
    const open = named < 0 ? -1 : html.indexOf('>', named);
    at = open < 0 ? -1 : html.indexOf('</script', open);
    if (at < 0) break;
    if (at - open < JSON_LD_CHARS_MAX) blocks.push(html.slice(open + 1, at));
  }
  return blocks;
}

/** Returns only the fields that were found. */
export function linkFactsOf({ price, rating, reviews }: LinkFacts): LinkFacts {
  const facts: LinkFacts = {};
  if (price) facts.price = Math.round(price);
  if (rating && rating <= 5) facts.rating = rating;
  if (reviews) facts.reviews = Math.round(reviews);
  return facts;
}

/** Blogs embed a blurred preview of each photo. This returns the address of the photo in full width. */
function fullBlogPhoto(address: string, pageAddress: string): string {
  const url = outsideUrl(address, pageAddress);
  if (!url || !isUnder(url.hostname, SITES.blog.photos)) return address;
  url.searchParams.set('type', 'w966');
  return url.href;
}

export async function pageMedia(html: string, pageAddress: string): Promise<FoundMedia> {
  const found = { images: new Set<string>(), videos: new Set<string>() };
  const store = appStoreOf(new URL(pageAddress));
  const blogBody = classRegion(BLOG_BODY_CLASS);
  const articles = [elementRegion('article'), articleBodyRegion()];
  const metas = new Map<string, string>();
  /** For each open link, whether it or a surrounding link leads to another product. */
  const links: boolean[] = [];

  function add(kind: keyof typeof found, address: string): void {
    // An empty address would refer to the page itself.
    if (!address.trim() || found[kind].size === FOUND_MAX[kind]) return;
    const href = outsideUrl(address, pageAddress)?.href;
    if (!href || found.images.has(href) || found.videos.has(href)) return;
    if (kind === 'images' || !STREAM_LIST.test(href)) found[kind].add(href);
  }

  function addBodyImage(attribute: (name: string) => string): void {
    if (blogBody.isOpen()) {
      add('images', fullBlogPhoto(attribute('data-lazy-src') || attribute('src'), pageAddress));
    } else if (articles.some((each) => each.isOpen()) && !links.at(-1)) {
      const width = Number(attribute('width'));
      if (!(width > 0 && width < LINK_IMAGE_MIN_WIDTH))
        add('images', attribute('data-src') || attribute('src'));
    }
  }

  await scanTagsInTurns(html, (tag, name, isEnd, isSelfClosing) => {
    blogBody.onTag(tag, name, isEnd, isSelfClosing);
    for (const article of articles) article.onTag(tag, name, isEnd, isSelfClosing);
    if (isEnd) {
      if (name === 'a') links.pop();
      return;
    }
    const attribute = (wanted: string) => attrOf(tag, wanted);
    if (name === 'a') links.push(links.at(-1) || otherProductHref(attribute('href'), pageAddress));
    if (name === 'meta') {
      const key = attribute('property') || attribute('name');
      metas.set(key, attribute('content'));
      if (/^og:image(?::url)?$/i.test(key)) add('images', attribute('content'));
      if (/^og:video(?::url|:secure_url)?$/i.test(key)) add('videos', attribute('content'));
    }
    if (name === 'img') addBodyImage(attribute);
    if (store && (name === 'img' || name === 'source'))
      add('images', storeShotOf(store, SITES.stores, attribute));
    if (name === 'video' || name === 'source') add('videos', attribute('src'));
  });

  const product = productFacts(jsonLdBlocks(html), positive);
  for (const address of product.images) add('images', address);
  const price = salePrice((key) => metas.get(key) ?? '', positive) ?? product.price;
  return { images: [...found.images], videos: [...found.videos], facts: linkFactsOf({ ...product, price }) };
}
