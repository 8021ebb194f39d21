import { expect, test } from 'vitest';
import {
  entrySettleMs,
  freezeAssEvents,
  freezeLayerEvents,
  parseAssTime,
  resolveOverrides,
  settledMoment,
} from './ass-freeze.ts';
import { formatAssTime } from './ass-text.ts';

const event = (text: string, start = 0, end = 5) =>
  `Dialogue: 3,${formatAssTime(start)},${formatAssTime(end)},LayerText,,0,0,0,,${text}`;
const freeze = (text: string, atSeconds: number, end = 5) =>
  freezeAssEvents({ events: [event(text, 0, end)], atSeconds, spanSeconds: 2, formatAssTime })[0];

test('tags that change over time end in their state at the moment', () => {
  const at = (block: string, elapsed: number, duration = 2000) =>
    resolveOverrides(block, elapsed, duration).tags;
  const grow = '\\t(0,400,\\fscx120\\clip(0,0,40,10))';
  expect([at(grow, 150), at(grow, 250)]).toEqual(['', '\\fscx120\\clip(0,0,40,10)']);
  expect([at('\\b1\\t(\\fscx120)\\i1', 999), at('\\t(1.5,\\fscx120)', 1000)]).toEqual([
    '\\b1\\i1',
    '\\fscx120',
  ]);
  const move = '\\move(100,200,500,600,0,1000)';
  expect([at(move, 250), at(move, 1000)]).toEqual(['\\pos(200,300)', '\\pos(500,600)']);
  expect(at('\\move(100,200,500,600)', 1000)).toBe('\\pos(300,400)');
  expect(at('\\move(100.50, 200,500,600)', 0)).toBe('\\pos(100.50,200)');
  // Invalid tags stay unchanged, even one with an unclosed parenthesis.
  for (const odd of ['\\fad(1)', '\\move(1,2)', 'plain\\pos(1,2)', '\\clip(0,(1'])
    expect(at(odd, 10)).toBe(odd);
});

test('a line that is off or faded out at the moment is left out', () => {
  const faded = '{\\fad(300,250)\\b1}글, 쉼표';
  expect([freeze(faded, 0.1), freeze(faded, 4.9), freeze(faded, 5.1)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(freeze(faded, 0.2)).toBe(event('{\\b1}글, 쉼표', 0, 2));
  // Only the first fade of a line has an effect.
  expect(freeze('{\\fad(0,0)}{\\fad(3000,0)}글', 0.1)).toBe(event('{}{}글', 0, 2));
  const long = '{\\fade(255,0,255,0,400,4000,5000)}글';
  expect([freeze(long, 0.1), freeze(long, 4.6)]).toEqual([undefined, undefined]);
  expect(freeze(long, 4.4)).toBe(event('{}글', 0, 2));
});

test('what is no dialogue line of full length comes out as it was', () => {
  const events = ['Comment: 0,0:00:00.00,x', 'Dialogue: 1,2,3', event('글')];
  const options = { spanSeconds: 2, formatAssTime };
  expect(freezeAssEvents({ ...options, events: events.slice(0, 2), atSeconds: 1 })).toEqual(
    events.slice(0, 2),
  );
  expect(freezeAssEvents({ ...options, events, atSeconds: Number.NaN })).toEqual(events);
  expect([parseAssTime(' 1:02:03.456 '), parseAssTime('0:1'), parseAssTime('')]).toEqual([
    3723.456,
    null,
    null,
  ]);
});

test('a layer is shown when it is fully there and not yet leaving', () => {
  const layer = { from: 3, to: 8 };
  expect([settledMoment(3.1, layer, 0.4), settledMoment(5, layer, 0.4)]).toEqual([3.4, 5]);
  expect(settledMoment(3.05, { from: 3, to: 3.3 }, 0.4)).toBeCloseTo(3.15);
  expect(settledMoment(3.05, { from: 3 }, 0.4)).toBe(3.05);
  const entering = ['\\fad(300,0)', '\\t(0,600,\\fscx100)', '\\t(800,900,\\alpha&HFF&)', '\\t(\\b1)'];
  expect(entrySettleMs(entering.map((tag) => event(`{${tag}}글`)))).toBe(600);

  // All lines of a layer use the same moment, when the slowest of them has fully appeared.
  const owner = { layer, settle: null };
  const events = [
    event('{\\fad(400,0)}글', 3, 8),
    event('{\\t(0,1000,\\b1)}글', 3, 8),
    event('{\\fad(400,0)}글', 3, 8),
  ];
  expect(
    freezeLayerEvents({
      events,
      owners: [owner, owner, null],
      atSeconds: 3.1,
      spanSeconds: 2,
      formatAssTime,
    }),
  ).toEqual([event('{}글', 0, 2), event('{\\b1}글', 0, 2)]);
});
