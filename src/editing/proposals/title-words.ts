// Tells of whom or of what a short sentence speaks.
import { breakCosts, TORN } from '#captions/korean-breaks.ts';
import { roleOf, type WordRole } from '#captions/korean-words.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';
import { hasHangul } from './search/search-words.ts';
import { OWN_DEED } from './sentence-roles.ts';
import { namesThing } from './topic-words.ts';

/** What somebody does can be the subject, too: "남의 눈을 의식하고 사는 것은 …", "이치를 깨닫는게 …". */
export const DEED = /^(?:것은|것이|거는|건|게)$|[는은](?:것[은이]|거는|건|게)$/;
/** So many words tell enough without a noun: "망하는 걸 숨기는 거는 …". */
const DEED_WORDS = 3;
/** Before these verbs, a noun with 이 or 가 tells what somebody becomes or isn't: 부자가 되고 싶어요. */
export const COMPLETES = /^(?:되(?!게)|된(?!장)|돼(?!지)|[될됩됐]|아[니닌닙])/;
/** These say only that something is there or how it is, so that the sentence must also tell where or whose. */
const SAYS_LITTLE =
  /^(?:안 ?)?(?:있|없|많|적[어은습]|좋|나[쁘빠]|[크커]|작|필요|생[기겨긴깁]|따[르릅라]|나[요와]|납니다|다[르릅]|달[라랐]|쉽|어[렵려]|힘[들듭]|괜찮|심[하해]|강[하해]|않|아니|[들듭든듦])/;
export const CONDITION = /(?:[가-힣]면|려면|때[는에]?|때마다|수록)[,]?$/;
export const OBLIGES = /야 ?(?:[돼되됩하해]|[합한])\S*$/;
/** Somebody does it for others. Who? "펑크가 나면 안 받아 줘요" */
const GIVES = /[아어여해워려켜쳐져러] ?(?:줘요|줍니다|준대요|주더라고요)$/;
/** Happens to a thing. To which? "감동을 하면 바뀔 수 있습니다", "절을 하면 도움이 돼요" */
const HAPPENS =
  /^(?:안 ?)?(?:바[뀌뀐뀔뀝]|없어[지져진질집]|사라[지져진질집]|나타[나난날납]|[늘일]어[나난날납]|줄어[들드든듭]|떨어[지져진질집]|도움이$)/;
/** "어떤 습관도 바뀔 수가 있어요" names it, too. */
const isSubject = ({ text, role, isThing }: Word) =>
  (role === 'subject' && text !== '수가') || (isThing && /(?<![에서로])도$/.test(text));
/** Tells the viewer what to do. */
export const ADVISES = /(?:[가-힣](?<!계)세요|마라|[면서] ?안 ?(?:[돼되]요?|됩니다))$/;

export interface Word {
  text: string;
  role: WordRole;
  stem: string;
  isThing: boolean;
}
/** Verbs in the past have ㅆ before their last ending. 있 and 겠 do, too. */
export const isPast = (word: string) =>
  [...word].some((letter) => splitSyllable(letter)?.final === FINAL.ㅆ && !/[있겠]/.test(letter));
/** "결정을 하세요" is only "decide". */
const DOES = /^(?:안|못)?[하해했할합받](?!나)\S*$/;
/** Adverbs that end like a noun with its particle. */
const ADVERB_LIKE =
  /^(?:혹은|또는|저절로|억지로|통째로|의외로|주로|따로|바로|함부로|대체로|실제로|진짜로|정말로|때로|홀로|서로|절대로|참으로|스스로|새로|별로|제대로|마음대로|그대로|[대위통관의]해서?는?)$/;
/**
 * The last letters of verbs that describe a noun with 는: 나가는, 움직이는, 일어서는. Other words of two syllables and more are
 * nouns with their particle: 용서는, 월세는, 부부는.
 */
const OPEN_VERB =
  /^.$|[하되시가오보주지기리이치우키르나내대배메비피타차추꾸누뜨크쓰끄트드쉬뛰뀌끼미히루두무니다라자냐려고때]$|[나어앞맞아]서$/;
/** Before these, a word with 는 is hardly ever a verb: "강아지는 더 크게 짖어요". */
const ADVERB =
  /^(?:안|못|잘|더|덜|꼭|다|가장|제일|너무|매우|아주|훨씬|항상|늘|매일|절대|무조건|보통|대부분|거의|원래|아무리)$/;
