/*
 * Runs whole clips through `speakerTurns` and compares the turns as short text. Face rows are made
 * up at four frames per second, and labels are parsed from strings, so a case only states what
 * differs from the defaults of `turnsOf`. The last test supplies voice chunks instead of labels
 * and also checks `mouthBothTalk`.
 */
import { expect, test } from 'vitest';
import type { SpeakerRow } from '#shared/project/project-types.ts';
import { mouthBothTalk } from './mouth-turns.ts';
import { speakerTurns, type TalkFindings } from './speaker-turns.ts';

/** Makes four frames per second. `busy` returns whose mouth moves. */
const rowsOf = (busy: (t: number) => number, seconds = 30) =>
  Array.from({ length: 4 * seconds }, (_, frame) => frame / 4 + 0.125).flatMap((t) =>
    [0, 1].map((who) => [t, 0.25 + who / 2, 0.4, 0.2, who, busy(t) === who ? 0.1 : 0.02, 0.01]),
  );
/**
 * The left mouth moves from 0 to 10 and from 20 to 30, the right one from 10 to 20.
 */
const IN_TURN = rowsOf((t) => Math.floor(t / 10) % 2);
const labels = (text: string) =>
  text.split(', ').map((row): SpeakerRow => {
    // "10.2 19.8 B" becomes [10.2, 19.8, 'B']. A name can't contain a space, because only the
    // third piece is kept.
    const [from, to, name] = row.split(' ');
    return [Number(from), Number(to), name!];
  });
/**
 * The pauses lie at 10 to 10.2 and 19.8 to 20.1, so the expected changes at 10.1 and 19.95 are
 * their midpoints.
 */
const TALK = '0 10 A, 10.2 19.8 B, 20.1 30 A';
const wideOf = (text: string, rows = IN_TURN) => ({ from: 0, to: 30, speakers: labels(text), rows });

/**
 * Prints only the person and the end of each turn. Findings are spread last and replace the
 * defaults.
 */
const turnsOf = (findings: Partial<TalkFindings>) =>
  speakerTurns({ speakers: [], peopleRows: IN_TURN, words: [], from: 0, to: 30, ...findings })
    .map(({ who, to }) => `${who} ${to}`)
    .join(', ');

// Each case holds its name, the labels, the changed findings and the expected turns. In the case
// with the wrong name, B is still paired with the right mouth, but from 27 to 30 only the left one
// moves, so that turn alone falls back to both.
test.each<[string, string, Partial<TalkFindings>, string]>([
  ['each name goes to the mouth that moves', TALK, {}, '0 10.1, 1 19.95, 0 30'],
  ['also with the right one first', TALK, { from: 12 }, '1 19.95, 0 30'],
  [
    'a change moves to the nearest pause within a second',
    TALK,
    {
      words: [
        [0, 9.9],
        [10, 10.4],
        [10.5, 21.1],
        [21.3, 30],
      ].map(([start, end]) => ({ start: start!, end: end! })),
    },
    '0 9.95, 1 19.95, 0 30',
  ],
  ['one name', '0 30 A', {}, 'both 30'],
  ['three names', '0 10 A, 10 20 B, 20 30 C', {}, 'both 30'],
  ['a name that only chimes in', '0 10 A, 10.2 11 B, 11.1 30 A', {}, 'both 30'],
  ['two names for one moving mouth', TALK, { peopleRows: rowsOf(() => 0) }, 'both 30'],
  ['no mouth scores', TALK, { peopleRows: IN_TURN.map((row) => row.slice(0, 5)) }, 'both 30'],
  ['each chunk has its own names', '0 10 0:A, 10 15 0:B, 15 20 15:A, 20 30 15:B', {}, '0 10, 1 20, 0 30'],
  [
    'a long gap shows both, a short one is shared',
    '0 6 A, 10 18 B, 21 30 A',
    {},
    '0 6, both 10, 1 19.5, 0 30',
  ],
  [
    'a turn under the wrong name shows both',
    '0 10 A, 10 20 B, 20 27 A, 27 30 B',
    {},
    '0 10, 1 20, 0 27, both 30',
  ],
  [
    'a short turn is absorbed',
    '0 4 A, 4 5.2 B, 5.2 10 A, 10 20 B, 20 30 A',
    { voice: true },
    '0 10, 1 20, 0 30',
  ],
  [
    'the wide stretch fills an edge',
    '5 10 A, 10 20 B, 20 30 A',
    { voice: true, wide: wideOf('0 10 B, 10 20 A, 20 30 B') },
    '0 10, 1 20, 0 30',
  ],
  [
    'the wide stretch disagrees',
    TALK,
    {
      voice: true,
      wide: wideOf(
        TALK,
        rowsOf((t) => 1 - (Math.floor(t / 10) % 2)),
      ),
    },
    'both 30',
  ],
  [
    'a short clip takes the wide pairs, and its short first turn shows both',
    TALK,
    { voice: true, from: 9, to: 14, wide: { ...wideOf(TALK), shared: true } },
    'both 10.1, 1 14',
  ],
  ['no label in the range', TALK, { from: 40, to: 50 }, ''],
])('%s', (_name, text, findings, wanted) => {
  expect(turnsOf({ speakers: labels(text), ...findings })).toBe(wanted);
});

test('between close voices the mouths decide, where words and prints confirm them', () => {
  const speaker = (t: number) => Math.floor(t / 10) % 2;
  // The pauses last half a second, and the prints of the two speakers have a cosine of 0.8.
  const chunks = Array.from({ length: 15 }, (_, index) => ({
    from: 2 * index,
    to: 2 * index + 1.5,
    print: speaker(2 * index) ? [0.8, 0.6] : [1, 0],
  }));
  const words = chunks.map(({ from: start, to: end }) => ({ start, end }));
  // In the second chunk no mouth moves visibly, so it is decided by the neighbouring chunks.
  const peopleRows = rowsOf((t) => (t % 2 > 1.5 || (t > 2 && t < 4) ? -1 : speaker(t)));
  const talk = { mouthFirst: true, chunks, words, peopleRows };
  // Changes fall in the middle of a pause: 9.5 to 10 gives 9.75.
  expect(turnsOf(talk)).toBe('0 9.75, 1 19.75, 0 30');
  expect(turnsOf({ ...talk, chunks: chunks.slice(0, 12) })).toBe('');
  // Here the words lie only in the pauses, so they no longer support the chunks.
  expect(turnsOf({ ...talk, words: words.map(({ end }) => ({ start: end, end: end + 0.5 })) })).toBe('');
  expect([peopleRows, rowsOf(() => 0)].map((rows) => mouthBothTalk(chunks, rows))).toEqual([true, false]);
});
