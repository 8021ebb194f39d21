// Every diagnostic text passes here before it leaves the machine. Losing a harmless word is better than leaking a name.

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

/** In UTF-16 units. The rules run on the core's event loop, and slow down on longer lines. */
const TEXT_MAX = 4096;
/** With its message and votes a diagnostic stays under the server's 64 KiB. */
const DIAG_MAX_BYTES = 40_960;
const HALF_WORD_MAX = 64;

export const MEDIA_START = String.raw`\b(?:(?:qx-media|file)://|blob:)`;
const MEDIA_URL = new RegExp(MEDIA_START + TO_STOPPER, 'gi');
const BARE_SECRET = new RegExp(String.raw`${APP_URL}|[\w+/=-]{40,}`, 'g');
const USER_PARTICLES = '님|의|이|가|은|는|을|를|에게|도|씨';

/** Applied in this order. */
const CREDENTIALS: readonly (readonly [RegExp, string])[] = [
  [/(?<![\w.%+-])[\w.%+-]+@(?:[a-z0-9-]+\.)+[a-z]{2,24}/gi, '<mail>'],
  [/AIza[\w-]{30,}/gi, '<secret>'],
  [
    /\b((?:access|refresh|id)_?token|client_?secret|api_?key|token|key|secret|passw(?:or)?d|pwd)=[^\s&#"'<>]+/gi,
    '$1=<secret>',
  ],
  [/\bBearer\s+[^\s"'<>,;]+/gi, 'Bearer <token>'],
  // The whole line: stopping at a semicolon would let its second cookie through.
  [/(cookie["']?[ \t]*[:=][ \t]*)[^\n]+/gi, '$1<secret>'],
];

export interface Names {
  /** The user's home folder. */
  home?: string;
  /** The computer's name. */
  host?: string;
}

/** A half word at the cut goes too: no rule would know the front of a key or an address. */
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
  // One syllable is part of many words.
  const alone = String.raw`(?<![\p{L}\p{N}_])${user}(?=${USER_PARTICLES}|[^\p{L}\p{N}_]|$)`;
  return text.replace(new RegExp(alone, 'giu'), '<user>');
}

/** `toLineEnd`: a quoted path doesn't end at its quote. Each step relies on those before it. */
export function scrubDiag(value: unknown, options: Names & { toLineEnd?: boolean } = {}): string {
  const capped = String(value ?? '')
    .split('\n')
    .map(capText)
    .join('\n');
  // Before the decoding, while an encoded quote can't end an address.
  const decoded = decodePercents(capped.replace(MEDIA_URL, '<media>'));
  // Quoted values first: the log's own rule would cut one short and leave its tail.
  let text = redact(wipeFields(decoded.text, SECRET_QUOTED_FIELD)).replace(MEDIA_URL, '<media>');
  for (const rule of [UNC_PATH, WIN_PATH, POSIX_PATH])
    text = wipePaths(text, rule, options.toLineEnd ?? false);
  for (const [rule, mark] of CREDENTIALS) text = text.replace(rule, mark);
  text = wipeFields(text, SECRET_FIELD).replace(BARE_SECRET, (_, app) => app ?? '<secret>');
  // After the paths: "<home>" with the rest of a path behind it would be no path any more.
  text = wipeNames(text, options);
  text = wipeFields(wipeFields(text, SECRET_DEEP_FIELD), LATE_FIELD);
  return decoded.isSettled ? text : wipeEncoded(text);
}

const withoutCutLine = (text: string) => text.slice(text.indexOf('\n') + 1);

/** Keeps the end, where the newest lines are. */
export function clipDiag(whole: string, max = FEEDBACK_DIAG_MAX, maxBytes = DIAG_MAX_BYTES): string {
  let text = whole.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '\ufffd');
  if (text.length > max) text = withoutCutLine(text.slice(-max).replace(/^[\udc00-\udfff]/, ''));
  const bytes = Buffer.from(text);
  if (bytes.length <= maxBytes) return text;
  let start = bytes.length - maxBytes;
  while ((bytes[start]! & 0xc0) === 0x80) start += 1;
  return withoutCutLine(bytes.subarray(start).toString());
}
