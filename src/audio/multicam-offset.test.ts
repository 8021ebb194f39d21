import { expect, it } from 'vitest';
import { estimateOffset } from './multicam-offset.ts';

const RATE = 8000;

/** Makes short sounds that fade out like steps and syllables, at the given seconds. */
function soundOf(seconds: number, bursts: readonly { at: number; gain: number }[], hiss = 0): Uint8Array {
  const samples = new Int16Array(seconds * RATE);
  const random = randomFrom(7);
  for (let at = 0; at < samples.length; at++) samples[at] = hiss * (random() - 0.5);
  for (const { at, gain } of bursts) {
    const first = Math.round(at * RATE);
    for (let index = Math.max(0, first); index < Math.min(samples.length, first + RATE / 5); index++) {
      samples[index]! += gain * Math.exp((first - index) / 400) * Math.sin(index * 0.7);
    }
  }
  return new Uint8Array(samples.buffer);
}

function randomFrom(seed: number) {
  let state = seed;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

function speech(seed: number, seconds: number) {
  const random = randomFrom(seed);
  return Array.from({ length: seconds * 3 }, () => ({
    at: random() * seconds,
    gain: 2000 + random() * 8000,
  }));
}
const moved = (bursts: ReturnType<typeof speech>, by: number, gain = 1) =>
  bursts.map((burst) => ({ at: burst.at + by, gain: burst.gain * gain }));

it('finds when a camera began, before or after the source, however it hears', async () => {
  const said = speech(1, 90);
  const source = soundOf(90, said);
  for (const [offset, seconds] of [
    [-5, 85],
    [7.23, 60],
    [-60, 30],
  ] as const) {
    const answer = await estimateOffset(source, soundOf(seconds, moved(said, offset, 0.2), 300));
    expect(answer).toEqual({ ok: true, offset: expect.closeTo(offset, 2), confidence: expect.any(Number) });
  }
});

it('tells the bars of a steady beat apart by their loudness', async () => {
  const random = randomFrom(3);
  const bars = Array.from({ length: 30 }, () => 500 + 9000 * random());
  const beat = Array.from({ length: 120 }, (_, index) => ({ at: index / 2, gain: bars[index >> 2]! }));
  expect(
    await estimateOffset(soundOf(60, beat, 1500), soundOf(50, moved(beat, -10, 0.5), 750)),
  ).toMatchObject({
    ok: true,
    offset: expect.closeTo(-10, 2),
  });
});

it('is unsure of a steady beat, and refuses other sounds and snippets', async () => {
  const beat = Array.from({ length: 120 }, (_, index) => ({ at: index / 2, gain: 8000 }));
  expect(await estimateOffset(soundOf(60, beat), soundOf(40, beat))).toMatchObject({
    ok: false,
    unsure: true,
  });

  const source = soundOf(60, speech(1, 60));
  expect(await estimateOffset(source, soundOf(60, speech(2, 60)))).toMatchObject({ ok: false });
  expect(await estimateOffset(source, source.subarray(0, RATE))).toEqual({
    ok: false,
    offset: 0,
    confidence: 0,
  });
});
