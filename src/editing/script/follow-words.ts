// Corrects what a corrected caption line would leave behind: its old price on cards, in texts and in the title, and
// highlighted words. All other texts stay as they were written, since they may tell of something else.
import { literal } from '#shared/letters.ts';
import { bareWord, particleAfter, splitParticle } from '#shared/particles.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, type Project, TITLE_LINES } from '#shared/project/project-types.ts';
import { calledPrice, isAsked } from '#shared/scratch/price-cut.ts';
import { countBefore, pricesIn, saysPrice } from '#shared/scratch/prices.ts';
import { OTHER_COST } from '../scratch/plan/price-cards.ts';
import { changedWords } from './respelling.ts';

/**
 * Stands for the spaces inside a price or a time, so that 2만 5,900원 counts as one word like 25,900원, and 10시 30분
 * like 11시.
 */
const JOINER = '\u2060';
const INSIDE_TIME = /(?<=\d시간?) (?=\d+분|반)/g;

const joinPrices = (text: string) =>
  pricesIn(text).reduceRight(
    (words, { start, end }) =>
      words.slice(0, start) + words.slice(start, end).replaceAll(' ', JOINER) + words.slice(end),
    text,
  );
const joinNumbers = (text: string) => joinPrices(text).replace(INSIDE_TIME, JOINER);
const wordsOf = (text: string) => joinNumbers(text).split(/\s+/).map(bareWord).filter(Boolean);

interface CorrectedLine {
  before: string;
  text: string;
}

interface Correction {
  /** The line's words before and after, one for one. A word that became two stands there as 안 돼요. */
  was: string[];
  is: string[];
}

/** Compares a line word by word. Returns null for a line that was written anew, since that says nothing about single words. */
function correctionOf({ before, text }: CorrectedLine): Correction | null {
  const [was, is] = [wordsOf(before), wordsOf(text)];
  const { head, tail, old, next } = changedWords(was, is);
  const isSpelling = old.join('').length === next.join('').length;
  if (!old[0] || !next[0] || (old.length !== next.length && !isSpelling)) return null;

  const last = old.length - 1;
  const placed = old.map((_, at) => (at < last ? (next[at] ?? '') : next.slice(last).join(' ')));
  const isNew = was.length > 1 && head + tail === 0 && placed.every((word, at) => word !== old[at]);
  return isNew ? null : { was, is: [...was.slice(0, head), ...placed, ...was.slice(was.length - tail)] };
}

/** Corrects a word that may have another particle than in the line. Null when the line has another word. */
function correctedWord(word: string, was: string, is: string): string | null {
  if (word === was) return is;
  const [own, old, now] = [splitParticle(word), splitParticle(was), splitParticle(is)];
  return own.stem === old.stem ? now.stem + particleAfter(now.stem, own.particle) : null;
}

/** Returns the corrected words of a quote, or null when the line doesn't have them one after another. */
function correctedQuote(quote: readonly string[], { was, is }: Correction): string[] | null {
  for (let start = 0; start + quote.length <= was.length; start += 1) {
    const words = quote.map((word, at) => correctedWord(word, was[start + at]!, is[start + at]!));
    if (words.every((word) => word !== null)) return words;
  }
  return null;
}

/** The prices of a line, each with the word and the quantity before it, which tell what it is for. */
const toldPrices = (line: string) =>
  pricesIn(line).map((price, at, all) => {
    const before = line.slice(all[at - 1]?.end ?? 0, price.start).trim();
    return { ...price, lead: before.split(' ').at(-1)!, count: countBefore(before) };
  });

const pricesSaidIn = (lines: readonly { text: string }[]): number[] =>
  lines.flatMap(({ text }) => pricesIn(text).map(({ value }) => value));

interface NewPrice {
  text: string;
  called: ReturnType<typeof calledPrice>;
}

/**
 * Returns the new text of each price that a line has corrected, by its old value. A price that is still `said` stays, because
 * a card may belong to that one. Where other words stand before a price now, the line may tell a discount, or what another
 * quantity or the delivery costs.
 */
function correctedPrices({ before, text }: CorrectedLine, said: readonly number[]): Map<number, NewPrice> {
  const [was, is] = [toldPrices(before), toldPrices(text)];
  if (was.length !== is.length) return new Map();
  return new Map(
    was.flatMap((price, at) => {
      const now = is[at]!;
      const isSameThing = isAsked(text, now) && now.count === price.count && !OTHER_COST.test(now.lead);
      const isNew = was.every(({ value }) => value !== now.value);
      const isCorrection = now.lead === price.lead || (isSameThing && isNew);
      const corrected = { text: text.slice(now.start, now.end), called: calledPrice(before, price) };
      return isCorrection && !said.includes(price.value) ? [[price.value, corrected] as const] : [];
    }),
  );
}

/**
 * Of two equal prices, one may be the old one or another shop's. Only a text that is nothing but the struck old price doesn't
 * say so.
 */
const isSamePrice = (called: NewPrice['called'], next: NewPrice) =>
  called === next.called || (!called && next.called === 'old');

const withPrices = (text: string, prices: ReadonlyMap<number, NewPrice>) =>
  pricesIn(text).reduceRight((words, price) => {
    const next = prices.get(price.value);
    return next && isSamePrice(calledPrice(text, price), next)
      ? words.slice(0, price.start) + next.text + words.slice(price.end)
      : words;
  }, text);

/** 10시 30분 doesn't say 10시. */
const says = (line: string, words: string) =>
  new RegExp(`(?<!\\S)${literal(words)}(?!${JOINER})`).test(wordsOf(line).join(' '));

