import { expect, test } from 'vitest';
import type { Clip, Segment } from '#shared/project/project-types.ts';
import {
  faceInOutput,
  type NameCard,
  nameTagLayers,
  nameTagPlace,
  peopleCandidates,
  personRows,
  placeNameTags,
} from './name-tags.ts';

const canvas = { width: 1080, height: 1920 };
const size = { width: 0.3, height: 0.08 };
const shown = (cx: number, cy: number) => ({ cx, cy, top: cy - 0.06, chin: cy + 0.06 });

test('people are told apart by the place and size of their faces, unless they were found together', () => {
  const face = (cx: number, h = 0.2) => ({ cx, cy: 0.4, h, aspect: 1.78 });
  const cuts: Partial<Segment>[] = [
    { face: face(0.9), angle: 'other' },
    { face: face(0.3), speed: 2 },
    { face: face(0.35) },
    { face: face(0.3, 0.5) },
    { face: face(0.7) },
  ];
  const segments = cuts.map((cut) => ({ ...cut, sourceStart: 10, sourceEnd: 12 }));
  const clip = { design: {}, segments } as Clip;
  const found = (...people: number[]) =>
    peopleCandidates(
      clip,
      people.map((cx) => face(cx)),
    ).map(({ key, start, face }) => `${key} ${face.cx} at ${start}`);
  expect(found(0.5)).toEqual(['p0 0.3 at 2', 'p1 0.3 at 5', 'p2 0.7 at 7']);
  expect(found(0.8, 0.2)).toEqual(['p0 0.2 at 2', 'p1 0.8 at 2']);
});

test('a name stays with its face when the people are found anew', () => {
  const at = (...places: number[]) =>
    places.map((cx, index) => ({
      key: `p${index}`,
      segmentIndex: 0,
      start: 0,
      face: { cx, cy: 0.4, h: 0.2 },
    }));
  const { key, person } = personRows(at(0.7), {})[0]!;
  const typed = { [key]: { seed: person!.face } };
  const rows = personRows(at(0.2, 0.68, 0.75), typed);
  expect(rows.map((row) => row.key === key && row.person?.face.cx)).toEqual([false, 0.68, false]);
  expect(personRows(at(0.2), typed)[1]).toEqual({ key });
});

test('a face shows in the last part that holds it, and nowhere when it is cropped away', () => {
  const source = { x: 0, y: 0, w: 1000, h: 1000 };
  const parts = [0, 960].map((y) => ({ source, dest: { x: 0, y, w: 1080, h: 960 } }));
  const at = (cx: number) =>
    faceInOutput({ cx, cy: 0.5, h: 0.2 }, { kind: 'draw', parts }, { width: 2000, height: 1000 }, canvas);
  expect([at(0.25), at(0.75)]).toEqual([{ cx: 0.5, cy: 0.75, top: 0.685, chin: 0.815 }, null]);
});

test.each([
  ['with room', 0.2, [], 'below'],
  ['near the bottom', 0.85, [], 'above'],
  ['over the captions', 0.6, [{ x: 0, y: 0.7, w: 1, h: 0.1 }], 'above'],
  ['covered alike on both sides', 0.5, [{ x: 0, y: 0, w: 1, h: 1 }], 'below'],
])('the tag of a face %s', (_, cy, avoid, side) => {
  expect(nameTagPlace(shown(0.95, cy), size, avoid, canvas)).toMatchObject({ side, x: 0.6593 });
});

test('tags that are on together keep clear of each other', () => {
  const items = [0.2, 0.3, 0.3, 0.3].map((cx, index) => ({
    face: shown(cx, 0.08),
    size,
    start: index < 3 ? 0 : 9,
  }));
  const places = placeNameTags(items, [], canvas);
  for (const [index, one] of places.slice(0, 3).entries()) {
    for (const other of places.slice(0, index))
      expect(Math.abs(one.x - other.x) >= size.width || Math.abs(one.y - other.y) >= size.height).toBe(true);
  }
  expect(places[3]).toEqual(nameTagPlace(items[3]!.face, size, [], canvas));
});

test('named cards become layers as far as there is room', () => {
  const card = (key: string, more?: Partial<NameCard>) => ({ key, name: key, role: '', ...more });
  const cards = [
    card('done', { added: true }),
    card(' '),
    card('late', { role: '손님', person: { start: 9.8 }, face: shown(0.5, 0.9) }),
    ...['one', 'two', 'left out'].map((key) => card(key)),
  ];
  const options = { cards, look: 'nt-tail', theme: 'red', canvas, end: 10, avoid: [], playheadOutput: 2 };
  expect(nameTagLayers({ ...options, room: 3, newId: () => 'id' })).toMatchObject({
    layers: [
      { from: 9.5, to: 10, lines: ['late', '손님'], tail: 'down', theme: 'red' },
      { from: 2, to: 5, x: 0.06, y: 0.7, lines: ['one'] },
      { from: 2, y: expect.closeTo(0.61, 2) },
    ],
    cut: 1,
  });
});
