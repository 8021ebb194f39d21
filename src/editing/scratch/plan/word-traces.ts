// Finds what a line says of a word that its card has in another form: 구워 of 굽기, 여덟 쪽 of 8쪽, and 180도 of 180℃.
import { isAmount, type Word } from './line-words.ts';

/**
 * How the end of a verb's stem changes before other endings, in decomposed Hangul: 굽다 and 구워, 붓다 and 부어, 썰다 and
 * 썬, 자르다 and 잘라, then 데치다 and 데쳐, 헹구다 and 헹궈, 보다 and 봐, 끄다 and 꺼, 하다 and 해.
 */
const STEM_ENDS: readonly [end: string, forms: string][] = [
  ['\u11b8', '(?:\u11b8|\u110b[\u116e\u116f\u116a])'],
  ['\u11ba', '(?:\u11ba|\u110b[\u1161\u1165\u1173])'],
  ['\u11af', '[\u11af\u11ab\u11b8]'],
  ['\u1105\u1173', '(?:\u1105\u1173|\u11af\u1105)'],
  ['\u1175', '[\u1175\u1167]'],
  ['\u116e', '[\u116e\u116f]'],
  ['\u1169', '[\u1169\u116a]'],
  ['\u1173', '[\u1173\u1165\u1161]'],
  ['\u1161', '[\u1161\u1162]'],
];

/** Matches decomposed words that begin with this one, as 백업해요 with 백업. Of a verb such as 굽기 all forms match. */
function formsOf(word: string): RegExp {
  const verb = /^([가-힣]+)기$/.exec(word)?.[1]?.normalize('NFD');
  const [end, forms] = STEM_ENDS.find(([each]) => verb?.endsWith(each)) ?? ['', ''];
  const stem = verb ?? word.normalize('NFD');
  return new RegExp(`^${stem.slice(0, stem.length - end.length)}${forms}`);
}

/** The words of a line that have the amount's unit or its number. */
function amountsLike(amount: string, line: readonly Word[]): string[] {
  const [, number = '', unit = ''] = /^(.*\d)(\D*)$/.exec(amount) ?? [];
  return line.flatMap(({ stem }, at) => {
    if (stem === unit) return [line[at - 1]?.stem ?? '', unit];
    const isLike = (unit && stem.includes(unit)) || stem.split(/[^\d.,/~:]/).includes(number);
    return isLike ? stem : [];
  });
}

/** Equal traces in two lines mean that both say the same of the word. The trace is empty when a line doesn't show it. */
export function traceOf(word: string, line: readonly Word[]): string {
  if (isAmount(word)) return amountsLike(word, line).join(' ');
  const forms = formsOf(word);
  return line.flatMap(({ text }) => (forms.test(text.normalize('NFD')) ? word : [])).join(' ');
}
