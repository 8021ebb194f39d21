/**
 * Scripts that run inside a foreign page. The functions are sent as text, so they may only use each other and their
 * `Tools`.
 */
import { STREAM_LIST } from '../page-media.ts';
import { otherProductHref, positive, productFacts, salePrice, storeShotOf } from '../product-rules.ts';
import { SITES } from '../sites.ts';
import { ANSWER_MAX } from './window-answer.ts';

const containing = (attribute: string, parts: string) =>
  parts.split(' ').map((part) => `[${attribute}*="${part}"]`);

const SELECTORS = {
  /** Selects the parts of shop pages that show other products. */
  other: [
    ...containing('class', 'recommend carousel also- banner promotion brandshop related similar rl-item'),
    ...containing('class', 'Banner Recommend Related'),
    ...containing('id', 'Carousel recommend banner'),
    ...containing('data-ruler', 'Banner Recommend'),
  ].join(', '),
  price: '.final-price-amount, .prod-sale-price .total-price strong, .total-price strong',
  productPictures:
    '.prod-image img, .product-image img, .product-detail-content-inside img, ._2tT_gkmAOr img, [class*="ImageThumbnail"] img',
  productText:
    '.prod-atf, .product-item-detail, #itemBrief, .product-detail-content-inside, .prod-description',
  blogPictures: '.se-main-container img',
};

const RULES = { otherProductHref, positive, productFacts, salePrice, storeShotOf };
const TABLES = {
  selectors: SELECTORS,
  max: ANSWER_MAX,
  stores: SITES.stores,
  placeHost: SITES.place.desktop,
  streamList: STREAM_LIST.source,
};
type Tools = typeof RULES & typeof TABLES;

/** Data that some websites store on their `window` object. */
interface PageGlobals {
  __PRELOADED_STATE__?: { product?: Record<string, unknown> & { A?: Record<string, unknown> } };
  __APOLLO_STATE__?: unknown;
}

function selected<Found extends Element = HTMLElement>(selector: string, limit?: number, root = document) {
  return [...root.querySelectorAll<Found>(selector)].slice(0, limit);
}

function metaValue(key: string): string {
  return selected<HTMLMetaElement>(`meta[property="${key}"], meta[name="${key}"]`)[0]?.content ?? '';
}

/** Returns an empty string for anything but a web address, and for the page's own address. */
function mediaAddress(value: string | null): string {
  if (!value?.trim() || !URL.canParse(value, location.href)) return '';
  const { href } = new URL(value, location.href);
  return /^https?:/i.test(href) && href !== location.href ? href : '';
}

function smallShown(width: number, height: number): boolean {
  return width > 0 && height > 0 && width < 100 && height < 100;
}

function shownPrice(tools: Tools): number | undefined {
  const currency = metaValue('product:price:currency') || metaValue('og:price:currency');
  if (currency && currency !== 'KRW') return undefined;
  const state = (window as PageGlobals).__PRELOADED_STATE__?.product;
  const product = state?.A ?? state;
  return (
    tools.positive(metaValue('product:price:amount') || metaValue('og:price:amount')) ??
    tools.positive(product?.discountedSalePrice ?? product?.salePrice) ??
    tools.positive(selected(tools.selectors.price)[0]?.textContent)
  );
}

function shownPictures(tools: Tools, named: readonly string[]) {
  const { selectors, max, stores } = tools;
  const pictures = new Map<string, { src: string; w: number; h: number; alt: string }>();

  function add(address: string, image?: HTMLImageElement): void {
    const src = mediaAddress(address);
    // Shops serve one picture under a path for each size. It is recognised by its long file name.
    const name = src.split('?')[0]!.split('/').pop()!;
    const key = name.length >= 24 ? name : src;
    if (!src || pictures.has(key) || pictures.size >= max.images) return;
    const alt = image?.alt.slice(0, max.alt) ?? '';
    pictures.set(key, { src, w: image?.naturalWidth ?? 0, h: image?.naturalHeight ?? 0, alt });
  }

  function gather(selector: string, { skipSmall = false, cards = true, root = document } = {}): void {
    for (const image of selected<HTMLImageElement>(selector, undefined, root)) {
      const link = image.closest('a[href]')?.getAttribute('href');
      const { width, height } = image.getBoundingClientRect();
      if (image.closest(selectors.other) || (skipSmall && smallShown(width, height))) continue;
      if (cards && link && tools.otherProductHref(link, location.href)) continue;
      const lazy = ['data-lazy-src', 'data-src', 'data-original'].map((name) => image.getAttribute(name));
      add(lazy.find(Boolean) || image.currentSrc || image.src, image);
    }
  }

  function gatherShots(store: keyof typeof stores, selector: string, limit: number): void {
    if (location.hostname !== stores[store].page) return;
    for (const element of selected(selector, limit)) {
      add(tools.storeShotOf(store, stores, (name) => element.getAttribute(name) ?? ''));
    }
  }

  for (const address of [...named, metaValue('og:image')]) add(address);
  gather(selectors.productPictures);
  // Linked photos are kept, because bloggers often link their own photo to the product in it.
  gather(selectors.blogPictures, { cards: false });
  gatherShots('apple', 'source[srcset], img[srcset]', 200);
  gatherShots('play', 'img[alt]', 300);
  if (pictures.size < 3) gather('article img, main img', { skipSmall: true });
  for (const frame of selected<HTMLIFrameElement>('iframe', 5)) {
    const { width, height } = frame.getBoundingClientRect();
    const root = frame.contentDocument;
    if (root && width >= 100 && height >= 100) gather('img', { skipSmall: true, root });
  }
  return [...pictures.values()];
}

