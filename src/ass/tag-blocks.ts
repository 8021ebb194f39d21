/** Finds the blocks of tags in ASS text. A brace behind a backslash was typed by the user and is drawn. */
const BLOCK = String.raw`(?<!\\)\{[^}]*\}`;

export const TAG_BLOCKS = new RegExp(BLOCK, 'g');

export const withoutTags = (text: string) => text.replace(TAG_BLOCKS, '');

/** Every second part is a block of tags. */
export const splitAtTags = (text: string) => text.split(new RegExp(`(${BLOCK})`));

/** The lines of ASS text as they are read. */
export const shownLines = (text: string): string[] =>
  withoutTags(text)
    .split(/\\N|\\n/)
    .map((line) =>
      line
        .replaceAll('\\h', ' ')
        .replaceAll('\u2060', '')
        .replace(/\\([{}])/g, '$1'),
    );
