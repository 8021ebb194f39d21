import { expect, test } from 'vitest';
import type { LevelCurve } from './quiet-cut.ts';
import { createPartSearch } from './same-sound.ts';

const STEP = 0.02;
const windowsOf = (seconds: number) => Math.round(seconds / STEP);

/** Makes the levels of a talk, with a new syllable or pause every 160 ms. */
function talk(seconds: number, seed: number): number[] {
  let random = seed;
  let level = 0;
  return Array.from({ length: windowsOf(seconds) }, (_, at) => {
    random = (random * 48_271) % 2_147_483_647;
    if (at % 8 === 0) level = random % 4 === 0 ? -70 : -45 + (random % 31);
    return level;
  });
}
const curveOf = (...pieces: number[][]): LevelCurve => ({ step: STEP, db: Float32Array.from(pieces.flat()) });
const PARTS = [0, 60, 120, 180, 240].map((from) => ({ from: from * 1000, to: (from + 60) * 1000 }));

const known = talk(300, 7);
const [start, end] = [known.slice(0, windowsOf(130)), known.slice(windowsOf(170))];
const hum = Array.from(known, (_, at) => -20 - (at % 2));

test.each<[string, LevelCurve, [from: number, later: number][]]>([
  [
    'after an intro, and around a cut',
    curveOf(talk(31.4, 9), start, end),
    [0, 60, 180, 240].map((from) => [from, from < 180 ? 31.4 : -8.6]),
  ],
  [
    'but for the minute in which one word was replaced',
    curveOf([...known].fill(-12, 4000, 4020)),
    [0, 120, 180, 240].map((from) => [from, 0]),
  ],
  ['in no other talk', curveOf(talk(300, 8)), []],
  ['in no silence', curveOf(known.map(() => -100)), []],
  ['in no steady noise', curveOf(hum), []],
])('the minutes of a talk are found %s', async (_, sound, expected) => {
  const found = await createPartSearch(sound)(curveOf(known), PARTS);
  const places = found.map(({ part, laterMs }) => [part.from / 1000, laterMs / 1000]);
  expect(places.sort(([one], [next]) => one! - next!)).toEqual(expected);
  expect(await createPartSearch(curveOf(hum))(curveOf(hum), PARTS), 'a hum tells nothing').toEqual([]);
});
