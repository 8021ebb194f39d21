// Finds the nouns that tell what a talk is about.
import { roleOf } from '#captions/korean-words.ts';
import { bareWord, canFollow, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';
import { STOP_WORDS, VAGUE_NOUNS } from '../script/speech-words.ts';
import { isWeakWord } from './search/search-words.ts';

/** Only nouns take these particles. Verbs share forms such as 는 and 도 with others. */
const AFTER_NOUNS = new Set('을 를 이 가 의 에서 에게 한테 께서 과 와 으로'.split(' '));

/** Nouns of one syllable that need another word, say where or when, or count. */
const VAGUE_SYLLABLES = new Set(
  `것 거 수 때 등 데 줄 적 자 식 점 뿐 듯 채 리 번 분 명 원 개 곳 쪽 앞 뒤 속 밖 안 옆 위 끝 겉 반 해 날 달 일 말 뜻 티 짓 놈
  내 제 저 그 이 니 네 누 뭐 뭔 남 둘 셋 넷 예 도 바 다 막 처 지 모 전 후 중`.split(/\s+/),
);

/** Stems of adjectives and adverbs, which some of the particles follow, too. No noun ends in ㅆ or ㄶ. */
const NO_NOUN = /[가-힣]{2}적$|짜리$|[같많없깊높싫넓좁굳듯]$|\d|^.들$|^것/;
const NO_FINAL: readonly (number | undefined)[] = [FINAL.ㅆ, FINAL.ㄶ];

/** 사장, 사원 and 구원 are no numbers. */
const COUNT =
  /^(?![사이구][장원]$)(?:\d[\d.,]*[십백천만억]*|몇|한|두|세|네|[일이삼사오육칠팔구십백천만억]+|다섯|여섯|일곱|여덟|아홉|열\S?)(?:개월?|명|번|살|년|달|주일?|일|분|초|시간?|마리|대|장|원|가지|배|프로)?$/;

const LATIN_NOUN = /^[a-z]{4,}$/;

const stemOf = (word: string) => splitParticle(bareWord(word).toLowerCase());

const saysNothing = (stem: string) =>
  STOP_WORDS.ko!.has(stem) || STOP_WORDS.en!.has(stem) || VAGUE_NOUNS.has(stem) || isWeakWord(stem);

/** Whether a word with a noun's particle names something that a stranger knows, too: no pronoun and no mere count. */
export const namesThing = (stem: string): boolean =>
  /[\p{L}]/u.test(stem) &&
  !/짜리$/.test(stem) &&
  !saysNothing(stem) &&
  !VAGUE_SYLLABLES.has(stem) &&
  !COUNT.test(stem);

/**
 * Returns a function that lists the nouns of a sentence. A Korean word is a noun if the talk says it with a noun's
 * particle. One of a single syllable needs two, since many verbs look like it.
 */
export function nounFinder(texts: readonly string[]): (text: string) => ReadonlySet<string> {
  const nouns = new Set<string>();
  const short = new Map<string, Set<string>>();
  for (const text of texts) {
    const words = text.split(' ');
    for (const [at, word] of words.entries()) {
      const { stem, particle } = stemOf(word);
      if (saysNothing(stem)) continue;
      if (LATIN_NOUN.test(stem)) nouns.add(stem);
      const isNoun =
        AFTER_NOUNS.has(particle) &&
        canFollow(stem, particle) &&
        !NO_NOUN.test(stem) &&
        !NO_FINAL.includes(splitSyllable(stem.at(-1))?.final) &&
        !['clause', 'adverb'].includes(roleOf(word, words[at - 1]));
      if (!isNoun) continue;
      if (stem.length > 1) nouns.add(stem);
      else if (!VAGUE_SYLLABLES.has(stem)) short.set(stem, (short.get(stem) ?? new Set()).add(particle));
    }
  }
  for (const [stem, particles] of short) if (particles.size > 1) nouns.add(stem);
  return (text) =>
    new Set(
      text
        .split(' ')
        .map((word) => stemOf(word).stem)
        .filter((stem) => nouns.has(stem)),
    );
}
