/**
 * Finds what two recordings have in common, such as a film and the one that was made after one of its lines had changed.
 * Sounds are 16-bit mono with 8000 samples per second.
 */
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { correlation } from '#audio/correlation.ts';

const RATE = 8000;
/** The first look takes so many samples together. */
const ROUGH = 4;
/** Both sounds are compared in blocks of so many samples, each with its neighbours. */
const BLOCK = 800;
const NEIGHBOURS = 1;
/** The share of a block's energy by which a copy that was compressed anew may differ. */
const MOST_DIFFERENT = 0.5;
/** Differences that are this much quieter than the speech, in shares of its energy, aren't heard. */
const UNHEARD = 0.01;
/** Where one sound is silent, the other one must not speak. A copy may be four times as loud. */
const MOST_LOUDER = 4 ** 2;
const SHORTEST_SEC = 2;

/** `from` is where the stretch begins in the other sound. All are seconds. */
export interface SharedStretch {
  start: number;
  end: number;
  from: number;
}

/** What ffmpeg must write: only what carries the words, since the same music may play under different ones. */
export const SPEECH_SAMPLES = [
  ...['-map', '0:a:0', '-af', 'highpass=f=300,lowpass=f=2000'],
  ...['-ac', '1', '-ar', String(RATE), '-f', 's16le'],
];

export function readSamples(bytes: Uint8Array): Float64Array {
  const aligned = bytes.byteOffset % 2 === 0 ? bytes : new Uint8Array(bytes);
  return Float64Array.from(new Int16Array(aligned.buffer, aligned.byteOffset, bytes.length >> 1));
}

const roughOf = (sound: Float64Array) =>
  Float64Array.from({ length: Math.floor(sound.length / ROUGH) }, (_, at) => {
    let sum = 0;
    for (let place = at * ROUGH; place < (at + 1) * ROUGH; place += 1) sum += sound[place]!;
    return sum;
  });

function energiesOf(one: Float64Array, other: Float64Array, lag: number, first: number, end: number) {
  let [own, others, shared] = [0, 0, 0];
  for (let at = first; at < end; at += 1) {
    const [a, b] = [one[at]!, other[at + lag] ?? 0];
    own += a * a;
    others += b * b;
    shared += a * b;
  }
  return { own, others, shared };
}

/** Returns by how many samples the other sound is later where both have most in common. */
async function bestLag(sound: Float64Array, other: Float64Array): Promise<number> {
  const heights = await correlation(roughOf(sound), roughOf(other));
  let best = 0;
  for (let at = 1; at < heights.length; at += 1) if (heights[at]! > heights[best]!) best = at;
  const rough = (best > heights.length / 2 ? best - heights.length : best) * ROUGH;
  await letOthersRun();
  let found = { lag: rough, shared: Number.NEGATIVE_INFINITY };
  for (let lag = rough - ROUGH; lag <= rough + ROUGH; lag += 1) {
    const { shared } = energiesOf(sound, other, lag, 0, sound.length);
    if (shared > found.shared) found = { lag, shared };
  }
  return found.lag;
}

export async function sharedStretches(sound: Float64Array, other: Float64Array): Promise<SharedStretch[]> {
  const found: SharedStretch[] = [];
  /** What has no counterpart yet. */
  const left = sound.slice();
  const blocks = Math.ceil(sound.length / BLOCK);
  const whole = energiesOf(sound, sound, 0, 0, sound.length).own;
  const unheard = (UNHEARD * whole * BLOCK) / sound.length;
  for (;;) {
    const lag = await bestLag(left, other);
    const each = Array.from({ length: blocks }, (_, at) =>
      energiesOf(sound, other, lag, at * BLOCK, Math.min(sound.length, (at + 1) * BLOCK)),
    );
    const isAlike = each.map((_, at) => {
      const near = each.slice(Math.max(0, at - NEIGHBOURS), at + NEIGHBOURS + 1);
      const sum = (name: 'own' | 'others' | 'shared') => near.reduce((all, next) => all + next[name], 0);
      const [own, others, shared] = [sum('own'), sum('others'), sum('shared')];
      const different = others > 0 && shared > 0 ? own - shared ** 2 / others : own;
      return (
        different <= Math.max(MOST_DIFFERENT * own, unheard * near.length) &&
        others <= MOST_LOUDER * own + unheard * near.length
      );
    });
    const before = found.length;
    for (let first = 0; first < blocks; first += 1) {
      if (!isAlike[first]) continue;
      let end = first;
      while (isAlike[end]) end += 1;
      const [from, to] = [first * BLOCK, Math.min(sound.length, end * BLOCK)];
      const isNew = energiesOf(left, left, 0, from, to).own > 0;
      if (to - from >= SHORTEST_SEC * RATE && isNew) {
        found.push({ start: from / RATE, end: to / RATE, from: Math.max(0, from + lag) / RATE });
        left.fill(0, from, to);
      }
      first = end;
    }
    if (found.length === before) return found;
  }
}
