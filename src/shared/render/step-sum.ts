/**
 * Sums for ffmpeg whose terms take effect one after another. Its parser refuses a plain sum of a hundred terms, and it
 * works out every term for every frame. So a long sum is halved again and again, and only one half is worked out.
 */
import { decimalText, roundTo } from '../numbers.ts';

export interface StepTerm {
  /** Up to this value of the variable the term is 0. */
  from: number;
  text: string;
  /** What the term amounts to from the next one's start on; 0 when absent. */
  rest?: number;
}

const MOST_PLAIN_TERMS = 16;

const numberText = (value: number) => decimalText(roundTo(value, 6));

/** The terms must be in the order of their starts. */
export function stepSum(variable: 't' | 'N', terms: readonly StepTerm[]): string {
  if (terms.length <= MOST_PLAIN_TERMS) return terms.map(({ text }) => text).join('+');
  const middle = Math.ceil(terms.length / 2);
  const [before, after] = [terms.slice(0, middle), terms.slice(middle)];
  const rests = before.reduce((sum, { rest = 0 }) => sum + rest, 0);
  const start = numberText(after[0]!.from);
  return `if(lt(${variable},${start}),${stepSum(variable, before)},${numberText(rests)}+${stepSum(variable, after)})`;
}
