// Prepares texts from the update feed and errors of the updater for the page.
import { asRecord } from '#shared/record.ts';

const RELEASE_NOTE_LINES = 3;
const RELEASE_NOTE_CHARS = 60;
const MAX_NOTE_UNITS = 20_000;

export function sanitizeVersion(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return /^\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?$/.test(text) ? text : null;
}

/** Messages with their error codes. The first match counts. */
const KNOWN_ERRORS = [
  [
    /404|CHANNEL_FILE_NOT_FOUND/i,
    'FEED_NOT_READY',
    '새 버전 정보를 아직 못 불러왔어요. 조금 뒤에 다시 해 주세요.',
  ],
  [/ENOTFOUND|ECONN|ETIMEDOUT|network|net::/i, 'NETWORK_ERROR', '인터넷 연결을 확인한 뒤 다시 해 주세요.'],
  [
    /sha512|checksum|integrity|signature/i,
    'INTEGRITY_ERROR',
    '새 버전 파일을 안전하게 확인하지 못했어요. 지금 앱은 그대로 쓸 수 있어요.',
  ],
] as const;
const OTHER_ERROR = '새 버전을 받지 못했어요. 지금 앱은 그대로 쓸 수 있어요.';

/**
 * The code and text of an error for the page. Its original message contains addresses and paths, which the page must
 * not get.
 */
export function sanitizeUpdateError(error: unknown): { errorCode: string; errorMessage: string } {
  const message = error instanceof Error ? error.message : String(error);
  const known = KNOWN_ERRORS.find(([pattern]) => pattern.test(message));
  if (known) return { errorCode: known[1], errorMessage: known[2] };
  const code = asRecord(error)?.code;
  return { errorCode: typeof code === 'string' ? code : 'UPDATE_ERROR', errorMessage: OTHER_ERROR };
}

const CHARACTERS: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  '#39': "'",
  nbsp: ' ',
};

function plainLinesOf(markup: string): string[] {
  return markup
    .slice(0, MAX_NOTE_UNITS)
    .replace(/<(script|style)\b.*?<\/\1\s*>/gis, '')
    .replace(/<\s*(?:br\s*\/?|\/(?:p|li|h\d|div))\s*>/gi, '\n')
    .replace(/<[^<>]*>/g, '')
    .replace(/&(amp|lt|gt|quot|apos|#39|nbsp);/g, (_, name: string) => CHARACTERS[name]!)
    .split(/\r?\n/)
    .map((line) =>
      line
        .replace(/\p{Cc}/gu, ' ')
        .replace(/^\s*(?:[-*•·]|\d+[.)])\s+/, '')
        .replace(/^\s*#+\s*/, '')
        .replace(/\s+/g, ' ')
        .trim(),
    );
}

/** Turns release notes into a few plain lines. There is either one text, or one for each skipped version. */
export function sanitizeReleaseNotes(notes: unknown): string[] {
  const texts = Array.isArray(notes) ? notes.map((item) => asRecord(item)?.note ?? item) : [notes];
  const lines = new Set(texts.flatMap((text) => (typeof text === 'string' ? plainLinesOf(text) : [])));
  lines.delete('');
  return [...lines].slice(0, RELEASE_NOTE_LINES).map((line) => {
    const letters = [...line];
    return letters.length > RELEASE_NOTE_CHARS
      ? `${letters.slice(0, RELEASE_NOTE_CHARS - 1).join('')}…`
      : line;
  });
}
