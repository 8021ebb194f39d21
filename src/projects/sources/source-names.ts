/**
 * The names of files in the source library, and how to find them in a text. A copy is named
 * "<sha256>-<size><extension>" after the imported video. The folder also contains other kinds of files, which are never
 * listed or deleted.
 */
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';

/** The ends of file names for measured facts about a copy. They follow the copy's whole name. */
export const SIDE_FILE_SUFFIXES = ['.silence.json', '.levels.json'] as const;

const COPY = '[0-9a-f]{64}-\\d+\\.[^.]{0,32}';
const UNIQUE = '\\d+-[0-9a-f-]{36}';
const COPY_NAME = new RegExp(`^${COPY}$`);
/** Matches files that an interrupted import left behind. Only these are deleted at the start. */
const SIDE_COPY_NAME = new RegExp(
  `^(?:${COPY}\\.(?:part-${UNIQUE}|faststart\\.[^.]{0,32})|\\.incoming-${UNIQUE}\\.part)$`,
);
/** Finds copies in a text by the part of their name after the digest. */
const COPY_ANCHOR = /-\d+\./g;
const DIGEST_CHARS = 64;

export const isCopyName = (name: string): boolean => COPY_NAME.test(name);
export const isSideCopyName = (name: string): boolean => SIDE_COPY_NAME.test(name);

/** The file name in a path from any operating system. */
export function lastNameOf(path: unknown): string {
  return typeof path === 'string' ? path.slice(path.search(/[^/\\]*$/)) : '';
}

/** Whether a file may be listed and deleted: imported copies and videos that the application made. */
export function isSourceName(name: string): boolean {
  const isPlain = name !== '' && !name.startsWith('.') && !/[/\\]/.test(name);
  // A name that JSON writes with escapes couldn't be found in a project's text.
  const isFindable = JSON.stringify(name) === `"${name}"`;
  return (
    isPlain &&
    isFindable &&
    !name.toLowerCase().includes('.faststart.') &&
    (VIDEO_EXTENSIONS.includes(extensionOf(name)) || isCopyName(name))
  );
}

/** Makes names equal that differ only in upper and lower case or in the Unicode form of their letters. */
export const norm = (text: string): string => text.normalize('NFC').toLowerCase();

/**
 * The forms in which a name may appear in a text. Media addresses are percent-encoded, and systems use different
 * Unicode forms.
 */
function needlesOf(name: string): string[] {
  const forms = [name, name.normalize('NFC'), name.normalize('NFD')];
  const encoded = forms.flatMap((form) => [encodeURIComponent(form), encodeURI(form)]);
  return [...new Set([name, ...encoded].map(norm))];
}

/** The text in all forms that are searched. A file that was edited by hand may contain letters as escapes. */
function searchTexts(raw: string): string[] {
  const texts = [raw];
  if (raw.includes('\\u')) {
    try {
      texts.push(JSON.stringify(JSON.parse(raw)));
    } catch {
      // The text isn't valid JSON, so it is searched only as it is.
    }
  }
  return [...new Set(texts.flatMap((text) => [text, norm(text)]))];
}

/**
 * Returns a function that tells whether a text mentions a library file, anywhere and in any form. It is better to keep
 * a file unnecessarily than to delete a used one.
 */
export function usageFinder(raw: string): (name: string) => boolean {
  const texts = searchTexts(raw);
  let digests: Set<string> | null = null;

  /** Finds all digests of a text at once, so that a large project needn't be searched for every copy. */
  const hasDigest = (name: string) => {
    digests ??= new Set(
      texts.flatMap((text) =>
        Array.from(text.matchAll(COPY_ANCHOR), ({ index }) =>
          index < DIGEST_CHARS ? '' : text.slice(index - DIGEST_CHARS, index),
        ),
      ),
    );
    return digests.has(name.slice(0, DIGEST_CHARS));
  };

  return (name) => {
    if (isCopyName(name) && !hasDigest(name)) return false;
    const needles = [name, ...needlesOf(name)];
    return texts.some((text) => needles.some((needle) => text.includes(needle)));
  };
}
