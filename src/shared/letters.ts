/** What is left of a text when two spellings are compared: its letters and digits, in lower case. */
export const lettersOf = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/**
 * A text as fonts can draw it. Korean from macOS file names comes in single letters, which fonts don't join to
 * syllables, and libass stops reading its document at a NUL. White space stays.
 */
export function drawableText(text: string): string {
  return text.replace(/(?!\s)\p{Cc}/gu, '').normalize('NFC');
}

/** What a search compares: neither case nor spaces count. */
export const searchKey = (text: string) => text.normalize('NFC').toLowerCase().replace(/\s+/g, '');

/** A text as the source of a pattern that finds it. */
export const literal = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Drawn as a picture, by its nature or because a variation selector asks for it. */
const EMOJI = /\p{Emoji_Presentation}|\ufe0f/u;
export const hasEmoji = (text: string) => EMOJI.test(text);

let segmenter: Intl.Segmenter | undefined;
/** Texts of nothing else need no segmenter, which is slow. */
const SINGLE_LETTERS = /^[ -~ㄱ-ㅣ가-힣]*$/;

/** What a reader takes for one letter: a base with its marks, a flag, a joined emoji. */
export function graphemesOf(text: string): string[] {
  if (SINGLE_LETTERS.test(text)) return Array.from(text);
  segmenter ??= new Intl.Segmenter();
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}
