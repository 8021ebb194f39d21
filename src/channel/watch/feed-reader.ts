/** Reads a channel's public Atom feed in a single pass, so that no document can take long. */
import { CHANNEL_TITLE_MAX, isVideoId } from '../fetched-fields.ts';
import { cleanText, isTimeText, TITLE_MAX } from './watch-rules.ts';

export const FEED_MAX_BYTES = 200 * 1024;
const FEED_ITEMS = 15;

export interface FeedItem {
  videoId: string;
  title: string;
  publishedAt: string;
}

export interface ChannelFeed {
  title: string;
  /** The videos, newest first. */
  items: FeedItem[];
}

const ENTITY = /&(?:(amp|lt|gt|quot|apos)|#x([0-9a-fA-F]{1,6})|#([0-9]{1,7}));/g;
const NAMED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

function letterOf(code: number): string {
  const isSurrogate = code >= 0xd800 && code <= 0xdfff;
  return code > 0 && code <= 0x10ffff && !isSurrogate ? String.fromCodePoint(code) : '';
}

const decodeXml = (text: string) =>
  text.replace(ENTITY, (_all, name?: string, hex?: string, decimal?: string) =>
    name ? NAMED[name]! : letterOf(hex ? Number.parseInt(hex, 16) : Number(decimal)),
  );

/** Splits the document wherever only white space separates two tags, so that an element with text stays on one line. */
function* tagLines(text: string) {
  let start = 0;
  let last = '';
  for (let at = 0; at < text.length; at++) {
    const letter = text[at]!;
    if (letter === '<' && last === '>') {
      yield text.slice(start, at).trim();
      start = at;
    }
    if (!' \t\n\r'.includes(letter)) last = letter;
  }
  yield text.slice(start).trim();
}

/** The text of an element without attributes; undefined for any other line. */
function textOf(line: string, name: string): string | undefined {
  const [open, close] = [`<${name}>`, `</${name}>`];
  return line.startsWith(open) && line.endsWith(close) ? line.slice(open.length, -close.length) : undefined;
}

/** Sorts by time, newest first. Rows with equal times keep their order. */
export const newestFirst = <Row extends { publishedAt: string }>(rows: readonly Row[]): Row[] =>
  [...rows].sort((one, other) => Date.parse(other.publishedAt) - Date.parse(one.publishedAt));

/** Null for an incomplete feed. Entries without an id or a time are dropped. */
export function readFeed(text: string): ChannelFeed | null {
  if (Buffer.byteLength(text) > FEED_MAX_BYTES) return null;
  let place: 'before' | 'feed' | 'closed' = 'before';
  let entry: { videoId?: string; title?: string; published?: string } | null = null;
  let title = '';
  const items: FeedItem[] = [];

  for (const line of tagLines(text)) {
    if (line === '') continue;
    if (place === 'closed') return null;
    if (place === 'before') {
      if (line.startsWith('<?xml') && line.endsWith('?>')) continue;
      if (line !== '<feed>' && !(line.startsWith('<feed ') && line.endsWith('>'))) return null;
      place = 'feed';
    } else if (!entry) {
      if (line === '</entry>') return null;
      if (line === '</feed>') place = 'closed';
      else if (line === '<entry>') entry = {};
      else title ||= cleanText(decodeXml(textOf(line, 'title') ?? ''), CHANNEL_TITLE_MAX);
    } else if (line === '</entry>') {
      const { videoId, published } = entry;
      if (isVideoId(videoId) && isTimeText(published)) {
        const publishedAt = new Date(published).toISOString();
        items.push({ videoId, title: cleanText(decodeXml(entry.title ?? ''), TITLE_MAX), publishedAt });
      }
      entry = null;
    } else {
      if (line === '<entry>' || line === '</feed>') return null;
      entry.videoId = textOf(line, 'yt:videoId') ?? entry.videoId;
      entry.title ??= textOf(line, 'title');
      const published = textOf(line, 'published');
      if (published !== undefined && published.length <= 40) entry.published = published;
    }
  }
  return place === 'closed' ? { title, items: newestFirst(items).slice(0, FEED_ITEMS) } : null;
}
