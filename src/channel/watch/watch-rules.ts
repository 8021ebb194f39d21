// The valid forms of ids and texts from a channel's feed, for core and page.

export const WATCH_MAX = 5;
export const ALERTS_MAX = 5;
export const TITLE_MAX = 200;
export const MAX_CHANNEL_INPUT = 200;
export const NOTIFY_TITLE = '새 영상이 올라왔어요';

const CHANNEL_ID = /^UC[\w-]{22}$/;
const TYPED_ID = /(?:^|\/channel\/)(UC[\w-]{22})(?:[/?#]|$)/;
const TYPED_HANDLE = /(?:^|(?:^|[./])youtube\.com\/)(@[\p{L}\p{N}._-]{1,100})(?:[/?#]|$)/u;

export const isChannelId = (value: unknown): value is string =>
  typeof value === 'string' && CHANNEL_ID.test(value);

export const isTimeText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 40 && !Number.isNaN(Date.parse(value));

/** The text on one line with single spaces. */
export const cleanText = (value: unknown, max: number): string =>
  typeof value === 'string'
    ? value
        .replace(/[\p{Cc}\s]+/gu, ' ')
        .trim()
        .slice(0, max)
    : '';

export const noticeText = (opening: string, video: { title: string; channelTitle: string }) =>
  `${opening} · ${video.title || video.channelTitle}`;

/** Keeps only the first row of each key. */
export function firstOfEach<Row>(rows: readonly Row[], keyOf: (row: Row) => string): Row[] {
  const keys = new Set<string>();
  return rows.filter((row) => !keys.has(keyOf(row)) && keys.add(keyOf(row)));
}

/** Decodes a Korean handle, which browsers copy from the address bar in percent-encoded form. */
function unescaped(link: string): string {
  try {
    return decodeURI(link);
  } catch {
    return link;
  }
}

/** Reads a channel that the user typed as a link, an id or a handle. */
export function parseWatchInput(input: unknown): { kind: 'id' | 'handle'; value: string } | null {
  const typed = typeof input === 'string' ? input.trim() : '';
  if (typed.length > MAX_CHANNEL_INPUT) return null;
  const id = TYPED_ID.exec(typed)?.[1];
  if (id) return { kind: 'id', value: id };
  const handle = TYPED_HANDLE.exec(unescaped(typed))?.[1];
  return handle ? { kind: 'handle', value: handle } : null;
}

/** The same for every way of typing a channel. The case of a handle doesn't matter. */
export function channelKey(input: unknown): unknown {
  const typed = parseWatchInput(input);
  return typed?.kind === 'handle' ? typed.value.toLowerCase() : (typed?.value ?? input);
}
