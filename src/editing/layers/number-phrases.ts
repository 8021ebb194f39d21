// Amounts that are said in a clip, such as "3 만 원": what a text on the picture can repeat.
import type { TimedLine } from '../script/caption-lines.ts';
import { splitParticle } from '../script/particles.ts';

type NumberPhrase = Pick<TimedLine, 'text' | 'start' | 'end'>;

const NUMBER = /^([$€£₩]?)(\d[\d,.]*)(.*)$/;
const MAGNITUDE = /^(?:k|m|bn?|[십백천]?[만억조]|[백천])$/i;
const MAGNITUDE_WORD = /^(?:thousand|million|billion|trillion|[십백천]?[만억조]|[백천])$/i;
const MAX_PHRASE_CHARS = 20;

/** By the way they are said. */
const UNITS = new Map([
  ...(
    '% 원 달러 엔 유로 위안 개 명 번 배 가지 살 세 년 개월 달 주 일 시간 분 초 위 등 점 회 층 평 권 잔 마리 대 ' +
    'kg g km cm kcal ml 킬로 미터 리터 dollars euros people times years months weeks days hours minutes seconds'
  )
    .split(' ')
    .map((unit) => [unit, unit] as const),
  ...['퍼센트', '프로', 'percent'].map((said) => [said, '%'] as const),
]);

const cleaned = (text: string) => text.trim().replace(/^["'“‘([]+|["'”’)\].,!?…]+$/g, '');

/** Also with a particle behind it: 원을. */
const unitOf = (word: string) => UNITS.get(word.toLowerCase()) ?? UNITS.get(splitParticle(word).stem);

/** What stands behind the digits in their own word: a magnitude, a unit or both, as in 3만원. */
function readRest(rest: string): { magnitude: string; unit?: string } | null {
  if (rest === '' || MAGNITUDE.test(rest)) return { magnitude: rest };
  const magnitude = /^[십백천만억조]*/.exec(rest)![0];
  const unit = unitOf(rest.slice(magnitude.length));
  return unit ? { magnitude, unit } : null;
}

export function numberPhrases(given: readonly TimedLine[]): NumberPhrase[] {
  const words = given.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
  const phrases: NumberPhrase[] = [];
  for (let at = 0; at < words.length; at += 1) {
    const first = words[at]!;
    const [, currency, digits, rest] = NUMBER.exec(cleaned(first.text)) ?? [];
    const own = rest !== undefined && readRest(rest);
    if (!own) continue;
    const parts = [`${currency}${digits}${own.magnitude}${own.unit ?? ''}`];
    const next = () => cleaned(words[at + parts.length]?.text ?? '');
    if (!own.unit && MAGNITUDE_WORD.test(next())) parts.push(next());
    const unit = !own.unit && !currency && unitOf(next());
    if (unit) parts.push(unit);
    const text = parts.join(' ');
    if (text === digits || text.length > MAX_PHRASE_CHARS) continue;
    at += parts.length - 1;
    phrases.push({ text, start: first.start, end: words[at]!.end });
  }
  return phrases;
}
