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

type LinesAnswer = OkAnswer<{ lines: readonly string[] }>;

type TranslateLinesCache = ReturnType<typeof createTranslateLinesCache>;

/**
 * Keeps translations by key. They are valid only for the lines from which they were made. `earlier` holds what `onKept`
 * was told before.
 */
export function createTranslateLinesCache(
  earlier: Readonly<Record<string, readonly string[]>> = {},
  onKept: (name: string, result: readonly string[]) => void = () => {},
) {
  const kept = new Map(Object.entries(earlier));
  const nameOf = (key: string, lines: readonly string[]) => JSON.stringify([key, lines]);
  return {
    get: (key: string, lines: readonly string[]) => kept.get(nameOf(key, lines)),
    set(key: string, lines: readonly string[], result: readonly string[]): void {
      kept.set(nameOf(key, lines), result);
      onKept(nameOf(key, lines), result);
    },
    pending: new Map<string, Promise<LinesAnswer>>(),
  };
}

interface LinesWork {
  /** Identifies the lines and their language. */
  key: string;
  /** A line may begin with a time such as "1:05 ", which isn't translated. */
  lines: readonly string[];
  language: string;
  translate: Translate;
  cache: TranslateLinesCache;
}

async function ask({ key, lines, language, translate, cache }: LinesWork): Promise<LinesAnswer> {
  const parts = lines.map((line, at) => {
    const [prefix = '', clock] = CLOCK_PREFIX.exec(line) ?? [];
    return { line, clock, sent: requestLinesOf(`s${at}`, line.slice(prefix.length)) };
  });
  const sent = parts.flatMap((part) => part.sent);
  if (sent.length === 0 || sent.length > MAX_TRANSLATE_LINES) return { ok: false };
  const answer = await askTranslation(translate, { language, lines: sent });
  if (!answer.ok) return answer;
  const read = answerReader(answer.lines);
  // When a line is missing, the whole request fails, so that the user never sees two languages mixed.
  if (read(sent) === null) return { ok: false };
  const result = parts.map(({ line, clock, sent: own }) => {
    const text = read(own);
    return text === null ? line : clock ? `${clock} ${text}` : text;
  });
  cache.set(key, lines, result);
  return { ok: true, lines: result };
}

/** Returns one translated text for each line. */
export async function translateLines(work: LinesWork): Promise<LinesAnswer> {
  const { key, lines, cache } = work;
  const kept = cache.get(key, lines);
  if (kept) return { ok: true, lines: kept };
  const running = cache.pending.get(key) ?? ask(work).finally(() => cache.pending.delete(key));
  cache.pending.set(key, running);
  return running;
}
