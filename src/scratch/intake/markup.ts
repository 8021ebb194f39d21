/**
 * Reads untrusted HTML and XML in a single pass, without building a tree. Regular expressions only run on single tags,
 * so the time grows only with the length of the input.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { decodeHTMLStrict } from 'entities/decode';

/** When the closing ">" is farther away than this, the "<" is plain text. */
const TAG_MAX = 4096;
/** This many characters take a few milliseconds. */
const STRETCH = 2 ** 17;

const TAG_NAME = /^(\/?)([a-z][\w:.-]*)/i;

/** Reduces white space to single spaces, and removes empty lines. */
export function tidyLines(text: string): string {
  return text
    .split('\n')
    .map((line) => line.replace(/[ \t\u00a0\u200b\ufeff]+/g, ' ').trim())
    .filter(Boolean)
    .join('\n');
}

export const finishText = (pieces: readonly string[]) => tidyLines(decodeHTMLStrict(pieces.join('')));

/** `tag` is the text between "<" and ">". `name` is in lower case. */
export type OnTag = (tag: string, name: string, isEnd: boolean, isSelfClosing: boolean) => void;

/** Yields after each part of the page, so that other work can run. */
function* scanInStretches(page: string, onTag: OnTag, onText: (text: string) => void): Generator<void> {
  const find = (mark: string, from: number) => {
    const found = page.indexOf(mark, from);
    return found < 0 ? Number.POSITIVE_INFINITY : found;
  };
  let at = 0;
  let open = -1;
  let close = -1;
  let pause = STRETCH;
  while (at < page.length) {
    if (at > pause) {
      pause = at + STRETCH;
      yield;
    }
    // Both positions are reused while they lie ahead. Searching again from each stray "<" would take quadratic time.
    if (open < at) open = find('<', at);
    if (open > at) onText(page.slice(at, open));
    if (open >= page.length) return;
    const start = open;
    if (page.startsWith('<!--', start)) {
      at = find('-->', start + 4) + 3;
      continue;
    }
    if (close < start) close = find('>', start);
    open = find('<', start + 1);
    if (open < close || close - start > TAG_MAX) {
      onText('<');
      at = start + 1;
      continue;
    }
    const tag = page.slice(start + 1, close);
    const head = TAG_NAME.exec(tag);
    if (head) onTag(tag, head[2]!.toLowerCase(), head[1] === '/', tag.endsWith('/'));
    at = close + 1;
  }
}

/** Reports the tags and the text between them in order. Comments and declarations are skipped. */
export function scanTags(page: string, onTag: OnTag, onText: (text: string) => void = () => {}): void {
  for (const _ of scanInStretches(page, onTag, onText));
}

/** Reports the tags and texts of a page that may be large, and lets other work run in between. */
export async function scanTagsInTurns(
  page: string,
  onTag: OnTag,
  onText: (text: string) => void = () => {},
): Promise<void> {
  for (const _ of scanInStretches(page, onTag, onText)) await nextTurn();
}

const attributePatterns = new Map<string, RegExp>();

/** Returns an empty string when the tag has no such attribute. */
export function attrOf(tag: string, name: string): string {
  const pattern =
    attributePatterns.get(name) ??
    new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, 'i');
  attributePatterns.set(name, pattern);
  const found = pattern.exec(tag);
  return found ? decodeHTMLStrict(found[1] ?? found[2] ?? found[3]!) : '';
}

export function classWords(tag: string): string[] {
  return /\bclass\s*=\s*["']([^"']{0,400})["']/i.exec(tag)?.[1]?.match(/\S+/g) ?? [];
}
