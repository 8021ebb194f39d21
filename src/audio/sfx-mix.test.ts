/*
 * Checks how effects are timed against trimmed pieces, which ones are kept, and how they sound
 * once mixed. The timing tests share two pieces, source seconds 10 to 20 and 30 to 40, which play
 * back to back for 20 s. The mixing test runs the real ffmpeg on generated tones and measures
 * peaks in its output. The last test compares the catalog with the files on disk, so it must run
 * from the directory that holds `assets`.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { SFX_CATALOG, SFX_CATEGORIES, sfxFileName } from '#media/sfx-catalog.ts';
import { withTransitionSounds } from '#render/cuts/transition-sounds.ts';
import type { SfxCue } from '#shared/project/project-types.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { buildSourceAudioFilter } from './audio-graph.ts';
import { buildSfxInputArgs, mixSfxIntoChain, placeSfxCues } from './sfx-mix.ts';

const piece = (id: string, startSeconds: number, endSeconds: number, more: Partial<PlanSegment> = {}) => ({
  id,
  startSeconds,
  endSeconds,
  durationSeconds: endSeconds - startSeconds,
  text: '',
  purpose: '',
  captions: [],
  ...more,
});
const PIECES = [piece('a', 10, 20), piece('b', 30, 40)];
/**
 * `body` must fit the pieces and the speed, because effects at or after it are dropped: 20 s at
 * speed 1, but 10 s at speed 2.
 */
const times = (at: number[], pieces = PIECES, speed = 1, body = 20) =>
  placeSfxCues(
    at.map((moment) => ({ sound: 'pop', at: moment })),
    pieces,
    speed,
    body,
  ).map(({ atSeconds }) => atSeconds);

test('effects follow their moment of the source and go when it is cut away', () => {
  // A piece includes its start but not its end, so 20 is cut away while 30 is heard at 10, right
  // after the first piece.
  expect(times([35, 12, 20, 25, 30])).toEqual([2, 10, 15]);
  expect(times([12], PIECES, 2, 10)).toEqual([1]);
  // At rate 2, moment 14 is heard after 4 / 2 = 2 s, and the next piece begins after 5 s.
  expect(times([14, 30], [piece('a', 10, 20, { rate: 2, durationSeconds: 5 }), piece('b', 30, 40)])).toEqual([
    2, 5,
  ]);
  // After rounding, this time is the end of the film, so the effect is left out.
  expect(times([19.9996], PIECES, 1, 9.9995)).toEqual([]);
});

test('knows its sounds, and drops first those of transitions when the list is full', () => {
  const cues = [
    { sound: 'pop', at: 12, volume: 2 },
    { sound: 'nothing', at: 12 },
    { sound: 'pop', at: 13 },
    { sound: 'user:ai-sfx-7-1798637758-eed4.mp3', at: 14, volume: 0.5 },
    { sound: 'user:../ai-sfx-7.mp3', at: 15 },
  ];
  // The unknown sound and the name with a path in it are gone, and a missing volume counts as 1.
  expect(placeSfxCues(cues, PIECES, 1, 20).map(({ volume }) => volume)).toEqual([2, 1, 0.5]);
  const entered = [PIECES[0]!, piece('b', 30, 40, { transitionIn: 'fade', transitionSound: 'whoosh' })];
  const sounds = (list: SfxCue[] | undefined) =>
    placeSfxCues(withTransitionSounds(list, entered), entered, 1, 20).map(({ sound }) => sound);
  expect(sounds(undefined)).toEqual(['whoosh']);
  // The list is cut from its end before it is sorted by time, so transition sounds have to come
  // after the other cues.
  expect(sounds(Array.from({ length: 60 }, () => ({ sound: 'pop', at: 35 })))).not.toContain('whoosh');
  expect(withTransitionSounds(cues, PIECES)).toBe(cues);
  // A cut that repeats an earlier part still has its transition sound at its own place.
  const again = [PIECES[0]!, piece('b', 12, 20, { transitionIn: 'fade', transitionSound: 'whoosh' })];
  const [whoosh] = placeSfxCues(withTransitionSounds([], again), again, 1, 18);
  // Source second 12 is also in the first piece, at 2 s. Pieces before a cue's `piece` are skipped
  // in the search, but their length still counts.
  expect(whoosh?.atSeconds).toBe(10);
});

test('is heard at its moment, over an unchanged voice', () => {
  const placed = [1.5, 2.5].map((atSeconds, index) => ({ sound: 'beep', atSeconds, volume: 1 - index / 2 }));
  const voice = buildSourceAudioFilter(4, { voiceEnhancement: 'off' });
  // The sounds are generated, so each input needs `-f lavfi` in front of its `-i`.
  const inputs = buildSfxInputArgs(placed, () => 'aevalsrc=0.2|0.2:s=48000:d=0.2').flatMap((arg) =>
    arg === '-i' ? ['-f', 'lavfi', '-i'] : arg,
  );
  const pcm = execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'aevalsrc=0.01|0.01:s=48000:d=4', ...inputs],
    ...['-filter_complex', mixSfxIntoChain(voice, placed, 1, 4), '-map', '[a]', '-t', '4'],
    ...['-ac', '1', '-ar', '8000', '-f', 's16le', '-'],
  ]);
  const samples = new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2);
  // The ranges below stay 50 ms away from the edges of each effect, where resampling blurs the
  // level.
  const peak = (from: number, to: number) => Math.max(...samples.subarray(from * 8000, to * 8000)) / 32768;
  const peaks = [peak(0.1, 1.45), peak(1.55, 1.65), peak(1.75, 2.45), peak(2.55, 2.65), peak(2.75, 3.9)];
  // The voice stays at 0.01, and the effects add 0.2 × 1 and 0.2 × 0.5 to it.
  expect(peaks.map((level) => level.toFixed(2))).toEqual(['0.01', '0.21', '0.01', '0.11', '0.01']);
  expect(mixSfxIntoChain(voice, [], 1, 4)).toBe(voice);
});

test('every effect has a name, a category and a file of its own', () => {
  expect(SFX_CATALOG).toHaveLength(226);
  for (const key of ['id', 'label', 'file'] as const) {
    expect(new Set(SFX_CATALOG.map((entry) => entry[key])).size).toBe(226);
  }
  // Fails for a listed file that is missing as well as for a file that isn't listed.
  expect(readdirSync('assets/sfx').sort()).toEqual(SFX_CATALOG.map(({ file }) => file).sort());
  const used = new Set(SFX_CATALOG.map(({ category }) => category));
  expect([...used].sort()).toEqual(SFX_CATEGORIES.map(({ id }) => id).sort());
  expect([sfxFileName('whoosh'), sfxFileName('swish'), sfxFileName('no')]).toEqual([
    'whoosh.wav',
    'swish.ogg',
    null,
  ]);
});
