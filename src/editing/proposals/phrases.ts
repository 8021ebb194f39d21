// Finds short titles inside of sentences that can't stand alone.
import { roleOf, type WordRole } from '#captions/korean-words.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { meansMe, meansSomebody, points } from './sentence-roles.ts';

export interface Phrase {
  text: string;
  nouns: readonly string[];
}

/** The words of a sentence with what is known about each. */
interface Parsed {
  words: readonly string[];
  roles: readonly WordRole[];
  stems: readonly string[];
  isNoun: (at: number) => boolean;
}

const ENDS_WITH_NOUN: readonly WordRole[] = ['topic', 'subject', 'object', 'case'];
/** What a verb can have before it. */
const BEFORE_VERB: readonly WordRole[] = ['object', 'subject', 'case', 'adverb'];
/** "의" and "적인" join a noun. All else that describes one is a verb. */
const JOINS_NOUN = /(?:의|적인)$/;
const MOST_BEFORE_VERB = 2;
const MAX_CHARS = 20;

/** Any noun can follow these, so that the phrase tells nothing. */
const SAYS_LITTLE =
  /^(?:거의|그런|이런|저런|어떤|무슨|아무런?|다른|같은|모든|여러|새로운|좋은|작은|큰|많은|있는|없는|하는|되는|싶은|한|할)$/;

const endsPart = (word: string) => /[^\p{L}\p{N}]$/u.test(word);

/** A noun with the words that describe it: "화가 일어나는 원인". Returns where it begins. */
function describedNoun({ words, roles, isNoun }: Parsed, at: number): number | null {
  let from = at;
  let isAfterVerb = false;
  let ofVerb = 0;
  for (; from > 0 && !endsPart(words[from - 1]!); from--) {
    const [word, role] = [words[from - 1]!, roles[from - 1]!];
    if (role === 'modifier') isAfterVerb = !JOINS_NOUN.test(word);
    else if (isAfterVerb) {
      if (!BEFORE_VERB.includes(role) || ofVerb === MOST_BEFORE_VERB) break;
      ofVerb++;
    } else if (role !== 'linked' && !(role === 'bare' && isNoun(from - 1))) break;
  }
  // Before a verb, what remains outside belongs to it: "여기 계시는 분".
  const isTorn = isAfterVerb && from > 0 && roles[from - 1] === 'bare';
  // Two bare nouns may only have met by chance.
  const isDescribed = roles.slice(from, at).some((role) => role === 'modifier' || role === 'linked');
  return isDescribed && !isTorn ? from : null;
}

export function phrasesOf(text: string, nouns: ReadonlySet<string>): Phrase[] {
  const words = text.split(' ');
  const stems = words.map((word) => splitParticle(bareWord(word)).stem);
  const roles = words.map((word, at) => roleOf(word, words[at - 1]));
  const isNoun = (at: number) => nouns.has(stems[at]!.toLowerCase());
  const parsed = { words, roles, stems, isNoun };
  const phrase = (from: number, at: number, last: string): Phrase[] => {
    const said = [...words.slice(from, at), last].join(' ').replace(/^[^\p{L}\p{N}]+/u, '');
    const named = stems.slice(from, at + 1).filter((_, place) => isNoun(from + place));
    const isFit =
      said.length <= MAX_CHARS &&
      !/[<>"“”‘’'()]/.test(said) &&
      new Set(named).size === named.length &&
      !SAYS_LITTLE.test(words[from]!) &&
      !points(said) &&
      !meansSomebody(said) &&
      !meansMe(said);
    return isFit ? [{ text: said, nouns: named }] : [];
  };
  return words.flatMap((_word, at) => {
    const from = isNoun(at) && ENDS_WITH_NOUN.includes(roles[at]!) ? describedNoun(parsed, at) : null;
    return from === null ? [] : phrase(from, at, stems[at]!);
  });
}
