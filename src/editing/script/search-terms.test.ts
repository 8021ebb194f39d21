/*
 * Checks how words of a clip become ranked search terms, how a default query is chosen, and which
 * suggestions are offered for a cut. The table feeds single texts to the term finder. The later
 * tests build small clips with a helper and print each suggestion as its place and its query, so
 * their expected lists also fix the order.
 */
import { expect, test } from 'vitest';
import type { Clip, ClipPick } from '#shared/project/project-types.ts';
import { defaultSearchQuery, searchSuggestions, termsOf } from './search-terms.ts';

// Word-list terms get 2 extra points: 습관 three times ties with 커피 once (1 + 2), so whichever comes
// first in the text wins. A fourth 습관 breaks the tie.
test.each([
  ['고양이랑 바다에서 놀았어요!', 'ko', ['cat', 'sea']],
  ['집에서 물을 마셔요, 한 방에', 'ko', ['house', 'water']],
  ['물 coffee 오늘은', 'ko', []],
  ['습관 습관은 커피 습관이', 'ko', ['습관', 'coffee']],
  ['커피 습관 습관은 습관이', 'ko', ['coffee', '습관']],
  ['커피 습관 습관은 습관이 습관', 'ko', ['습관', 'coffee']],
  ["The ocean and it's Waves, waves", 'en-US', ['waves', 'ocean']],
])('the terms of %s', (text, language, queries) => {
  expect(termsOf(text, language).map(({ query }) => query)).toEqual(queries);
});

/** Each text becomes a cut of ten seconds. */
function clipOf(texts: string[], imageQueries?: ClipPick['imageQueries']): Clip {
  const segments = texts.map((text, at) => ({
    id: `${at}`,
    sourceStart: at * 10,
    sourceEnd: at * 10 + 10,
    boundaryEditedByUser: false,
    captions: [{ captionId: `${at}`, text, fromSeconds: 0, toSeconds: 1, wordStart: null, wordEnd: null }],
  }));
  return { id: 'clip', title: '여름 여행', hook: '', design: {}, segments, pick: { imageQueries } };
}
const offers = (clip: Clip, cut: number) =>
  searchSuggestions(clip, 'ko', cut).map(({ query, where }) => `${where} ${query}`);

// Cut 2 offers coffee because sea is already taken. Index 9 has no cut, so nothing is offered as
// `here`.
test('without queries the playhead’s cut, the title and the other cuts each offer a word of their own', () => {
  const clip = clipOf(['바다에 왔어요', '바다와 커피', '']);
  expect(offers(clip, 0)).toEqual(['here sea', 'title summer', '2 coffee']);
  expect(offers(clip, 9)).toEqual(['title summer', '1 sea', '2 coffee']);
  expect(defaultSearchQuery(clip, 'ko', 0)).toBe('summer travel');
});

// Second 12 lies in the cut from 10 to 20, so c belongs there.
test('queries go to their cuts by time, or else by what is said there', () => {
  const timed = clipOf(['', ''], [{ q: 'a', at: 3 }, { q: 'b' }, { q: 'c', at: 12 }]);
  expect(offers(timed, 1)).toEqual(['here c', '1 a', 'clip b']);
  expect([defaultSearchQuery(timed, 'ko', 1), defaultSearchQuery(timed, 'ko', 5)]).toEqual(['c', 'a']);
  const untimed = clipOf(['안녕', '커피 한 잔'], [{ q: 'hot coffee' }, { q: 'street' }, { q: 'rain' }]);
  expect(offers(untimed, 0)).toEqual(['here street', '2 hot coffee', 'clip rain']);
});
