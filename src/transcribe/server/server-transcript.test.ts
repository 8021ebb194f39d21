import { expect, test } from 'vitest';
import { type ChunkRecord, transcriptFromChunks } from './server-transcript.ts';

const assemble = (...chunks: Partial<ChunkRecord>[]) =>
  transcriptFromChunks(
    chunks.map((chunk, index) => ({ start: index * 60, duration: 60, segments: [], ...chunk })),
    'ko',
    'm',
  );
const segment = (text: string, start: number, end: number, speaker?: string) => ({
  text,
  start,
  end,
  speaker,
});
/** Makes a chunk whose word times come from the speech engine. */
const timed = (...words: [text: string, start: number, end: number][]) => ({
  segments: [segment(words.map(([text]) => text).join(' '), words[0]![1], words.at(-1)![2])],
  provider: 'scribe',
  words: words.map(([text, start, end]) => ({ text, start, end })),
});

test('a segment shares its time out among its words', () => {
  const { words, sentences, ...facts } = assemble(
    {},
    { segments: [segment(' ', 0.5, 1), segment(' 서울 사람들 ', 1, 2, ' A '), segment('네', 59.4005, 60.2)] },
  );
  expect(words.map(({ index, text, start, end }) => [index, text, start, end])).toEqual([
    [0, '서울', 61, 61.4],
    [1, '사람들', 61.4, 62],
    [2, '네', 119.401, 120],
  ]);
  expect(sentences).toEqual([
    { index: 0, text: '서울 사람들', start: 61, end: 62, wordStart: 0, wordEnd: 1 },
    { index: 1, text: '네', start: 119.401, end: 120, wordStart: 2, wordEnd: 2 },
  ]);
  expect(facts).toEqual({
    language: 'ko',
    provider: 'gemini',
    transcriptionModel: 'm',
    timing: 'estimated',
    speakers: [[61, 62, '60:A']],
  });
});

test.each<[string, unknown]>([
  ['no list', 'text'],
  ['no text', [{ start: 0, end: 1 }]],
  ['an end before the start', [segment('가', 2, 1)]],
  ['a time before the chunk', [segment('가', -1, 1)]],
  ['a start past the chunk', [segment('가', 60.1, 60.2)]],
  ['an overlap of more than a second', [segment('가', 0, 2), segment('나', 0.9, 3)]],
  ['no length for a long text', [segment('바다에 왔더니 정말 시원하네요', 0, 0)]],
])('%s is refused', (_, segments) => {
  expect(() => assemble({ segments })).toThrow(expect.objectContaining({ reason: 'parse-failed' }));
});

test('what touches across two chunks is no overlap, whatever the sums of their times say', () => {
  // As floating-point numbers, 0.7 + 0.1 and 0.8 differ.
  const chunks = [
    { start: 57.45, duration: 60.13, segments: [segment('가', 0, 60.2)] },
    { start: 117.58, duration: 60, segments: [segment('나', 0, 1)] },
  ];
  expect(assemble(...chunks).words).toHaveLength(2);
});

test('what seems to last longer than the sound, because its times were rounded, ends with it', () => {
  const { words } = assemble({
    duration: 59.6,
    segments: [segment('오늘도', 57, 59), segment('감사합니다', 59, 61), segment('네', 60, 61)],
  });
  expect(words.map(({ text, end }) => [text, end])).toEqual([
    ['오늘도', 59],
    ['감사합니다', 59.5],
    ['네', 59.6],
  ]);
});

test('whole seconds that overlap, or leave a short word no length, keep every word in its place', () => {
  const segments = [
    segment('바다에', 0, 4),
    segment('왔어요', 3, 6),
    segment('네네', 6, 6),
    segment('와', 6, 9),
  ];
  expect(assemble({ segments }).words.map(({ text, start, end }) => [text, start, end])).toEqual([
    ['바다에', 0, 4],
    ['왔어요', 4, 6],
    ['네네', 6, 6.2],
    ['와', 6.2, 9],
  ]);
});

test("the engine's own word times are kept where they fit", () => {
  const exact = timed(['하나', 1, 1.3], ['둘', 1.5, 2]);
  expect(assemble(exact, {}, exact)).toMatchObject({
    provider: 'scribe',
    words: [{ start: 1, end: 1.3 }, { start: 1.5 }, { start: 121 }, { start: 121.5 }],
  });
  expect(assemble(exact, {}, exact)).not.toHaveProperty('timing');
  const mixed = assemble(exact, exact, { segments: exact.segments }, exact);
  expect(mixed).toMatchObject({ provider: 'gemini', timing: 'estimated' });
  expect(mixed.exactRanges).toEqual([
    { from: 0, to: 3 },
    { from: 6, to: 7 },
  ]);
});

test.each<[string, object[]]>([
  [
    'a word too many',
    [
      { text: '가', start: 0, end: 1 },
      { text: '나', start: 1, end: 2 },
    ],
  ],
  ['a word too few', []],
  ['another text', [{ text: '가,', start: 0, end: 1 }]],
  ['a start at the end', [{ text: '가', start: 1.9996, end: 2.1 }]],
])('%s makes the word times of a chunk useless, not its text', (_, words) => {
  const chunk = { segments: [segment('가', 0, 2)], provider: 'scribe', words };
  expect(assemble(chunk)).toMatchObject({ provider: 'gemini', words: [{ text: '가', start: 0, end: 2 }] });
});
