/**
 * Finds parts of a known sound in another one. Both are compared by their loudness, since other programs compress a sound
 * anew. In a video that was cut or got an intro, each part may lie somewhere else. Any word may be another one there, so a
 * part must be the same from its beginning to its end.
 */
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { correlation } from '#audio/correlation.ts';
import { likeness } from '#shared/likeness.ts';
import type { LevelCurve } from './quiet-cut.ts';

/** Milliseconds of the known sound. */
export interface SoundPart {
  from: number;
  to: number;
}

/** Windows of a curve that are taken together for the first look. */
const ROUGH = 10;
/** Rough windows to each side with which one is compared, so that loud passages don't count more than quiet ones. */
const AROUND = 25;
/** In how many different places the parts are looked for. */
const MOST_LAGS = 10;
/** The rough windows of two sounds may lie half a window apart. */
const LEAST_ROUGH_LIKENESS = 0.5;

const BLOCK_SEC = 2;
const LEAST_LIKENESS = 0.95;
/** A steady sound looks the same everywhere. Speech changes more than this, in shares of its mean. */
const LEAST_CHANGE = 0.1;
/** With fewer blocks that aren't steady, parts can be alike by chance. */
const LEAST_TELLING = { blocks: 5, share: 0.5 };

/**
 * Returns the square root of the amplitude, so that a voice between the beats of loud music counts as well. It is smoothed,
 * because the windows of two sounds don't begin at the same samples.
 */
function loudnessOf({ db }: LevelCurve): Float32Array {
  const smooth = new Float32Array(db.length);
  let [before, level] = [0, 0];
  for (let at = 0; at <= db.length; at += 1) {
    const next = at < db.length ? 10 ** (db[at]! / 40) : 0;
    if (at > 0) smooth[at - 1] = (before + 2 * level + next) / 4;
    [before, level] = [level, next];
  }
  return smooth;
}

const roughOf = (fine: Float32Array) =>
  Float32Array.from({ length: Math.floor(fine.length / ROUGH) }, (_, at) => {
    let sum = 0;
    for (let place = at * ROUGH; place < (at + 1) * ROUGH; place += 1) sum += fine[place]!;
    return sum / ROUGH;
  });

/** Returns how much louder each rough window is than those around it. */
function contrastOf(rough: Float32Array): Float64Array {
  const contrast = new Float64Array(rough.length);
  let [sum, squares] = [0, 0];
  const add = (level = 0, sign = 1) => {
    sum += sign * level;
    squares += sign * level * level;
  };
  for (let at = -AROUND; at < rough.length; at += 1) {
    add(rough[at + AROUND]);
    if (at < 0) continue;
    add(rough[at - AROUND - 1], -1);
    const count = Math.min(rough.length, at + AROUND + 1) - Math.max(0, at - AROUND);
    const mean = sum / count;
    const spread = Math.sqrt(Math.max(0, squares / count - mean * mean));
    contrast[at] = spread > LEAST_CHANGE * mean ? (rough[at]! - mean) / spread : 0;
  }
  return contrast;
}

/** Returns by how many rough windows parts of one sound probably lie later in the other one. */
async function likelyLags(one: Float32Array, other: Float32Array): Promise<number[]> {
  const heights = await correlation(contrastOf(one), contrastOf(other));
  await letOthersRun();
  return Array.from({ length: MOST_LAGS }, () => {
    let best = 0;
    for (let at = 1; at < heights.length; at += 1) if (heights[at]! > heights[best]!) best = at;
    heights.fill(0, Math.max(0, best - 2), best + 3);
    return best < other.length ? best : best - heights.length;
  });
}

const isSteady = (spread: number, sum: number, count: number) => spread <= (LEAST_CHANGE * sum) ** 2 / count;

/** The windows of a sound that begins a share of a window later. */
function shifted(fine: Float32Array, share: number): Float32Array {
  const moved = new Float32Array(fine.length);
  for (let at = 0; at < fine.length; at += 1)
    moved[at] = fine[at]! * (1 - share) + (fine[at + 1] ?? 0) * share;
  return moved;
}
const SHARES = [0, 0.25, 0.5, 0.75];
/** Rough windows by which the exact place of a long part is found. */
const MOST_ALIGNED = 300;

/** Returns by how many windows a stretch lies later in the other sound, and that sound moved by the share of a window. */
async function exactLag(one: Float32Array, from: number, count: number, other: Float32Array, lag: number) {
  const best = { lag, share: 0, within: other, value: -1 };
  for (const share of SHARES) {
    await letOthersRun();
    const within = shifted(other, share);
    for (let near = lag - ROUGH; near <= lag + ROUGH; near += 1) {
      const value = likeness(one, from, within, from + near, count, isSteady) ?? -1;
      if (value > best.value) Object.assign(best, { lag: near, share, within, value });
    }
  }
  return best;
}

/**
 * Returns a search for parts of known sounds in this one. It finds them with the milliseconds by which they lie later here.
 * With "same place", they are only looked for where they lie in the known sound.
 */
export function createPartSearch(sound: LevelCurve) {
  const { step } = sound;
  const fine = loudnessOf(sound);
  const rough = roughOf(fine);
  const block = Math.round(BLOCK_SEC / step);
  const windowAt = (ms: number) => Math.round(ms / 1000 / step);

  return async <Part extends SoundPart>(known: LevelCurve, parts: readonly Part[], where?: 'same place') => {
    const knownFine = loudnessOf(known);
    const knownRough = roughOf(knownFine);
    await letOthersRun();
    const found: { part: Part; laterMs: number }[] = [];
    let missing = parts;
    for (const roughLag of where ? [0] : await likelyLags(knownRough, rough)) {
      const [nearest] = missing
        .map(({ from, to }) => {
          const first = Math.ceil(windowAt(from) / ROUGH);
          const count = Math.floor(windowAt(to) / ROUGH) - first;
          return {
            first,
            count,
            value: likeness(knownRough, first, rough, first + roughLag, count, isSteady) ?? 0,
          };
        })
        .sort((one, other) => other.value - one.value);
      if (!nearest || nearest.value < LEAST_ROUGH_LIKENESS) continue;
      const { first, count } = nearest;
      const aligned = Math.min(count, MOST_ALIGNED) * ROUGH;
      const { lag, share, within } = await exactLag(
        knownFine,
        first * ROUGH,
        aligned,
        fine,
        roughLag * ROUGH,
      );
      const isHere = ({ from, to }: SoundPart) => {
        const [begin, last] = [windowAt(from), windowAt(to) - block];
        const values = Array.from({ length: Math.ceil((last - begin) / block) + 1 }, (_, at) => {
          const start = Math.min(begin + at * block, last);
          return likeness(knownFine, start, within, start + lag, block, isSteady);
        });
        const telling = values.filter((value) => value !== null);
        const least = Math.max(LEAST_TELLING.blocks, LEAST_TELLING.share * values.length);
        return telling.length >= least && telling.every((value) => value >= LEAST_LIKENESS);
      };
      const here = missing.filter(isHere);
      missing = missing.filter((part) => !here.includes(part));
      found.push(...here.map((part) => ({ part, laterMs: Math.round((lag + share) * step * 1000) })));
    }
    return found;
  };
}