/** "후대의 불교와는 다릅니다" leaves out what differs. */
const PLACED = /^(?:[와과]|하고|에서?|한테|에게|으?로)는$/;
const NOUN_ROLES: readonly WordRole[] = ['topic', 'subject', 'object', 'case', 'linked', 'bare'];

export function wordsOf(title: string, nouns: ReadonlySet<string>): Word[] {
  const texts = title.split(' ');
  return texts.map((text, at): Word => {
    const bare = bareWord(text);
    const { stem, particle } = splitParticle(bare);
    const isKnown = nouns.has(stem.toLowerCase());
    const next = texts[at + 1] ?? '';
    const found = roleOf(text, texts[at - 1]);
    // 나가는 could be a topic, but not before a noun.
    const describes =
      found === 'topic' &&
      /는$/.test(bare) &&
      !isKnown &&
      OPEN_VERB.test(stem) &&
      !ADVERB.test(next) &&
      (at === texts.length - 2 || NOUN_ROLES.includes(roleOf(next, text)));
    const role = ADVERB_LIKE.test(bare)
      ? 'adverb'
      : describes && !DEED.test(bare)
        ? 'modifier'
        : found === 'topic' && PLACED.test(particle)
          ? 'case'
          : found;
    // 미안해서라도 is a verb.
    const isNoun = particle !== '' && NOUN_ROLES.includes(role) && !isPast(stem) && !/[해아어]서$/.test(stem);
    const isDone = role === 'object' && at === texts.length - 2 && DOES.test(next);
    return {
      text,
      role,
      stem,
      isThing: (isKnown || isNoun) && role !== 'adverb' && !isDone && namesThing(stem),
    };
  });
}
export const thingsIn = (words: readonly Word[]) => [
  ...new Set(words.filter(({ isThing }) => isThing).map(({ stem }) => stem)),
];

/**
 * The beginnings of verbs that say nothing without what is done to: "통장으로 보내세요", "엄마가 끄면 울어요". Those that can
 * mean all food or all people, such as 먹다 and 만나다, aren't among them.
 */
const NEEDS_OBJECT = new RegExp(
  `^(?:안|못)?(?:${`넣 빼 뺍 보내 보냅 끄 꺼 끕 켜 켭 닫 누르 눌러 누릅 바꾸 바꿔 바꿉 바르 발라 버리 버려 버립 고르 골라
  고릅 만드 만들 만듭 놓 올리 올려 올립 닦 썰 볶 끓이 끓여 끓입 굽 구워 붓 부어 부으 섞 당기 당겨 당깁 줄이 줄여 줄입 늘리
  늘려 늘립 모으 모아 나누 나눠 붙이 붙여 붙입 떼 자르 잘라 벗 빌리 빌려 빌립 갚 지우 지워 숨기 숨겨 숨깁 정하 정해 정합
  넘기 넘겨 넘깁 담그 담가 꺼내 챙기 챙겨 챙깁 외우 외워 키우 키워 맡기 맡겨 돌리 돌려 돌립 세우 세워 시키 시켜 시킵 시킨
  덮 달라고 밀었 밀면 밀어 밀고 쓰세 쓰시 쓰면 쓰고 쓰지 쓰려 씁`
    .split(/\s+/)
    .join('|')})`,
);
/** Only these tell enough with a place: "응급실로 가세요". */
const MOVES = /(?:[가오와서타]|다니|앉[아으]|누[우워])(?: ?보)?(?:세요|셔야 \S+|지 마세요)$/;
/** A noun with one of these can be an object, too: "견적부터 뽑으세요". */
const MAYBE_OBJECT = /(?:부터|까지|[도만나])$/;
const PERSONS = /(?:분|님|사람|들)$/;
/** Whether a verb stands there whose object only those know who heard what was said before. */
export function lacksObject(words: readonly Word[]): boolean {
  const isObject = ({ text, role, stem }: Word) =>
    (role === 'object' && !isPast(stem)) ||
    DEED.test(text) ||
    /^[거걸]$/.test(text) ||
    (role === 'topic' && namesThing(stem) && !PERSONS.test(stem)) ||
    (role === 'case' && MAYBE_OBJECT.test(text) && namesThing(stem));
  const isVerb = ({ text, role }: Word, at: number) =>
    (role === 'clause' || role === 'adverb' || at === words.length - 1 || words[at + 1]!.text === '때') &&
    NEEDS_OBJECT.test(text);
  const hasOwn = (at: number) => {
    const before = words[at - 1];
    return before?.role === 'bare' && namesThing(before.stem) && !/로$/.test(before.text);
  };
  const verbs = words.flatMap((word, at) => (isVerb(word, at) ? [at] : []));
  const [first] = verbs;
  // "물건이 많으면 고르다가 나갑니다": chosen is what an earlier clause names.
  const end = words.slice(0, first).findLastIndex(({ role }) => role === 'clause');
  const isNamed = words.slice(0, Math.max(0, end)).some(({ role, isThing }) => role === 'subject' && isThing);
  return first !== undefined && !isNamed && !verbs.some(hasOwn) && !words.some(isObject);
}

