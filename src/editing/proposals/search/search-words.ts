// Reduces the words of a talk to search terms: without particles, endings and filler words.
import { splitParticle } from '#shared/particles.ts';
import { OPENERS, STOP_WORDS } from '../../script/speech-words.ts';

const listOf = (text: string) => text.trim().split(/\s+/);

/** These endings turn a noun into a verb and are removed as a whole: 준비했습니다 is about 준비. */
const WHOLE_ENDINGS = listOf(
  '했습니다 합니다 됩니다 하세요 했어요 하는데 하려면 하려고 이에요 입니다 하는 하기 해요 하고 해서 하면 했던 하다 되는',
);
export const ENDINGS = listOf(
  '습니다 거든요 잖아요 는데요 었어요 았어요 세요 어요 아요 네요 예요 는데 지만 니까 으면 요 죠 다',
);

/** Words that occur in every talk or in every request for a scene. */
const WEAK_WORDS = new Set([
  ...OPENERS,
  ...listOf(`
    오늘 지금 이번 다음 처음 마지막 먼저 나중 아주 많이 조금 제일 가장 항상 다시 계속 바로 그대로 제대로 함부로 모두 하나 정도 경우 때문 부분 장면
    생각 이야기 얘기 사람 관련 대한 대해 나오는 말하는 찾아줘 보여줘 가지 그때 그게 이게 그건 이건 같은 다른 어떤 무슨 번째
    actually basically thing things stuff something kind sort gonna going get got want think say said one also now some
    more much right yeah scene part find show talk talks where why because out into`),
]);

export const tokensOf = (text: string): string[] =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replaceAll('’', "'")
    .match(/[\p{L}\p{M}\p{N}]+(?:'\p{Script=Latin}+)*/gu) ?? [];

export const isEnglish = (token: string) => /^[a-z']+$/.test(token);
export const hasHangul = (text: string) => /[가-힣]/.test(text);
export const isStopWord = (token: string) => STOP_WORDS.ko!.has(token) || STOP_WORDS.en!.has(token);
export const isWeakWord = (token: string) => WEAK_WORDS.has(token);

/** A stem keeps at least two syllables: 사과 is not 사 with the particle 과. */
export function withoutParticle(token: string): string {
  return token.slice(0, 1) + splitParticle(token.slice(1)).stem;
}

export function withoutEnding(token: string, endings: readonly string[] = ENDINGS): string {
  const ending = endings.find((one) => token.endsWith(one) && token.length - one.length >= 2);
  return ending ? token.slice(0, -ending.length) : token;
}

function termOf(token: string): string | null {
  const saysNothing = (word: string) => isStopWord(word) || isWeakWord(word);
  if (saysNothing(token)) return null;
  if (isEnglish(token)) {
    if (token.includes("'") || token.length <= 2) return null;
    return token.length > 3 && /[^s]s$/.test(token) ? token.slice(0, -1) : token;
  }
  // Most Chinese and Japanese words have two letters.
  if (!hasHangul(token)) return token.length > 2 || /\p{Script=Han}{2}/u.test(token) ? token : null;
  const whole = withoutEnding(token, WHOLE_ENDINGS);
  const stem = whole !== token ? whole : withoutEnding(withoutParticle(token));
  return stem.length < 2 || saysNothing(stem) ? null : stem;
}

/** Returns the search terms of a text, each once. */
export const searchTerms = (text: string): string[] => [
  ...new Set(tokensOf(text).flatMap((token) => termOf(token) ?? [])),
];

/**
 * A Latin term must match the start of a word. Korean, Japanese and Chinese join words, so there a term matches
 * anywhere.
 */
const matchesTerm = (token: string, term: string): boolean =>
  isEnglish(term) ? token.startsWith(term) : token.includes(term);

export function termsIn(text: string, terms: readonly string[]): string[] {
  const tokens = tokensOf(text);
  return terms.filter((term) => tokens.some((token) => matchesTerm(token, term)));
}
