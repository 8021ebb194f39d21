/**
 * Keeps a figure apart from the syllable after it. In some fonts that syllable begins like a digit, so that 30이에요
 * reads as 300 and 1박 as 11.
 */

interface FigureGap {
  /** Matches figures before a syllable that begins like a digit. */
  pairs: RegExp;
  /** The added width, as a share of the font size. */
  width: number;
}

/** For fonts in which the ring of 이 is as tall as a 0. */
const TALL_RING: FigureGap = { pairs: /\d[아야어여이애얘에예]/g, width: 0.1 };

const GAPS: Readonly<Record<string, FigureGap>> = {
  'Do Hyeon': TALL_RING,
  'Black Han Sans': TALL_RING,
  Jua: TALL_RING,
  'Nanum Pen': { pairs: /1[바-빟]/g, width: 0.1 },
};

/** Returns the width that these gaps add to a text, as a share of the font size. */
export function figureGapsIn(text: string, family: string): number {
  const gap = GAPS[family];
  return gap ? gap.width * (text.match(gap.pairs)?.length ?? 0) : 0;
}
