// Lets the words of a card follow its line: a ranking's 돈가스 must not stay when the line says 냉면 now.
import { NUMERAL } from '#captions/korean-breaks.ts';
import { particleAfter } from '#shared/particles.ts';
import { respellingOf } from '../../script/respelling.ts';
import { DENIED } from '../../script/speech-words.ts';
import { isAmount, WORDS, type Word, wordOf, wordsIn, wordsNow } from './line-words.ts';
import { traceOf } from './word-traces.ts';

const SINO_NUMERAL = /^[일이삼사오육칠팔구십백천만]+$/;

/** What a line names only to put something else in its place: 소금 대신 간장, 설탕 말고 꿀. */
const REPLACED = /(?<!\S)\S+ (?:대신에?|말고|빼고|없이|아니라)(?=[\s,.!?]|$)/gu;

const isNumber = ({ stem }: Word) => isAmount(stem) || NUMERAL.test(stem) || SINO_NUMERAL.test(stem);
const firstLetter = (word: string) => word.normalize('NFD')[0];

/** Returns what an amount within a word is now: of 30분씩 and 40분씩, 30분 has become 40분. */
function amountWithin(amount: string, { text }: Word, now?: Word): string | undefined {
  const rest = text.slice(amount.length);
  return now?.text.endsWith(rest) ? now.text.slice(0, now.text.length - rest.length) : undefined;
}

/**
 * Returns a card's label for an edited line. A corrected word is corrected on the card, too. The label is empty when the
 * line no longer says what the card says, or when that isn't sure.
 */
export function labelAfterEdit(toldLabel: string, toldLine: string, text: string): string {
  // A misspelt word may be two now, and the others are compared one by one.
  const [label, first] = [toldLabel, toldLine].map(respellingOf(toldLine, text)) as [string, string];
  const meant = text.replace(REPLACED, (words) => (first.includes(words) ? words : ''));
  const [old, own] = [wordsIn(first), wordsIn(meant)];
  const now = wordsNow(old, own);
  // 제주도 is a whole word when the line says 제주도예요.
  const shown = (label.match(WORDS) ?? []).map((word) =>
    old.some(({ stem }) => stem === word) ? { text: word, stem: word, particle: '' } : wordOf(word),
  );
  const isShown = ({ stem }: Word) => shown.some((word) => word.stem === stem);
  const lost = old.filter((word, at) => now[at]?.stem !== word.stem && !isShown(word));
  /** Otherwise the card may name what only the picture shows. */
  const isOfLine = old.some(isShown) || lost.length * 2 > old.length;
  const isDenied = DENIED.test(text) && !DENIED.test(first);

  /** Whether the line still says a word that it never said in this form. */
  const isStillSaid = (word: string) => {
    const [was, is] = [traceOf(word, old), traceOf(word, own)];
    if (was && was === is) return isAmount(word) || !isDenied;
    if (isAmount(word)) return !was && !lost.some(isNumber);
    // Verbs keep their first letter in all forms.
    const mayBeSource = ({ stem }: Word) => isOfLine || firstLetter(stem) === firstLetter(word);
    return !lost.some((source) => !isAmount(source.stem) && mayBeSource(source));
  };

  const wordNow = ({ text: word, stem, particle }: Word) => {
    const places = old.flatMap((each, at) => {
      if (each.stem === stem) return [now[at]?.stem];
      const isWithin =
        /\d\D/.test(stem) && each.text.startsWith(stem) && !isAmount(each.text.slice(stem.length));
      return isWithin ? [amountWithin(stem, each, now[at])] : [];
    });
    if (places.length === 0) return isStillSaid(stem) ? word : undefined;
    const [one] = places;
    if (!one || places.some((other) => other !== one)) return undefined;
    return one === stem ? word : one + particleAfter(one, particle);
  };
  const words = shown.map(wordNow);
  return words.includes(undefined) ? '' : label.replace(WORDS, () => words.shift()!);
}
