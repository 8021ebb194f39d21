/**
 * Chooses the font that draws each character. When a text's own font lacks a character, libass would take any font of
 * the machine, which the stage may not have. So the choice is made here, from a table of the font files.
 */
import { graphemesOf, hasEmoji } from '#shared/letters.ts';
import { TRANSLATION_FAMILIES } from '#shared/translation.ts';
import { EMOJI_FONT, FALLBACK_FONTS, type FallbackFont } from './fallback-fonts.ts';
import table from './font-coverage-table.json' with { type: 'json' };
import { isTranslationFamily } from './shorts-font-presets.ts';

export interface FontRun {
  text: string;
  /** Null means the text's own font. */
  fallback: FallbackFont | null;
}

/** Characters that need no glyph, or only that of a space. */
const NEEDS_NO_GLYPH = /[\p{Default_Ignorable_Code_Point}\p{Cc}\u00a0]/u;

/**
 * Unpacks one row of the table. It holds alternating lengths of code point ranges that a font lacks and has: a letter
 * for up to 51, else a number and a dot. Returns the code points at which the ranges end.
 */
function edgesOf(lengths: string): number[] {
  let edge = 0;
  return Array.from(lengths.matchAll(/(\d+)\.|[a-z]/gi), ([letter, digits]) => {
    edge += digits ? Number(digits) : table.shortLengths.indexOf(letter);
    return edge;
  });
}

/** The row of a font is unpacked when it is first needed. */
const unpacked = new Map<string, number[] | null>();

function coverageOf(family: string): number[] | null {
  if (!unpacked.has(family)) {
    const row = table.fonts.find(({ families }) => families.includes(family));
    unpacked.set(family, row ? edgesOf(row.lengths) : null);
  }
  return unpacked.get(family) ?? null;
}

function holds(edges: readonly number[], codePoint: number): boolean {
  let [low, high] = [0, edges.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (edges[middle]! <= codePoint) low = middle + 1;
    else high = middle;
  }
  return low % 2 === 1;
}

export type HasLetter = (codePoint: number) => boolean;

export interface OwnFont {
  file: string;
  has: HasLetter;
}

/** Null until the core has read them. The page never does. */
let ownFonts: ReadonlyMap<string | null, OwnFont> | null = null;

/** The core calls this whenever the user's fonts change. `fonts` tells by family which characters each font has. */
export function setOwnFontCoverage(fonts: typeof ownFonts): void {
  ownFonts = fonts;
}

/**
 * Returns a font that the user chose for a text, unless it was deleted since or is only on another computer. The text
 * then keeps its usual font. libass would take any other, whose letters nobody has measured.
 */
export function presentFamily(family: string | null | undefined): string | undefined {
  if (!family) return undefined;
  const isPresent =
    !ownFonts || ownFonts.has(family) || coverageOf(family) !== null || isTranslationFamily(family);
  return isPresent ? family : undefined;
}

/**
 * Emoji are left to built-in fonts, since others may have them in colour. An unknown font is trusted to have all other
 * characters.
 */
export function fontCovers(family: string, text: string): boolean {
  const edges = coverageOf(family);
  if (!edges && hasEmoji(text)) return false;
  const has = edges ? (codePoint: number) => holds(edges, codePoint) : ownFonts?.get(family)?.has;
  if (!has) return true;
  for (const character of text) {
    if (!has(character.codePointAt(0)!) && !NEEDS_NO_GLYPH.test(character)) return false;
  }
  return true;
}

/**
 * Japanese writes most words with kana and Chinese characters. A font that has only the kana draws neither, since 売り切れ
 * would change its size and weight from letter to letter.
 */
const canDraw = (family: string, text: string) =>
  fontCovers(family, text) &&
  (!/[\p{Script=Hiragana}\p{Script=Katakana}ー]/u.test(text) || fontCovers(family, '日'));

/** A text that is written from right to left. libass puts only the words of one run in their order. */
export const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;

/**
 * Returns the downloaded fonts with characters that no built-in font has. They also draw the characters around those,
 * since a Chinese sentence would otherwise change its weight from one character to the next.
 */
function fetchedFontsFor(letters: readonly string[]): FallbackFont[] {
  const fetched = TRANSLATION_FAMILIES.flatMap((family) => {
    const file = ownFonts?.get(family)?.file;
    return file ? { family, file } : [];
  });
  if (fetched.length === 0) return [];
  const rare = letters.filter((letter) => !FALLBACK_FONTS.some(({ family }) => fontCovers(family, letter)));
  return fetched.filter(({ family }) => rare.some((letter) => fontCovers(family, letter)));
}

/**
 * Divides a text into runs that one font can draw. A character that no font has stays in the text's own font and is
 * reported.
 */
export function fontRuns(
  text: string,
  family: string,
  onMissingLetter?: (letter: string) => void,
): FontRun[] {
  if (canDraw(family, text)) return [{ text, fallback: null }];
  const runs: FontRun[] = [];
  const letters = graphemesOf(text);
  const fetched = fetchedFontsFor(letters);
  for (const letter of letters) {
    const last = runs.at(-1);
    const goesOn = last?.fallback && RIGHT_TO_LEFT.test(last.text) && !/\p{L}/u.test(letter);
    if (goesOn && canDraw(last.fallback!.family, letter)) {
      last.text += letter;
      continue;
    }
    let fallback: FallbackFont | null = null;
    if (!canDraw(family, letter)) {
      const choices = [...(hasEmoji(letter) ? [EMOJI_FONT] : []), ...fetched, ...FALLBACK_FONTS];
      fallback = choices.find((font) => canDraw(font.family, letter)) ?? null;
      if (!fallback) onMissingLetter?.(letter);
    }
    if (last?.fallback === fallback) last.text += letter;
    else runs.push({ text: letter, fallback });
  }
  return runs;
}
