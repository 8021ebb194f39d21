/** Draws a scene without a picture: a few words on a plain colour. */
import { join } from 'node:path';
import { loadFontAdvances } from '#captions/caption-font-metrics.ts';
import { getCaptionFontMetrics } from '#captions/caption-font-table.ts';
import { getCaptionLineMeasure, inTwoRows } from '#captions/caption-lines.ts';
import { breakCosts, isTorn } from '#captions/korean-breaks.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { clamp } from '#shared/numbers.ts';
import { CARD_DEFAULT_COLOR } from '#shared/scratch/cards.ts';
import { REEL } from '../reel-plan.ts';

const SCRATCH_BODY_FONT = 'Pretendard';
const CARD_FALLBACKS = ['Gothic A1', 'Black Han Sans'];
const CARD_TEXT_MAX = 28;
/** The widest text that stands in one row, in caption characters. One word, such as a phone number, is broken later. */
const ONE_ROW = { words: 8, word: 12 } as const;
const ROW_HEIGHT = 1.3;
/** Share of the frame's width. A wider row would end under the platforms' buttons. */
const ROW_WIDTH = 0.74;
/** The sizes of letters, in pixels. */
const LETTERS = { least: 72, most: 140 } as const;
/** Words whose two rows would be wider than this, in caption characters, get a third one. */
const WIDE_ROW = 9;
/**
 * Quotes, brackets, emoji and marks of a sentence. All that can belong to an amount or an address stays, since 1/2 is not 12:
 * signs, units such as ℃ and ㎏, and points and colons inside a word. So do commas between words, since 9시, 11시 are two
 * times, and question marks: without one, 무료예요? would be a promise.
 */
const NOT_OF_A_WORD =
  /[^\p{L}\p{N}\p{Pd}\p{Sc}\p{Sm} ·/&.,:%?@_°℃℉㎀-㏟]|(?<!\d)%|(?<![\p{L}\d])[.:]|[.:](?![\p{L}\d])|(?<!\S),|,(?! ?[\p{L}\d])/gu;
/** Marks that may stand inside a word, as in "정말"이라고. All others divide words: 커피(아이스). */
const WITHIN_WORD = /["'“”‘’\p{M}]/u;

/** Returns a colour in ffmpeg's notation. */
export const colorOf = (color = ''): string =>
  `0x${(/^#[0-9a-f]{6}$/i.test(color) ? color : CARD_DEFAULT_COLOR).slice(1).toLowerCase()}`;

function cardText(word: string): string {
  const clean = word
    .replace(NOT_OF_A_WORD, (mark) => (WITHIN_WORD.test(mark) ? '' : ' '))
    .replace(/ +(?=[ ,])/g, '')
    .trim();
  return [...clean].slice(0, CARD_TEXT_MAX).join('').trim();
}

const fontSizeOf = (rows: readonly string[]) =>
  clamp(Math.floor((REEL.width * ROW_WIDTH) / widestOf(rows)), LETTERS.least, LETTERS.most);

const widestOf = (rows: readonly string[]) => Math.max(...rows.map(getCaptionLineMeasure));

function inRows(text: string): string[] {
  const words = text.split(' ');
  const isWord = words.length === 1 || /^[\d ]+$/.test(text);
  const rows = inTwoRows(text, isWord ? ONE_ROW.word : ONE_ROW.words);
  if (widestOf(rows) <= WIDE_ROW) return rows;
  const inThree = words.slice(2).flatMap((_, at) => {
    const [first, rest] = [words.slice(0, at + 1).join(' '), words.slice(at + 1).join(' ')];
    const [middle = '', last = ''] = inTwoRows(rest, 0);
    return isTorn(first, rest) || isTorn(middle, last) ? [] : [[first, middle, last]];
  });
  const costs = breakCosts(words);
  /** A wider row has smaller letters, and a break inside a phrase reads badly. */
  function costOf(each: readonly string[]): number {
    let at = 0;
    return each.slice(0, -1).reduce((sum, row) => {
      at += row.split(' ').length;
      return sum + Math.max(0, costs[at] ?? 0);
    }, widestOf(each));
  }
  const ways = [rows, ...inThree];
  const fitting = ways.filter((each) => widestOf(each) * LETTERS.least <= REEL.width * ROW_WIDTH);
  const [from, rate] = fitting.length > 0 ? [fitting, costOf] : [ways, widestOf];
  return from.reduce((best, each) => (rate(each) < rate(best) ? each : best));
}

/** What doesn't fit in one row ends the first one behind its name: 발인: 12월 31일 오전 7시 40분. */
function rowsOf(word: string): string[] {
  const text = cardText(word);
  const [name = '', value] = word.split(/: (.*)/).map(cardText);
  const isOneRow = getCaptionLineMeasure(text) <= ONE_ROW.words;
  return isOneRow || !name || !value ? inRows(text) : [name, ...inTwoRows(value, WIDE_ROW)];
}

/** Returns no filter when nothing is left of the words. */
export function drawWord(word: string | undefined, fontPath: string): string[] {
  const rows = rowsOf(word ?? '');
  if (!rows[0]) return [];
  const size = fontSizeOf(rows);
  return rows.map((row, at) => {
    const lower = Math.round((at - (rows.length - 1) / 2) * size * ROW_HEIGHT);
    const look = `fontcolor=white:fontsize=${size}:x=(w-text_w)/2:y=(h-text_h)/2+(${lower})`;
    return `drawtext=fontfile='${escapeFilterPath(fontPath)}':text='${escapeFilterPath(row)}':expansion=none:${look}`;
  });
}

const fontFileOf = (fontsDir: string, family: string) => join(fontsDir, getCaptionFontMetrics(family)!.file);
export const bodyFontPath = (fontsDir: string): string => fontFileOf(fontsDir, SCRATCH_BODY_FONT);

/** Returns how many different characters the body font lacks, or 0 when the font can't be read. */
export function missingLetters(text: string, fontsDir: string): number {
  const body = loadFontAdvances(fontsDir, SCRATCH_BODY_FONT);
  return body ? [...new Set(text)].filter((letter) => !body.covers(letter)).length : 0;
}

/** `path` is another font for a word that the body font can't draw. `missing` counts characters that no font has. */
export function cardFont(word: string, fontsDir: string): { path?: string; missing: number } {
  const text = cardText(word);
  const missing = missingLetters(text, fontsDir);
  const family = missing > 0 && CARD_FALLBACKS.find((each) => loadFontAdvances(fontsDir, each)?.covers(text));
  return family ? { path: fontFileOf(fontsDir, family), missing: 0 } : { missing };
}
