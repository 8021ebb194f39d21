import { expect, test } from 'vitest';
import { normalizeBgmSelection, normalizeNarration } from './sound-inputs.ts';

test('music is off without a track, and its level stays in the range of the mix', () => {
  expect([null, {}, { id: '' }, { id: 'none' }, { id: 7 }].map(normalizeBgmSelection)).toEqual(
    Array(5).fill(null),
  );
  expect(normalizeBgmSelection({ id: 'a', fade: 'no', ducking: false, gain: '2' })).toEqual({
    id: 'a',
    volume: 0.18,
    fade: true,
    ducking: false,
  });
  const volumes = [0, 0.01, 0.5, '0.2'].map((volume) => normalizeBgmSelection({ id: 'a', volume })?.volume);
  expect(volumes).toEqual([0.18, 0.02, 0.35, 0.2]);
  expect([1, 8, 8.5].map((gain) => normalizeBgmSelection({ id: 'a', gain })?.gain)).toEqual([
    undefined,
    8,
    undefined,
  ]);
});

test('a narration needs an allowed file and a level', () => {
  const path = '/tts/a.m4a';
  const narration = (value: unknown) => normalizeNarration(value, (file) => file.startsWith('/tts/'));
  expect(narration({ path, from: '2', volume: -1 })).toEqual({ path, from: 2, volume: 0 });
  expect(narration({ path })).toBeNull();
  expect(narration({ path: '/etc/a.m4a', volume: 1 })).toBeNull();
});
