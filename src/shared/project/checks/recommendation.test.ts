import { expect, test } from 'vitest';
import { SENTENCES, transcriptOf } from '../../testing/sample-project.ts';
import { fnv1aKey } from '../../text-key.ts';
import { withWordText } from '../captions/word-fixes.ts';
import type { RecommendCandidate } from '../project-types.ts';
import {
  answeredCandidates,
  cleanImageQueries,
  cleanSession,
  isPieceList,
  transcriptKeyOf,
} from './recommendation.ts';

const candidate: RecommendCandidate = {
  id: 'one',
  title: '바다',
  hook: '',
  reason: '',
  startSeconds: 0,
  endSeconds: 10,
  emphasisKeywords: [{ text: '바다', color: 'yellow' }],
};
const session = {
  id: 'session',
  transcriptKey: '',
  candidates: [candidate],
  clipIds: { one: 'clip' },
  genre: 'talk',
  length: '30s',
  instructions: '',
  range: { from: 0, to: 10 },
  look: null,
};
const view = { picked: ['1'], sort: 'time', length: 'all' };

test('an answer loses only the scenes that cannot be shown, and a scene only its invalid fields', () => {
  const read = (fields: object) =>
    answeredCandidates({ candidates: [candidate, { ...candidate, ...fields }] }).slice(1);
  const good = { score: 100, mood: '차분', hookAt: { start: 1, end: 2 }, guide: {} };
  expect(read({ ...good, more: 1, origin: 'search' })).toEqual([{ ...candidate, ...good }]);
  const bad = { title: null, score: 100.5, mood: 7, hookAt: 'soon', pieces: null };
  expect(read({ ...bad, emphasisKeywords: [{ text: '물' }, ...candidate.emphasisKeywords] })).toEqual([
    { ...candidate, title: '' },
  ]);
  for (const wrong of [{ id: '' }, { endSeconds: 0 }, { pieces: [{ startSeconds: 0, endSeconds: 4 }] }])
    expect(read(wrong)).toEqual([]);
  expect(answeredCandidates({ candidates: Array(16).fill(candidate) })).toHaveLength(15);
});

test('pieces may tell their story in any order, but show no moment twice', () => {
  const pieces = (...times: [number, number][]) =>
    isPieceList(times.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds })));
  expect(pieces([10, 20], [0, 10])).toBe(true);
  expect(pieces([0, 10], [5, 15])).toBe(false);
  expect(pieces([0, 10])).toBe(false);
  expect(pieces([0, 1], [1, 2], [2, 3], [3, 4], [4, 5], [5, 6])).toBe(false);
});

test('whatever is damaged in a stored session, its other fields and all scenes that can be shown stay', () => {
  const scenes = Array.from({ length: 20 }, (_, at) => ({ ...candidate, id: `${at}` }));
  const stored = { ...session, candidates: scenes, lengths: ['15s', '30s', '60s'], view, earlier: [session] };
  expect(cleanSession({ ...stored, candidates: [null, ...scenes, { ...candidate, endSeconds: 0 }] })).toEqual(
    cleanSession(stored),
  );
  const { look: _, ...kept } = stored;
  expect(cleanSession(stored)).toMatchObject({ ...kept, earlier: [{ candidates: [candidate] }] });
  for (const wrong of [
    { length: 30 },
    { hook: { kind: 'loud' } },
    { range: { from: 3, to: 3 } },
    { view: 1 },
  ]) {
    const [field] = Object.keys(wrong) as [string];
    expect(cleanSession({ ...stored, ...wrong })).toEqual(cleanSession({ ...stored, [field]: undefined }));
  }
  expect(
    cleanSession({ ...stored, candidates: [{ ...candidate, score: 'good', title: 7 }] })?.candidates,
  ).toEqual([{ ...candidate, title: '' }]);
  expect(cleanSession({ ...stored, candidates: [] })).toBeNull();
});

test('picture searches are short, English and about something', () => {
  const given = [
    'Rainy  Street',
    { q: 'rainy street' },
    'top 10',
    'the sea.',
    'a photo',
    { q: 'old map', at: 99 },
  ];
  expect(cleanImageQueries(given, 60)).toEqual([{ q: 'rainy street' }, { q: 'old map' }]);
  expect(cleanImageQueries(['바다'])).toBeNull();
});

test('proposals stay with their transcript when a word is corrected', () => {
  const transcript = transcriptOf(...SENTENCES);
  const key = transcriptKeyOf(transcript);
  expect(transcriptKeyOf(withWordText(transcript, 0, '어제는'))).toBe(key);
  expect(transcriptKeyOf(transcriptOf(...SENTENCES, '끝'))).not.toBe(key);
  expect([fnv1aKey(''), fnv1aKey('a'), fnv1aKey('😀'), fnv1aKey('\ud83d')]).toEqual([
    '811c9dc5',
    'e40c292c',
    '33a29608',
    fnv1aKey('\ufffd'),
  ]);
});
