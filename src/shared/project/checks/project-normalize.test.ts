/*
 * Runs the cleaners of stored project data on fixed inputs, from single records up to a whole
 * project. The first test is a table of cleaner, input and expected result, where null means that
 * the value is refused. The next two probe limits: short cuts, speeds, pause settings, and the
 * order and length of caption pieces. The last one damages the sample project in several places at
 * once and checks what survives.
 */
import { expect, test } from 'vitest';
import { sampleProject } from '../../testing/sample-project.ts';
import { cleanLayer } from '../layers/clean-layer.ts';
import { cutKept, isSpeed } from '../project-types.ts';
import {
  cleanBackground,
  cleanBgm,
  cleanBrand,
  cleanNarrationLines,
  cleanVideoCard,
  isPauseAuto,
} from './design-normalize.ts';
import { cleanCues, cleanSource, normalizeProject } from './project-normalize.ts';

test('a wrong value spoils what cannot do without it, and is only dropped elsewhere', () => {
  const line = { text: '안녕', path: '/a.mp3', seconds: 2, at: 0 };
  const bgm = { id: 'calm', volume: 0.2, fade: true, ducking: true };
  // The id has 260 characters: 5 for the prefix, 251 for the name and 4 for the ending. It must
  // come back unchanged.
  const ownSong = { ...bgm, id: `user:${'a'.repeat(251)}.mp3` };
  const cases: [clean: (value: unknown) => unknown, value: unknown, expected: unknown][] = [
    [
      cleanBackground,
      { kind: 'image', path: '/a.png', dim: 0.3333 },
      { kind: 'image', path: '/a.png', dim: 0.333 },
    ],
    [cleanBackground, { kind: 'image', path: '/a.png', dim: 0.85 }, null],
    [cleanBackground, { kind: 'color', color: 'pink' }, null],
    [cleanBrand, { name: '파도', markPx: 20, color: '#AABBCC' }, { name: '파도', color: '#aabbcc' }],
    [cleanBrand, { name: '파도', size: 'large' }, null],
    [cleanBrand, { name: '파도', color: '#abc' }, null],
    [
      cleanBrand,
      { name: '파도', color: '', nameFont: ' Jua  Bold ' },
      { name: '파도', nameFont: 'Jua Bold' },
    ],
    [cleanBgm, { ...bgm, gain: 9 }, bgm],
    [cleanBgm, { ...bgm, volume: 0.5 }, null],
    [cleanBgm, ownSong, ownSong],
    [cleanVideoCard, { soft: true, border: 'auto', round: false }, { border: 'auto' }],
    [cleanVideoCard, { round: false }, null],
    [cleanVideoCard, { round: true, shadow: true }, null],
    [cleanNarrationLines, [line], [line]],
    [cleanNarrationLines, [line, { ...line, speed: 2 }], null],
    [
      cleanLayer,
      { id: 'l', kind: 'text', text: '와', from: 1, to: 2, x: 3, opacity: 0.05 },
      { id: 'l', kind: 'text', text: '와', from: 1, to: 2, x: 1, y: 0, opacity: 0.1 },
    ],
    [cleanLayer, { id: 'l', kind: 'text', text: ' ', from: 1, to: 2 }, null],
    [cleanLayer, { id: 'l', kind: 'text', text: '와', from: 2, to: 2 }, null],
    [cleanSource, { ...sampleProject.source, sectionInFile: true }, null],
    [cleanSource, { ...sampleProject.source, fingerprint: undefined }, null],
  ];
  // The input serves as the failure message, since the rows share one assertion. Fields set to
  // undefined don't appear in it.
  for (const [clean, value, expected] of cases) expect(clean(value), JSON.stringify(value)).toEqual(expected);
});

test('limits hold to the last hundredth', () => {
  // The cut lasts half a second, though neither end has an exact binary form. It must not fail
  // through a rounding error.
  expect(cutKept(0.064, 0.564)).toBe(true);
  expect(cutKept(0, 0.4994)).toBe(false);
  expect([1.05, 0.5, 2].every(isSpeed)).toBe(true);
  // `some` must be false, so each of these four speeds has to fail. 1.025 lies inside the range
  // and fails for its step.
  expect([1.025, 0.45, 2.05, Number.NaN].some(isSpeed)).toBe(false);
  expect(isPauseAuto({ overSeconds: 0.5, keepSeconds: 0.5 })).toBe(true);
  // Keeping more than the threshold is refused, while the equal values above are accepted.
  expect(isPauseAuto({ overSeconds: 0.9, keepSeconds: 1 })).toBe(false);
  expect(isPauseAuto({ overSeconds: 1, keepSeconds: 0.5, ran: true })).toBe(false);
  expect(isPauseAuto({ overSeconds: 1, keepSeconds: 0.5, ran: true, cut: 10_000 }, { facts: true })).toBe(
    false,
  );
});

test('the pieces of a line stand in order inside it', () => {
  const cue = (from: number, to: number) => ({ text: '말', from, to });
  // The last end, 2.0004, rounds to 2 and so fits a line of two seconds.
  expect(cleanCues([cue(0, 1), cue(1, 2.0004)], 2)).toEqual([cue(0, 1), cue(1, 2)]);
  // In order: an overlap, an end after the line, a piece without length, and an empty list.
  for (const cues of [[cue(0, 1), cue(0.9, 2)], [cue(0, 2.1)], [cue(1, 1)], []])
    expect(cleanCues(cues, 2)).toBeNull();
});

test('a damaged project opens with everything that is whole in it', () => {
  const { source, transcript, clips } = sampleProject;
  const [clip] = clips;
  // The first word is cut off, so the indexes of the others no longer match their places. That
  // costs the whole transcript, whereas the 0.2 second segment and the null clip are dropped
  // singly.
  const opened = normalizeProject({
    ...sampleProject,
    source: { ...source, fingerprint: undefined, credit: 'none' },
    transcript: { ...transcript, words: transcript?.words.slice(1) },
    clips: [
      {
        ...clip,
        design: { layout: 'cinema', speed: 1.5 },
        segments: [{ id: 'short', sourceStart: 1, sourceEnd: 1.2 }, ...clip!.segments],
      },
      null,
    ],
    dictionary: 'none',
  });
  expect(opened).toMatchObject({ source: { path: '/sea.mp4', fingerprint: '' }, dictionary: [] });
  expect(opened).not.toHaveProperty('transcript');
  // The invalid layout is gone but the speed beside it stays, and the sample's own segments are
  // untouched.
  expect(opened?.clips).toEqual([{ ...clip, design: { speed: 1.5 } }]);
  // Another version is refused outright, because `version` is a required field that accepts 1
  // alone.
  expect(normalizeProject({ ...sampleProject, version: 2 })).toBeNull();
});