/** Whether it says of whom or of what it speaks. */
export function tellsWho(title: string, words: readonly Word[]): boolean {
  // Other languages can't leave it out.
  if (!hasHangul(title)) return true;
  const named = words.map(({ text, role, stem, isThing }, at) => {
    const before = words.slice(0, at);
    const isTold = before.some((earlier) => earlier.isThing);
    if (DEED.test(text)) return isTold || at >= DEED_WORDS;
    // "사람은" alone says nothing, but "커피 때문에 망한 사람은" does.
    const isDescribed =
      before.at(-1)?.role === 'modifier' &&
      ((role === 'topic' && isTold) ||
        // "느린 사람이 빠른 사람을 이겨요" speaks of two kinds of people.
        (/^(?:사람|분)들?$/.test(stem) && (isTold || !SAYS_LITTLE.test(before.at(-1)!.text))));
    // "사람들은 남의 말을 안 들어요" speaks of everybody.
    const isAnybody =
      role === 'topic' &&
      /^사람들?$/.test(stem) &&
      words.slice(at).some((later) => later.isThing || CONDITION.test(later.text));
    return isDescribed || isAnybody || (isThing && !COMPLETES.test(words[at + 1]?.text ?? ''));
  });
  const has = (roles: readonly WordRole[], from = 0) =>
    words.some(({ role }, at) => at >= from && roles.includes(role) && named[at]);
  if (has(['topic']) || words.some(({ text }, at) => DEED.test(text) && named[at])) return true;
  if (ADVISES.test(title) || /셔야 ?[돼되됩합해]\S*$/.test(title)) {
    // "남편에게 기도를 하세요", "견적부터 뽑으세요".
    const hasDeed = words.some(
      ({ text, role, isThing }) =>
        role === 'object' || (role === 'case' && isThing && MAYBE_OBJECT.test(text)),
    );
    return has(['object', 'subject']) || (has(['case']) && (hasDeed || MOVES.test(title)));
  }
  // "제품을 만들기 전에 손님을 찾아야 돼요" advises everybody, too.
  const isDuty = OBLIGES.test(title) && !words.some(({ role }) => role === 'subject');
  if (isDuty && has(['object']) && thingsIn(words).length > 1) return true;
  let costs: readonly number[] | undefined;
  const isEnd = ({ text, role }: Word, at: number) => {
    if (role !== 'clause' && !CONDITION.test(text)) return false;
    // "잡아 줘요" and "줄여야 돼요" are one verb.
    costs ??= breakCosts(words.map((word) => word.text));
    return costs[at + 1]! < TORN;
  };
  const last = words.slice(0, -1).findLastIndex(isEnd) + 1;
  // What is true under a condition is true of everybody. Only a duty is somebody's: "어른이 결정하면 따라야 돼요".
  const isOwnDeed = words.slice(0, last).some(({ text }) => OWN_DEED.test(text));
  if (last > 0 && CONDITION.test(words[last - 1]!.text) && (isOwnDeed || named.slice(0, last).some(Boolean)))
    return (
      has(['subject', 'object'], last) ||
      !(
        (OBLIGES.test(title) && has(['subject'])) ||
        GIVES.test(title) ||
        (words.slice(last).some(({ text }) => HAPPENS.test(text)) && !words.slice(last).some(isSubject))
      )
    );
  const isPlaced = words.some(({ text, isThing }) => isThing && /에는?$/.test(text));
  return has(['subject'], last) && (isPlaced || !SAYS_LITTLE.test(words.at(-1)!.text));
}
