// Corrects what repeats a caption line along with it: the title, texts and cards over the video, and highlighted words.
// Otherwise the film would show a misheard name or an old price in large letters above the right one.
import { bareWord, splitParticle } from '#shared/particles.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Caption, type Clip, type Project, TITLE_LINES } from '#shared/project/project-types.ts';
import { calledPrice, isAsked } from '#shared/scratch/price-cut.ts';
import { type Amount, countBefore, pricesIn, saysPrice } from '#shared/scratch/prices.ts';
import { OTHER_COST } from '../scratch/plan/price-cards.ts';
import { changedWords, respellingOf } from './respelling.ts';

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

/** In one word, a text and a line may agree by chance. */
const QUOTE_WORDS = 2;

interface Correction {
  /** The line's words before and after, one for one. A word that became two stands there as 안 돼요. */
  was: string[];
  is: string[];
}

/**
 * Compares a line word by word. Returns null for a line that was written anew or has its words in another order, since
 * that says nothing about single words.
 */
function correctionOf(before: string, after: string): Correction | null {
  const [was, is] = [wordsOf(before), wordsOf(after)];
  const { head, tail, old, next } = changedWords(was, is);
  const isSpelling = old.join('').length === next.join('').length;
  if (!old[0] || !next[0] || (old.length !== next.length && !isSpelling)) return null;

  const last = old.length - 1;
  const placed = old.map((_, at) => (at < last ? (next[at] ?? '') : next.slice(last).join(' ')));
  const kept = head + tail + placed.filter((word, at) => word === old[at]).length;
  const isMoved = placed.some((word, at) => word !== old[at] && was.includes(word));
  if (isMoved || (kept === 0 && was.length > 1)) return null;
  return { was, is: [...was.slice(0, head), ...placed, ...was.slice(was.length - tail)] };
}

/** Corrects a word that may lack the line's ending: 29,900원 for 29,900원이에요. Null when the line has another word. */
function correctedWord(word: string, was: string, is: string): string | null {
  if (!was.startsWith(word)) return null;
  const ending = was.slice(word.length);
  if (was === is) return word;
  if (!ending || (is.endsWith(ending) && is !== ending)) return is.slice(0, is.length - ending.length);
  return splitParticle(was).stem === word ? splitParticle(is).stem : null;
}

/** Returns the corrected words of a quote, or null when the line doesn't have them one after another. */
function correctedQuote(quote: readonly string[], { was, is }: Correction): string[] | null {
  for (let start = 0; start + quote.length <= was.length; start += 1) {
    const words = quote.map((word, at) => correctedWord(word, was[start + at]!, is[start + at]!));
    if (words.every((word) => word !== null)) return words;
  }
  return null;
}

function quoteCorrected(texts: readonly string[], correction: Correction): string[] | null {
  const quote = texts.flatMap(wordsOf);
  const words = quote.length < QUOTE_WORDS ? null : correctedQuote(quote, correction);
  if (!words || words.every((word, at) => word === quote[at])) return null;
  let at = 0;
  const corrected = (word: string) => {
    const bare = bareWord(word);
    return bare ? word.replace(bare, () => words[at++]!) : word;
  };
  return texts.map((text) =>
    joinNumbers(text).replace(/\S+/g, corrected).replace(/ {2,}/g, ' ').replaceAll(JOINER, ' ').trim(),
  );
}

const unitOf = (word: string) => word.replace(/\d+/g, '');

/**
 * Corrects a date or another number in a text with words of its own, if the number stands beside the same word as in the
 * line: 1월 8일에 만나요. Prices have stricter rules.
 */
function numbersCorrected(text: string, correction: Correction): string {
  const stems = wordsOf(text).map((word) => splitParticle(word).stem);
  const numberNow = (at: number) => {
    const own = stems[at]!;
    if (!/\d/.test(own) || saysPrice(own)) return own;
    const [before, after] = [stems.slice(Math.max(0, at - 1), at + 1), stems.slice(at, at + 2)].map(
      (quote) => (quote.length < QUOTE_WORDS ? null : correctedQuote(quote, correction)),
    );
    const now = before?.at(-1) ?? after?.[0] ?? own;
    return unitOf(now) === unitOf(own) ? now : own;
  };
  const numbers = stems.map((_, at) => numberNow(at));
  if (numbers.every((number, at) => number === stems[at])) return text;
  let at = 0;
  const corrected = (word: string) =>
    bareWord(word) ? word.replace(stems[at]!, () => numbers[at++]!) : word;
  return joinNumbers(text).replace(/\S+/g, corrected).replaceAll(JOINER, ' ');
}

/** The prices of a line, each with the word and the quantity before it, which tell what it is for. */
const toldPrices = (line: string) =>
  pricesIn(line).map((price, at, all) => {
    const before = line.slice(all[at - 1]?.end ?? 0, price.start).trim();
    return { ...price, lead: before.split(' ').at(-1)!, count: countBefore(before) };
  });

const says = (prices: readonly Pick<Amount, 'value'>[], { value }: Amount) =>
  prices.some((price) => price.value === value);

