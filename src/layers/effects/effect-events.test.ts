/*
 * Checks effects by the subtitle text they produce, without rendering a picture. Two tests run
 * through the whole catalogue, so a newly listed effect is covered as soon as it is added there;
 * the others pin exact tags, times and event counts for chosen effects. Many expected strings
 * depend on the order of random draws or of tags, so a harmless-looking reordering in the drawing
 * code can fail here.
 */
import { expect, test } from 'vitest';
import { hasPoint, LAYER_EFFECTS, type LayerEffect } from '#shared/project/looks/effect-catalogue.ts';
import type { EffectLayer } from '#shared/project/project-types.ts';
import { EFFECT_COLORS } from './effect-colours.ts';
import { drawing, flicker } from './effect-drawing.ts';
import { type EffectOptions, effectEvents, effectRunsOutAt } from './effect-events.ts';
import { seedFrom } from './seeded-random.ts';
import { circle, heart, sparkle, star } from './shapes.ts';

const draw = (effect: LayerEffect, to: number, more: Partial<EffectOptions> = {}) =>
  effectEvents({ effect, from: 0, to, ...more });
/**
 * Keeps the start and end fields and strips the `0:00:0` prefix, so `0:00:01.60` becomes `1.60`.
 * This shortens only times below ten seconds.
 */
const timesOf = (events: string[]) =>
  events.map((event) => event.split(',').slice(1, 3).join(' ').replaceAll('0:00:0', ''));

