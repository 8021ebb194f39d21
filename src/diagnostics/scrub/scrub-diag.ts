// Removes personal data from every diagnostic text before it leaves the computer. It is better to lose a harmless word
// than to reveal a name.

import { literal } from '#shared/letters.ts';
import { redact } from '../diagnostic-log.ts';
import { FEEDBACK_DIAG_MAX } from '../feedback/formats.ts';
import { APP_URL, POSIX_PATH, TO_STOPPER, UNC_PATH, WIN_PATH, wipePaths } from './paths.ts';
import { decodePercents, wipeEncoded } from './percent-codes.ts';
import {
  LATE_FIELD,
  SECRET_DEEP_FIELD,
  SECRET_FIELD,
  SECRET_QUOTED_FIELD,
  wipeFields,
} from './secret-fields.ts';

/** The longest line in UTF-16 units. The rules run in the core's event loop, and are slow on longer lines. */
const TEXT_MAX = 4096;
/**
 * The largest diagnostic text in bytes. Together with message and votes it must stay below the server's limit of 64
 * KiB.
 */
const DIAG_MAX_BYTES = 40_960;
const HALF_WORD_MAX = 64;

export const MEDIA_START = String.raw`\b(?:(?:qx-media|file)://|blob:)`;
const MEDIA_URL = new RegExp(MEDIA_START + TO_STOPPER, 'gi');
const BARE_SECRET = new RegExp(String.raw`${APP_URL}|[\w+/=-]{40,}`, 'g');
const USER_PARTICLES = '님|의|이|가|은|는|을|를|에게|도|씨';

/** Patterns of credentials. They are applied in this order. */
const CREDENTIALS: readonly (readonly [RegExp, string])[] = [
  [/(?<![\w.%+-])[\w.%+-]+@(?:[a-z0-9-]+\.)+[a-z]{2,24}/gi, '<mail>'],
  [/AIza[\w-]{30,}/gi, '<secret>'],
  [
    /\b((?:access|refresh|id)_?token|client_?secret|api_?key|token|key|secret|passw(?:or)?d|pwd)=[^\s&#"'<>]+/gi,
    '$1=<secret>',
  ],
  [/\bBearer\s+[^\s"'<>,;]+/gi, 'Bearer <token>'],
  // Removes the whole line, because a semicolon may be followed by another cookie.
  [/(cookie["']?[ \t]*[:=][ \t]*)[^\n]+/gi, '$1<secret>'],
];

export interface Names {
  /** The path of the user's home folder. */
  home?: string;
  /** The computer's name. */
  host?: string;
}

/**
 * Shortens a line. The last word is removed if it was cut, because no rule would recognise a part of a key or an
 * address.
 */
export function capText(value: unknown): string {
  const text = String(value ?? '');
  if (text.length <= TEXT_MAX) return text;
  let end = TEXT_MAX;
  if (/\S/.test(text[end]!)) while (end > TEXT_MAX - HALF_WORD_MAX && /\S/.test(text[end - 1]!)) end -= 1;
  return `${text.slice(0, end).replace(/[\ud800-\udbff]$/, '')}…(잘림)`;
}

function wipeNames(named: string, { home = '', host = '' }: Names): string {
  let text = named;
  for (const name of [host.trim(), host.trim().split('.')[0]!]) {
    if (name.length >= 3) text = text.replace(new RegExp(literal(name), 'gi'), '<host>');
  }
  if (home.length > 1) text = text.replaceAll(home, '<home>');

  const user = home.split(/[/\\]/).findLast(Boolean) ?? '';
  const isBeyondAscii = /\P{ASCII}/u.test(user);
  if (user.length >= (isBeyondAscii ? 2 : 3)) return text.replace(new RegExp(literal(user), 'gi'), '<user>');
  if (!isBeyondAscii) return text;
  // A user name of one syllable is part of many Korean words, so it is only removed where it stands alone.
  const alone = String.raw`(?<![\p{L}\p{N}_])${user}(?=${USER_PARTICLES}|[^\p{L}\p{N}_]|$)`;
  return text.replace(new RegExp(alone, 'giu'), '<user>');
}

/**
 * Removes personal data from a text. With `toLineEnd`, quoted paths are removed up to the end of the line. The order of
 * the steps matters.
 */
export function scrubDiag(value: unknown, options: Names & { toLineEnd?: boolean } = {}): string {
  const capped = String(value ?? '')
    .split('\n')
    .map(capText)
    .join('\n');
  // Media addresses are removed before decoding, because a decoded quote would end the address too early.
  const decoded = decodePercents(capped.replace(MEDIA_URL, '<media>'));
  // Quoted values are removed first. The log's own rule would remove only their beginning.
  let text = redact(wipeFields(decoded.text, SECRET_QUOTED_FIELD)).replace(MEDIA_URL, '<media>');
  for (const rule of [UNC_PATH, WIN_PATH, POSIX_PATH])
    text = wipePaths(text, rule, options.toLineEnd ?? false);
  for (const [rule, mark] of CREDENTIALS) text = text.replace(rule, mark);
  text = wipeFields(text, SECRET_FIELD).replace(BARE_SECRET, (_, app) => app ?? '<secret>');
  // Names are removed after paths. Otherwise "<home>" would replace the beginning of a path, and the rest would no
  // longer be recognised.
  text = wipeNames(text, options);
  text = wipeFields(wipeFields(text, SECRET_DEEP_FIELD), LATE_FIELD);
  return decoded.isSettled ? text : wipeEncoded(text);
}

const withoutCutLine = (text: string) => text.slice(text.indexOf('\n') + 1);

/** Shortens the text from the beginning, because the newest lines are at the end. */
export function clipDiag(whole: string): string {
  let text = whole.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '\ufffd');
  if (text.length > FEEDBACK_DIAG_MAX)
    text = withoutCutLine(text.slice(-FEEDBACK_DIAG_MAX).replace(/^[\udc00-\udfff]/, ''));
  const bytes = Buffer.from(text);
  if (bytes.length <= DIAG_MAX_BYTES) return text;
  let start = bytes.length - DIAG_MAX_BYTES;
  while ((bytes[start]! & 0xc0) === 0x80) start += 1;
  return withoutCutLine(bytes.subarray(start).toString());
}
