/**
 * A pause that is cut out of a sentence divides its caption. The words of a translation stand in another order, so they
 * can't be divided along with it. Each part keeps the whole translation, and the parts show it as one.
 */
import type { Caption } from '../project-types.ts';

const inOneRow = (text: string) => text.replace(/\s+/g, ' ').trim();
const textOf = (captions: readonly Caption[]) => inOneRow(captions.map(({ text }) => text).join(' '));

/** Whether a caption directly goes on with the sentence of these ones, and with its translation. */
function goesOn(parts: readonly Caption[], next: Caption): boolean {
  const [one, other] = [parts[0]?.translation, next.translation];
  return (
    one?.whole !== undefined &&
    one.whole === other?.whole &&
    one.text === other.text &&
    one.language === other.language &&
    inOneRow(one.whole).includes(textOf([...parts, next]))
  );
}

/** Groups captions in playing order. Those of one group show one translation. */
export function translatedTogether<Line extends Caption>(captions: readonly Line[]): Line[][] {
  const groups: Line[][] = [];
  for (const caption of captions) {
    const last = groups.at(-1);
    if (last && goesOn(last, caption)) last.push(caption);
    else groups.push([caption]);
  }
  return groups;
}

/** Whether these captions still say all that their translation says. */
export function isTranslationWhole(parts: readonly Caption[]): boolean {
  const whole = parts[0]?.translation?.whole;
  return whole === undefined || inOneRow(whole) === textOf(parts);
}
