// Viewer comments that are made from a clip's own words. The same clip always gets the same ones.
import { seedFrom } from '#layers/effects/seeded-random.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { commentKeywords } from './comment-keywords.ts';
import { COMMENT_LINES, COMMENT_TONES, type CommentTone, NICKNAMES } from './ko-comments.ts';

export interface CommentItem {
  nick: string;
  text: string;
  likes: string;
}

const MAX_COMMENT_CHARS = 32;
/** Number of lines of each tone from which a mixed set is chosen. */
const MIXED_FROM = 9;

const SLOT = /\{(?:(.)\/(.))?\}/;
const isPlain = (line: string) => !SLOT.test(line);
const PLAIN_LINES = COMMENT_TONES.flatMap((tone) => COMMENT_LINES[tone].filter(isPlain));

/** Latin words in l, m, n and ng end in a consonant when Koreans read them. */
const hasFinalConsonant = (word: string) => /(?:[\u11a8-\u11c2lmn]|ng)$/i.test(word.normalize('NFD'));

const filled = (line: string, keyword: string) =>
  line.replace(SLOT, (_, closed = '', open = '') => keyword + (hasFinalConsonant(keyword) ? closed : open));

const rotated = <Item>(items: readonly Item[], seed: number) =>
  items.map((_, place) => items[(seed + place) % items.length]!);

const seedOf = (clip: Clip, name: string) => Math.abs(seedFrom(`${clip.id}\0${name}`));

const itemsOf = (texts: readonly string[], seed: number): CommentItem[] =>
  texts.map((text, place) => ({ nick: NICKNAMES[(seed + place) % NICKNAMES.length]!, text, likes: '' }));

/** Returns comment texts of one tone, each with the keyword in it. */
function toneLines(clip: Clip, tone: CommentTone, count: number, keywords: readonly string[]) {
  const chosen = new Map<string, string | undefined>();
  const take = (text: string, keyword?: string) => {
    if (chosen.size < count && text.length <= MAX_COMMENT_CHARS) chosen.set(text, keyword);
  };
  const lines = rotated(COMMENT_LINES[tone], seedOf(clip, tone));
  for (let pass = 0; pass < Math.max(1, keywords.length); pass += 1) {
    for (const [place, line] of lines.entries()) {
      const keyword = keywords[(pass + place) % keywords.length];
      if (isPlain(line)) take(line);
      else if (keyword) take(filled(line, keyword), keyword);
    }
  }
  for (const line of PLAIN_LINES) take(line);
  return [...chosen].map(([text, keyword]) => ({ text, keyword }));
}

export function toneCommentLines(clip: Clip, tone: CommentTone, count: number): CommentItem[] {
  const texts = toneLines(clip, tone, count, commentKeywords(clip)).map(({ text }) => text);
  return itemsOf(texts, seedOf(clip, tone));
}

/** Returns comments whose tones alternate. No keyword comes twice in a row. */
export function mixedCommentLines(clip: Clip, count: number): CommentItem[] {
  const seed = seedOf(clip, 'mix');
  const keywords = commentKeywords(clip);
  const [first, ...others] = COMMENT_TONES;
  const pools = [first, ...rotated(others, seed)].map((tone) => toneLines(clip, tone, MIXED_FROM, keywords));
  const chosen: { text: string; keyword?: string }[] = [];
  const isNew = (text: string) => chosen.every((line) => line.text !== text);
  let turn = 0;
  const keywordLine = () => {
    for (const [step, pool] of rotated(pools, turn).entries()) {
      const line = pool.find(
        ({ text, keyword }) => keyword && keyword !== chosen.at(-1)?.keyword && isNew(text),
      );
      if (!line) continue;
      turn += step + 1;
      return line;
    }
    return null;
  };
  const plainLine = () => {
    const text = rotated(PLAIN_LINES, seed).find(isNew);
    return text ? { text } : null;
  };
  for (let place = 0; place < count; place += 1) {
    const isPlainFirst = keywords.length === 1 ? place % 2 === 1 : place % 3 === 2;
    const line = isPlainFirst ? (plainLine() ?? keywordLine()) : (keywordLine() ?? plainLine());
    if (!line) break;
    chosen.push(line);
  }
  return itemsOf(
    chosen.map(({ text }) => text),
    seed,
  );
}

export function isGeneratedComment(clip: Clip, text: string): boolean {
  const keywords = commentKeywords(clip);
  return Object.values(COMMENT_LINES)
    .flat()
    .some((line) => line === text || keywords.some((keyword) => filled(line, keyword) === text));
}
