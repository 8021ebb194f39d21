// Finds the nouns that tell what a talk is about.
import { bareWord, splitParticle } from '#shared/particles.ts';
import { STOP_WORDS } from '../script/speech-words.ts';

/** Only nouns take these particles. Verbs share forms such as 는 and 도 with others. */
const AFTER_NOUNS = new Set('을 를 이 가 의 에서 에게 한테 께서 과 와 으로'.split(' '));

const LATIN_NOUN = /^[a-z]{4,}$/;

const stemOf = (word: string) => splitParticle(bareWord(word).toLowerCase());

/**
 * Returns a function that lists the nouns of a sentence. A Korean word is a noun if the talk says it with a noun's
 * particle.
 */
export function nounFinder(texts: readonly string[]): (text: string) => ReadonlySet<string> {
  const nouns = new Set<string>();
  for (const word of texts.flatMap((text) => text.split(' '))) {
    const { stem, particle } = stemOf(word);
    const isNoun = LATIN_NOUN.test(stem) || (stem.length > 1 && AFTER_NOUNS.has(particle));
    if (isNoun && !STOP_WORDS.ko!.has(stem) && !STOP_WORDS.en!.has(stem)) nouns.add(stem);
  }
  return (text) =>
    new Set(
      text
        .split(' ')
        .map((word) => stemOf(word).stem)
        .filter((stem) => nouns.has(stem)),
    );
}
