import { expect, it } from 'vitest';
import { pageMedia } from './page-media.ts';
import { otherProductHref } from './product-rules.ts';

it.each([
  ['/vp/products/7777?itemId=8888', true],
  ['/product/red-cup/7777/', true],
  ['/shop/view?goodsNo=7777', true],
  ['/vp/products/7777?itemId=5678', false],
  ['/products/1234/reviews', false],
  ['/products/7777/large.JPG', false],
  ['/brand/7777', false],
])('knows whether %s is another product', (href, isOther) =>
  expect(otherProductHref(href, 'https://shop.test/products/1234?itemId=5678')).toBe(isOther),
);

it("asks app stores for their screenshots in a film's size, and for no icon", async () => {
  const thumb = 'https://is3-ssl.mzstatic.com/image/thumb';
  const apple = [
    `a/1290x2796bb.webp 1x, ${thumb}/z/1x9bb.png`,
    'b/300x300bb.png',
    'AppIcon/600x300bb.png',
    'c/600x460bb.png',
  ]
    .map((rest) => `<source srcset="${thumb}/${rest}">`)
    .join('');
  expect((await pageMedia(apple, 'https://apps.apple.com/kr/app/id1')).images).toEqual([
    `${thumb}/a/600x1300bb.jpg`,
    `${thumb}/c/1300x997bb.jpg`,
  ]);
  expect((await pageMedia(apple, 'https://elsewhere.test/')).images).toEqual([]);

  const host = 'https://play-lh.googleusercontent.com';
  const play = `<img alt="스크린샷 이미지" src="${host}/a=w526-h296"><img alt="아이콘" src="${host}/b=w240">`;
  expect((await pageMedia(play, 'https://play.google.com/store/apps/details')).images).toEqual([
    `${host}/a=w1300-h1300`,
  ]);
});

it('takes five video files, but no stream list and not the page itself', async () => {
  const files = [1, 1, 2, 3, 4, 5, 6].map((number) => `<source src="${number}.mp4">`).join('');
  const html = `<meta property="og:video" content="live.M3U8?x"><video><source src="http://localhost/0.mp4">${files}`;
  expect((await pageMedia(html, 'https://a.test/')).videos).toEqual(
    [1, 2, 3, 4, 5].map((n) => `https://a.test/${n}.mp4`),
  );
});

it('reads on behind a broken block of product data, and drops a rating out of ten', async () => {
  const product = {
    '@type': 'Product',
    offers: { lowPrice: '₩16,720.4' },
    aggregateRating: { ratingValue: 9, ratingCount: 12 },
  };
  const html = ['{oops', JSON.stringify([product])].map(
    (json) => `<script type="application/ld+json">${json}</script>`,
  );
  expect((await pageMedia(html.join(''), 'https://a.test/')).facts).toEqual({ price: 16720, reviews: 12 });
});

it('takes the price after a discount', async () => {
  const html = [
    '<meta property="product:sale_price:amount" content="15000">',
    '<script type="application/ld+json">{"@type": "Product", "offers": {"price": 20000}}</script>',
  ];
  expect((await pageMedia(html.join(''), 'https://a.test/')).facts).toEqual({ price: 15_000 });
});

it('takes no price in another currency for won', async () => {
  const priceOf = async (priceCurrency?: string) => {
    const json = JSON.stringify({ '@type': 'Product', offers: { price: '29.99', priceCurrency } });
    const html = `<script type="application/ld+json">${json}</script>`;
    return (await pageMedia(html, 'https://a.test/')).facts.price;
  };
  expect(await Promise.all([undefined, 'KRW', 'USD'].map(priceOf))).toEqual([30, 30, undefined]);
});
