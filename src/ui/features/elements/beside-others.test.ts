import { expect, test } from 'vitest';
import type { Box } from '#geometry/crop-framing.ts';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import type { StageTextRects } from '#subtitles/stage/stage-text-rects.ts';
import { asWanted, besideAgain, besideOthers } from './beside-others.ts';

const shown = {
  layerRects: {},
  textRects: {
    playRes: { x: 1080, y: 1920 },
    title: { x: 140, y: 226, w: 800, h: 190 },
    captions: [{ x: 200, y: 1580, w: 680, h: 180 }],
  } as unknown as StageTextRects,
};

const clipWith = (layers: Layer[]) => ({ id: 'c', design: { layers }, segments: [] }) as unknown as Clip;
const time = { from: 0, to: 3 };
const sticker = (id: string): Layer => ({
  ...{ id, ...time, kind: 'image', path: `/${id}.png` },
  ...{ x: 0.6, y: 0.14, w: 0.34 },
});
const apart = (one: Layer, other: Layer) =>
  Math.abs(one.x - other.x) >= 0.34 || Math.abs(one.y - other.y) >= (0.34 * 1080) / 1920;

test('stickers added in a row stand beside each other and below the title', () => {
  const placed: Layer[] = [];
  for (const id of ['a', 'b', 'c'])
    placed.push(besideOthers(sticker(id), clipWith(placed), { ratio: 1 }, shown));
  for (const [at, one] of placed.entries()) {
    expect(one.y).toBeGreaterThan((226 + 190) / 1920);
    for (const other of placed.slice(at + 1)) expect(apart(one, other)).toBe(true);
  }
});

test('a new text or board finds a place clear of title and captions', () => {
  const text: Layer = { id: 't', ...time, kind: 'text', text: '여기에 입력', x: 0.5, y: 0.2, size: 80 };
  const board: Layer = { id: 'r', ...time, kind: 'rank', items: [{ label: '딸기' }], x: 0.08, y: 0.2 };
  for (const layer of [{ ...text, align: 'center' } as const, board]) {
    const { y } = besideOthers(layer, clipWith([]), {}, shown);
    expect(y).toBeGreaterThan((226 + 190) / 1920);
    expect(y).toBeLessThan(0.7);
  }
});

test('a sticker keeps clear of a band that is as wide as the frame', () => {
  const band: Layer = {
    ...{ id: 'band', ...time, kind: 'motion', template: 'place-band', theme: 'white' },
    ...{ x: 0, y: 0.5, lines: ['강릉'] },
  };
  const measured = { ...shown, layerRects: { band: { offsetX: 0, offsetY: 0, w: 1, h: 0.1 } } };
  const { y } = besideOthers({ ...sticker('s'), y: 0.45 }, clipWith([band]), { ratio: 1 }, measured);
  expect(y + (0.34 * 1080) / 1920 <= 0.5 || y >= 0.6).toBe(true);
});

test('a new element keeps off a face, unless that fills the frame', () => {
  const text: Layer = { id: 't', ...time, kind: 'text', text: '제철 딸기', x: 0.5, y: 0.2, size: 80 };
  const board: Layer = { id: 'r', ...time, kind: 'rank', items: [{ label: '딸기' }], x: 0.1, y: 0.2 };
  const beside = (layer: Layer, h: number) =>
    besideOthers(layer, clipWith([]), {}, shown, [{ x: 0.2, y: 0.05, w: 0.6, h }]).y;
  for (const layer of [text, board]) expect(beside(layer, 0.35)).toBeGreaterThan(0.4);
  for (const layer of [text, board])
    expect(beside(layer, 0.8)).toBe(besideOthers(layer, clipWith([]), {}, shown).y);
  expect(beside({ ...text, y: 0.5 }, 0.8), 'on the hair instead of the eyes').toBeLessThan(0.36);
});

