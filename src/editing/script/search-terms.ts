// Finds search terms for stock pictures in the clip's own words.

import { bareWord, SHORT_STEM_PARTICLES, splitParticle } from '#shared/particles.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';
import { PICTURE_WORDS } from './picture-words.ts';

/**
 * `label` is the word found in the text and `query` is what to search for. They differ only for
 * words translated by the picture word list.
 */
interface SearchTerm {
  label: string;
  query: string;
  count: number;
}
type Term = Omit<SearchTerm, 'count'>;

interface SearchSuggestion extends Term {
  /** `here` is the cut at the playhead. A number is another cut, counted from 1. */
  where: 'here' | 'title' | 'clip' | number;
}

const QUERY_CHARS = 40;
const SUGGESTIONS = 6;
/** Extra score for words from the picture word list, since they can surely be pictured. */
const TRANSLATED_BONUS = 2;

/**
 * Splits at single spaces, so a list joined from several strings needs a space at each seam, or
 * two words would merge into one.
 */
const setOf = (text: string) => new Set(text.split(' '));
const KOREAN_STOPS = setOf(
  '오늘 내일 어제 지금 이제 이번 다음 처음 마지막 먼저 나중 그냥 정말 진짜 너무 아주 많이 조금 제일 가장 항상 자주 다시 계속 바로 모두 전부 그리고 그래서 그런데 근데 그러니까 그러면 그럼 하지만 그래도 또는 혹시 ' +
    '이거 그거 저거 이것 그것 저것 이게 그게 이건 그건 여기 거기 저기 우리 저희 여러분 자기 누구 무엇 뭔가 어디 언제 어떤 무슨 이런 그런 저런 다른 같은 모든 하나 정도 경우 때문 부분 생각 이야기 얘기 사람 사실 이유 방법 가지 그때',
);
/** Endings of verbs and adjectives, which can't be pictured. */
const PREDICATE =
  /(?:니다|[어아해예에세네군까게죠든데래고려져와봐줘돼워셔쳐켜여라나]요|죠|[하되있없같았었했겠한는]다|[하되으다라]면|[어아해]서|니까|[는은한]데|지만|[하되있없지오가보]는|[하되있없]고|[하렇떻쁘]게|[했었았겠].*|[하되]기|[할될]까?|[려라다]고|[하되]지)$/;
/** After these words, a single syllable is a unit of counting: 한 방에, 두 발을. */
export const COUNTING =
  /^(?:\d+|한|두|세|네|다섯|여섯|일곱|여덟|아홉|열|스무|한두|두세|서너|몇|몇몇|여러|첫|만|천|백)$/;
/**
 * Holds the first halves of contractions such as don and didn, because English text is split at
 * the apostrophe. Words under three letters are dropped elsewhere.
 */
const ENGLISH_STOPS = setOf(
  'the and but for nor yet you your yours our ours they them their she her him his its this that these those there here what which who whom whose when where why how are was were been being have has had does did doing done can could will would shall should may might must not don didn doesn isn aren won with without from into onto over under about after before because than then very really just also too only all any some more most much many one get got going gonna want like know think say said make thing things today now out well okay yeah let',
);

/**
 * `before` is the word spoken just before, which tells whether a single syllable is a noun or a
 * unit of counting.
 */
function koreanTermOf(spoken: string, before = ''): Term | null {
  const word = bareWord(spoken);
  // A bare single syllable such as 물 is refused here, while 물을 passes and is looked up by its
  // stem.
  if (!/^[가-힣]{2,}$/.test(word)) return null;
  const listed = (label: string) => {
    const query = PICTURE_WORDS.get(label);
    return query ? { label, query } : null;
  };
  const { stem, particle } = splitParticle(word);
  const counts =
    stem.length > 1 || (SHORT_STEM_PARTICLES.includes(particle) && !COUNTING.test(bareWord(before)));
  // 고양이랑 is 고양이 with the particle 랑, not 고양 with 이랑.
  const found =
    listed(word) ??
    (counts ? listed(stem) : null) ??
    (particle.startsWith('이') ? listed(`${stem}이`) : null);
  // A hit in the picture list wins over the stop words and the verb endings below, which only
  // filter words that would be searched for as they are.
  if (found) return found;
  return stem.length < 2 || KOREAN_STOPS.has(stem) || KOREAN_STOPS.has(word) || PREDICATE.test(word)
    ? null
    : { label: stem, query: stem };
}

function englishTermOf(run: string): Term | null {
  const word = run.toLowerCase();
  return word.length < 3 || ENGLISH_STOPS.has(word) ? null : { label: word, query: word };
}

/** Returns the best terms first. */
export function termsOf(text: string, language = 'ko'): SearchTerm[] {
  // Any language other than English, including an unknown one, takes the Korean path, where words
  // in other scripts yield nothing.
  const found = /^en\b/i.test(language)
    ? (text.match(/[a-z]+/gi) ?? []).map(englishTermOf)
    : text.split(/\s+/).map((word, at, words) => koreanTermOf(word, words[at - 1]));
  // Keyed by query, so different words with the same translation are counted together under the
  // label that came first.
  const terms = new Map<string, SearchTerm>();
  for (const term of found) {
    if (!term) continue;
    const { label, query, count } = terms.get(term.query) ?? { ...term, count: 0 };
    terms.set(query, { label, query, count: count + 1 });
  }
  const weight = ({ label, query, count }: SearchTerm) => count + (label === query ? 0 : TRANSLATED_BONUS);
  // The sort is stable, so terms of equal weight stay in the order in which the text first
  // mentions them.
  return [...terms.values()].sort((one, other) => weight(other) - weight(one));
}

