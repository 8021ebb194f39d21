// Finds amounts said in a clip, such as "3 만 원", that a text on the picture can repeat.

import { splitParticle } from '#shared/particles.ts';
import type { TimedLine } from '../script/caption-lines.ts';

type NumberPhrase = Pick<TimedLine, 'text' | 'start' | 'end'>;

const NUMBER = /^([$€£₩]?)(\d[\d,.]*)(.*)$/;
const MAGNITUDE = /^(?:k|m|bn?|[십백천]?[만억조]|[백천])$/i;
const MAGNITUDE_WORD = /^(?:thousand|million|billion|trillion|[십백천]?[만억조]|[백천])$/i;
const MAX_PHRASE_CHARS = 20;

/** Units of amounts, by the word that is said for them. */
const UNITS = new Map([
  ...(
    '% 원 원대 달러 엔 유로 위안 개 명 번 배 가지 살 세 년 개월 달 월 주 일 시간 시 분 초 위 등 점 회 층 평 권 잔 마리 대 ' +
    'kg g km cm kcal ml 킬로 미터 리터 dollars euros people times years months weeks days hours minutes seconds'
  )
    .split(' ')
    .map((unit) => [unit, unit] as const),
  ...['퍼센트', '프로', 'percent'].map((said) => [said, '%'] as const),
]);

const cleaned = (text: string) => text.trim().replace(/^["'“‘([]+|["'”’)\].,!?…]+$/g, '');

/** Also finds a unit that has a particle, as in 원을 or 원씩. */
const unitOf = (word: string) =>
  UNITS.get(word.toLowerCase()) ?? UNITS.get(splitParticle(word).stem.replace(/(?:씩|짜리)$/, ''));

/** Two words that belong to one amount, date or time: 3만 9천, 1시간 30분, 12월 25일. */
const GOES_ON = /(?:[만억조] \d[\d,]*(?:[백천만억].*|원)?|년 \d+개?월|월 \d+일|시간? \d+분|분 \d+초)$/;

/** Two words of which the second belongs to the first one's amount, but isn't read: 7시 반에, 2만 9,900원인데, 3월 7일까지입니다. */
const IS_TORN = /(?:시간?|년|월) 반|\d[백천만억]+ (?:\d[\d,백천만]|원)|월 \d+일|시간? \d+분|분 \d+초/;
/** Numerals before the digits: 만 7천, 이천 5백. */
const BEGINS_IN_WORDS = /^[일이삼사오육칠팔구십백천만억]*[십백천만억]$/;

/** Reads what follows the digits within one word: a magnitude, a unit or both, as in 3만원. */
function readRest(rest: string): { magnitude: string; unit?: string } | null {
  if (rest === '' || MAGNITUDE.test(rest)) return { magnitude: rest };
  const magnitude = /^(?:[십백천만억조]+\d*)*/.exec(rest)![0];
  const unit = unitOf(rest.slice(magnitude.length));
  return unit ? { magnitude, unit } : null;
}

function readNumber(word: string) {
  const [, currency, digits, rest] = NUMBER.exec(word) ?? [];
  const own = rest !== undefined && readRest(rest);
  return own
    ? { ...own, currency, digits, text: `${currency}${digits}${own.magnitude}${own.unit ?? ''}` }
    : null;
}

/** Recognises ratios: 3분의 1 is no time, and 3대 1 no number of cars. */
const isRatio = (word: string, next: string) =>
  /^\d+(?:분의|대)$/.test(word) && /^\d+(?:의|로|이|을|정도)?$/.test(next);

export function numberPhrases(given: readonly TimedLine[]): NumberPhrase[] {
  const words = given.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
  const phrases: NumberPhrase[] = [];
  for (let at = 0; at < words.length; at += 1) {
    const first = words[at]!;
    let last = readNumber(cleaned(first.text));
    if (!last || isRatio(cleaned(first.text), cleaned(words[at + 1]?.text ?? ''))) continue;
    const { digits } = last;
    const parts: string[] = [];
    const next = () => cleaned(words[at + parts.length]?.text ?? '');
    while (last) {
      parts.push(last.text);
      if (!last.unit && MAGNITUDE_WORD.test(next())) parts.push(next());
      const unit = !last.unit && !last.currency && unitOf(next());
      if (unit) parts.push(unit);
      const more = readNumber(next());
      last = more && GOES_ON.test(`${parts.at(-1)} ${more.text}`) ? more : null;
    }
    const text = parts.join(' ');
    const before = words[at - 1]?.text ?? '';
    const isWhole =
      ![`${before} ${first.text}`, `${parts.at(-1)} ${next()}`].some((both) => IS_TORN.test(both)) &&
      !BEGINS_IN_WORDS.test(before);
    if (!isWhole || text === digits || text.length > MAX_PHRASE_CHARS) continue;
    at += parts.length - 1;
    phrases.push({ text, start: first.start, end: words[at]!.end });
  }
  return phrases;
}
