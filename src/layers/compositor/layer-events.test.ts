/*
 * Checks the exact subtitle text that layers turn into, the styles and tracks they share, and the
 * box measured for a text. `build` reads plain objects as a payload, hands the drawable layers to
 * `buildLayerEvents` and cuts each event down to the part from its first brace. The tests then
 * compare override tags, or read bar widths out of the drawing commands. Positions are pixels of
 * the 1080 by 1920 grid, so the expected coordinates depend on `playRes` and `place`.
 */
import { expect, test } from 'vitest';
import type { TextLayer } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { drawableLayers } from '../model/layer-model.ts';
import { buildLayerEvents } from './layer-events.ts';
import { textLayerRect } from './text-layer.ts';

const playRes = { x: 1080, y: 1920 };
const place = { from: 1, to: 3, x: 0.1, y: 0.2 };
const text = { kind: 'text', text: '안녕', color: 'white' };

function build(...sent: object[]) {
  const { layers } = drawableLayers(
    readPayload({ layers: sent.map((layer) => ({ ...place, ...layer })) }).layers,
  );
  const built = buildLayerEvents({ layers, playRes, resolveFontFamily: (preset = 'Captions') => preset });
  return { ...built, texts: built.assEvents.map((event) => event.slice(event.indexOf('{'))) };
}

// `place` gives the position: 0.1 of 1080 is 108, and 0.2 of 1920 is 384. In the typing cases an
// emoji with its skin tone is one step, decomposed syllables come out composed, and a word joiner
// after the backslash keeps libass from reading an escape.
test.each<[object, string]>([
  [{}, String.raw`{\pos(108,384)\an7\fs48\c&HFFFFFF&}안녕`],
  [{ opacity: 0.5, align: 'center' }, String.raw`\an8\fs48\c&HFFFFFF&\1a&H7F&\3a&HD4&\4a&H7F&}`],
  [
    {
      box: 'ink',
      size: 50,
      outline: { color: 'blue', width: 9 },
      shadow: { color: '#f00', depth: 3 },
      bold: true,
    },
    String.raw`\c&HFFFFFF&\3c&H281C14&\3a&H00&\bord14\shad0\4c&H0000FF&\4a&H00&\shad3\b1}`,
  ],
  [{ anim: 'slide-left' }, String.raw`{\move(52,384,108,384,0,260)\an7\fs48\c&HFFFFFF&\fad(260,200)}`],
  // The outline stays half transparent, as without an entrance animation.
  [
    { anim: 'typing', text: '\n가 나' },
    String.raw`\fad(0,200)}{\alpha&HFF&\t(0,1,\1a&H00&\3a&HAA&\4a&H00&)}가{\alpha&HFF&\t(55,56,\1a&H00&\3a&HAA&\4a&H00&)} {`,
  ],
  [{ anim: 'typing', text: '\\가' }, '\\\u2060{\\alpha'],
  [
    { anim: 'typing', text: '👍🏽가'.normalize('NFD') },
    '}👍🏽{\\alpha&HFF&\\t(55,56,\\1a&H00&\\3a&HAA&\\4a&H00&)}가',
  ],
])('a text with %j', (more, expected) => {
  expect(build({ ...text, ...more }).texts[0]).toContain(expected);
});

// The blank text leaves no style, so `Unused` does not appear. Size 90 needs no style of its own,
// because the size stands in the event. The fireworks last 0.1 seconds and leave no `burn` track.
test('layers share their styles, and blended effects go to one track for each mode', () => {
  const flash = { kind: 'effect', effect: 'flash' };
  const rank = { kind: 'rank', items: [{ label: '가' }] };
  const built = build(
    { ...text, text: ' ', fontFamily: 'Unused' },
    text,
    { ...text, box: 'ink' },
    { ...text, size: 90, anim: 'fade' },
    { ...text, fontPreset: 'Jua', fontFamily: 'Mine' },
    rank,
    rank,
    { kind: 'motion', template: 'shout' },
    { kind: 'motion', template: 'whisper' },
    { ...flash, blend: 'screen' },
    { kind: 'effect', effect: 'fireworks', blend: 'burn', to: 1.1 },
    { ...flash, blend: 'screen' },
  );
  expect(built.assStyles.map((line) => line.split(',', 3).join())).toEqual([
    'Style: LayerText,Captions,48',
    'Style: LayerText2,Captions,48',
    'Style: LayerText3,Mine,48',
    'Style: RankBoard,Captions,42',
    'Style: MotionText,Captions,44',
    'Style: MotionBox,Captions,44',
  ]);
  expect(built.assEventOwners.slice(0, 5).map(({ settle }) => settle)).toEqual([0, 0, 0.26, 0, 0.58]);
  expect(built.blendTracks).toMatchObject([{ mode: 'screen', events: { length: 2 }, owners: { length: 2 } }]);
});