test('every effect draws whole events inside its time, and takes a colour exactly when it says so', () => {
  for (const effect of LAYER_EFFECTS) {
    // A start other than 0 and a rate other than 1 make a mistake in converting played time fall
    // outside the 1 to 3 seconds matched below.
    const events = effectEvents({ effect, from: 1, to: 3, rate: 1.5, playRes: { x: 1920, y: 1080 } });
    expect(events.length, effect).toBeGreaterThan(0);
    for (const event of events) {
      expect(event, effect).toMatch(
        /^Dialogue: 0,0:00:0[12]\.\d\d,0:00:0([12]\.\d\d|3\.00),EffectLines,,0,0,0,,\{\\an/,
      );
      expect(event, effect).not.toMatch(/NaN|undefined|Infinity|-0\b/);
    }
    // ASS writes colours as blue, green, red, so `#123456` appears as `563412`.
    const takesColour = draw(effect, 4, { color: '#123456' }).join().includes('&H563412&');
    expect(takesColour, effect).toBe(effect in EFFECT_COLORS);
  }
  // NaN needs its own case: `to <= from` is false for it, so only the finiteness test returns the
  // empty list.
  expect([draw('rain', 0), draw('rain', Number.NaN)]).toEqual([[], []]);
});

test('an effect moves with its layer exactly when the catalogue says so', () => {
  for (const effect of LAYER_EFFECTS) {
    const moves = draw(effect, 2, { x: 0.2, y: 0.2 }).join() !== draw(effect, 2, { x: 0.7, y: 0.7 }).join();
    expect(moves, effect).toBe(hasPoint(effect));
  }
});

test('the seed alone decides the scattering', () => {
  // Layer ids become seeds through this hash, so changed values would rearrange the shapes of
  // existing layers.
  expect(['', 'a', '가'].map((text) => seedFrom(text))).toEqual([2166136261, 3826002220, 73554207]);
  // One effect for each path: lines derive three seeds from one (7 gives 21, 22 and 23), while
  // overlays use the seed directly.
  for (const effect of ['focus-lines', 'snow'] as const) {
    expect(draw(effect, 2, { seed: 7 })).toEqual(draw(effect, 2, { seed: 7 }));
    expect(draw(effect, 2, { seed: 7 })).not.toEqual(draw(effect, 2, { seed: 8 }));
  }
});

test('shapes and their events are written in whole numbers, halves up', () => {
  expect([star(100), heart(100), sparkle(46)]).toEqual([
    'm 0 -50 l 13 -18 48 -15 21 7 29 40 0 23 -29 40 -21 7 -48 -15 -13 -18',
    'm 0 45 b -55 5 -52 -47 -17 -45 b -5 -44 0 -30 0 -22 b 0 -30 5 -44 18 -45 b 53 -47 55 5 0 45',
    'm 0 -23 l 5 -5 l 23 0 l 5 5 l 0 23 l -5 5 l -23 0 l -5 -5',
  ]);
  expect(
    drawing({ pos: [540, 960], path: circle(10), color: '#ffffff', opacity: 0.9, blur: 1, fade: [0, 250] })
      .text,
  ).toBe(
    String.raw`{\an5\pos(540,960)\p1\1c&HFFFFFF&\1a&H19&\blur1\fad(0,250)}m 20 10 b 20 16 16 20 10 20 b 4 20 0 16 0 10 b 0 4 4 0 10 0 b 16 0 20 4 20 10{\p0}`,
  );
  // 400 ms make five slices of 80 ms, and variant 1 shows in slices 1 and 4. Slice 3 writes no tag
  // because it stays hidden like slice 2. Opacity 0.35 gives 0.65 × 255, rounded to 166, or A6.
  expect(flicker(1, 400, { opacity: 0.35 })).toBe(
    String.raw`\alpha&HFF&\t(80,81,\alpha&HA6&)\t(160,161,\alpha&HFF&)\t(320,321,\alpha&HA6&)`,
  );
});

// Positions clamp to the frame, so x 1.7 lands at 1080. Speed divides tag times, yet a switch
// keeps at least one millisecond, as in `70,71`. Layer opacity multiplies an effect's own
// transparency, so rain at half opacity gets B9, not 80.
test.each<[LayerEffect, number, Partial<EffectOptions>, string]>([
  ['vignette', 2, {}, String.raw`{\an7\pos(-216,-384)\p1`],
  ['rainbow', 2, { playRes: { x: 1920, y: 1080 } }, String.raw`{\an7\pos(290,140)\p1`],
  ['dizzy', 2.6, {}, String.raw`\t(\frz-1080)`],
  ['sunbeam', 2.5, {}, String.raw`\t(\frz-20)`],
  ['anger', 0.3, {}, String.raw`\t(0,150,\fscx120\fscy120)\t(150,300,\fscx100\fscy100)}`],
  ['rec', 1.2, {}, String.raw`\t(500,501,\alpha&HFF&)\t(1000,1001,\alpha&H00&)}`],
  ['burst', 2, { x: 1.7 }, String.raw`\pos(1080,864)\p1\1c&H3FD2FF&`],
  ['burst', 2, { rate: 1.5 }, String.raw`\fad(0,133)\fscx0\fscy0\t(0,93,\fscx112\fscy112)\t(93,160,`],
  ['glitch', 2, { rate: 2 }, String.raw`\t(70,71,`],
  ['shock', 2, { rate: 1.9 }, String.raw`\t(126,127,`],
  ['speed-lines', 2, { rate: 2 }, String.raw`\c&HFFFFFF&\t(40,41,\alpha&HFF&)\t(120,121,\alpha&H00&)`],
  [
    'focus-lines',
    0.3,
    { opacity: 0.5 },
    String.raw`{\alpha&H80&\an7\pos(0,0)\p1\c&HFFFFFF&\t(80,81,\alpha&HFF&)\t(240,241,\alpha&H80&)}`,
  ],
  ['rain', 2, { opacity: 0.5 }, String.raw`\1a&HB9&`],
])('%s over %d s with %j', (effect, to, more, tags) => {
  expect(draw(effect, to, more).join('\n')).toContain(tags);
});

test('laps and repeats end with the layer, and none begins just before', () => {
  expect(timesOf(draw('flash', 3.5, { loop: true }))).toEqual([
    '0.00 0.60',
    '1.00 1.60',
    '2.00 2.60',
    '3.00 3.50',
  ]);
  // A fourth lap would start at 3.00, which is not below 3.05 − 0.1, so it is dropped.
  expect(draw('flash', 3.05, { loop: true })).toHaveLength(3);
  // At double speed a lap takes 0.5 s instead of 1 s, and the flash itself 0.3 s instead of 0.6 s.
  expect(timesOf(draw('flash', 1, { loop: true, rate: 2 }))).toEqual(['0.00 0.30', '0.50 0.80']);
  // Snow has no lap duration, so `loop` changes nothing.
  expect(draw('snow', 4, { loop: true })).toEqual(draw('snow', 4));
  expect(timesOf(draw('zzz', 0.7))).toEqual(['0.00 0.70', '0.40 0.70']);
  expect([0.1, 0.3, 10].map((to) => draw('fireworks', to).length)).toEqual([0, 22, 260]);
});

test('a long effect stops at its cap, and tells when', () => {
  // The cap grows with the rate: 260 × 2 = 520.
  expect(draw('rain', 60, { rate: 2 })).toHaveLength(520);
  const layer: EffectLayer = { id: 'a', kind: 'effect', effect: 'rain', from: 10, to: 40, x: 0, y: 0 };
  // Precision 0 accepts a difference below 0.5 s. The exact moment depends on the seed made from
  // the id.
  expect(effectRunsOutAt(layer)).toBeCloseTo(16.3, 0);
  expect([effectRunsOutAt({ ...layer, to: 15 }), effectRunsOutAt({ ...layer, effect: 'flash' })]).toEqual([
    null,
    null,
  ]);
});
