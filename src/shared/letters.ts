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
