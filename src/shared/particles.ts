// Lists the particles that follow Korean nouns. Typed requests, search terms and the script search all remove them with
// this table.
import { FINAL, splitSyllable } from './syllables.ts';

/**
 * Particles that are safe to remove after a noun of one syllable: 물을 and 집에서 contain one, while 물가 and 사과 are words.
 */
export const SHORT_STEM_PARTICLES =
  '에서는 에서도 에서 에는 에도 으로 처럼 까지 부터 보다 을 를 은 는 이 가 에 의 도'.split(' ');

const OTHERS =
  '으로부터 에게서는 이라고는 에서부터 들에게 에게서 에게는 에게도 한테서 한테는 으로는 으로도 으로서 으로써 이라고 이라는 이라도 이라면 이에요 입니다 에서의 에서만 까지는 까지도 까지만 까지의 부터는 부터의 보다는 ' +
  '으로만 에게만 한테만 처럼만 만큼은 만큼도 만큼만 조차도 마저도 에선 에겐 한텐 엔 ' +
  '들이 들은 들을 들의 들도 들과 에게 한테 께서 이랑 하고 이나 이며 이든 이란 이야 이다 예요 라고 라는 라도 마다 만큼 조차 마저 밖에 로는 로도 로서 와는 과는 와의 과의 에만 만은 만을 만이 ' +
  '들 과 와 랑 로 만';

/** The longest come first, so that 에서는 is removed as a whole. */
export const PARTICLES = [...SHORT_STEM_PARTICLES, ...OTHERS.split(' ')].sort(
  (one, other) => other.length - one.length,
);

/**
 * Nouns whose last syllable 이 belongs to them: those that are made of verbs, such as 목걸이, 떡볶이 and 집들이, and names of
 * people, animals and things, such as 엉덩이 and 고양이.
 */
const NOUN_IN_I =
  /(?:[덩멩팽숭렁걸받닫잡꽂볶놀앓떨높넓깊먹]|(?<!천)둥|^(?:.*어린|젊은|늙은|.*고양|.*호랑|거북|종|.*[지곰]팡|알맹|꼬맹|올챙|골뱅|.*[구겁멋심집]쟁|집들|나들|맞벌|돈벌|.+맞|뒤풀|.+[루림]살))이$/;

/** Splits a word into its stem and the particle at its end. The particle is empty when there is none. */
export function splitParticle(word: string): { stem: string; particle: string } {
  // 고양이랑 is 고양이 with 랑, not 고양 with 이랑.
  const isOfNoun = (ending: string) =>
    ending.startsWith('이') && NOUN_IN_I.test(word.slice(0, word.length - ending.length + 1));
  // 과 only follows a consonant, so 결과는 is 결과 with 는.
  const isTorn = (ending: string) =>
    /^[과와]/.test(ending) && !canFollow(word.slice(0, word.length - ending.length), ending[0]!);
  const particle =
    PARTICLES.find(
      (ending) =>
        ending.length < word.length && word.endsWith(ending) && !isOfNoun(ending) && !isTorn(ending),
    ) ?? '';
  return { stem: word.slice(0, word.length - particle.length), particle };
}

/**
 * Removes punctuation and symbols at the ends of a word, and single letters behind its syllables, with which people laugh or
 * cry: 주세요ㅠㅠ, 가세요ㅎㅎ. U+FE0F and U+200D are parts of emoji.
 */
export const bareWord = (word: string) =>
  word.replace(/^[\p{P}\p{S}]+|(?:[\p{P}\p{S}]|\ufe0f|\u200d|(?<=[가-힣].*)[ㄱ-ㅣ])+$/gu, '');

/** Each pair is [after a consonant, after a vowel]. */
export const PAIRED_PARTICLES = [
  ['으로', '로'],
  ['이에요', '예요'],
  ['이라는', '라는'],
  ['이라고', '라고'],
  ['이란', '란'],
  ['이나', '나'],
  ['이다', '다'],
  ['이랑', '랑'],
  ['은', '는'],
  ['이', '가'],
  ['을', '를'],
  ['과', '와'],
] as const;

/** The digits and letters whose Korean names end in a consonant: 일, 삼, 육, 칠, 팔, 영 or 십, and 엘, 엠, 엔, 알. */
const SPELLED: Readonly<Record<string, number>> = {
  ...{ 0: FINAL.ㅂ, 1: FINAL.ㄹ, 3: FINAL.ㅁ, 6: FINAL.ㄱ, 7: FINAL.ㄹ, 8: FINAL.ㄹ },
  ...{ l: FINAL.ㄹ, m: FINAL.ㅁ, n: FINAL.ㄴ, r: FINAL.ㄹ },
};
/**
 * English words that end in a consonant when a Korean reads them: 줌, 폰, and 틱톡, 캡컷 and 웹, where a single vowel stands
 * before the last sound. After other vowels and consonants it becomes a syllable of its own, as in 노트 and 팟캐스트.
 */
const CLOSED = /(?:[mn]e?|ng|(?:^|[^aeiou])(?:[aeiou](?:ck?|k|pp?|t)|[aeio]b)|ook)$/i;
/**
 * Up to three capitals, such as PDF, and words that end in three consonants or have no vowel, such as ASMR and fps, are read
 * letter by letter. Longer names in capitals are words: LINE, NAVER and KAIST.
 */
const READ_AS_LETTERS = /(?:^|[^A-Z])[A-Z]{1,3}$|[^AEIOUY\W\da-z]{3}$|(?:^|[^A-Za-z])[^A-Zaeiouy\W\d]+$/;
/** A single digit after a letter is read in English: MP3 ends like 쓰리, F1 like 원. */
const ENGLISH_DIGIT = /[a-z]-?\d$/i;
const ENDS_IN_N = /[179]$/;

/** The final consonant with which a word is read aloud, as in `Syllable`. Undefined for other scripts. */
function finalOf(word: string): number | undefined {
  // What stands in brackets doesn't count.
  const said = word.replace(/\s*\([^()]*\)$/, '').replace(/[^\p{L}\p{N}%]+$/u, '');
  if (said.endsWith('%')) return 0;
  const last = said.at(-1) ?? '';
  if (!/[a-z\d]/i.test(last)) return splitSyllable(last)?.final;
  if (ENGLISH_DIGIT.test(said)) return ENDS_IN_N.test(said) ? FINAL.ㄴ : 0;
  if (/\d/.test(last) || READ_AS_LETTERS.test(said)) return SPELLED[last.toLowerCase()] ?? 0;
  if (/le?$/i.test(said)) return FINAL.ㄹ;
  return CLOSED.test(said) ? FINAL.ㅂ : 0;
}

/** Returns the form of a particle that fits the word before it: 영상을, 틱톡을, PDF를. */
export function particleAfter(word: string, particle: string): string {
  const final = finalOf(word);
  const pair = PAIRED_PARTICLES.find((each) => each.some((form) => form === particle));
  if (final === undefined || !pair) return particle;
  return pair[final === 0 || (final === FINAL.ㄹ && pair[0] === '으로') ? 1 : 0];
}

/**
 * Whether the end of a word can be a particle: in 가을 it can't. Words in Latin letters may have either form, since
 * people read them differently.
 */
export const canFollow = (stem: string, particle: string): boolean =>
  !splitSyllable(stem.at(-1)) || particleAfter(stem, particle) === particle;
