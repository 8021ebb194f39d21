/**
 * Names in the source library, and how a text mentions them. A copy is called "<sha256>-<size><extension>" after the
 * video that was taken in; beside it lie files of other kinds, which are never listed and never cleaned.
 */
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';

/** Facts that were measured once and stand beside a copy, under its whole name and one of these. */
export const SIDE_FILE_SUFFIXES = ['.silence.json', '.levels.json'] as const;

const COPY = '[0-9a-f]{64}-\\d+\\.[^.]{0,32}';
const UNIQUE = '\\d+-[0-9a-f-]{36}';
const COPY_NAME = new RegExp(`^${COPY}$`);
/** What a killed take leaves behind. Nothing else is ever swept. */
const SIDE_COPY_NAME = new RegExp(
  `^(?:${COPY}\\.(?:part-${UNIQUE}|faststart\\.[^.]{0,32})|\\.incoming-${UNIQUE}\\.part)$`,
);
/** In a copy's name, the digest stands before it. */
const COPY_ANCHOR = /-\d+\./g;
const DIGEST_CHARS = 64;

export const isCopyName = (name: string): boolean => COPY_NAME.test(name);
export const isSideCopyName = (name: string): boolean => SIDE_COPY_NAME.test(name);

/** The last part of a path that may come from any system. */
export function lastNameOf(path: unknown): string {
  return typeof path === 'string' ? path.slice(path.search(/[^/\\]*$/)) : '';
}

/** The videos of the library, copies and those that the application made: all that may be listed and removed. */
export function isSourceName(name: string): boolean {
  const isPlain = name !== '' && !name.startsWith('.') && !/[/\\]/.test(name);
  // A name that JSON writes otherwise couldn't be found in a project's text.
  const isFindable = JSON.stringify(name) === `"${name}"`;
  return (
    isPlain &&
    isFindable &&
    !name.toLowerCase().includes('.faststart.') &&
    (VIDEO_EXTENSIONS.includes(extensionOf(name)) || isCopyName(name))
  );
}

/** One form for names that differ only in letter case or in how a system writes its accents. */
export const norm = (text: string): string => text.normalize('NFC').toLowerCase();

/** Media addresses hold a path percent-encoded, and systems hand out its letters composed or in pieces. */
function needlesOf(name: string): string[] {
  const forms = [name, name.normalize('NFC'), name.normalize('NFD')];
  const encoded = forms.flatMap((form) => [encodeURIComponent(form), encodeURI(form)]);
  return [...new Set([name, ...encoded].map(norm))];
}

/** The text in all forms that are searched. A file that was edited by hand may write its letters as escapes. */
function searchTexts(raw: string): string[] {
  const texts = [raw];
  if (raw.includes('\\u')) {
    try {
      texts.push(JSON.stringify(JSON.parse(raw)));
    } catch {
      // Not JSON: it stands for itself.
    }
  }
  return [...new Set(texts.flatMap((text) => [text, norm(text)]))];
}

/**
 * Answers a test whether a text mentions a library name, anywhere and in any form: better that a file is kept for
 * nothing than that one is missed.
 */
export function usageFinder(raw: string): (name: string) => boolean {
  const texts = searchTexts(raw);
  let digests: Set<string> | null = null;

  /** Spares searching a large project once for every copy. */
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
