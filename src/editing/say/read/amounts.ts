// Normalises numbers that were typed as words: 「삼 초」 and "three seconds" become 3초, 「두 배」 and "twice" become 2배.
import { NATIVE_NUMERALS } from '#shared/amounts.ts';

const DIGITS = '영일이삼사오육칠팔구';
const ONES = [
  ...'zero one two three four five six seven eight nine ten eleven twelve thirteen'.split(' '),
  ...'fourteen fifteen sixteen seventeen eighteen nineteen'.split(' '),
];
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ');
const UNIT_SECONDS: Record<string, number> = { 시간: 3600, 분: 60, 초: 1 };

/** Converts Sino-Korean numerals: 백팔십 is 180, 일점이오 is 1.25. */
function sinoNumber(text: string): string {
  const [whole = '', fraction] = text.replace(/\s/g, '').split('점');
  let sum = 0;
  let digit = 0;
  for (const char of whole) {
    const unit = { 백: 100, 십: 10 }[char];
    if (unit) sum += (digit || 1) * unit;
    digit = unit ? 0 : DIGITS.indexOf(char);
  }
  return `${sum + digit}${fraction ? `.${[...fraction].map((char) => DIGITS.indexOf(char)).join('')}` : ''}`;
}

const DIGIT = '[일이삼사오육칠팔구]';
const SINO = String.raw`(?:영|(?=[일이삼사오육칠팔구십백])(?:${DIGIT}?백)?(?:${DIGIT}?십)?${DIGIT}?)(?:\s*점\s*${DIGIT}+)?`;
/** Matches a unit, but not the first syllable of 초반, 분위기 or 배경. */
const UNIT = String.raw`(?=\s*(?:초(?![반점록안기보])|분(?![위량명])|배(?![경치우])))`;
const NUMBER = String.raw`\d+(?:\.\d+)?`;

const FORMS: [RegExp, (...found: string[]) => string][] = [
  [
    new RegExp(
      `(?<![가-힣])(${Object.keys(NATIVE_NUMERALS).join('|')})(?:(?=\\s*시간)|${UNIT})|([두세네])(?=배)`,
      'g',
    ),
    (all) => `${NATIVE_NUMERALS[all]}`,
  ],
  [new RegExp(`(?:(?<![가-힣])|(?<=[앞뒤끝음막에서분도쪽]))${SINO}${UNIT}`, 'g'), sinoNumber],
  [/(?:구십|백팔십|이백칠십)(?=\s*도)/g, sinoNumber],
  [/반\s*바퀴/g, () => '180도'],
  [/\bhalf an? (second|minute)\b/g, (_, unit) => `0.5 ${unit}`],
  [/\b(?:an?|one) (second|minute) and a half\b/g, (_, unit) => `1.5 ${unit}`],
  [/\b(?:a|(?<=(?:first|last|final) ))\s*(second|minute)\b/g, (_, unit) => ` 1 ${unit}`],
  [
    new RegExp(
      String.raw`\b(?:(${TENS.join('|')})[ -]?)?(${ONES.join('|')})?(?<=[a-z])(?= ?(?:sec|min|times|degree))`,
      'g',
    ),
    (all, tens, ones) =>
      all ? `${(tens ? 20 + 10 * TENS.indexOf(tens) : 0) + (ones ? ONES.indexOf(ones) : 0)}` : '',
  ],
  [/(?<![\d.])\.(?=\d)/g, () => '0.'],
  [/(\d)\s*(?:seconds?|secs?|s)(?![a-z])/g, (_, digit) => `${digit}초`],
  [/(\d)\s*(?:minutes?|mins?)(?![a-z])(?: and(?= \d))?/g, (_, digit) => `${digit}분`],
  [/(\d)\s*(?:hours?|hrs?)(?![a-z])/g, (_, digit) => `${digit}시간`],
  [/(\d)\s*(?:degrees?|deg|°|º)/g, (_, digit) => `${digit}도`],
  [/(\d)\s*(?:퍼센트|프로|퍼|percent)/g, (_, digit) => `${digit}%`],
  [
    new RegExp(`(${NUMBER})\\s*[x×](?![a-z])|(?<![a-z])[x×]\\s*(${NUMBER})`, 'g'),
    (_, before, after) => `${before ?? after}배`,
  ],
  [/(\d)\s*times\b/g, (_, digit) => `${digit}배`],
  [/(\d)\s+(?=초|분|시간|배|도)/g, (_, digit) => digit],
  // 9:16 is skipped, because it is the shape of a short and no time.
  [
    /(?<!\d)(?!9:16(?!\d))(?:(\d+):)?(\d+):(\d\d)(?!\d)초?/g,
    (_, hours, minutes, seconds) => `${hours ? `${hours}시간 ` : ''}${minutes}분 ${seconds}초`,
  ],
  // In 「12~15초」 both numbers have the unit of the second.
  [
    new RegExp(`(${NUMBER})(?=(\\s*(?:부터|에서|[~-]|to|and)\\s*)${NUMBER}(초|분))`, 'g'),
    (_, from, __, unit) => `${from}${unit}`,
  ],
  [/(?<![가-힣\d])반\s*초/g, () => '0.5초'],
  [
    /(\d+)(초|분|배)\s*반(?![가-힣])|(\d+)(초|분|배)\s*반(?=만|으로|정도|씩)/g,
    (_, a, b, c, d) => `${a ?? c}.5${b ?? d}`,
  ],
  [
    /절반|반(?=으로)|(?<![가-힣])반(?=만|쯤|정도|만큼|배속|속도|\s|$)(?!\s*시계)|\bhalf\b|\bhalve\b/g,
    () => '0.5배',
  ],
  [/\b(?:double|twice)\b/g, () => '2배'],
  [
    new RegExp(String.raw`${NUMBER}(?:시간|분)(?:\s*${NUMBER}(?:분|초))*`, 'g'),
    (all) => {
      const parts = [...all.matchAll(/([\d.]+)(시간|분|초)/g)];
      return `${parts.reduce((sum, [, count, unit]) => sum + Number(count) * UNIT_SECONDS[unit!]!, 0)}초`;
    },
  ],
];

/** Expects lower-case text. Converts every time to seconds. */
export const withPlainAmounts = (text: string) =>
  FORMS.reduce((plain, [pattern, form]) => plain.replace(pattern, form), text);

export const SECONDS = new RegExp(`${NUMBER}초`, 'g');
export const TIMES = new RegExp(`${NUMBER}배`, 'g');
export const DEGREES = new RegExp(`${NUMBER}도`, 'g');

/**
 * Returns the amount with a given unit. Returns undefined when the text names none, and NaN when it names two different
 * ones.
 */
export function amountIn(text: string, kind: RegExp): number | undefined {
  const found = new Set(text.match(kind)?.map(Number.parseFloat));
  return found.size > 1 ? Number.NaN : [...found][0];
}
