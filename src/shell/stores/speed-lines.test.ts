import { expect, test } from 'vitest';
import { aheadWhyKey, createSpeedLines, speedLine, transcribeSpeed } from './speed-lines.ts';

test('a line holds numbers and yes or no, never a text', () => {
  const fields = {
    ok: true,
    ms: 12.345,
    up: 2.25,
    down: -2.25,
    title: '설교 제목',
    list: [1],
    none: null,
    endless: Number.POSITIVE_INFINITY,
    Ms: 1,
    a_b: 1,
    step2: 1,
    ['x'.repeat(25)]: 1,
    bytesPerSecond: 5,
  };
  expect(speedLine('peek', fields)).toBe(
    'peek {"ok":true,"ms":12.3,"up":2.3,"down":-2.2,"bytesPerSecond":5}',
  );
  const many = Object.fromEntries(Array.from({ length: 30 }, (_, index) => ['f'.repeat(index + 1), index]));
  expect(speedLine('flow', { text: 'x', ...many })).toMatch(/"f{24}":23}$/);
  expect(speedLine('sleep', {})).toBeNull();
  expect(speedLine('flow', [1])).toBeNull();
});

test("a transcription's own breakdown keeps the places of the fields it repeats", () => {
  const timings = { parseMs: 3, wavMs: 1, levelsTimeout: false, whisper: { encodeMs: 9, wavMs: 2 } };
  const result = { ok: true, early: true, timings, transcript: { words: [1, 2] } };
  expect(speedLine('transcribe', transcribeSpeed(result, 50))).toBe(
    'transcribe {"ok":true,"ms":50,"wavMs":2,"parseMs":3,"encodeMs":9,"words":2,"early":true}',
  );
  expect(transcribeSpeed({ ok: false }, 5)).toEqual({ ok: false, ms: 5 });
  expect([aheadWhyKey('no-words'), aheadWhyKey('constructor')]).toEqual(['whyNoWords', 'whyOther']);
});

test('a wait is told once, and not from another occasion', () => {
  let time = 1000;
  const lines: string[] = [];
  const speed = createSpeedLines(
    () => ({ write: (kind, message) => lines.push(`${kind} ${message}`) }),
    () => time,
  );
  for (let n = 0; n < 9; n++) speed.notePeek(`link ${n}`);
  time += 59 * 60_000;
  expect(speed.waitSincePeek('link 0')).toBeUndefined();
  expect(speed.waitSincePeek('link 1')).toBe(59 * 60_000);
  expect(speed.waitSincePeek('link 1')).toBeUndefined();
  time += 2 * 60_000;
  expect(speed.waitSincePeek('link 2')).toBeUndefined();

  speed.noteTranscribeSpeed({ ok: false }, time - 5);
  expect(speed.waitSinceTranscribe()).toBeUndefined();
  speed.noteTranscribeSpeed({ ok: true }, time - 5);
  expect(speed.waitSinceTranscribe()).toBe(0);
  expect(lines).toEqual(['speed transcribe {"ok":false,"ms":5}', 'speed transcribe {"ok":true,"ms":5}']);
});
