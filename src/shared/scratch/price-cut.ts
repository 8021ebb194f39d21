/**
 * Finds price cuts in a text, such as 정가 39,000원인데 오늘만 19,900원. Two prices side by side aren't enough, since they may
 * belong to two things.
 */
import { roundTo } from '../numbers.ts';
import { type Amount, countBefore, hasRangeInCut, priceOf, pricesIn, withWon } from './prices.ts';

export interface PriceCut {
  old: Amount;
  sale: Amount;
}

const any = (words: string) => `(?:${words.split(' ').join('|')})`;
const PERCENT_OFF = `\\d+ ?(?:%|퍼센트)(?:나|를)?(?: ?(?:할인|세일)(?:해서|된|해)?| ?${any('내려서 내려 내린 깎아서 깎은')})?`;
const TODAY = `${any('지금 오늘')}(?: 바로| 하루)?(?: ${any('사면 사시면 주문하면 주문하시면 구매하면 구매하시면 등록하면 신청하면')})?`;
const SALE_NAME = `${any('할인 세일 특 행사 판매 이벤트 특별 공구 런칭 오픈 최저')}가`;
/**
 * Words that may stand between the old and the new price. They name no coupon, no other product and no other quantity.
 */
const NOW = `(?:(?:${TODAY}|${SALE_NAME}|이번 ?(?:주말?|달)|단 ?하루|하루(?=만)|할인 후|${any('현재 주말 단돈 단 딱 겨우 반값 할인해서 할인된 세일해서')}|${PERCENT_OFF})${any('은 는 만 엔 에는 로 까지')}?[ ,:]*)`;
const SAME_THING = ` ?(?:짜리|${any('상품 제품 세트 메뉴 코스')}(?=[을를이가]))[을를이가]?`;
const TIE = ` ?${any('→ ➔ ➜ ⇒ -> => >')}|에서|인데요?|이지만|이었는데|이던 ?(?:걸|게|것이)|하던 ?(?:걸|게|것을)|${SAME_THING}| 대신`;
const TIED = new RegExp(`^(?:${TIE})[ ,]*${NOW}*$`);
/** After a price that is called 정가 (list price), a new sentence may give the new price. */
const TOLD_APART = new RegExp(
  `^(?:을 ${NOW}*|${any('이에요 예요 입니다 이고 였어요 이었어요 이')}?[ ,.!:/|·…]*${NOW}+)$`,
);
/** 학원가 9,900원 names a street. */
const OLD_NAMES = '(?:정가|정상가|(?<![가-힣])원가|원래|기존|평소|출시가|소비자가|할인 전)';
const OLD_MARK = new RegExp(`${OLD_NAMES}[^,.!?\\d]*$`);

const SOLD = any('만나 드려 드립 팔 판매 데려 가져 사 살 구매 주문 모셔 모십 준비 누려 나왔 내놓');
/** Matches the words after a selling price. After a discount, a coupon or a fee other words follow, as in 5,000원 할인. */
const ASKED = new RegExp(
  `^(?:$|[.,!?…)]|에(?:$|[.,!?…]| ${SOLD})|으로(?!도)|이고|이에요|예요|입니다|이죠|이래|이네|이니|이랍|이거든|인데|이라(?!도)|이면 ${any('돼 됩 살 만나')}| ${any('특가 할인가 세일가 행사가')})`,
);
/** Whether the words before a price call it the old one: 정가 39,000원. */
const isCalledOld = (text: string, { start }: Amount) => OLD_MARK.test(text.slice(0, start));
/** With these words, a price is compared with that of others, or they don't have it: 다른 집 반값인 9,900원, 다른 데 없는 가격. */
const NOT_THEIRS = any('대비 절반 반값 없 못 말고 \\S*보다');
const WORD = `(?!${NOT_THEIRS})[^\\s,.!?\\d]+`;
const OTHERS = `(?:타사|타 ?브랜드|경쟁사|시중|다른 ?${any('곳 데 가게 매장 집 브랜드 회사 사이트')})`;
/**
 * Who else asks a price, with a word or two behind that: 타사 동급 제품은 29,900원. What stands right behind 다른 may be anything:
 * 다른 카페는 4,500원. With 도, it costs the same.
 */
const ELSEWHERE = `(?<![가-힣])(?:${OTHERS}(?:에?서는?|에?선|[은는이가도])?(?: ${WORD}){0,2}|다른 ${WORD}(?<!도)) ?`;
const ELSEWHERE_MARK = new RegExp(`${ELSEWHERE}$`);
const isElsewhere = (text: string, { start }: Amount) => ELSEWHERE_MARK.test(text.slice(0, start));

