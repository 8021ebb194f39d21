/** The letters and digits of a text in lower case, to compare two spellings. */
export const lettersOf = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/**
 * Makes a text fit for drawing. Korean from macOS file names comes in single letters, which fonts don't join to
 * syllables, and libass stops reading at a NUL. White space stays.
 */
export function drawableText(text: string): string {
  return text.replace(/(?!\s)\p{Cc}/gu, '').normalize('NFC');
}

/** A text as titles, cards and overlays draw it: a single line. */
export function overlayLine(text: string): string {
  return drawableText(text).replace(/\s+/g, ' ').trim();
}

/**
 * A text without what changes nothing about a wish: more than one space, another end of line, a closing full stop. A picture
 * or a sound is long and has none of them, so it is only looked through.
 */
export const plainText = (text: string): string =>
  /^[\w+/=-]*$/.test(text) ? text : overlayLine(text).replace(/[ .。]+$/, '');

/**
 * Whether the full stop of a Latin word only shortens it: "Dr. Kim", "J. K. Rowling", "at 3 p.m. on Monday", but not "So do
 * I." `next` is the word behind it.
 */
export const isShortened = (word: string, next: string): boolean =>
  (/(?<![\p{L}.])(?:[a-z]|(?!I\.)[A-Z][b-df-hj-np-tv-xz]{0,2})\.$/u.test(word) && /^[a-z]/i.test(next)) ||
  (/\.[a-z]+\.$/i.test(word) && /^[a-z]/.test(next));

const areLatin = (one = '', other = '') => /^\p{Script=Latin}{2}$/u.test(one + other);

/**
 * Returns where a text says a word, from `from` on, or -1. Particles stand directly behind a Korean word, but "know" doesn't
 * say "no".
 */
export function placeOfWord(text: string, word: string, from = 0): number {
  let at = text.indexOf(word, from);
  while (at >= 0 && (areLatin(text[at - 1], word[0]) || areLatin(word.at(-1), text[at + word.length])))
    at = text.indexOf(word, at + 1);
  return at;
}

/** A text in the form in which searches compare it: without spaces, in lower case. */
export const searchKey = (text: string) => text.normalize('NFC').toLowerCase().replace(/\s+/g, '');

/** Escapes a text for use in a regular expression. */
export const literal = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Matches characters that are drawn as coloured pictures, by themselves or because a variation selector follows. */
const EMOJI = /\p{Emoji_Presentation}|\ufe0f/u;
export const hasEmoji = (text: string) => EMOJI.test(text);

let segmenter: Intl.Segmenter | undefined;
/** In a text of only these characters each is one letter, so the slow segmenter isn't needed. */
const SINGLE_LETTERS = /^[ -~ㄱ-ㅣ가-힣]*$/;

/** Splits a text into what a reader takes for single letters: a base with its marks, a flag, a joined emoji. */
export function graphemesOf(text: string): string[] {
  if (SINGLE_LETTERS.test(text)) return Array.from(text);
  segmenter ??= new Intl.Segmenter();
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}
