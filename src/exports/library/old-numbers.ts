/** Finds the numbers that a clip's films no longer say, such as a price before it was corrected. */
import { givenTitle } from '#editing/copy/given-title.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { numbersIn } from '#shared/scratch/prices.ts';

/** A price often stands only in the title, from which the post has its own. */
interface Film {
  title: string;
  text: string;
}

/** The numbers in the texts of films. A text takes a millisecond or more, and the posts are read again and again. */
const knownNumbers = new RecentMap<string, readonly string[]>(1000);

function numbersSaid({ title, text }: Film): readonly string[] {
  const shown = `${givenTitle(title)}\n${text}`;
  const numbers = knownNumbers.get(shown) ?? numbersIn(shown);
  knownNumbers.set(shown, numbers);
  return numbers;
}

export function oldNumbersOf(film: Film, earlier: readonly Film[]): string[] {
  const said = earlier.length > 0 ? numbersSaid(film) : [];
  return [...new Set(earlier.flatMap(numbersSaid))].filter((number) => !said.includes(number));
}

/** Whether a post's text names one of these numbers. Finding those in a text takes longer than all else that is shown. */
export const namesOldNumber = (
  { title, description }: { title: string; description: string },
  old: readonly string[],
) => old.length > 0 && numbersIn(`${title}\n${description}`).some((number) => old.includes(number));
