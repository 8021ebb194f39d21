/**
 * Finds out where a sound lies in another one. Both are compared by their loudness, since another program compresses a
 * sound anew when it shortens a video or sends it to a friend.
 */
import type { LevelCurve } from './quiet-cut.ts';

/** Windows of a curve that are taken together for the first look. */
const ROUGH = 10;
/** How much of the sound is looked for first. */
const PROBE_SEC = 30;
const LEAST_ROUGH_LIKENESS = 0.7;

const BLOCK_SEC = 10;
const LEAST_LIKENESS = 0.95;
/** A few blocks may differ, for example where one of the sounds was distorted. */
const LEAST_ALIKE_SHARE = 0.95;
/** In fewer blocks, two sounds can be alike by chance. */
const LEAST_BLOCKS = 3;
/** A steady sound looks the same everywhere. Speech changes more than this, in shares of its mean. */
const LEAST_CHANGE = 0.2;
/** How much longer than the other one the sound may be. */
const OVERHANG_SEC = 0.3;

const amplitudesOf = ({ db }: LevelCurve) => db.map((level) => 10 ** (level / 20));

const roughOf = (fine: Float32Array) =>
  Float32Array.from({ length: Math.floor(fine.length / ROUGH) }, (_, at) => {
    let sum = 0;
    for (let place = at * ROUGH; place < (at + 1) * ROUGH; place += 1) sum += fine[place]!;
    return sum / ROUGH;
  });

/** Returns how alike two stretches are, from -1 to 1, or null when both are too steady to tell. */
function likeness(one: Float32Array, from: number, other: Float32Array, at: number, count: number) {
  let [sumOne, sumOther, squaresOne, squaresOther, products] = [0, 0, 0, 0, 0];
  for (let step = 0; step < count; step += 1) {
    const [a, b] = [one[from + step]!, other[at + step] ?? 0];
    sumOne += a;
    sumOther += b;
    squaresOne += a * a;
    squaresOther += b * b;
    products += a * b;
  }
  const spreadOne = squaresOne - sumOne ** 2 / count;
  const spreadOther = squaresOther - sumOther ** 2 / count;
  const isSteady = (spread: number, sum: number) => spread <= (LEAST_CHANGE * sum) ** 2 / count;
  if (isSteady(spreadOne, sumOne) && isSteady(spreadOther, sumOther)) return null;
  const product = spreadOne * spreadOther;
  return product > 0 ? (products - (sumOne * sumOther) / count) / Math.sqrt(product) : 0;
}

/** Returns the place in `other`, from the first to the last given one, that is most like the stretch. */
function mostAlike(
  [one, from, count]: [sound: Float32Array, from: number, count: number],
  other: Float32Array,
  [first, last]: [number, number],
): { at: number; value: number } {
  const best = { at: 0, value: -1 };
  for (let at = first; at <= last; at += 1) {
    const value = likeness(one, from, other, at, count) ?? -1;
    if (value > best.value) Object.assign(best, { at, value });
  }
  return best;
}

/** The windows of a sound that begins a part of a window later. */
const shifted = (fine: Float32Array, part: number) =>
  fine.map((level, at) => level * (1 - part) + (fine[at + 1] ?? 0) * part);
const PARTS = [0, 0.25, 0.5, 0.75];

/** Returns the second at which a sound begins in the other one, or null if that doesn't contain all of it. */
export function placeInSound(sound: LevelCurve, other: LevelCurve): number | null {
  const { step } = sound;
  const overhang = Math.round(OVERHANG_SEC / step);
  const [fine, otherFine] = [amplitudesOf(sound), amplitudesOf(other)];
  const lastPlace = otherFine.length - fine.length + overhang;
  const probe = Math.round(PROBE_SEC / step / ROUGH);
  const [rough, otherRough] = [roughOf(fine), roughOf(otherFine)];
  const middle = (rough.length - probe) >> 1;
  if (other.step !== step || lastPlace < 0 || middle < 0) return null;

  const found = mostAlike([rough, middle, probe], otherRough, [0, otherRough.length - probe]);
  if (found.value < LEAST_ROUGH_LIKENESS) return null;
  const near = found.at * ROUGH;
  const [from, count] = [middle * ROUGH, probe * ROUGH];
  const [best] = PARTS.map((part) => {
    const within = shifted(otherFine, part);
    return { part, within, ...mostAlike([fine, from, count], within, [near - ROUGH, near + ROUGH]) };
  }).sort((one, next) => next.value - one.value);
  const { part, within, at } = best!;
  const place = at - from;
  if (place < -overhang || place > lastPlace) return null;

  const block = Math.round(BLOCK_SEC / step);
  const values: number[] = [];
  for (let start = 0; start + block <= fine.length; start += block) {
    const value = likeness(fine, start, within, place + start, block);
    if (value !== null) values.push(value);
  }
  const alike = values.filter((value) => value >= LEAST_LIKENESS);
  return values.length >= LEAST_BLOCKS && alike.length >= LEAST_ALIKE_SHARE * values.length
    ? Math.max(0, (place + part) * step)
    : null;
}
