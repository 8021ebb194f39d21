// Carries a corrected number into the texts that repeat it, and tells which texts still say the old one.

import { withDigits } from '#shared/amounts.ts';
import { changedWords } from '#shared/changed-words.ts';
import { bareWord, PAIRED_PARTICLES, particleAfter, splitParticle } from '#shared/particles.ts';
import { pricesIn } from '#shared/scratch/prices.ts';
import { respellingOf } from './respelling.ts';
import { DENIED } from './speech-words.ts';

export interface CorrectedLine {
  before: string;
  text: string;
}

interface Figure {
  /** Equal for 2만 5,900원 and 25,900원. */
  key: string;
  unit: string;
  start: number;
  end: number;
}

const TIME = String.raw`\d+시(?!간)(?: ?\d+분)?`;
/** Numbers end with their sign or the first letter of their unit, or with more where two units begin alike. */
const NUMBER = String.raw`\d(?:[\d.,:/~]*\d)?(?: ?(?:시간|개월|[%℃]|(?![이은는을를에])\p{L}))?`;
const NUMERAL = String.raw`(?<!\p{L})(?:열 ?)?(?:[한두세네석넉반]|다섯|여섯|일곱|여덟|아홉|열|스무) (?:시간|개월|\p{L})`;
/** As in 두 컵 반, but not in 두 컵 반드시. */
const AND_A_HALF = String.raw` ?반(?=[에은이을만의으인쯤씩째]|입니|부터|까지|정도|짜리|가량|동안|\P{L}|$)`;

/** A date, a time and a telephone number are one figure. A year and $1,200 need no unit. */
const FIGURE = new RegExp(
  [
    String.raw`\d+월(?: ?\d+일)?`,
    String.raw`\d+-[\d-]*\d`,
    String.raw`\d{4}(?![\d,.])`,
    String.raw`[$€£¥]\d(?:[\d.,]*\d)?(?![\d.,]*\d| ?(?:[십백천만억조]|[mb]illion))`,
    `(?:${TIME}|${NUMBER}|${NUMERAL})(?:${AND_A_HALF})?`,
    '[월화수목금토일]요일',
    String.raw`(?<!\p{L})오[전후]`,
  ].join('|'),
  'gu',
);

/** The lower end of a range of prices: 2~, 2만~, 20, in 20, 30만 원, but not the number of a model: S26, 99만 원. */
const LOWER_END = /(?:[\d,.]*\d[십백천만억]*(?: ?[~∼〜] ?|[–-])|(?<![^ ])\d0*, )$/;

export function figuresIn(text: string): Figure[] {
  const prices = pricesIn(text).map(({ value, start, end }) => {
    const [low = ''] = LOWER_END.exec(text.slice(0, start)) ?? [];
    return { key: `${low.replaceAll(' ', '')}${value}원`, unit: '원', start: start - low.length, end };
  });
  const others = [...text.matchAll(FIGURE)].flatMap(({ 0: words, index: start }) => {
    const end = start + words.length;
    const isPrice = prices.some((price) => start < price.end && end > price.start);
    return isPrice
      ? []
      : {
          key: withDigits(words).replace(/ |,(?=\d{3})/g, ''),
          unit: /\p{L}|%|℃/u.exec(words.replace(/^\p{L}+ |^.(?=요일)/u, ''))?.[0] ?? '',
          start,
          end,
        };
  });
  return [...prices, ...others].sort((one, other) => one.start - other.start);
}

const withFigures = (text: string, figures: readonly Figure[], written: (figure: Figure) => string) =>
  figures.reduceRight(
    (words, figure) => words.slice(0, figure.start) + written(figure) + words.slice(figure.end),
    text,
  );

