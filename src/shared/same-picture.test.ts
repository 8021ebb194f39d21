import sharp, { type Sharp } from 'sharp';
import { expect, test } from 'vitest';
import { LOOK_EDGE, lookOf, showSame } from './same-picture.ts';

const photo = (name: string) => sharp(`test/fixtures/link-site/pictures/${name}.jpg`);
const PRICES = [4900, 5900, 8900, 9900];

/** A menu with one price for each line. */
const menu = (prices: readonly number[]) => {
  const lines = prices.map((price, at) => `<text x="90" y="${300 + 300 * at}">${price}</text>`).join('');
  const paper = '<rect width="1080" height="1440" fill="white"/>';
  return sharp(
    new TextEncoder().encode(`<svg width="1080" height="1440" font-size="64">${paper}${lines}</svg>`),
  );
};

async function lookAt(picture: Sharp) {
  const size = { width: LOOK_EDGE, height: LOOK_EDGE, fit: 'fill' } as const;
  const whole = sharp(await picture.png().toBuffer());
  return lookOf(await whole.resize(size).toColourspace('srgb').ensureAlpha().raw().toBuffer());
}

const sent = async (picture: Sharp, width?: number) =>
  sharp(await picture.resize(width).jpeg({ quality: 60 }).toBuffer());
const part = (picture: Sharp, left: number) => picture.extract({ left, top: 0, width: 500, height: 400 });

test.each<[string, Sharp, Sharp | Promise<Sharp>, boolean]>([
  ['a photo that was sent', photo('cup-table'), sent(photo('cup-table')), true],
  ['a smaller copy', photo('cat'), sent(photo('cat'), 480), true],
  ['a menu that was sent', menu(PRICES), sent(menu(PRICES)), true],
  ['a menu with a new price', menu(PRICES), menu(PRICES.with(2, 9900)), false],
  ['the next photo of a series', part(photo('cup-table'), 0), part(photo('cup-table'), 4), false],
  ['the product turned a little', photo('cup-white'), photo('cup-white').rotate(1), false],
  ['the product in another colour', photo('cup-cream'), photo('cup-cream').modulate({ hue: 90 }), false],
  ['an empty picture', menu([]), sent(menu([])), false],
])('%s: %s', async (_, before, now, expected) => {
  expect(showSame(await lookAt(before), await lookAt(await now))).toBe(expected);
});