/** What the words before a price call it when it isn't the one that is asked here now. */
export function calledPrice(text: string, price: Amount): 'old' | 'elsewhere' | undefined {
  if (isElsewhere(text, price)) return 'elsewhere';
  return isCalledOld(text, price) ? 'old' : undefined;
}

const RANGE_BEFORE = /[~∼〜–-] ?$/;
const PERCENT = /(\d+) ?(?:%|퍼센트)/;
const PERCENT_TOLERANCE = 1.5;

export const isAsked = (text: string, { start, end }: Amount) =>
  ASKED.test(text.slice(end)) &&
  !RANGE_BEFORE.test(text.slice(0, start)) &&
  !ELSEWHERE_MARK.test(text.slice(0, start));

function isCut(text: string, old: Amount, sale: Amount): boolean {
  const between = text.slice(old.end, sale.start);
  const isTied = TIED.test(between) || (isCalledOld(text, old) && TOLD_APART.test(between));
  const percent = Number(PERCENT.exec(between)?.[1] ?? Number.NaN);
  const isOff = Math.abs(100 - percent - (100 * sale.value) / old.value) > PERCENT_TOLERANCE;
  return (
    isTied &&
    !isElsewhere(text, old) &&
    sale.value > 0 &&
    sale.value < old.value &&
    !isOff &&
    isAsked(text, sale)
  );
}

export function priceCutIn(text: string): PriceCut | null {
  const prices = pricesIn(text);
  const at = prices.findIndex((sale, index) => index > 0 && isCut(text, prices[index - 1]!, sale));
  const [old, sale, next] = [prices[at - 1], prices[at], prices[at + 1]];
  // The third price may be today's, as in 39,000원에서 29,000원, 오늘은 24,000원까지.
  const goesOn = sale && next && TOLD_APART.test(text.slice(sale.end, next.start));
  return at > 0 && !goesOn ? { old: old!, sale: sale! } : null;
}

/** A price card's label without what others ask: 19,900원 (타사 29,900원). */
export function withoutOthers(label: string): string {
  const text = withWon(label);
  const own = pricesIn(text).reduceRight((words, { start, end }) => {
    const mark = ELSEWHERE_MARK.exec(text.slice(0, start));
    return mark ? `${words.slice(0, mark.index)} ${words.slice(end).replace(/^\p{L}+/u, '')}` : words;
  }, text);
  return own === text ? label : own.replace(/\( *\)/g, '').replace(/^[^\p{L}\d]+|[^\p{L}\d)]+$/gu, '');
}

/** Amounts with such words behind them come off a price or belong to another quantity: 5,000원 쿠폰, 1,300원/일. */
const NO_PRICE =
  /^ ?(?:할인(?!가|된|한|해)|쿠폰|적립|즉시|페이백|캐시백|환급|절약|이득|차이|포인트|off|dc|↓|씩|\/ ?\p{L}(?!\p{L}))/iu;
const ARROW = /→|➔|➜|➡|⇒|▶|▷|►|->|=>|>/;
const RANGE_ONLY = /^ ?[~∼〜–-] ?$/;
const NOW_ONLY = new RegExp(`^ *(?:${NOW}|\\p{L}+가 )*$`, 'u');

/** Whether two prices on a label are for one thing: an arrow, signs or words such as 오늘만 and 공구가 stand between them. */
function isSameThing(label: string, old: Amount, sale: Amount): boolean {
  const between = label.slice(old.end, sale.start);
  const [one, other] = [countBefore(label.slice(0, old.start)), countBefore(between)];
  if (RANGE_ONLY.test(between) || (other && one !== other)) return false;
  return ARROW.test(between) || TIED.test(between) || NOW_ONLY.test(between.replace(/[^\p{L}\d%]+/gu, ' '));
}

/**
 * Finds the price cut on a card's label. A label is no sentence: two prices without another name between them are the old
 * and the new one, whatever follows: 39,000원 → 19,900원 (49%).
 */
