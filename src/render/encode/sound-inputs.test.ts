import { expect, test } from 'vitest';
import { readPayload } from '#shared/render/read-payload.ts';
import { bgmSelection } from './sound-inputs.ts';

test('music is off without a track, and its level stays in the range of the mix', () => {
  const music = (bgm: unknown) => bgmSelection(readPayload({ bgm }).bgm);
  expect([null, {}, { id: '' }, { id: 'none' }, { id: 7 }].map(music)).toEqual(Array(5).fill(null));
  expect(music({ id: 'a', fade: 'no', ducking: false, gain: '2' })).toEqual({
    id: 'a',
    volume: 0.18,
    fade: true,
    ducking: false,
  });
  expect([0, 0.01, 0.5, '0.2'].map((volume) => music({ id: 'a', volume })?.volume)).toEqual([
    0.18, 0.02, 0.35, 0.2,
  ]);
  expect([1, 8, 8.5].map((gain) => music({ id: 'a', gain })?.gain)).toEqual([undefined, 8, undefined]);
});

test('a narration needs a file and a level', () => {
  const path = '/tts/a.m4a';
  const { narration } = readPayload({ narration: { path, from: '2', volume: -1 } });
  expect(narration).toEqual({ path, from: 2, volume: 0 });
  expect(readPayload({ narration: { path } })).toEqual({});
});
