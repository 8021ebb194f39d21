/** Extracts the title and the main text of a web page, without scripts, menus and side columns. */
import { SCRATCH_TEXT_MAX } from '#shared/scratch/read-types.ts';
import { attrOf, classWords, finishText, type OnTag, scanTagsInTurns } from '../markup.ts';
import { hiddenElements } from './hidden-text.ts';

const DROP_TAGS = new Set(
  'script style noscript template svg iframe nav footer aside header form button select figcaption'.split(
    ' ',
  ),
);
const BLOCK_TAGS = new Set(
  'p div h1 h2 h3 h4 h5 h6 li tr section article blockquote main ul ol table br'.split(' '),
);

export const BLOG_BODY_CLASS = 'se-main-container';
/**
 * Class names of the article's body in blogs, the most reliable first. Some themes put a list of posts into the last
 * one.
 */
const CONTENT_CLASSES = [BLOG_BODY_CLASS, 'tt_article_useless_p_margin', 'entry-content'];
/** News pages mark the article's body with this class, id or item property. */
const ARTICLE_BODY = /^article[-_]?body/i;
/** On pages without such marks, the first of these elements with enough text is the body. */
const BODY_TAGS = ['article', 'main', 'p'];
const BODY_MIN = 200;

export const TITLE_MAX = 200;
const DESCRIPTION_MAX = 600;
/**
 * Characters collected from a part of a page. This is more than the final text can hold, because entities and spaces
 * get shorter.
 */
const COLLECTED_MAX = 10 * SCRATCH_TEXT_MAX;
/**
 * Shorter descriptions are ignored. This many first characters also tell whether the text already contains the
 * description.
 */
const DESCRIPTION_HEAD = 40;

/** A part of a page. It must receive every tag, and knows whether the scan is currently inside it. */
interface Region {
  onTag: OnTag;
  isOpen(): boolean;
}

/** Covers all elements with this name. */
export function elementRegion(wanted: string): Region {
  let depth = 0;
  return {
    onTag(_tag, name, isEnd, isSelfClosing) {
      if (name === wanted && !isSelfClosing) depth = Math.max(0, depth + (isEnd ? -1 : 1));
    },
    isOpen: () => depth > 0,
  };
}

/** Covers the first element whose tag is accepted. */
function firstRegion(isWanted: (tag: string) => boolean): Region {
  let element: Region | undefined;
  return {
    onTag(tag, name, isEnd, isSelfClosing) {
      if (element && !element.isOpen()) return;
      if (!element && !isEnd && !isSelfClosing && isWanted(tag)) element = elementRegion(name);
      element?.onTag(tag, name, isEnd, isSelfClosing);
    },
    isOpen: () => element?.isOpen() ?? false,
  };
}

export const classRegion = (word: string) =>
  firstRegion((tag) => tag.includes(word) && classWords(tag).includes(word));

export const articleBodyRegion = () =>
  firstRegion(
    (tag) =>
      /article[-_]?body/i.test(tag) &&
      [attrOf(tag, 'itemprop'), attrOf(tag, 'id'), ...classWords(tag)].some((word) =>
        ARTICLE_BODY.test(word),
      ),
  );

function ogTitleOf(tag: string): string {
  if (!/property\s*=\s*["']og:title["']/i.test(tag)) return '';
  // The value ends only at the kind of quote that opened it, because a title may contain an apostrophe.
  const found = /content\s*=\s*(?:"([^"]{0,400})"|'([^']{0,400})')/i.exec(tag);
  return found?.[1] ?? found?.[2] ?? '';
}

export async function pageText(html: string): Promise<{ title: string; text: string }> {
  const heard = (region: Region) => ({ region, pieces: [] as string[], length: 0 });
  const containers = CONTENT_CLASSES.map(classRegion).map(heard);
  const elements = [articleBodyRegion(), ...BODY_TAGS.map(elementRegion)].map(heard);
  const whole = heard({ onTag() {}, isOpen: () => true });
  const lists = [...containers, ...elements, whole];
  const hidden = hiddenElements((name) => BLOCK_TAGS.has(name));
  const title: string[] = [];
  let dropping = '';
  let isInTitle = false;
  let ogTitle = '';

  function add(piece: string): void {
    const length = piece.trim().length;
    for (const list of lists) {
      if (list.length > COLLECTED_MAX || !list.region.isOpen()) continue;
      list.pieces.push(piece);
      list.length += length;
    }
  }

  await scanTagsInTurns(
    html,
    (tag, name, isEnd, isSelfClosing) => {
      const opens = !isEnd && !isSelfClosing;
      if (dropping) {
        if (isEnd && name === dropping) dropping = '';
      } else if (opens && DROP_TAGS.has(name)) {
        dropping = name;
      } else if (name === 'title') {
        isInTitle = opens;
      } else {
        if (name === 'meta') ogTitle ||= ogTitleOf(tag);
        add(name === 'br' || (isEnd && BLOCK_TAGS.has(name)) ? '\n' : ' ');
        if (hidden.skips(tag, name, isEnd, isSelfClosing)) return;
        for (const { region } of lists) region.onTag(tag, name, isEnd, isSelfClosing);
      }
    },
    (text) => {
      if (dropping || hidden.isOpen()) return;
      if (isInTitle) title.push(text);
      else add(text);
    },
  );

  function body(): string {
    for (const { pieces } of containers) {
      const text = finishText(pieces);
      if (text) return text;
    }
    let longest = '';
    for (const { pieces } of elements) {
      const text = finishText(pieces);
      if (text.length >= BODY_MIN) return text;
      if (text.length > longest.length) longest = text;
    }
    return longest || finishText(whole.pieces);
  }

  return {
    title: finishText(title.length > 0 ? title : [ogTitle])
      .replaceAll('\n', ' ')
      .slice(0, TITLE_MAX),
    text: body().slice(0, SCRATCH_TEXT_MAX),
  };
}

const singleSpaced = (text: string) => text.replace(/\s+/g, ' ');

async function descriptionOf(html: string): Promise<string> {
  let description = '';
  await scanTagsInTurns(html, (tag, name) => {
    if (description || name !== 'meta') return;
    if (!/^(?:og:)?description$/i.test(attrOf(tag, 'name') || attrOf(tag, 'property'))) return;
    const content = singleSpaced(attrOf(tag, 'content')).trim();
    if (content.length > DESCRIPTION_HEAD) description = content.slice(0, DESCRIPTION_MAX);
  });
  return description;
}

/** Adds the page's description in front of the text if the text doesn't contain it. */
export async function withDescription(text: string, html: string): Promise<string> {
  const description = await descriptionOf(html);
  if (singleSpaced(text).includes(description.slice(0, DESCRIPTION_HEAD))) return text;
  return `${description}\n\n${text}`.slice(0, SCRATCH_TEXT_MAX);
}
