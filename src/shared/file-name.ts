/** Every name of a file or folder that is made from a text comes from here. */
import { graphemesOf } from './letters.ts';

/** Letters, without the file extension. */
export const FILE_NAME_MAX = 80;
/** The longest name that file systems accept. */
const MAX_BYTES = 255;
/** Leaves room for an extension and a number. 80 Korean letters still fit. */
const MAX_STEM_BYTES = 240;

/** On Windows these names stand for devices, also with an extension. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³])(?=\s*(\.|$))/i;

interface FileNameRules {
  /** The most letters. */
  max?: number;
  /** What stands for a character that Windows forbids between two words. Elsewhere, as in 왜?, it is left out. */
  instead?: '-' | '_' | ' ' | '';
  /** The name when nothing of the text remains. */
  fallback?: string;
  /** What will follow the name, besides an extension and a number. */
  ending?: string;
}

const FORBIDDEN = '[\\\\/:*?"<>|]+';
const BETWEEN_WORDS = new RegExp(`(?<=[\\p{L}\\p{N}])${FORBIDDEN}(?=[\\p{L}\\p{N}])`, 'gu');

/**
 * Turns a title into a file name that every system accepts. Korean text is normalised, so that the name is the same
 * everywhere. Dots at the start are removed, because they would hide the file.
 */
export function sanitizeFileName(
  value: unknown,
  { max = FILE_NAME_MAX, instead = '-', fallback = 'short', ending = '' }: FileNameRules = {},
): string {
  const cleaned = String(value || '')
    .replace(/\p{Surrogate}/gu, '\ufffd')
    .normalize('NFC')
    .replace(BETWEEN_WORDS, instead)
    .replace(new RegExp(FORBIDDEN, 'g'), '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .replace(/^[. ]+/, '')
    .replace(DEVICE, '_$1');
  const letters = graphemesOf(cleaned).slice(0, max).join('');
  return cutBytes(letters, MAX_STEM_BYTES - bytesOf(ending)).replace(/[. ]+$/, '') || fallback;
}

/** Shortens a name so that it still fits with the ending behind it. */
export const fitStem = (stem: string, ending: string): string => cutBytes(stem, MAX_BYTES - bytesOf(ending));

const utf8 = new TextEncoder();
const bytesOf = (text: string) => utf8.encode(text).length;

/** Cuts between whole letters. A Korean one takes three bytes, an emoji four or more. */
function cutBytes(text: string, room: number): string {
  let cut = '';
  let bytes = 0;
  for (const letter of graphemesOf(text)) {
    bytes += bytesOf(letter);
    if (bytes > room) break;
    cut += letter;
  }
  return cut;
}
