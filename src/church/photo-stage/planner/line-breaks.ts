/**
 * Breaks lines where Korean reads well. The stage keeps these breaks. Without them it would only make lines equally
 * long.
 */
import { breakCosts } from '#captions/korean-breaks.ts';
import { paragraphsOf } from '../kit/split-text.ts';
import { textWidth, wrap } from '../kit/text-block.ts';

/** Endings of a clause in most verses. */
export const CLAUSE_END = /([.,;:!?…]|다|라|니|며|(?<!그리|말)고|요|까|소서)["'”’)]*$/;
/** Penalties for an additional line, and for the end of a clause inside a line. */
const [LINE_COST, PASSED_COST] = [0.05, 0.04];

export interface Column {
  width: number;
  size: number;
  tracking?: number;
}

interface Broken {
  text: string;
  /** 0 when all lines are equally long and each ends a clause. */
  cost: number;
}

export const widthOf = (text: string, { size, tracking }: Column) => textWidth(text, size, tracking);

export const linesOf = (text: string, { size, width, tracking }: Column) =>
  wrap(text, size, width, 'line', tracking).length;

/** The cost of a line that ends before each word. */
const costsOf = (words: readonly string[]) =>
  breakCosts(words).map((cost, at) =>
    at === 0 || CLAUSE_END.test(words[at - 1]!) ? 0 : 0.06 + 0.02 * Math.max(0, cost),
  );

function onLines(count: number, words: string[], column: Column): Broken {
  const even = widthOf(words.join(' '), column) / count;
  const costs = costsOf(words);
  /** The best division so far, by the number of words that it contains. */
  let ways: Broken[] = [{ text: '', cost: 0 }];
  for (let line = 0; line < count; line++) {
    const longer: Broken[] = [];
    ways.forEach((way, from) => {
      for (let to = from + 1; to <= words.length; to++) {
        const next = words.slice(from, to).join(' ');
        const width = widthOf(next, column);
        if (width > column.width && to > from + 1) break;
        const passed = words.slice(from, to - 1).filter((word) => CLAUSE_END.test(word)).length;
        const cost =
          way.cost + ((width - even) / column.width) ** 2 + (costs[to] ?? 0) + PASSED_COST * passed;
        if (cost < (longer[to]?.cost ?? Infinity))
          longer[to] = { text: line === 0 ? next : `${way.text}\n${next}`, cost };
      }
    });
    ways = longer;
  }
  return ways[words.length]!;
}

/**
 * Uses as few lines as possible, or up to `mostLines` where that reads better. No word may be wider than the column.
 * Line breaks in the text are kept, and none are added.
 */
export function brokenBySense(text: string, column: Column, mostLines = 0): Broken {
  const paragraphs = paragraphsOf(text);
  const broken = paragraphs.map((words) => {
    const fewest = linesOf(words.join(' '), column);
    let best = onLines(fewest, words, column);
    for (
      let count = fewest + 1;
      count <= Math.min(mostLines, words.length) && paragraphs.length === 1;
      count++
    ) {
      const way = onLines(count, words, column);
      const cost = way.cost + LINE_COST * (count - fewest);
      if (cost < best.cost) best = { ...way, cost };
    }
    return best;
  });
  return {
    text: broken.map((each) => each.text).join('\n'),
    cost: broken.reduce((sum, { cost }) => sum + cost, 0),
  };
}
