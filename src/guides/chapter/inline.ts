// Converts bold text, footnotes, links and code inside a line.
import { escapeHtml } from '#shared/html.ts';
import type { ChapterParseState } from './chapter-types.ts';

/**
 * Compared with the whole host, including a port other than the default. A subdomain needs its own
 * entry.
 */
const OFFICIAL_HOSTS = [
  'support.google.com',
  'blog.youtube',
  'www.law.go.kr',
  'www.copyright.or.kr',
  'creativecommons.org',
  'www.tiktok.com',
  'about.instagram.com',
];

const MARK = /\[\^(\d+)\]/g;
/** Where several forms match, the one that begins first is used. */
const FORMS = new RegExp(
  [
    /`(?<code>[^`]+)`/,
    /\*\*(?<bold>.+?)\*\*/,
    /(?<picture>!\[[^\]]*\]\([^)]*\))/,
    /\[\^(?<note>\d+)\]/,
    /\[(?<text>(?:\[\^\d+\]|[^[\]])*)\]\((?<address>[^)]*)\)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

function isOfficialLink(address: string): boolean {
  // `URL.parse` returns null for an address it can't read, such as a relative one, which is then
  // refused as well.
  const url = URL.parse(address);
  return url?.protocol === 'https:' && OFFICIAL_HOSTS.includes(url.host);
}

const footnoteMark = (n: number) => `<sup class="eb-fn"><a href="#src-${n}">${n}</a></sup>`;

/**
 * Records the number so that `parseEbookChapter` can check it against the sources once all lines
 * are read.
 */
function mark(digits: string, state: ChapterParseState): string {
  state.notes.add(Number(digits));
  return footnoteMark(Number(digits));
}

function link(text: string, address: string, state: ChapterParseState): string {
  if (!isOfficialLink(address)) {
    state.problems.push(`링크는 https·공식 주인만: ${address}`);
    // The text of a refused link is kept without the link, so the sentence stays complete.
    return renderInline(text, state);
  }
  // A footnote is a link itself, and links can't be nested.
  const marks = [...text.matchAll(MARK)].map(([, digits]) => mark(digits!, state)).join('');
  // The marks are cut out of the text here and follow the closing tag instead: `[a[^1]](…)`
  // becomes the link "a" and then the mark 1.
  const inner = renderInline(text.replace(MARK, ''), state);
  return `<a href="${escapeHtml(address)}" target="_blank" rel="noreferrer">${inner}</a>${marks}`;
}

export function renderInline(line: string, state: ChapterParseState): string {
  let html = '';
  let done = 0;
  // `matchAll` works on a copy of the expression, so the recursive calls for bold and link text
  // don't move the position of this loop.
  for (const form of line.matchAll(FORMS)) {
    const { code, bold, picture, note, text, address } = form.groups!;
    html += escapeHtml(line.slice(done, form.index));
    done = form.index + form[0].length;
    // Code is only escaped, so asterisks inside it stay as they are. The link comes last without a
    // test of its own because its text may be empty.
    if (code) html += `<code>${escapeHtml(code)}</code>`;
    else if (bold) html += `<strong>${renderInline(bold, state)}</strong>`;
    else if (picture) state.problems.push(`그림은 못 씀: ${picture}`);
    else if (note) html += mark(note, state);
    else html += link(text!, address!, state);
  }
  return html + escapeHtml(line.slice(done));
}

/** Returns inline HTML without its elements and footnotes. Escaped characters stay escaped. */
export const bareHtml = (html: string) => html.replace(/<sup class="eb-fn">.*?<\/sup>|<[^>]*>/g, '');