export function labelCutIn(label: string): PriceCut | null {
  if (hasRangeInCut(label)) return null;
  const prices = pricesIn(label).filter(({ end }) => !NO_PRICE.test(label.slice(end)));
  const cuts = prices.slice(1).flatMap((price, index): PriceCut[] => {
    const before = prices[index]!;
    if (before.value > price.value && price.value > 0 && isSameThing(label, before, price))
      return [{ old: before, sale: price }];
    const isTurned = before.value < price.value && OLD_MARK.test(label.slice(before.end, price.start));
    return isTurned ? [{ old: price, sale: before }] : [];
  });
  if (!cuts[0]) return null;
  // Of several steps down, the first price is the old one and the last one the new one. Another thing's cut is no step.
  const sale = cuts.reduce((last, cut) => (cut.old === last ? cut.sale : last), cuts[0].sale);
  return { old: cuts[0].old, sale };
}

/** The price that a label asks for. Of a price cut, that is the new one. */
export const askedOn = (label: string): number | null =>
  labelCutIn(withWon(label))?.sale.value ?? priceOf(label);

/** What stands before an old price that is told last: 19,900원 (정가 39,000원). */
const OLD_BEHIND = new RegExp(`[^\\p{L}\\d]*${OLD_NAMES}[은는이가]? *$`, 'u');

/**
 * Divides a label such as 텀블러 39,000원 → 19,900원 (오늘만) into the old price and the new one with all other words. Null
 * when it names no price cut.
 */
export function cutParts(label: string): { old: string; now: string } | null {
  const { old, sale } = labelCutIn(label) ?? {};
  if (!old || !sale) return null;
  const price = label.slice(old.start, old.end);
  if (sale.start < old.start) {
    // Letters behind 원 are particles, and a bracket closes what began before the old price.
    const rest = label.slice(old.end).replace(/^\p{L}*[ )\]]*/u, ' ');
    return { old: price, now: `${label.slice(0, old.start).replace(OLD_BEHIND, '')}${rest}`.trim() };
  }
  const last = pricesIn(label).findLast(({ end }) => end <= sale.start)!;
  // Letters behind 원 are particles: 39,000원에서 19,900원.
  const between = label.slice(last.end, sale.start).replace(/^\p{L}+/u, '');
  const own = between.replace(/^[^\p{L}\d]+/u, '');
  const name = label.slice(0, old.start).replace(new RegExp(`${OLD_NAMES}[은는이가]? *`), '');
  return { old: price, now: `${own.startsWith(name) ? '' : name}${own}${label.slice(sale.start)}`.trim() };
}

/**
 * The seconds of the reel during which a line talks about the label's price, when the line also names prices of other
 * things. Null when it names no others, or when the other price is a price cut.
 */
export function priceSpanIn(
  line: string,
  label: string,
  { voiceAt, voiceSeconds }: { voiceAt: number; voiceSeconds: number },
): { from?: number; to?: number } | null {
  const prices = pricesIn(line);
  const cut = labelCutIn(withWon(label));
  // Both prices of a cut are the label's own, also where the line ties them in other words: 6,500원인데 첫 주에는 5,900원.
  const own = cut ? [cut.old.value, cut.sale.value] : [priceOf(label)];
  const isOwn = ({ value }: Amount) => own.includes(value);
  const first = prices.findIndex(isOwn);
  const last = cut ? prices.findLastIndex(isOwn) : first;
  if (first < 0 || prices.length < 2 || priceCutIn(line) || !(voiceSeconds > 0)) return null;
  const [before, after] = [prices[first - 1], prices[last + 1]];
  const secondOf = (place: number) => roundTo(voiceAt + (voiceSeconds * place) / line.length, 3);
  const clauseBehind = ({ end }: Amount, limit: number) => {
    const rest = /[,.!?] |\s/.exec(line.slice(end, limit));
    return rest ? end + rest.index + rest[0].length : limit;
  };
  return {
    from: before && secondOf(clauseBehind(before, prices[first]!.start)),
    to: after && secondOf(clauseBehind(prices[last]!, after.start)),
  };
}

/** The second of the reel at which a line moves on from the old price on the label to the sale price. */
export function priceTurnAt(
  line: string,
  label: string,
  { voiceAt, voiceSeconds }: { voiceAt: number; voiceSeconds: number },
): number | null {
  const cut = priceCutIn(line);
  if (!cut || cut.old.value !== priceOf(label) || !(voiceSeconds > 0)) return null;

  const before = line.slice(0, cut.sale.start);
  const wordStart = before.trimEnd().search(/\S*$/);
  const turn = Math.max(before.lastIndexOf(','), wordStart, Math.min(cut.old.end + 1, cut.sale.start));
  return roundTo(voiceAt + (voiceSeconds * turn) / line.length, 3);
}
