// Rates lines by how well they hold a viewer: lines that repeat the clip's promise, ask, count, exclaim or use strong
// words.
import { lettersOf } from '#shared/letters.ts';
import { STRONG_WORDS } from '../script/speech-words.ts';
import { arises } from './sentence-roles.ts';

/** The reason with the highest weight labels the line. Between equal weights the earlier reason wins. */
const WEIGHTS = { hook: 6, title: 5, question: 4, number: 3, exclaim: 2, strong: 3 } as const;
export type HookWhy = keyof typeof WEIGHTS;

const QUESTION =
  /[?？]["'”’)]*$|(?:까요|나요|[인은한된던건운른간]가요|어요\?|[을할될볼갈]까|습니까|입니까|[인은]가|느냐|는지 아세요)["'”’)]*$/;
const DIGITS = /\d/;
const COUNTED =
  /(?:^|\s)(?:한|두|세|네|다섯|여섯|일곱|여덟|아홉|열|첫|몇|백|천|만)\s?(?:번째|가지|명|개|배|시간|달|년|살|번|통|줄|마디)/;
const MARKED = /[!！]["'”’)]*$/;
const INTERJECTION = /^(?:우?와|헐|대박|세상에|맙소사|wow|oh)(?=[\s,!]|$)/i;

const SHORTEST_ALIKE = 4;
const ALIKE_SHARE = 0.6;

function pairsOf(letters: string): Set<string> {
  return new Set(Array.from({ length: letters.length - 1 }, (_, at) => letters.slice(at, at + 2)));
}

/** Whether two lines say the same, apart from small differences in wording. */
export function isAlike(one: string, other: string): boolean {
  const [shorter = '', longer = ''] = [lettersOf(one), lettersOf(other)].sort((a, b) => a.length - b.length);
  if (shorter.length < SHORTEST_ALIKE) return shorter !== '' && shorter === longer;
  if (longer.includes(shorter)) return true;
  const [few, many] = [pairsOf(shorter), pairsOf(longer)];
  return [...few].filter((pair) => many.has(pair)).length >= many.size * ALIKE_SHARE;
}

/** Returns how strongly a line holds a viewer and for which reason, or null when it has no reason. */
export function hookLineScore(
  text: string,
  hook = '',
  titles: readonly string[] = [],
): { score: number; why: HookWhy } | null {
  const line = text.trim();
  const echoesHook = isAlike(line, hook);
  const tags: [HookWhy, boolean][] = [
    ['hook', echoesHook],
    ['title', !echoesHook && titles.some((title) => isAlike(line, title))],
    ['question', QUESTION.test(line) && !arises(line)],
    ['number', DIGITS.test(line) || COUNTED.test(line)],
    ['exclaim', MARKED.test(line) || INTERJECTION.test(line)],
    ['strong', STRONG_WORDS.test(line)],
  ];
  const found = tags.filter(([, fits]) => fits).map(([why]) => why);
  if (found.length === 0) return null;
  return {
    score: found.reduce((sum, why) => sum + WEIGHTS[why], 0),
    why: found.reduce((best, why) => (WEIGHTS[why] > WEIGHTS[best] ? why : best)),
  };
}
