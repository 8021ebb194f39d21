/**
 * Emphasises a caption word with a box in the keyword's colour. The word itself becomes dark or white, whichever is
 * easier to read on the box.
 */
import { assColorHex, CAPTION_TEXT_COLOR_NAMES, colorLuminance, getAssColor } from '#ass/ass-colour.ts';
import { type CaptionAnimation, HIGHLIGHT_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type { EmphasisKeyword, EmphasisTarget } from '#shared/render/caption-types.ts';
import { emphasisRanges, overlaps } from './caption-karaoke/cue-text.ts';
import type { BoxRect } from './caption-karaoke/word-layout.ts';
import { tokenizeCueWords } from './caption-karaoke/word-timings.ts';

type Keywords = readonly EmphasisKeyword[];

/** Whether any keyword is emphasised by a box. */
export function hasHighlight(keywords: Keywords): boolean {
  return keywords.some(({ enabled, style }) => enabled !== false && style === 'highlight');
}

/**
 * Whether boxes can be drawn behind words. They can't when words move, or when the caption has a background box that
 * would cover them.
 */
export function canHighlight({
  animation,
  borderStyle = 1,
  hasMetrics = false,
}: {
  animation: CaptionAnimation;
  borderStyle?: number;
  hasMetrics?: boolean;
}): boolean {
  return hasMetrics && borderStyle !== 3 && HIGHLIGHT_ANIMATIONS.has(animation);
}

const luminanceOf = (assColor: string) => colorLuminance(assColorHex(assColor) ?? '#FFFFFF');

/** The text colour with the most contrast to the box, as a palette name. */
export function contrastTextColor(assColor: string): 'ink' | 'white' {
  const box = luminanceOf(assColor) + 0.05;
  const ink = luminanceOf(CAPTION_TEXT_COLOR_NAMES.ink) + 0.05;
  return box / ink >= 1.05 / box ? 'ink' : 'white';
}

/** The keywords with the text colours that they have on their boxes. */
export function textKeywordsFor(keywords: Keywords): Keywords {
  return keywords.map((keyword) =>
    keyword.style === 'highlight'
      ? { ...keyword, color: contrastTextColor(getAssColor(keyword.color)) }
      : keyword,
  );
}

interface HighlightBox extends BoxRect {
  /** The colour that the user gave the keyword. */
  color: string;
}

/**
 * One box for each group of emphasised words that stand together on a line. `boxes` are the places of all words in the
 * text. `grow` widens a box so that the letters' outline doesn't hide its edge.
 */
export function highlightBoxes(
  text: string,
  keywords: Keywords,
  boxes: readonly BoxRect[],
  { target = 'caption', grow = 0 }: { target?: EmphasisTarget; grow?: number } = {},
): HighlightBox[] {
  if (!hasHighlight(keywords)) return [];
  // Colours don't influence where the text is divided, so each keyword's colour is replaced by its number to recognise
  // it.
  const numbered = keywords.map((keyword, at) => ({ ...keyword, color: String(at) }));
  const ranges = emphasisRanges(text, numbered, target)
    .map((range) => ({ ...range, keyword: keywords[Number(range.color)]! }))
    .filter(({ keyword }) => keyword.style === 'highlight');

  const drawn: (HighlightBox & { range: (typeof ranges)[number] })[] = [];
  const words = tokenizeCueWords(text).filter(({ word }) => word);
  for (const [at, { x0, y0, x1, y1 }] of boxes.slice(0, words.length).entries()) {
    const range = ranges.find((candidate) => overlaps(words[at]!, candidate));
    if (!range) continue;
    const last = drawn.at(-1);
    if (last?.range === range && last.y0 === y0 - grow) {
      last.x1 = x1 + grow;
    } else {
      const color = range.keyword.color;
      drawn.push({ range, color, x0: x0 - grow, y0: y0 - grow, x1: x1 + grow, y1: y1 + grow });
    }
  }
  return drawn.map(({ range, ...box }) => box);
}
