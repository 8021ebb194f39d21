// Finds the nouns that tell what a talk is about.
import { roleOf } from '#captions/korean-words.ts';
import { bareWord, canFollow, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';
import { STOP_WORDS } from '../script/speech-words.ts';
import { isWeakWord } from './search/search-words.ts';

/** Only nouns take these particles. Verbs share forms such as 는 and 도 with others. */
const AFTER_NOUNS = new Set('을 를 이 가 의 에서 에게 한테 께서 과 와 으로'.split(' '));

const wordSet = (text: string) => new Set(text.trim().split(/\s+/));

/** Nouns that point to somebody or something, or that fit any talk. They name no subject. */
const VAGUE = wordSet(`
  자기 본인 자신 당신 누구 서로 상대 질문자 사람들 여러분들 모두 각자 남들 무엇 하나 둘이 자체 지금 그때 이때 옛날 요즘 매일 하루
  문제 필요 상태 경우 정도 가운데 대부분 말씀 질문 대답 답변 얘기 이유 방법 시작 다음 결과 해결 이해 의미 모습 입장 관점 측면 상관 관계
  하기 되기 살기 번째`);
/** Nouns of one syllable that need another word, say where or when, or count. */
const VAGUE_SYLLABLES = wordSet(`
  것 거 수 때 등 데 줄 적 자 식 점 뿐 듯 채 리 번 분 명 원 개 곳 쪽 앞 뒤 속 밖 안 옆 위 끝 해 날 달 일 말 뜻 티 짓 놈
  내 제 저 그 이 니 네 누 뭐 뭔 남 둘 셋 넷 예 도 바 다 막 처 지 모`);

/** Stems of adjectives and adverbs, which some of the particles follow, too. No noun ends in ㅆ or ㄶ. */
const NO_NOUN = /[가-힣]{2}적$|[같많없깊높싫넓좁굳듯]$|\d|^.들$/;
const NO_FINAL: readonly (number | undefined)[] = [FINAL.ㅆ, FINAL.ㄶ];

const LATIN_NOUN = /^[a-z]{4,}$/;

const stemOf = (word: string) => splitParticle(bareWord(word).toLowerCase());

const saysNothing = (stem: string) =>
  STOP_WORDS.ko!.has(stem) || STOP_WORDS.en!.has(stem) || VAGUE.has(stem) || isWeakWord(stem);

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
