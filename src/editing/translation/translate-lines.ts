// Translates free lines of text, such as those of a proposal's card.
import type { TranslateAnswer } from '#ai/translate/requests.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { MAX_TRANSLATE_LINES, type TranslateLine, type TranslateRequest } from '#shared/translation.ts';

/** A translation is often much longer than its text, and one of more than 300 characters spoils its whole request. */
const PIECE_CHARS = 120;
const CLOCK_PREFIX = /^(\d{1,2}(?::\d{2}){1,2})\s+/;

/** The bridge's `translate`. */
export type Translate = (request: TranslateRequest) => Promise<TranslateAnswer>;

/** Cuts behind a sentence where it can, else behind a word. */
export function splitLongLine(text: string, length: number): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > length) {
    const window = rest.slice(0, length);
    const behindMark = /^.+[.!?。！？…](?=\s|$)/s.exec(window)?.[0].length;
    const space = window.lastIndexOf(' ');
    // An emoji is two units, and half of one is no text.
    const hard = length > 1 && /[\ud800-\udbff]$/.test(window) ? length - 1 : length;
    const cut = behindMark ?? (space > 0 ? space + 1 : hard);
    pieces.push(rest.slice(0, cut));
    rest = rest.slice(cut);
  }
  return [...pieces, rest].filter((piece) => piece.trim() !== '');
}

/** The lines of a request that carry one text. */
export function requestLinesOf(id: string, text: string): TranslateLine[] {
  const pieces = splitLongLine(text, PIECE_CHARS);
  return pieces.map((piece, at) => ({ id: pieces.length > 1 ? `${id}.${at}` : id, text: piece }));
}

/** Puts a text together again from the answer; null when a piece of it did not come back. */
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

/** A key's translation counts only for the lines that it was made of. */
export function createTranslateLinesCache() {
  const kept = new Map<string, readonly string[]>();
  const nameOf = (key: string, lines: readonly string[]) => JSON.stringify([key, lines]);
  return {
    get: (key: string, lines: readonly string[]) => kept.get(nameOf(key, lines)),
    set: (key: string, lines: readonly string[], result: readonly string[]) =>
      void kept.set(nameOf(key, lines), result),
    pending: new Map<string, Promise<LinesAnswer>>(),
  };
}

interface LinesWork {
  /** Names the lines and their language. */
  key: string;
  /** Each may begin with a clock, "1:05 ", which stays as it is. */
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
  // Rather nothing than two languages mixed.
  if (read(sent) === null) return { ok: false };
  const result = parts.map(({ line, clock, sent: own }) => {
    const text = read(own);
    return text === null ? line : clock ? `${clock} ${text}` : text;
  });
  cache.set(key, lines, result);
  return { ok: true, lines: result };
}

/** One translated text for each line. */
export async function translateLines(work: LinesWork): Promise<LinesAnswer> {
  const { key, lines, cache } = work;
  const kept = cache.get(key, lines);
  if (kept) return { ok: true, lines: kept };
  const running = cache.pending.get(key) ?? ask(work).finally(() => cache.pending.delete(key));
  cache.pending.set(key, running);
  return running;
}
