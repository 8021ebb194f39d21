// Finds the subjects of a talk: nouns that occur often and throughout it.

import { SHORT_STEM_PARTICLES, splitParticle } from '#shared/particles.ts';
import type { TimedLine } from '../../script/caption-lines.ts';
import {
  ENDINGS,
  hasHangul,
  isEnglish,
  isStopWord,
  isWeakWord,
  tokensOf,
  withoutEnding,
  withoutParticle,
} from './search-words.ts';

/** These endings also occur in verbs and adjectives, such as 만드는, 좋은 and 움직입니다. */
const NOT_OF_NOUNS = /(?:[는은을도]|입니다)$/;
/** Endings of verbs, adjectives and adverbs. */
const LOOKS_LIKE_NO_NOUN = /(?:[다요죠까게고서면며데지히던]|[았었했겠].*)$/;
const NO_TOPIC =
  /^(?:그[러래런렇]|이[러래런렇]|저[러래런렇]|어[떻떤])|[았었했겠]|(?:[되있없]|니다|세요|[러라어려]서)$/;
/** No particle follows these, so another particle before them belongs to the noun: 고양이를 is about 고양이. */
const ALWAYS_LAST = /[은는이가을를도의]$/;
const MIN_ENGLISH_CHARS = 4;

const saysNothing = (word: string) => isStopWord(word) || isWeakWord(word);

const isObject = (word: string, tokens: ReadonlySet<string>) =>
  tokens.has(`${word}을`) || tokens.has(`${word}를`);

/**
 * Recognises a single syllable with a particle, which is no topic. 권만 is 권 with a particle if 권을 occurs too, but 불만 is
 * a word.
 */
const isScrap = (key: string, tokens: ReadonlySet<string>) =>
  /^.(?:에|[만로과와들])$/.test(key) && (key.endsWith('에') || isObject(key[0]!, tokens));

function topicKeyOf(
  token: string,
  isKorean: boolean,
  tokens: ReadonlySet<string>,
): { key: string; isNoun: boolean } | null {
  if (saysNothing(token)) return null;
  if (isEnglish(token)) {
    return token.length >= MIN_ENGLISH_CHARS && !/'|(?:ly|[^e]ed)$/.test(token)
      ? { key: token, isNoun: true }
      : null;
  }
  if (!isKorean || !hasHangul(token) || /\d/.test(token)) return null;
  // A single syllable with one particle or two, such as 주까지만.
  const rest = token.slice(1);
  const first = splitParticle(rest).stem;
  if ([...SHORT_STEM_PARTICLES, ...ENDINGS].includes(rest)) return null;
  if (first.length > 1 && SHORT_STEM_PARTICLES.includes(first)) return null;
  const once = ALWAYS_LAST.test(token) && isObject(token, tokens) ? token : withoutParticle(token);
  let key = once === token || ALWAYS_LAST.test(once) ? once : withoutParticle(once);
  let isNoun = once !== token && !(NOT_OF_NOUNS.test(token) && key === once);
  if (once === token) {
    const stem = withoutEnding(token);
    isNoun = stem !== token && tokens.has(stem) && splitParticle(stem).stem.length > 1;
    if (isNoun) key = stem;
    else if (LOOKS_LIKE_NO_NOUN.test(token)) return null;
  }
  return key.length < 2 ||
    saysNothing(key) ||
    key.endsWith('하') ||
    NO_TOPIC.test(key) ||
    isScrap(key, tokens)
    ? null
    : { key, isNoun };
}

export function keyTopics(given: readonly TimedLine[], language: string, count = 4): string[] {
  const sentences = given.filter(({ text, start, end }) => text.trim() && Number.isFinite(start + end));
  if (!sentences[0]) return [];
  const isKorean = /^ko/i.test(language) || sentences.some(({ text }) => hasHangul(text));
  const said = sentences.map(({ text }) => tokensOf(text));
  const tokens = new Set(said.flat().flatMap((token) => [token, withoutParticle(token)]));
  /** For each key, the sentences in which it is said. */
  const places = new Map<string, number[]>();
  const nouns = new Set<string>();
  for (const [place, words] of said.entries()) {
    for (const token of words) {
      const topic = topicKeyOf(token, isKorean, tokens);
      if (!topic) continue;
      if (topic.isNoun) nouns.add(topic.key);
      if (!places.has(topic.key)) places.set(topic.key, []);
      places.get(topic.key)!.push(place);
    }
  }
  for (const key of [...nouns]) {
    const singular = isEnglish(key) && key.endsWith('s') && places.get(key.slice(0, -1));
    if (!singular) continue;
    singular.push(...places.get(key)!);
    nouns.delete(key);
  }

  const from = sentences[0].start;
  const span = Math.max(1e-6, sentences.at(-1)!.end - from);
  const quarterOf = (place: number) => Math.min(3, Math.floor((4 * (sentences[place]!.start - from)) / span));
  return [...nouns]
    .map((key) => {
      const at = places.get(key)!;
      return {
        key,
        weight: at.length * new Set(at).size,
        quarters: new Set(at.map(quarterOf)).size,
        first: Math.min(...at),
      };
    })
    .sort(
      (one, other) => other.weight - one.weight || other.quarters - one.quarters || one.first - other.first,
    )
    .slice(0, count)
    .map(({ key }) => key);
}
