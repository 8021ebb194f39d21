// Where a path begins and ends in free text. Names hold spaces, quotes and brackets, so when in doubt more is wiped.
const { raw } = String;

export const ROOT_NAMES = 'Users|home|Volumes|private|var|tmp|Applications|opt|mnt|media|root|Library|System';
const BARRING_NAMES = 'Users|home|Volumes|private|tmp|var|mnt|opt|Applications|root';

/** A path runs over spaces and single quotes up to one of these stoppers. */
export const TO_STOPPER = raw`[^"<>|\n]*`;
export const SHARE_START = raw`\\\\[^\\\s"'<>|]+\\`;
/** Also as it is written for ffmpeg, whose messages repeat it: D:/ and, in a filter, D\:/. */
export const DRIVE_START = raw`\b[A-Za-z]\\?:[\\/]`;
export const ROOT_FOLDER = raw`(?:${ROOT_NAMES})(?=[/\\"'<>|\s]|$)`;

const URL_LETTER = raw`[\w./@~%+-]`;

/** The address of one of the application's own scripts, unless a user's path hides in it. Its group is `app`. */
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

// ── Whether a double quote closes a JSON string ──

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

/** For a pattern that ignores letter case. */
export const JSON_BODY = raw`(?:\\[\\"]?|[^"\\\n]|"(?!${afterClosingQuote(LOOSE_TAIL)}))*`;
const NOT_JSON_END = new RegExp(`"(?!${afterClosingQuote(STRICT_TAIL)})`, 'iy');

export function notJsonEndAt(text: string, at: number): boolean {
  NOT_JSON_END.lastIndex = at;
  return NOT_JSON_END.test(text);
}

// ── Wiping ──

export function lineEndAt(text: string, at: number): number {
  const end = text.indexOf('\n', at);
  return end < 0 ? text.length : end;
}

/** Stretches are added from left to right; one that begins inside the last only carries it further. */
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

/** Finds a line's last quote that a blank or the line's end follows, once for each line and kind. */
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

/** Unless `toLineEnd` is set, a quoted path ends at its closing quote, so that the words behind it stay readable. */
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
