import { expect, test } from 'vitest';
import { unsaidOf } from './speech-stretches.ts';

type Spans = [number, number][];
const stretches = (spans: Spans) => spans.map(([start, end]) => ({ start, end }));
const PAUSES = [6, 10, 20].map((startSeconds) => ({ startSeconds, endSeconds: startSeconds + 0.4 }));

test.each<[string, Spans, Spans, Spans]>([
  [
    'nothing for what is only shorter or moved',
    [
      [10, 20],
      [2, 5],
    ],
    [[0, 30]],
    [],
  ],
  [
    'a sentence between two pauses',
    [[0, 30]],
    [
      [0, 10.1],
      [20.2, 30],
    ],
    [[10.1, 20.2]],
  ],
  ['from the last pause, when the voice had stopped in a word', [[0, 14]], [[0, 7.5]], [[6.2, 14]]],
  ['no fragment of a word', [[0, 30]], [[0, 29.7]], [[28, 30]]],
  [
    'a whole cut, when little of it was said',
    [
      [0, 9],
      [12, 16],
    ],
    [
      [0, 9],
      [12, 13],
    ],
    [[12, 16]],
  ],
  [
    'a moment that plays twice only once',
    [
      [0, 9],
      [12, 16],
      [12, 16],
    ],
    [[0, 9]],
    [[12, 16]],
  ],
  ['everything, when almost all is new', [[0, 20]], [[0, 3]], [[0, 20]]],
])('a voice has to say %s', async (_, film, said, unsaid) => {
  const sounds = [{ spans: stretches(said) }];
  expect(await unsaidOf(stretches(film), sounds, async () => PAUSES)).toEqual(stretches(unsaid));
});
