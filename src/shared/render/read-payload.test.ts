/*
 * Feeds loose input to readPayload and pins down what remains of it. A table sends single fields
 * with values that are valid, out of range or of the wrong type, where undefined means that the
 * field is dropped. Further tests cover a whole title, cuts and lines whose places must hold, and
 * the key order that lets equal settings give equal JSON.
 */
import { expect, test } from 'vitest';
import { readPayload } from './read-payload.ts';
import type { RenderPayload } from './render-payload.ts';

test('anything but a record is an empty payload, and fields that nobody knows are dropped', () => {
  // In a literal, __proto__: null takes the prototype away and adds no key, so constructor is here
  // an ordinary sent key that must vanish like own.
  for (const sent of [null, 'x', [], 7, { layout: 'sideways', __proto__: null, constructor: 'x', own: 1 }])
    expect(readPayload(sent)).toEqual({});
});

type Field = keyof RenderPayload;

// Halves round upwards, as Math.round does: -0.125 seconds are -2.5 steps of 0.05, become -2 steps
// and are read as -0.1, while 0.13 is 2.6 steps and becomes 0.15. The pairs also show where a
// number may come as a text: '50' is refused for captionPositionY, but '-3.5' is read for
// captionOffsetY.
test.each<[Field, [sent: unknown, read: unknown][]]>([
  [
    'captionBackground',
    [
      ['card', 'card'],
      ['Card', undefined],
    ],
  ],
  [
    'thumbnailAt',
    [
      [3.2, 3.2],
      ['x', undefined],
    ],
  ],
  [
    'captionScale',
    [
      [1.2, 1.2],
      ['1.5', 1.5],
      [0.1, 0.75],
      [9, 2.5],
      [0, undefined],
      ['x', undefined],
    ],
  ],
  [
    'captionLetterSpacing',
    [
      [12.5, 13],
      [-12.5, -10],
      [45, 30],
      ['7', 7],
      ['abc', undefined],
    ],
  ],
  [
    'captionOffsetY',
    [
      [-70, -50],
      ['-3.5', -3.5],
      ['abc', undefined],
    ],
  ],
  [
    'captionPositionY',
    [
      [120, 100],
      ['50', undefined],
    ],
  ],
  [
    'captionOffsetSeconds',
    [
      [0.12, 0.1],
      [0.13, 0.15],
      [-0.125, -0.1],
      [1.7, 1],
      ['0.3', 0.3],
    ],
  ],
  [
    'maxLineChars',
    [
      [16, 16],
      [31, undefined],
      ['16', undefined],
    ],
  ],
  [
    'backgroundStrength',
    [
      ['light', 'light'],
      [150, 100],
      ['50', undefined],
    ],
  ],
  [
    'captionColor',
    [
      ['ink', 'ink'],
      [' #Abc ', '#Abc'],
      ['ff8800', '#ff8800'],
      ['red', undefined],
    ],
  ],
  // An unknown colour becomes green where something must be drawn.
  [
    'captionAnimationColor',
    [
      ['red', 'green'],
      ['', undefined],
    ],
  ],
  [
    'translationFontFamily',
    [
      [' My,{\\b1}\u0000 Font\n ', 'Myb1 Font'],
      [',{}', undefined],
      [7, undefined],
    ],
  ],
  [
    'speed',
    [
      ['1.5', 1.5],
      [1.37, 1.35],
      [9, 2],
      [0, undefined],
    ],
  ],
  ['videoCard', [[{ soft: true, border: '0x112233' }, { border: '#112233' }]]],
  [
    'sourceVolume',
    [
      ['1.5', 1.5],
      [3, undefined],
    ],
  ],
  [
    'bgm',
    [
      [{ id: 'none' }, undefined],
      [
        { id: 'a', volume: '9' },
        { id: 'a', volume: 0.35 },
      ],
    ],
  ],
  [
    'sfx',
    [
      [
        [{ sound: 'pop', at: '3', volume: 9 }, null, { sound: 'pop', at: -1 }],
        [{ sound: 'pop', at: 3, volume: 2 }],
      ],
    ],
  ],
])('%s is read within its limits', (field, cases) => {
  for (const [sent, read] of cases) expect(readPayload({ [field]: sent })[field]).toEqual(read);
});

test('a title of an older page keeps its lines, and one with nothing to draw is none', () => {
  // The empty scale counts as not chosen, so it leaves no key in the result.
  const old = { mode: 'fixed', text: ' Big\n{news}\\ ', accentText: '둘', accentColor: 'blue', scale: '' };
  expect(readPayload({ title: old }).title).toEqual({
    mode: 'fixed',
    line1: 'Big {news}\\',
    line2: '둘',
    line2Color: 'blue',
  });
  // The blank line1 is present, so the older text doesn't take its place, and the title is left
  // without a line to draw.
  expect(readPayload({ title: { mode: 'fixed', line1: ' ', text: '옛 제목' } })).toEqual({});
});

test('cuts and lines keep their places, whatever stands between them', () => {
  // The null among the words discards all word times of the line, whereas the invalid cue 3 is
  // left out by itself.
  const line = {
    startSeconds: '1',
    id: 7,
    text: '말',
    words: [{ text: '말', from: 0, to: 1 }, null],
    cues: ['말', 3],
  };
  // An empty personBlur lacks its amount and mode. It reads as false and not as absent, which
  // switches the effect off for this cut.
  const segments = [
    null,
    { sourceStartSeconds: '4', sourceEndSeconds: 9, personBlur: {}, captions: [null, line] },
  ];
  const { candidate } = readPayload({ candidate: { segments } });
  expect(candidate?.segments).toEqual([
    { sourceStartSeconds: 0, sourceEndSeconds: 0 },
    {
      sourceStartSeconds: 4,
      sourceEndSeconds: 9,
      personBlur: false,
      captions: [{ sourceIndex: 1, startSeconds: 1, id: '7', text: '말', cues: ['말'] }],
    },
  ]);
  // The editor sends the whole clip after each edit, so unchanged cuts must not be read again.
  expect(readPayload({ candidate: { segments } }).candidate?.segments?.[1]).toBe(candidate?.segments?.[1]);
});

test('equal pictures are asked for in the same words', () => {
  const one = readPayload({ speed: 1.5, layout: 'original-fit', captionScale: 1.2 });
  // The same settings in another order, with the speed as a text and two keys that add nothing.
  // Comparing JSON also checks the order of the keys, which toEqual would ignore.
  const same = readPayload({ captionScale: 1.2, speed: '1.5', layout: 'original-fit', bgm: null, odd: 1 });
  expect(JSON.stringify(same)).toBe(JSON.stringify(one));
  // Reading a payload a second time must change nothing.
  expect(JSON.stringify(readPayload(one))).toBe(JSON.stringify(one));
});
