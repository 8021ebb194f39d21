/** Skips text that a page contains but doesn't show, as far as its tags tell. Nobody expects such text in a script. */
import { attrOf, type OnTag } from '../markup.ts';

const VOID_TAGS = new Set('area base br col embed hr img input link meta param source track wbr'.split(' '));
/**
 * Elements whose end tags may be missing. Each is closed by the next one of the same name, and a paragraph by any block
 * element.
 */
const OPEN_ENDED = new Set('p li dt dd tr td th option'.split(' '));
/** A page that is displayed by a script may start with all of these hidden. */
const PAGE_TAGS = new Set(['html', 'body', 'main']);

/** Transparent or slightly moved text doesn't count as hidden, because scripts make it appear. */
const HIDING_STYLES = [
  /(?:^|;)display:none/,
  /(?:^|;)visibility:(?:hidden|collapse)/,
  /(?:^|;)font-size:0(?![.\d]*[1-9])/,
  /(?:^|;)(?:left|right|top|text-indent):-\d{3,}(?:px|r?em|%|vw)/,
  /(?:^|;)clip(?:-path)?:(?:rect\((?:0|1px)|inset\((?:50|100)%)/,
];
const NO_SIDE = /(?:^|;)(?:max-)?(?:width|height):[01](?:px)?(?:!important)?(?:;|$)/;

function isHiddenBy(tag: string): boolean {
  if (/hidden/i.test(tag)) {
    const names = tag.replace(/"[^"]*"|'[^']*'/g, '""');
    if (/\shidden(?=[\s=/]|$)/i.test(names) && attrOf(tag, 'hidden') !== 'until-found') return true;
    if (attrOf(tag, 'aria-hidden') === 'true') return true;
  }
  if (!/style/i.test(tag)) return false;
  const style = attrOf(tag, 'style').replace(/\s+/g, '').toLowerCase();
  return (
    HIDING_STYLES.some((hiding) => hiding.test(style)) ||
    (NO_SIDE.test(style) && /overflow:(?:hidden|clip)/.test(style))
  );
}

/** `skips` must be called with every tag in order. It returns whether the tag belongs to a hidden element. */
export function hiddenElements(isBlock: (name: string) => boolean) {
  const open: string[] = [];
  /** Counts the open elements by name, so that most stray end tags are recognised without a search. */
  const counts = new Map<string, number>();
  /** Index of the hidden element in `open`. */
  let hiddenAt = Number.POSITIVE_INFINITY;

  function close(): string {
    const name = open.pop()!;
    counts.set(name, counts.get(name)! - 1);
    if (open.length <= hiddenAt) hiddenAt = Number.POSITIVE_INFINITY;
    return name;
  }
  const isOpen = () => open.length > hiddenAt;

  function skips(...[tag, name, isEnd, isSelfClosing]: Parameters<OnTag>): boolean {
    const isVoid = isSelfClosing || VOID_TAGS.has(name);
    if (isEnd) {
      const place = hiddenAt;
      if (counts.get(name)) while (close() !== name);
      // The end tag of an outer element also closes the hidden one. That tag itself isn't hidden.
      return open.length >= place;
    }
    const last = open.at(-1) ?? '';
    if (!isVoid && OPEN_ENDED.has(last) && (name === last || (last === 'p' && isBlock(name)))) close();
    const isHidden = isOpen() || (!PAGE_TAGS.has(name) && isHiddenBy(tag));
    if (isVoid) return isHidden;
    if (isHidden) hiddenAt = Math.min(hiddenAt, open.length);
    open.push(name);
    counts.set(name, (counts.get(name) ?? 0) + 1);
    return isHidden;
  }
  return { skips, isOpen };
}