function shownVideos({ max, streamList }: Tools) {
  const videos = new Map<string, { src: string; poster: string }>();
  function add(address: string | null, poster: string | null): void {
    const src = mediaAddress(address);
    if (!src || new RegExp(streamList, 'i').test(src) || videos.has(src) || videos.size >= max.videos) return;
    videos.set(src, { src, poster: mediaAddress(poster) });
  }
  for (const video of selected('video', 10)) {
    for (const source of [video, ...video.querySelectorAll('source')]) {
      add(source.getAttribute('src'), video.getAttribute('poster'));
    }
  }
  add(metaValue('og:video') || metaValue('og:video:url'), null);
  return [...videos.values()];
}

function renderedText(element: HTMLElement | null): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only what is shown counts; a drawing's parts have none
  return element?.innerText?.trim() ?? '';
}

/** Removes texts that nobody sees. `innerText` still includes those of hidden elements and tiny ones. */
function removeUnseen(): void {
  const unseen = selected('body *', 20_000).filter((element) => {
    const { width, height, right, bottom } = element.getBoundingClientRect();
    const { display, overflow, textIndent, fontSize } = getComputedStyle(element);
    const isOutside = width > 0 && height > 0 && (right + scrollX <= 0 || bottom + scrollY <= 0);
    const isCut = overflow !== 'visible' && (width <= 1 || height <= 1);
    const isTextless =
      Number.parseFloat(textIndent) < -500 || (fontSize === '0px' && !element.children.length);
    return display === 'none' || isOutside || isCut || isTextless;
  });
  for (const element of unseen) element.remove();
}

function outermost(selector: string, limit?: number): HTMLElement[] {
  return selected(selector, limit).filter((element) => !element.parentElement?.closest(selector));
}

/** Returns the whole card around a link. A smaller part such as a bare price could also occur elsewhere in the text. */
function cardAround(link: HTMLElement): HTMLElement {
  const leadsElsewhere = (other: Element) => other.getAttribute('href') !== link.getAttribute('href');
  let card = link;
  for (let parent = link.parentElement; parent && parent !== document.body; parent = parent.parentElement) {
    if (renderedText(parent).length > 400 || [...parent.querySelectorAll('a[href]')].some(leadsElsewhere))
      break;
    card = parent;
  }
  return card;
}

function shownText(tools: Tools): string {
  const { productText, other } = tools.selectors;
  const ofProduct = outermost(productText).map(renderedText).filter(Boolean).join('\n\n');
  let text = ofProduct.length >= 200 ? ofProduct : renderedText(document.body);
  function erase(elements: Iterable<HTMLElement>, minChars: number): void {
    for (const words of [...elements].map(renderedText)) {
      if (words.length >= minChars) text = text.replace(words, '\n');
    }
  }
  try {
    erase(outermost(`header, footer, nav, ${other}`, 300), 20);
    const links = selected('a[href]', 600).filter((link) =>
      tools.otherProductHref(link.getAttribute('href')!, location.href),
    );
    erase(new Set(links.map(cardAround)), 8);
  } catch {
    // If this fails, the text is used unchanged.
  }
  return text.replace(/\n{3,}/g, '\n\n');
}

function placeBlock({ placeHost, max }: Tools): string {
  if (!`.${location.hostname}`.endsWith(`.${placeHost}`)) return '';
  try {
    return JSON.stringify((window as PageGlobals).__APOLLO_STATE__)?.slice(0, max.apollo) ?? '';
  } catch {
    return '';
  }
}

function extractInPage(tools: Tools) {
  const { max } = tools;
  const blocks = selected('script[type="application/ld+json"]', 10).map((script) => script.textContent ?? '');
  const product = tools.productFacts(blocks, tools.positive);
  const price = tools.salePrice(metaValue, tools.positive) ?? product.price ?? shownPrice(tools);
  const heads = [
    product.name && `상품명: ${product.name}`,
    price && `판매가: ${Math.round(price).toLocaleString('en-US')}원`,
  ];
  const media = { images: shownPictures(tools, product.images), videos: shownVideos(tools) };
  removeUnseen();
  const text = [heads.filter(Boolean).join('\n'), shownText(tools)].filter(Boolean).join('\n\n');
  return {
    title: (document.title || metaValue('og:title')).slice(0, max.title),
    text: text.slice(0, max.text),
    price,
    rating: product.rating,
    reviews: product.reviews,
    ...media,
    apollo: placeBlock(tools),
    href: location.href.slice(0, max.address),
  };
}

const HELPERS = [
  selected,
  metaValue,
  mediaAddress,
  smallShown,
  shownPrice,
  shownPictures,
  shownVideos,
  renderedText,
  removeUnseen,
  outermost,
  cardAround,
  shownText,
  placeBlock,
];
const ruleFields = Object.entries(RULES).map(([name, rule]) => `${name}: ${rule}`);

export const EXTRACT_SOURCE = `(() => {
${HELPERS.join('\n')}
return (${extractInPage})({ ...${JSON.stringify(TABLES)}, ${ruleFields.join(', ')} });
})()`;

export const SCROLL_SOURCE = '(window.scrollBy(0, Math.max(800, 2 * window.innerHeight)), 0)';
