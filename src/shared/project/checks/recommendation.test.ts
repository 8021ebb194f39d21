import { expect, test } from 'vitest';
import { SENTENCES, transcriptOf } from '../../testing/sample-project.ts';
import { fnv1aKey } from '../../text-key.ts';
import { withWordText } from '../captions/word-fixes.ts';
import type { RecommendCandidate } from '../project-types.ts';
import {
  cleanImageQueries,
  isCandidateSet,
  isPieceList,
  isRecommendSession,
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

test('one proposal that cannot be used spoils the answer', () => {
  const fits = (...fields: Record<string, unknown>[]) =>
    isCandidateSet({ candidates: fields.map((one) => ({ ...candidate, ...one })) });
  expect(fits({})).toBe(true);
  expect(fits({ score: 100, mood: '차분', hookAt: { start: 1, end: 2 }, guide: {}, more: 1 })).toBe(true);
  expect(fits()).toBe(false);
  for (const wrong of [
    { id: '' },
    { title: null },
    { endSeconds: 0 },
    { score: null },
    { score: 100.5 },
    { emphasisKeywords: [{ text: '바다' }] },
    { pieces: [{ startSeconds: 0, endSeconds: 4 }] },
  ]) {
    expect(fits({}, wrong)).toBe(false);
  }
});

test('pieces may tell their story in any order, but show no moment twice', () => {
  const pieces = (...times: [number, number][]) =>
    isPieceList(times.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds })));
  expect(pieces([10, 20], [0, 10])).toBe(true);
  expect(pieces([0, 10], [5, 15])).toBe(false);
  expect(pieces([0, 10])).toBe(false);
  expect(pieces([0, 1], [1, 2], [2, 3], [3, 4], [4, 5], [5, 6])).toBe(false);
});

test('a stored session is shown only when it is whole', () => {
  expect(isRecommendSession(session)).toBe(true);
  for (const wrong of [
    { candidates: [candidate, candidate] },
    { clipIds: { two: 'clip' } },
    { clipIds: { one: 'c'.repeat(101) } },
    { instructions: '가'.repeat(501) },
    { hook: { kind: 'loud' } },
    { cover: { auto: true, band: { x: 0 } } },
    { look: undefined },
    { range: { from: 3, to: 3 } },
    { view: { picked: [], sort: 'name', length: 'all' } },
  ]) {
    expect(isRecommendSession({ ...session, ...wrong })).toBe(false);
  }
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
