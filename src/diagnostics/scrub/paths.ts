// Finds where paths begin and end in free text. Names can contain spaces, quotes and brackets, so in doubt more text is
// removed.
const { raw } = String;

export const ROOT_NAMES = 'Users|home|Volumes|private|var|tmp|Applications|opt|mnt|media|root|Library|System';
const BARRING_NAMES = 'Users|home|Volumes|private|tmp|var|mnt|opt|Applications|root';

/**
 * Matches the rest of a path, which may contain spaces and single quotes, up to a character that can't be part of it.
 */
export const TO_STOPPER = raw`[^"<>|\n]*`;
export const SHARE_START = raw`\\\\[^\\\s"'<>|]+\\`;
/** Matches the start of a path with a drive letter. ffmpeg's messages also contain the forms D:/ and D\:/. */
export const DRIVE_START = raw`\b[A-Za-z]\\?:[\\/]`;
export const ROOT_FOLDER = raw`(?:${ROOT_NAMES})(?=[/\\"'<>|\s]|$)`;

const URL_LETTER = raw`[\w./@~%+-]`;

/**
 * Matches the address of one of the application's own scripts, unless it contains a path of the user. The address is in
 * the group `app`.
 */
export const APP_URL = [
  '(?<app>app:///',
  raw`(?!${URL_LETTER}*?(?:\.\.|~|/(?:${BARRING_NAMES}))/)`,
  `(?!(?!node_modules/)${URL_LETTER}*?/media/)`,
  `(?!${ROOT_FOLDER})`,
  raw`${URL_LETTER}*(?::\d+){0,2})`,
].join('');

export const UNC_PATH = new RegExp(SHARE_START + TO_STOPPER, 'g');
export const WIN_PATH = new RegExp(DRIVE_START + TO_STOPPER, 'g');
export const POSIX_PATH = new RegExp(`${APP_URL}|(?:~/|/${ROOT_FOLDER})${TO_STOPPER}`, 'gi');

// ── Whether a double quote ends a JSON string ──

const BLANKS = raw`[ \t]*`;
const LINE_END = raw`(?:\n|$)`;
const JSON_LITERAL = raw`(?:-?\d+(?:\.\d+)?(?:e[+-]?\d+)?|true|false|null)`;
const LOOSE_TAIL = raw`${BLANKS}(?:[,}\]]|${LINE_END})`;
const STRICT_TAIL = raw`${BLANKS}(?:,${BLANKS}(?:["{[]|${JSON_LITERAL}${LOOSE_TAIL})|[}\]]|${LINE_END})`;

function afterClosingQuote(tail: string): string {
  const closed = raw`[}\]]${tail}|${LINE_END}`;
  const wordEnd = raw`${BLANKS}(?:,${BLANKS}(?:["{[\d-]|(?:true|false|null)\b)|${closed})`;
  return `${BLANKS}(?:[,:]${BLANKS}(?:["{[]|${JSON_LITERAL}${wordEnd})|${closed})`;
}

/** For patterns that ignore upper and lower case. */
export const JSON_BODY = raw`(?:\\[\\"]?|[^"\\\n]|"(?!${afterClosingQuote(LOOSE_TAIL)}))*`;
const NOT_JSON_END = new RegExp(`"(?!${afterClosingQuote(STRICT_TAIL)})`, 'iy');

export function notJsonEndAt(text: string, at: number): boolean {
  NOT_JSON_END.lastIndex = at;
  return NOT_JSON_END.test(text);
}

// ── Removing text ──

export function lineEndAt(text: string, at: number): number {
  const end = text.indexOf('\n', at);
  return end < 0 ? text.length : end;
}

/**
 * Replaces parts of a text by marks. Parts must be added from left to right; one that overlaps the last one extends it.
 */
export function createWiper(text: string) {
  let kept = '';
  let wipedTo = 0;
  return {
    wipe(start: number, end: number, mark: string): void {
      if (start >= wipedTo) kept += text.slice(wipedTo, start) + mark;
      wipedTo = Math.max(wipedTo, end);
    },
    result: () => kept + text.slice(wipedTo),
  };
}

/**
 * Finds the last quote in a line that is followed by a space or the line's end. The result is stored for each line and
 * type of quote.
 */
function createClosingQuotes(text: string) {
  const found = new Map<string, number>();
  return (quote: string, from: number, lineEnd: number): number => {
    const key = quote + lineEnd;
    let at = found.get(key);
    if (at === undefined) {
      at = lineEnd - 1;
      while (at > from && !(text[at] === quote && /^[ \t\n]?$/.test(text.charAt(at + 1)))) at -= 1;
      found.set(key, at);
    }
    return at;
  };
}

/**
 * Removes paths. A quoted path ends at its closing quote, so that the text after it remains readable. With `toLineEnd`
 * everything up to the end of the line is removed.
 */
export function wipePaths(text: string, pattern: RegExp, toLineEnd: boolean): string {
  const search = new RegExp(pattern);
  const wiper = createWiper(text);
  const closingQuote = createClosingQuotes(text);
  for (let match = search.exec(text); match; match = search.exec(text)) {
    if (match.groups?.app) continue;
    const start = match.index;
    const quote = text.charAt(start - 1);
    if (toLineEnd || (quote !== '"' && quote !== "'")) {
      wiper.wipe(start, search.lastIndex, '<path>');
      continue;
    }
    const lineEnd = lineEndAt(text, start);
    const closing = closingQuote(quote, start, lineEnd);
    const end = closing > start ? closing : search.lastIndex;
    const holdsQuotedWord =
      /[:[,{][ \t]{0,2}"$/.test(text.slice(Math.max(0, start - 4), start)) &&
      notJsonEndAt(text, end) &&
      text.slice(end + 1, lineEnd).includes('"');
    wiper.wipe(start, holdsQuotedWord ? lineEnd : end, '<path>');
    search.lastIndex = end;
  }
  return wiper.result();
}