/** Corrects words that stand beside the same word as in the line, unless another line still says them, or says others now. */
function withWords(title: string, line: CorrectedLine, lines: readonly CorrectedLine[]): string {
  const correction = correctionOf(line);
  if (!correction) return title;
  const words = wordsOf(title);
  const besideNext = (at: number) =>
    words[at] && words[at + 1] ? correctedQuote(words.slice(at, at + 2), correction) : null;
  // Prices have stricter rules.
  const now = words.map((word, at) =>
    saysPrice(word) ? word : (besideNext(at - 1)?.[1] ?? besideNext(at)?.[0] ?? word),
  );
  const { old, next } = changedWords(words, now);
  const [was, is] = [old, next].map((each) => splitParticle(each.join(' ')).stem) as [string, string];
  const isOurs = lines.every(
    ({ before, text }) => !says(text, was) && (!says(before, was) || says(text, is)),
  );
  if (!was || !isOurs) return title;
  const corrected = (word: string) => {
    const bare = bareWord(word);
    return bare ? word.replace(bare, () => now.shift()!) : word;
  };
  return joinNumbers(title).replace(/\S+/g, corrected).replaceAll(JOINER, ' ');
}

/** Returns a title that nobody can edit as a script's lines say it after the user's corrections. */
export function titleFor(title: string, lines: readonly CorrectedLine[]): string {
  const said = pricesSaidIn(lines);
  const corrected = lines.filter(({ before, text }) => before !== text);
  return corrected.reduce(
    (words, line) => withWords(withPrices(words, correctedPrices(line, said)), line, lines),
    title,
  );
}

/** The texts of a clip that may repeat what is said, each with the command that replaces it. */
function shownTexts({ id: clipId, design: { title, layers = [] } }: Clip) {
  const shown: { texts: string[]; written(texts: string[]): EditCommand }[] = [];
  if (title)
    shown.push({
      texts: TITLE_LINES.map((line) => title[line] ?? ''),
      written: (texts) => {
        const lines = TITLE_LINES.flatMap((line, at) => (title[line] ? [[line, texts[at]]] : []));
        return { type: 'set-title', clipId, title: Object.fromEntries(lines) };
      },
    });
  for (const layer of layers) {
    const change = { type: 'update-layer', clipId, layerId: layer.id } as const;
    if (layer.kind === 'text')
      shown.push({ texts: [layer.text], written: ([text]) => ({ ...change, patch: { text } }) });
    if (layer.kind !== 'motion') continue;
    // The drawn price reads no spaces.
    const tidy = (line: string) => (layer.template === 'price-tag' ? closePrices(line) : line);
    shown.push({
      texts: layer.lines,
      written: (texts) => ({ ...change, patch: { lines: texts.map(tidy) } }),
    });
  }
  return shown;
}

const closePrices = (line: string) => joinPrices(line).replaceAll(JOINER, '');

/** Whether a word stands in the clip's title or captions. */
export function isSaidIn({ design: { title }, segments }: Clip, word: string): boolean {
  const captions = segments.flatMap((cut) => cut.captions.map(({ text }) => text));
  return [...TITLE_LINES.map((line) => title?.[line]), ...captions].some((text) => text?.includes(word));
}

/** Lets the colour stay on a highlighted word that was corrected. */
function keywordCommands(clip: Clip, line: CorrectedLine): EditCommand[] {
  const { emphasis = [] } = clip.design;
  const correction = emphasis.length > 0 && correctionOf(line);
  if (!correction) return [];
  return emphasis.flatMap(({ id: keywordId, text: word }): EditCommand[] => {
    const text = correctedQuote(wordsOf(word), correction)?.join(' ');
    return text && emphasis.every((other) => other.text !== text) && !isSaidIn(clip, word)
      ? [{ type: 'set-emphasis', clipId: clip.id, keywordId, text: text.replaceAll(JOINER, ' ') }]
      : [];
  });
}

function correctedLines(was: Clip, { segments }: Clip): CorrectedLine[] {
  const known = new Map(was.segments.flatMap((cut) => cut.captions.map((line) => [line.captionId, line])));
  return segments.flatMap(({ captions }) =>
    captions.flatMap(({ captionId, wordStart, wordEnd, text }) => {
      const before = known.get(captionId);
      const isSameSpeech = before?.wordStart === wordStart && before.wordEnd === wordEnd;
      return before && isSameSpeech && before.text !== text ? [{ before: before.text, text }] : [];
    }),
  );
}

/** Returns the commands that must follow an edit of caption lines. */
export function followWords(before: Project, after: Project): EditCommand[] {
  const commands: EditCommand[] = [];
  let now = after;
  const send = (steps: readonly EditCommand[]) => {
    commands.push(...steps);
    now = steps.reduce(applyCommand, now);
  };
  for (const [place, clip] of after.clips.entries()) {
    const was = before.clips.find(({ id }) => id === clip.id);
    if (!was || was.segments === clip.segments) continue;
    const lines = correctedLines(was, clip);
    // A replacement can correct thousands of lines at once, so the others are read once, and only if they matter.
    const said = lines.some((line) => saysPrice(line.before))
      ? pricesSaidIn(clip.segments.flatMap(({ captions }) => captions))
      : [];
    for (const line of lines) {
      const prices = correctedPrices(line, said);
      if (prices.size > 0)
        send(
          shownTexts(now.clips[place]!).flatMap(({ texts, written }) => {
            const next = texts.map((text) => withPrices(text, prices));
            return same(next, texts) ? [] : written(next);
          }),
        );
      send(keywordCommands(now.clips[place]!, line));
    }
  }
  return commands;
}