type Line = Pick<Caption, 'captionId' | 'text'>;

interface SaidPrice extends Pick<Amount, 'value'> {
  captionId: string;
}

const pricesSaidIn = (lines: readonly Line[]): SaidPrice[] =>
  lines.flatMap(({ captionId, text }) => pricesIn(text).map(({ value }) => ({ captionId, value })));

interface NewPrice {
  text: string;
  called: ReturnType<typeof calledPrice>;
}

/**
 * Returns the new text of each price that a line has corrected, by its old value. A price that another line says as well
 * stays, because a card may belong to that line. Where other words stand before a price now, the line may tell the same
 * prices in another order, a discount, or what another quantity or the delivery costs.
 */
function correctedPrices(said: readonly SaidPrice[], { captionId, text }: Line, before: string) {
  const [was, is] = [toldPrices(before), toldPrices(text)];
  if (was.length !== is.length) return new Map<number, NewPrice>();
  const others = said.filter((price) => price.captionId !== captionId);
  return new Map(
    was.flatMap((price, at) => {
      const now = is[at]!;
      const isSameThing = isAsked(text, now) && now.count === price.count && !OTHER_COST.test(now.lead);
      const isCorrection = now.lead === price.lead || (isSameThing && !says(is, price) && !says(was, now));
      const isOurs = now.value !== price.value && isCorrection && !says(others, price);
      const corrected = { text: text.slice(now.start, now.end), called: calledPrice(before, price) };
      return isOurs ? [[price.value, corrected] as const] : [];
    }),
  );
}

/**
 * Of two equal prices, one may be the old one or another shop's. Only a text that is nothing but the struck old price doesn't
 * say so.
 */
const isSamePrice = (called: NewPrice['called'], next: NewPrice) =>
  called === next.called || (!called && next.called === 'old');

const pricesCorrected = (texts: readonly string[], prices: ReadonlyMap<number, NewPrice>) =>
  texts.map((text) =>
    pricesIn(text).reduceRight((words, price) => {
      const next = prices.get(price.value);
      return next && isSamePrice(calledPrice(text, price), next)
        ? words.slice(0, price.start) + next.text + words.slice(price.end)
        : words;
    }, text),
  );

/** Returns how texts follow a corrected line. Those with words of their own only get its numbers and its spelling. */
function followerOf(before: string, line: Line, said: readonly SaidPrice[]) {
  const correction = correctionOf(before, line.text);
  const prices = correctedPrices(said, line, before);
  const respell = respellingOf(before, line.text);
  const follow = (texts: readonly string[]): string[] => {
    const quoted = correction && quoteCorrected(texts, correction);
    const numbered = correction ? texts.map((text) => numbersCorrected(text, correction)) : texts;
    return quoted ?? pricesCorrected(numbered, prices).map(respell);
  };
  return { correction, follow };
}

/** Returns a title as a script's lines say it after the user's corrections. */
export function titleFor(title: string, lines: readonly { before: string; text: string }[]): string {
  const now = lines.map(({ text }, at) => ({ captionId: `${at}`, text }));
  const said = pricesSaidIn(now);
  return lines.reduce(
    (words, { before, text }, at) =>
      before === text ? words : followerOf(before, now[at]!, said).follow([words])[0]!,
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
function keywordCommands(clip: Clip, correction: Correction): EditCommand[] {
  const { emphasis = [] } = clip.design;
  return emphasis.flatMap(({ id: keywordId, text: word }): EditCommand[] => {
    const text = correctedQuote(wordsOf(word), correction)?.join(' ');
    return text && emphasis.every((other) => other.text !== text) && !isSaidIn(clip, word)
      ? [{ type: 'set-emphasis', clipId: clip.id, keywordId, text: text.replaceAll(JOINER, ' ') }]
      : [];
  });
}

function correctedLines(was: Clip, { segments }: Clip): { line: Caption; before: string }[] {
  const known = new Map(was.segments.flatMap((cut) => cut.captions.map((line) => [line.captionId, line])));
  return segments.flatMap(({ captions }) =>
    captions.flatMap((line) => {
      const before = known.get(line.captionId);
      const isSameSpeech = before?.wordStart === line.wordStart && before.wordEnd === line.wordEnd;
      return before && isSameSpeech && before.text !== line.text ? [{ line, before: before.text }] : [];
    }),
  );
}

/**
 * Returns the commands that must follow an edit of caption lines. A text in other words than the line's is left alone,
 * except for the price in it.
 */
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
    const said = lines.some(({ before: old }) => saysPrice(old))
      ? pricesSaidIn(clip.segments.flatMap(({ captions }) => captions))
      : [];
    for (const { line, before: old } of lines) {
      const { correction, follow } = followerOf(old, line, said);
      send(
        shownTexts(now.clips[place]!).flatMap(({ texts, written }) => {
          const next = follow(texts);
          return next.every((text, at) => text === texts[at]) ? [] : [written(next)];
        }),
      );
      if (correction) send(keywordCommands(now.clips[place]!, correction));
    }
  }
  return commands;
}