const isValidQuery = (query: string) => query.length <= QUERY_CHARS;
const validTerms = (text: string, language?: string) =>
  termsOf(text, language).filter(({ query }) => isValidQuery(query));

const cutText = ({ captions }: Segment) =>
  captions.flatMap(({ text, excluded }) => (excluded ? [] : text)).join(' ');
const titleText = ({ design: { title } }: Clip) => [title?.line1, title?.line2].filter(Boolean).join(' ');

/**
 * A time on the border of two cuts belongs to the later one, since the end is exclusive. Without a
 * cut the result is undefined.
 */
function queryOfCut({ pick }: Clip, cut: Segment | undefined): string | undefined {
  return pick?.imageQueries?.find(
    ({ at }) => cut && at !== undefined && cut.sourceStart <= at && at < cut.sourceEnd,
  )?.q;
}

/** Returns an empty string when the clip contains no usable word. */
export function defaultSearchQuery(clip: Clip, language: string | undefined, cutIndex: number): string {
  const [first] = clip.pick?.imageQueries ?? [];
  if (first) return queryOfCut(clip, clip.segments[cutIndex]) ?? first.q;
  // Tries the sources in this order and stops at the first one with a usable term, so the captions
  // count only when both titles and the hook give none.
  for (const text of [titleText(clip), clip.title, clip.hook, clip.segments.map(cutText).join(' ')]) {
    const best = validTerms(text, language)
      .slice(0, 2)
      .map(({ query }) => query);
    // Two terms may each fit the limit but exceed it when joined, in which case the best one
    // stands alone.
    if (best[0]) return isValidQuery(best.join(' ')) ? best.join(' ') : best[0];
  }
  return '';
}

/** Gives each cut the query that fits its captions best. Earlier cuts choose first. */
function matchQueries(cuts: readonly Segment[], clip: Clip, queries: readonly string[], language?: string) {
  const free = new Set(queries);
  const matched = new Map<Segment, string>();
  // `delete` returns true only while the query is still free, so no query goes to two cuts.
  const take = (cut: Segment, query: string | undefined) =>
    query !== undefined && free.delete(query) && matched.set(cut, query);
  for (const cut of cuts) {
    const terms = termsOf(cutText(cut), language);
    // The spaces around both sides make whole words match: sea isn't found in season. The label
    // also matches queries that are written in the language of the captions.
    const score = (query: string) =>
      terms.filter(
        (term) =>
          ` ${query.toLowerCase()} `.includes(` ${term.query} `) || query.split(' ').includes(term.label),
      ).length;
    take(
      cut,
      [...free].filter((query) => score(query) > 0).sort((one, other) => score(other) - score(one))[0],
    );
  }
  // Cuts that matched nothing take the leftover queries in clip order, not in the order of `cuts`,
  // until none are free.
  for (const cut of clip.segments) if (!matched.has(cut)) take(cut, [...free][0]);
  return matched;
}

export function searchSuggestions(
  clip: Clip,
  language: string | undefined,
  cutIndex: number,
): SearchSuggestion[] {
  const here = clip.segments[cutIndex];
  const others = clip.segments.filter((cut) => cut !== here);
  // The cut at the playhead comes first, so it has first choice of queries and terms.
  const cuts = here ? [here, ...others] : others;
  const whereOf = (cut: Segment) => (cut === here ? 'here' : clip.segments.indexOf(cut) + 1);
  const offered = new Map<string, SearchSuggestion>();
  const offer = (where: SearchSuggestion['where'], terms: readonly Term[]) => {
    // Takes the best term that no earlier place has offered, so a query appears once, and a place
    // with nothing new is left out.
    const term = terms.find(({ query }) => !offered.has(query));
    if (term) offered.set(term.query, { label: term.label, query: term.query, where });
  };

  const { imageQueries = [] } = clip.pick ?? {};
  if (imageQueries.length > 0) {
    const queries = imageQueries.map(({ q }) => q);
    const asTerms = (query?: string) => (query ? [{ label: query, query }] : []);
    // A single query with a time turns off matching by captions for all of them.
    const matched = imageQueries.some(({ at }) => at !== undefined)
      ? null
      : matchQueries(cuts, clip, queries, language);
    for (const cut of cuts) offer(whereOf(cut), asTerms(matched ? matched.get(cut) : queryOfCut(clip, cut)));
    // Queries that no cut has taken are offered for the whole clip. Those already offered are
    // skipped.
    for (const query of queries) offer('clip', asTerms(query));
  } else {
    if (here) offer('here', validTerms(cutText(here), language));
    offer('title', validTerms(titleText(clip) || clip.title, language));
    for (const cut of others)
      if (offered.size < SUGGESTIONS) offer(whereOf(cut), validTerms(cutText(cut), language));
  }
  // The map keeps the order of the offers, so the limit drops the last ones. The branch with
  // queries relies on this, as its loops have no limit.
  return [...offered.values()].slice(0, SUGGESTIONS);
}
