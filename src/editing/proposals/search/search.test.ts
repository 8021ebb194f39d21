/*
 * Checks the path from a query to cards: a text is reduced to terms, sentences that hold them
 * become results with a range and a title, and these become candidates that are merged into a
 * list. It also checks where a wish points the server and which nouns count as topics. Apart from
 * the table of terms, the tests share a made-up talk in which sentence n starts at n × 5 seconds,
 * so expected ranges can be read from sentence numbers.
 */
import { expect, test } from 'vitest';
import type { RecommendCandidate } from '#shared/project/project-types.ts';
import { keyTopics } from './key-topics.ts';
import { searchTranscript, wishFocus } from './search.ts';
import { mergeSearchCandidates, queryKeyOf, searchCandidates } from './search-candidates.ts';
import { searchTerms } from './search-words.ts';

/** Forty sentences of five seconds each. */
const talk = (said: Record<number, string>) =>
  Array.from({ length: 40 }, (_, at) => ({
    text: said[at] ?? '그렇게 됐어요',
    start: at * 5,
    end: at * 5 + 5,
  }));
const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds });

// Particles and plural endings fall away, a repeated word counts once, and a text of mere filler
// leaves no terms.
test.each([
  ['연봉을 협상하는 부분', ['연봉', '협상']],
  ['사과 사과는', ['사과']],
  ["The cats don't miss class", ['cat', 'miss', 'class']],
  ['그리고 그 이야기', []],
])('the terms of "%s"', (text, terms) => expect(searchTerms(text)).toEqual(terms));

test('the place with the most terms comes first, with its context and a title that shows the word', () => {
  const said = {
    3: '자 그러니까 제가 예전에 다니던 회사에서 겪었던 여러 가지 일 가운데 연봉이 문제였어요',
    20: '연봉은 미리 알아보세요',
    22: '협상은 그다음이에요',
  };
  // The first window joins sentences 20 and 22 across the gap at 21, then takes one neighbour on
  // each side: 19 to 23, or 95 to 120 seconds.
  expect(searchTranscript(talk(said), '연봉 협상', 30)).toEqual([
    { ...range(95, 120), matched: ['연봉', '협상'], title: '연봉은 미리 알아보세요' },
    { ...range(10, 25), matched: ['연봉'], title: '일 가운데 연봉이 문제였어요' },
  ]);
  expect(searchTranscript(talk(said), '그리고', 30)).toEqual([]);
});

test('a search replaces its own cards, spares those that are clips, and tells when there is no room', () => {
  const key = queryKeyOf('연봉');
  const found = searchCandidates(searchTranscript(talk({ 3: '연봉', 30: '연봉' }), '연봉', 30), key);
  const others = (count: number): RecommendCandidate[] =>
    Array.from({ length: count }, (_, at) => ({
      ...found[0]!,
      ...range(at, 300),
      id: `c${at}`,
      origin: undefined,
    }));
  const first = mergeSearchCandidates(others(1), found, key, {});
  // Merging the same results again leaves the list as it was, since the cards of this key are
  // replaced and not added twice.
  expect(mergeSearchCandidates(first.candidates, found, key, {}).candidates).toEqual(first.candidates);
  const made = { [found[0]!.id]: 'one' };
  expect(mergeSearchCandidates(first.candidates, found, key, made)).toMatchObject({
    added: 1,
    candidates: first.candidates,
  });
  expect(
    mergeSearchCandidates(first.candidates, found, key, { ...made, [found[1]!.id]: 'two' }),
  ).toMatchObject({ added: 0, made: true });
  // Fourteen other cards leave room for one of the two results, fifteen for none.
  expect(mergeSearchCandidates(others(14), found, key, {})).toMatchObject({
    added: 1,
    full: true,
    firstId: found[0]!.id,
  });
  expect(mergeSearchCandidates(others(15), found, key, {})).toMatchObject({ added: 0, full: true });
});

test('a wish points at its words outside the cards, and needs no call when they are all inside', () => {
  const sentences = talk({ 1: '연봉', 3: '연봉', 5: '연봉', 6: '연봉', 30: '연봉' });
  // Seconds 10 and 25 are near enough to be joined, but the proposed range from 15 to 20 lies
  // between them.
  expect(wishFocus(sentences, '연봉', [range(15, 20)])).toEqual({
    call: true,
    focus: [range(5, 10), range(25, 35), range(150, 155)],
  });
  expect(wishFocus(sentences, '연봉', [range(0, 200)])).toEqual({ call: false });
  // A word that is never said still needs the call, only without a place to point at.
  expect(wishFocus(sentences, '웃긴', [range(0, 200)])).toEqual({ call: true, focus: [] });
});

test('topics are the nouns that come back, whatever their particle or number', () => {
  const korean = talk({
    0: '면접에서 만드는 인상이',
    9: '‘면접’은 만드는 거예요',
    20: '인상을 만드는 면접',
    30: '오늘은 복장도',
  });
  expect(keyTopics(korean, 'ko')).toEqual(['면접', '인상']);
  const counted = talk({
    0: '이번 주까지만 한 권만 골라요',
    1: '이번 주까지만 한 권만요?',
    2: '권만은 한 달에 고양이가',
    3: '한 달에요 고양이',
    4: '열 권을 움직이는 고양이를',
  });
  expect(keyTopics(counted.slice(0, 5), 'ko')).toEqual(['고양이']);
  const english = talk({ 0: 'Plants need water', 1: 'My plant really died', 2: 'Plants, you know' }).slice(
    0,
    3,
  );
  expect(keyTopics(english, 'en', 2)).toEqual(['plant', 'need']);
});
