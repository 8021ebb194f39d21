// Translates free lines of text, such as those of a proposal's card.
import type { TranslateAnswer } from '#ai/translate/requests.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { MAX_TRANSLATE_LINES, type TranslateLine, type TranslateRequest } from '#shared/translation.ts';

/**
 * Characters. A translation is often much longer than the original, and the server rejects a request with a line of
 * more than 300 characters.
 */
const PIECE_CHARS = 120;
const CLOCK_PREFIX = /^(\d{1,2}(?::\d{2}){1,2})\s+/;

/** The `translate` function of the bridge. */
export type Translate = (request: TranslateRequest) => Promise<TranslateAnswer>;

/** Splits a text after a sentence if possible, else after a word. */
export function splitLongLine(text: string, length: number): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > length) {
    const window = rest.slice(0, length);
    const behindMark = /^.+[.!?。！？…](?=\s|$)/s.exec(window)?.[0].length;
    const space = window.lastIndexOf(' ');
    // An emoji takes two code units, which must not be separated.
    const hard = length > 1 && /[\ud800-\udbff]$/.test(window) ? length - 1 : length;
    const cut = behindMark ?? (space > 0 ? space + 1 : hard);
    pieces.push(rest.slice(0, cut));
    rest = rest.slice(cut);
  }
  return [...pieces, rest].filter((piece) => piece.trim() !== '');
}

/** Returns the request's lines for one text. */
export function requestLinesOf(id: string, text: string): TranslateLine[] {
  const pieces = splitLongLine(text, PIECE_CHARS);
  return pieces.map((piece, at) => ({ id: pieces.length > 1 ? `${id}.${at}` : id, text: piece }));
}

/** Returns a function that joins a text from the translated pieces, or returns null when a piece is missing. */
export function answerReader(answered: readonly TranslateLine[]) {
  const byId = new Map(answered.map(({ id, text }) => [id, text.trim()]));
  return (sent: readonly TranslateLine[]): string | null => {
    const pieces = sent.map(({ id }) => byId.get(id));
    return pieces.length > 0 && pieces.every(Boolean) ? pieces.join(' ') : null;
  };
}

export const askTranslation = (translate: Translate, request: TranslateRequest): Promise<TranslateAnswer> =>
  translate(request).catch(() => ({ ok: false }));

/** Each line with its time, which isn't translated, and with what is sent of it. */
const partsOf = (lines: readonly string[]) =>
  lines.map((line, at) => {
    const [prefix = '', clock] = CLOCK_PREFIX.exec(line) ?? [];
    return { line, clock, sent: requestLinesOf(`s${at}`, line.slice(prefix.length)) };
  });

/** Returns what is sent of these lines. A line may begin with a time such as "1:05 ". */
export const sentOf = (lines: readonly string[]): TranslateLine[] =>
  partsOf(lines).flatMap(({ sent }) => sent);

/**
 * Returns one translated text for each line. When one is missing, returns null, so that the user never sees two languages
 * mixed.
 */
function readLines(lines: readonly string[], answered: readonly TranslateLine[]): string[] | null {
  const read = answerReader(answered);
  const parts = partsOf(lines);
  if (read(parts.flatMap(({ sent }) => sent)) === null) return null;
  return parts.map(({ line, clock, sent }) => {
    const text = read(sent);
    return text === null ? line : clock ? `${clock} ${text}` : text;
  });
}

interface LinesWork {
  lines: readonly string[];
  language: string;
  translate: Translate;
}

/** Translates free lines whole or not at all. */
export async function translateLines({
  lines,
  language,
  translate,
}: LinesWork): Promise<OkAnswer<{ lines: readonly string[] }>> {
  const sent = sentOf(lines);
  if (sent.length === 0 || sent.length > MAX_TRANSLATE_LINES) return { ok: false };
  const answer = await askTranslation(translate, { language, lines: sent });
  if (!answer.ok) return answer;
  const translated = readLines(lines, answer.lines);
  return translated ? { ok: true, lines: translated } : { ok: false };
}
