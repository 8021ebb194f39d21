/** Finds motions by a typed or spoken word. */

import { searchKey } from '#shared/letters.ts';
import type { MotionRow } from './row.ts';

type Searched = Pick<MotionRow, 'name' | 'keywords'> & Partial<Pick<MotionRow, 'id'>>;

/** Returns the best matches first. Equal matches keep their order. */
export function searchMotionRows<Row extends Searched>(
  rows: readonly Row[],
  query: string,
  limit = 120,
): Row[] {
  const wanted = searchKey(query);
  if (!wanted) return [];
  // The ids are plain English words, so they are searched too.
  const rankOf = ({ name, keywords, id = '' }: Searched) =>
    [
      searchKey(name) === wanted,
      searchKey(name).startsWith(wanted),
      [...keywords.toLowerCase().split(' '), ...id.split('-')].includes(wanted),
      searchKey(name).includes(wanted),
      searchKey(keywords).includes(wanted),
    ].indexOf(true);
  return rows
    .map((row) => ({ row, rank: rankOf(row) }))
    .filter(({ rank }) => rank >= 0)
    .sort((one, other) => one.rank - other.rank)
    .slice(0, limit)
    .map(({ row }) => row);
}

/** Korean particles and endings are rarely longer than this. */
const LONGEST_ENDING = 3;

/** Returns the first search word in a sentence, without its ending, or an empty string when there is none. */
export function spokenQuery(rows: readonly Searched[], sentence: string): string {
  const known = new Set(rows.flatMap(({ keywords }) => keywords.toLowerCase().split(' ')));
  for (const word of sentence.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []) {
    for (let end = word.length; end >= Math.max(2, word.length - LONGEST_ENDING); end -= 1) {
      if (known.has(word.slice(0, end))) return word.slice(0, end);
    }
  }
  return '';
}
