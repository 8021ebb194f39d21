/**
 * The second way to emphasise a caption word: a box in the keyword's colour behind it, and the word itself in
 * whichever of ink and white reads better on that box.
 */
import { assColorHex, CAPTION_TEXT_COLOR_NAMES, colorLuminance, getAssColor } from '#ass/ass-colour.ts';
import { HIGHLIGHT_ANIMATIONS, normalizeCaptionAnimation } from '#shared/project/caption-animations.ts';
import type { EmphasisKeyword, EmphasisTarget } from '#shared/render/caption-types.ts';
import { emphasisRanges, overlaps } from './caption-karaoke/cue-text.ts';
import type { BoxRect } from './caption-karaoke/word-layout.ts';
import { tokenizeCueWords } from './caption-karaoke/word-timings.ts';

type Keywords = readonly EmphasisKeyword[];

const isOnKeyword = (keyword: Partial<EmphasisKeyword> | null | undefined) =>
  typeof keyword?.text === 'string' && keyword.text.trim() !== '' && keyword.enabled !== false;

/** Whether there is any box to prepare for. */
export function hasHighlight(keywords: Keywords | null | undefined): boolean {
  return (keywords ?? []).some((keyword) => isOnKeyword(keyword) && keyword.style === 'highlight');
}

/** Boxes stay where they are drawn, so the words have to as well; a boxed caption would bury them. */
export function canHighlight({
  animation,
  borderStyle = 1,
  hasMetrics = false,
}: {
  animation?: unknown;
  borderStyle?: number;
  hasMetrics?: boolean;
}): boolean {
  return hasMetrics && borderStyle !== 3 && HIGHLIGHT_ANIMATIONS.has(normalizeCaptionAnimation(animation));
}

const luminanceOf = (assColor: string) => colorLuminance(assColorHex(assColor) ?? '#FFFFFF');

/** The palette's name for the text colour that stands out most from a box. */
export function contrastTextColor(assColor: string): 'ink' | 'white' {
  const box = luminanceOf(assColor) + 0.05;
  const ink = luminanceOf(CAPTION_TEXT_COLOR_NAMES.ink) + 0.05;
  return box / ink >= 1.05 / box ? 'ink' : 'white';
}

/** The keywords as the text is coloured with them while their boxes are drawn. */
export function textKeywordsFor(keywords: Keywords): Keywords {
  return keywords.map((keyword) =>
    keyword?.style === 'highlight'
      ? { ...keyword, color: contrastTextColor(getAssColor(keyword.color)) }
      : keyword,
  );
}

interface HighlightBox extends BoxRect {
  /** The keyword's own colour. */
  color: string;
}

/**
 * One box for the emphasised words that stand together on a line, the space between them included. `boxes` are
 * those of all the text's words, `grow` widens them so that the letters' outline doesn't eat their edge.
 */
export function highlightBoxes(
  text: string,
  keywords: Keywords,
  boxes: readonly BoxRect[],
  { target = 'caption', grow = 0 }: { target?: EmphasisTarget; grow?: number } = {},
): HighlightBox[] {
  if (!hasHighlight(keywords)) return [];
  // The cut doesn't depend on the colours, so each keyword can carry its number in place of its own.
  const numbered = keywords.map((keyword, at) => keyword && { ...keyword, color: String(at) });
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