test('cards added faster than the stage measures them stay apart, also when they make room for a face', () => {
  const size = { offsetX: 0, offsetY: 0, w: 0.8, h: 0.15 };
  const place = (card: Layer, cards: Layer[], heads: Box[]) =>
    besideOthers(card, clipWith(cards), { text: size }, shown, heads);
  const cardOf = (id: string): Layer => ({
    ...{ id, ...time, kind: 'motion', template: 'comment', theme: 'ink' },
    ...{ x: 0.1, y: 0.05, lines: ['말'] },
  });
  let cards: Layer[] = [];
  for (const id of ['a', 'b', 'c']) cards.push(place(cardOf(id), cards, []));
  // There is no free place for a fourth card, so it must cover the others as little as possible.
  const { y: last } = place(cardOf('d'), cards, []);
  for (const { y } of cards) expect(Math.abs(last - y)).toBeGreaterThan(size.h / 2);
  const face = { x: 0.3, y: 0.24, w: 0.4, h: 0.2 };
  for (const card of cards) {
    const moved = place(card, cards, [face]);
    cards = cards.map((each) => (each === card ? moved : each));
  }
  const tops = [...cards.map(({ y }) => y), 1].sort();
  for (const [at, top] of tops.slice(0, -1).entries())
    expect(tops[at + 1]! - top).toBeGreaterThanOrEqual(size.h - 1e-6);
});

test('a card lies on the forehead before it lies on the eyes, when another card has the only free place', () => {
  const cardOf = (id: string, y: number): Layer => ({
    ...{ id, ...time, kind: 'motion', template: 'price-tag', theme: 'ink' },
    ...{ x: 0.2, y, lines: ['9,900원'] },
  });
  const size = { offsetX: 0, offsetY: 0, w: 0.6, h: 0.12 };
  const measured = { ...shown, layerRects: { name: size } };
  const head = { x: 0.2, y: 0.05, w: 0.6, h: 0.6 };
  const clip = clipWith([cardOf('name', 0.67)]);
  const { y } = besideOthers(cardOf('price', 0.4), clip, { text: size }, measured, [head]);
  expect(y).toBeCloseTo((226 + 190) / 1920, 1);
});

test('a card whose text has grown is placed again, unless the user has moved it', () => {
  const card: Layer = {
    id: 'n',
    ...time,
    kind: 'motion',
    template: 'name-tag',
    theme: 'ink',
    x: 0,
    y: 0.7,
    lines: [],
  };
  const sized = (h: number) => ({ text: { offsetX: 0, offsetY: 0, w: 0.5, h } });
  const clip = clipWith([]);
  const low = besideOthers(card, clip, sized(0.06), shown);
  const grown = besideAgain(low, clip, sized(0.2), shown);
  expect(grown.y + 0.2).toBeLessThan(1580 / 1920);
  expect(besideAgain(grown, clip, sized(0.06), shown)).toEqual(low);
  const moved = { ...low, y: 0.75 };
  expect(besideAgain(moved, clip, sized(0.2), shown)).toBe(moved);
});

test('an upright video becomes small enough to stand between title and captions', () => {
  const video = { id: 'v', ...time, kind: 'video', path: '/v.mp4', x: 0.2, y: 0.3, w: 0.6 } as const;
  const { x, y, w } = besideOthers(video, clipWith([]), { ratio: 16 / 9 }, shown);
  expect(y).toBeGreaterThan((226 + 190) / 1920);
  expect(y + w).toBeLessThan(1580 / 1920);
  expect([w > 0.4, Math.abs(x + w / 2 - 0.5) < 0.01]).toEqual([true, true]);
});

test('only on a wide frame, a price goes beside the head, and it is placed anew from where it was wanted', () => {
  const price: Layer = {
    ...{ id: 'p', ...time, kind: 'motion', template: 'price-tag', theme: 'ink' },
    ...{ x: 0.5, y: 0.4, lines: ['39,000원'] },
  };
  const clip = { ...clipWith([]), design: { layers: [], aspect: '16:9' } } as unknown as Clip;
  const measures = { text: { offsetX: -0.15, offsetY: 0, w: 0.3, h: 0.18 } };
  const head = { x: 0.38, y: 0.05, w: 0.24, h: 0.6 };
  const placedIn = (clip: Clip) => besideOthers(price, clip, measures, { ...shown, textRects: null }, [head]);
  expect(placedIn(clipWith([])).x, "an upright video has a platform's buttons there").toBe(0.5);
  const beside = placedIn(clip);
  expect(Math.abs(beside.x - 0.5)).toBeGreaterThan(0.27);
  expect(beside.y).toBe(0.4);
  expect(asWanted(beside)).toMatchObject({ x: 0.5, y: 0.4 });
  expect(asWanted({ ...beside, x: 0.7 }).x, 'moved by hand').toBe(0.7);
});