/** What a line says beside its figures. The particle behind one depends on how it is read. */
const frameOf = (text: string, figures: readonly Figure[]) =>
  PAIRED_PARTICLES.reduce(
    (frame, [one, other]) => frame.replaceAll(`#${other}`, `#${one}`),
    withFigures(text, figures, ({ unit }) => `#${unit}#`).replace(/[^\p{L}#%℃]/gu, ''),
  );

/** Whether a line differs only in its figures, however many words they have: 3만 5천 원 and 4만 원. */
export const isCorrected = (before: string, text: string): boolean =>
  frameOf(before, figuresIn(before)) === frameOf(text, figuresIn(text));

/** What the lines have corrected, by the old figure. One that has become two, or that stands among other words now, isn't sure. */
function correctionsIn(lines: readonly CorrectedLine[]): Map<string, string | null> {
  const next = new Map<string, string | null>();
  for (const { before, text } of lines) {
    if (!isCorrected(before, text)) continue;
    const [was, is] = [figuresIn(before), figuresIn(text)];
    for (const [at, { key }] of was.entries()) {
      const { start, end } = is[at]!;
      const now = text.slice(start, end);
      next.set(key, next.has(key) && next.get(key) !== now ? null : now);
    }
  }
  return next;
}

/** Returns a text with the figures that lines have corrected. Those that somebody still says stay. */
export function followed(text: string, lines: readonly CorrectedLine[], said: Keys, unit?: string): string {
  const next = correctionsIn(lines);
  return figuresIn(text).reduceRight((words, figure) => {
    const now = next.get(figure.key);
    // 3만 원대 says more than one price.
    const isRange = words.startsWith('대', figure.end);
    if (!now || isRange || said.has(figure.key) || (unit && figure.unit !== unit)) return words;
    const [, particle = '', rest = ''] = /^(\p{L}*)(.*)$/su.exec(words.slice(figure.end))!;
    return words.slice(0, figure.start) + now + particleAfter(now, particle) + rest;
  }, text);
}

type Keys = ReadonlySet<string>;

/** Who says 2~3만 원 also says 3만 원, who says 312억 원 also says 312억, and who says 3월 5일 also says 5일. */
export const saidIn = (lines: readonly string[]): Keys =>
  new Set(
    lines.flatMap((line) =>
      figuresIn(line).flatMap(({ key }) => [
        key,
        key.replace(/0{8}원$/, '억'),
        ...(/\d+[원일]$/.exec(key) ?? []),
      ]),
    ),
  );

/**
 * The figures that a correction has left as they were. When 2만 원, 3만 원 becomes 3만 원, 4만 원, the line still says 3만 원, but in
 * place of 2만 원. So a title's 3만 원 has to become 4만 원.
 */
export function keptIn({ before, text }: CorrectedLine): Keys {
  if (!isCorrected(before, text)) return saidIn([text]);
  const was = figuresIn(before);
  const kept = figuresIn(text).filter(({ key }, at) => key === was[at]!.key);
  return saidIn(kept.map(({ start, end }) => text.slice(start, end)));
}

/** Whether a text repeats an old figure that nobody says any more. */
export const isOutOfDate = (text: string, old: Keys, said: Keys = new Set()): boolean =>
  [...saidIn([text])].some((key) => old.has(key) && !said.has(key));

/** Whether a line only has other figures now, however they are written: 만원 and 2만원, but not 1만 원 and 10,000원. */
export const hasOtherFigures = (before: string, text: string): boolean =>
  isCorrected(before, text) && isOutOfDate(before, saidIn([before]), saidIn([text]));

/** A line can also name a thing only to put another one in its place: 소금 대신 간장. */
const isDenied = (line: string) => DENIED.test(line) || /대신|빼고/.test(line);

/** Verbs keep how they begin in most forms: 썰기 and 썰어, 굽기 and 구워. */
const beginningOf = (word: string, letters: number) => word.normalize('NFD').slice(0, letters);

/** Whether a line still says a card's word in the form that it had, so that 데치기 doesn't stand above 데워 주세요. */
function isStillSaid(word: string, { before, text }: CorrectedLine): boolean {
  if (text.includes(word) || before.includes(word)) return text.includes(word);
  const [was, is] = [before, text].map((line) =>
    line
      .split(' ')
      .flatMap((each) => (beginningOf(each, 2) === beginningOf(word, 2) ? beginningOf(each, 3) : [])),
  ) as [string[], string[]];
  return was.every((each) => is.includes(each));
}

/**
 * A price that stands only on the card stays beside one that is still said, or until the line names another one. So do other
 * figures when the card's own was corrected (`isFollowed`).
 */
function hasSaidFigures(label: string, { before, text }: CorrectedLine, isFollowed: boolean): boolean {
  const [shown, old, said] = [label, before, text].map((line) => saidIn([line])) as [Keys, Keys, Keys];
  const unsaid = [...shown].filter((key) => !said.has(key));
  const isOnlyOnCard = unsaid.every((key) => (isFollowed || key.endsWith('원')) && !old.has(key));
  const hasNewPrice = [...said].some((key) => key.endsWith('원') && !old.has(key) && !shown.has(key));
  return unsaid.length === 0 || (isOnlyOnCard && (unsaid.length < shown.size || !hasNewPrice));
}

/** Whether the first price on a card is lower than the next one. */
function isRising(label: string): boolean {
  const [first, next] = pricesIn(label);
  return first !== undefined && next !== undefined && first.value < next.value;
}

/**
 * Returns a card's label for an edited line: with the corrected figure or name, or as it was when all of it is still said. In
 * any other case it is empty.
 */
export function labelAfterEdit(told: string, { before, text }: CorrectedLine): string {
  const respelt = respellingOf(before, text);
  const [label, first] = [respelt(told), respelt(before)];
  const line = { before: first, text };
  const { old, next } = changedWords(first.split(' '), text.split(' '));
  const [was, is] = [old, next].map((words) => splitParticle(bareWord(words.join(' '))).stem);
  const isName = old.length === 1 && next.length === 1 && !/\d/.test(`${was}${is}`);
  const renamed = label
    .split(' ')
    .map((word) => (isName && word === was ? is : word))
    .join(' ');
  const now = followed(renamed, [line], new Set());
  // Of two equal figures, only one may have changed.
  const corrections = correctionsIn([line]);
  const isSure =
    figuresIn(label).every(({ key }) => corrections.get(key) !== null) &&
    isDenied(text) === isDenied(first) &&
    isRising(now) === isRising(label) &&
    hasSaidFigures(now, line, now !== renamed) &&
    (now.match(/\p{L}{2,}/gu) ?? []).every((word) => isStillSaid(word, line));
  return isSure ? now : '';
}
