/**
 * Sums for ffmpeg in which one term after another takes effect. ffmpeg refuses a plain sum of a hundred terms, and
 * computes every term for every frame. So a long sum is halved repeatedly, and only one half is computed.
 */
import { decimalText, roundTo } from '../numbers.ts';

export interface StepTerm {
  /** Up to this value of the variable the term is 0. */
  from: number;
  text: string;
  /** The term's constant value once the next term has started; 0 when absent. */
  rest?: number;
}

const MOST_PLAIN_TERMS = 16;

const numberText = (value: number) => decimalText(roundTo(value, 6));

/** The terms must be sorted by `from`. */
export function stepSum(variable: 't' | 'N', terms: readonly StepTerm[]): string {
  if (terms.length <= MOST_PLAIN_TERMS) return terms.map(({ text }) => text).join('+');
  const middle = Math.ceil(terms.length / 2);
  const [before, after] = [terms.slice(0, middle), terms.slice(middle)];
  const rests = before.reduce((sum, { rest = 0 }) => sum + rest, 0);
  const start = numberText(after[0]!.from);
  return `if(lt(${variable},${start}),${stepSum(variable, before)},${numberText(rests)}+${stepSum(variable, after)})`;
}
