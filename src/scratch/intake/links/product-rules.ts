/**
 * Rules for shop and app store pages, shared by the direct download and the hidden window. The window receives each
 * function as text, so none may use anything defined outside it.
 */
import type { LinkFacts } from '#shared/scratch/read-types.ts';
import type { SITES } from './sites.ts';

/** Whether a link leads to another product: its number doesn't occur in the page's own address. */
export function otherProductHref(href: string, pageAddress: string): boolean {
  if (!URL.canParse(href, pageAddress)) return false;
  const link = new URL(href, pageAddress);
  if (!/^https?:$/.test(link.protocol) || /\.(?:jpe?g|png|webp|gif|avif)$/i.test(link.pathname)) return false;
  const inPath = /\/(?:products?|goods|catalog|items?|dp)\/(?:[^/?#]+\/)?(\d{4,})/gi;
  const inQuery = /[?&](?:(?:product|goods)_?(?:no|id)|goodscode|item_?id|prdno|branduid)=(\d{4,})/gi;
  const address = link.pathname + link.search;
  const numbers = [...address.matchAll(inPath), ...address.matchAll(inQuery)].map((found) => found[1]!);
  if (numbers.length === 0) return false;
  const page = new URL(pageAddress);
  const own: string[] = (page.pathname + page.search).match(/\d{4,}/g) ?? [];
  return !numbers.some((number) => own.includes(number));
}

/** Reads the number in a text such as "16,720원". Returns undefined unless it is above 0. */
export function positive(value: unknown): number | undefined {
  if (typeof value !== 'string' && typeof value !== 'number') return undefined;
  const number = Number(String(value).replace(/[^\d.]/g, ''));
  return Number.isFinite(number) && number > 0 ? number : undefined;
}

/**
 * Returns the price that a shop names as the reduced one. Its other data often have only the price before the discount.
 * `meta` returns the content of a page's meta tag. `read` must be the function `positive`.
 */
export function salePrice(meta: (key: string) => string, read: typeof positive): number | undefined {
  const currency = meta('product:sale_price:currency') || meta('product:price:currency') || 'KRW';
  return currency === 'KRW' ? read(meta('product:sale_price:amount')) : undefined;
}

interface ProductFacts extends LinkFacts {
  name?: string;
  images: string[];
}

/** Returns what the JSON-LD blocks of a page tell about its product. `read` must be the function `positive`. */
export function productFacts(blocks: readonly string[], read: typeof positive): ProductFacts {
  const facts: ProductFacts = { images: [] };
  const fieldsOf = (value: unknown) => (value ?? {}) as Record<string, unknown>;
  const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value.slice(0, 20) : [value]);

  function take(product: Record<string, unknown>): void {
    if (typeof product.name === 'string') facts.name ||= product.name.slice(0, 200);
    for (const image of listOf(product.image)) {
      const address = fieldsOf(image).url ?? image;
      if (typeof address === 'string') facts.images.push(address);
    }
    const offer = fieldsOf(listOf(product.offers)[0]);
    // Prices are only taken in won, which is assumed when no currency is given.
    if ((offer.priceCurrency || 'KRW') === 'KRW') facts.price ??= read(offer.price ?? offer.lowPrice);
    if (facts.rating || !product.aggregateRating) return;
    const { ratingValue, reviewCount, ratingCount } = fieldsOf(product.aggregateRating);
    const rating = read(ratingValue);
    if (rating && rating <= 5) facts.rating = rating;
    facts.reviews = read(reviewCount ?? ratingCount);
  }

  function visit(value: unknown, depth: number): void {
    if (!value || typeof value !== 'object' || depth > 4) return;
    if (Array.isArray(value)) {
      for (const item of listOf(value)) visit(item, depth + 1);
      return;
    }
    const fields = fieldsOf(value);
    if (String(fields['@type']).includes('Product')) take(fields);
    visit(fields['@graph'], depth + 1);
  }

  for (const block of blocks) {
    try {
      visit(JSON.parse(block), 0);
    } catch {
      // An unreadable block is skipped, since the next one may be valid.
    }
  }
  return facts;
}

/**
 * Returns the address of an app's screenshot in a size suitable for a film, or an empty string for other pictures of
 * the store page.
 */
export function storeShotOf(
  store: keyof typeof SITES.stores,
  stores: typeof SITES.stores,
  attribute: (name: string) => string,
): string {
  const STORE_SHOT_EDGE = 1300;
  const { pictures } = stores[store];
  if (store === 'play') {
    const [, address, host] = /^(https:\/\/([^/]+)\/[^\s=]+)(?:=|$)/i.exec(attribute('src')) ?? [];
    const isShot = host === pictures && /스크린샷|screenshot/i.test(attribute('alt'));
    return isShot ? `${address}=w${STORE_SHOT_EDGE}-h${STORE_SHOT_EDGE}` : '';
  }
  const [first = ''] = (attribute('srcset') || attribute('src')).trim().split(/[\s,]/);
  const [, folder, domain, ...written] =
    /^(https:\/\/is\d+-ssl\.([^/]+)\/image\/thumb\/.+)\/(\d+)x(\d+)bb\.(?:webp|jpe?g|png)$/i.exec(first) ??
    [];
  if (!folder || domain?.toLowerCase() !== pictures || /AppIcon|Placeholder/i.test(folder)) return '';
  const sides = written.map(Number);
  const [short, long] = [Math.min(...sides), Math.max(...sides)];
  // Icons and event cards are nearly square and are skipped.
  if (short === 0 || long / short < 1.3) return '';
  return `${folder}/${sides.map((side) => Math.round((side * STORE_SHOT_EDGE) / long)).join('x')}bb.jpg`;
}