test('the bars of a ranking follow its values, else its places, and hold their texts', () => {
  const ranked = (label: string, color: string, ...values: unknown[]) =>
    build({
      kind: 'rank',
      x: 0.08,
      color,
      items: values.map((value) => ({ label, value })),
    }).texts;
  const board = (color: string, ...values: unknown[]) => ranked('가', color, ...values);
  const widths = (...values: unknown[]) =>
    board('ink', ...values)
      .flatMap((line) => /b \d+ 0 (\d+) 21/.exec(line)?.[1] ?? [])
      .join();
  // The full width is 907, and 80 of 100 gives 726. An item without a value takes the width of its
  // place, here 798 for the second, and so do items without a positive value.
  expect([widths(100, 80, 10), widths(50, undefined, 20), widths(0, -3)]).toEqual([
    '907,726,308',
    '907,798,363',
    '907,798',
  ]);
  // Each item makes four events: bar, place, name and value. `slice(4)` therefore begins at the
  // second item, whose bar is 454 wide, half of 907.
  expect(board('yellow', 9, 4.5).slice(4)).toEqual([
    String.raw`{\an7\pos(86,494)\p1\c&H00F5FF&\fscx0\t(140,560,\fscx100)\fad(0,200)}m 46 0 l 408 0 b 433 0 454 21 454 46 b 454 71 433 92 408 92 l 46 92 b 21 92 0 71 0 46 b 0 21 21 0 46 0{\p0}`,
    String.raw`{\an4\pos(125,540)\fs42\b1\c&H281C14&\alpha&HFF&\t(350,560,\alpha&H00&)\fad(0,200)}2`,
    String.raw`{\an4\pos(182,540)\fs42\c&H281C14&\alpha&HFF&\t(350,560,\alpha&H00&)\fad(0,200)}가`,
    String.raw`{\an6\pos(507,540)\fs42\b1\c&H281C14&\alpha&HFF&\t(560,720,\alpha&H00&)\fad(0,200)}4.5`,
  ]);
  expect(board('blue', 1)[1]).toContain('\\c&HFFFFFF&');

  // The second bar grows to fit its name and value, and the third remains the shortest.
  const [first, second, third] = ranked('수제 불고기 버거', 'ink', 100, 40, 10).flatMap(
    (line) => /b \d+ 0 (\d+) 21/.exec(line)?.[1] ?? [],
  );
  // This comes to about 462, while 40 of 100 alone would give a bar of 363, so the second bar must
  // have been widened.
  const texts = 182 - 86 + 42 * 0.84 * 8 + 42 * 2;
  expect([Number(first), Number(second) > Number(third), Number(third) > texts]).toEqual([907, true, true]);
  // Index 2 is the name of the first item. It ends before the emoji, not in the middle of its
  // surrogate pair.
  const long = ranked(`${'가'.repeat(23)}🙂`, 'ink', 9, 4)[2]!;
  expect([long.endsWith(`}${'가'.repeat(23)}`), Number(/fs(\d+)/.exec(long)![1]) < 42]).toEqual([true, true]);
});

test('the box of a text reaches as far as its edge, and a row that can not be measured is guessed', () => {
  const layer = { ...text, text: '가나다\n가나다라마', size: 60, box: 'ink', align: 'center' } as TextLayer;
  const widthOf = (row: string) => (row.length === 3 ? 100 : null);
  // The guessed second row is the wider one and decides `w`. With an edge of 17 pixels on each
  // side, two rows of 60 are 154 high, and 154 / 1920 is 0.0802.
  expect(textLayerRect(layer, { playRes, widthOf })).toEqual({
    offsetX: -0.1407,
    offsetY: -0.0089,
    w: 0.2815,
    h: 0.0802,
  });
});
