/** Chooses the words for a scene without a picture: the thing or the fact that its line is about. */
import { isAttributive, isTitled } from '#captions/korean-breaks.ts';
import { CONVERB, roleOf } from '#captions/korean-words.ts';
import { isWeakWord } from '#editing/proposals/search/search-words.ts';
import { PICTURE_WORDS } from '#editing/script/picture-words.ts';
import { DENIED, VAGUE_NOUNS } from '#editing/script/speech-words.ts';
import { bareWord, canFollow, splitParticle } from '#shared/particles.ts';
import { cardColorOf, type TextCard } from '#shared/scratch/cards.ts';
import type { PlanScene } from '#shared/scratch/plan.ts';

/** Letters that two rows can hold. */
const CARD_WORDS_MAX = 20;
const words = (list: string) => list.split(/\s+/);

/** Words that only point, stress or connect. */
const SKIP_WORDS =
  words(`이 그 저 이거 그거 저거 이것 그것 저것 여기 거기 저기 이번 정말 진짜 너무 아주 매우 완전 오늘 지금
  바로 그냥 다시 먼저 이제 저희 나 너 제 내 또 더 꼭 모두 다 첫 그리고 하지만 그래서 근데 혹시 왜 어떻게
  무엇 뭐 누가 언제 어디 이렇게 그렇게 같이 함께 좀 많이 조금 제일 가장 여러분
  게 거 것 수 줄 데 녘 채 뿐 하나 안 못 잘 덜 분들 이들 딱 혼자 직접 역시 겨우 무려 금방 아직 벌써 이미 늘 미리 전액 번째 때 일`);
/** Words that need the noun behind them, and times of the day that name no subject. */
const NOT_ALONE = words(
  '우리 새 온 하루 한 번 두 세 네 아침 점심 저녁 밤 새벽 오전 오후 낮 주말 그날 첫날 첫째 둘째 셋째 넷째',
);
const PREDICATE_END =
  /([니았었했겠있없한는린]다|요|죠|시오|니까|는데|지만|려고|어서|아서|해서|하고|하면|으면|었어|았어|겠어)$/;
/** Words such as 시원한, 가벼운 and 마시던, which only describe the following noun. */
const MODIFIER = /^..+(?:한|할|운|된|될|던|하는|되는|있는|없는)$/;
/** Stems that end in these consonants are verbs and adjectives: 얇고, 좋다, 가볍고. */
const STEM_FINALS = [6, 11, 15, 17, 18, 20, 27];
const finalOf = (syllable: string) => (syllable.charCodeAt(0) - 0xac00) % 28;
const isPlainVerb = (word: string) =>
  /[고다]$/.test(word) && STEM_FINALS.includes(finalOf(word.slice(-2, -1)));
const COPULA = /^(.+?)(?:부터|까지)?(?:이에요|예요|입니다|이었어요|였어요|이래요|래요|이죠)$/;
const EN_STOP =
  words(`the a an this that these those is are was were be you your i we our my it its to of and or in on
  at for with how what why just so very really here now today then all one can will`);
const CLOSED = /[,.!?…:;"'”’)]$/;
const NUMERAL = /^(?:한|두|세|네|반|다섯|여섯|일곱|여덟|아홉|열|몇)$/;
/** The first part of an amount, whose end looks like a particle: 25만 원, 만 원. */
const isAmountPart = (word: string, after: string) =>
  /^\d*[십백천만억]+$/.test(word) && /^[\d원]/.test(after);
/** These particles join a noun to the next one. */
const JOINING = /^(?:와|과|랑|이랑|하고|의)$/;
/** One syllable that ends in ㄴ or ㄹ is mostly a verb: 갈 때, 딴 귤. */
const SHORT_MODIFIER = /^[^물술꿀쌀손산문돈발달별길글딸일말칼풀눈면온쪽월연원]$/;

interface Noun {
  /** The noun without its particle. */
  text: string;
  particle: string;
  /** The noun is what something is said to be: 하늘공원입니다. */
  isTold?: boolean;
  /** A mark follows the noun. */
  isLast?: boolean;
}

/** Whether a word is a verb or describes a noun, as its ending and its neighbours show: 맛있는, 시작해 볼까요. */
function isVerbal(word: string, before: string, after: string): boolean {
  const role = roleOf(word, before);
  return (
    ['clause', 'adverb'].includes(role) ||
    (role === 'modifier' && !word.endsWith('의')) ||
    // 옷 고르는 데, 예수님께 드리는 찬양
    (word.endsWith('는') && (isAttributive(word) || /^(?:데|때|날|것|거|게|건|법|중|길|곳)/.test(after))) ||
    ([4, 8].includes(finalOf(word)) && SHORT_MODIFIER.test(word) && !NUMERAL.test(before)) ||
    // 어디부터 갈지
    (word.endsWith('지') && finalOf(word.slice(-2, -1)) === 8) ||
    // 벽지 바르는 값
    /[르으쓰끄뜨]는$/.test(word) ||
    // 사지 마세요, 자르지 않아요
    (word.endsWith('지') && /^[마말않못]/.test(after)) ||
    // 다니기 시작해요, 고르기 쉬워요
    (word.endsWith('기') && /^(?:시작|힘들|쉽|쉬|어렵|어려|위해)/.test(after)) ||
    (CONVERB.test(word) && roleOf(after, word) === 'clause')
  );
}

const isListed = (noun: string) => PICTURE_WORDS.has(noun);

/** Endings of a noun that the table of particles lacks: 30분이면, 강의라 (since it is a lecture). */
const NOUN_CLAUSE = /^(\d.*?)(이면|인데|이지만)$|^(..+)(라)$/;

function withParticle(word: string, before: string): { stem: string; particle: string } {
  const whole = { stem: word, particle: '' };
  if (isListed(word)) return whole;
  const clause = NOUN_CLAUSE.exec(word)?.filter(Boolean);
  if (clause) return { stem: clause[1]!, particle: clause[2]! };
  const split = splitParticle(word);
  // 성도 and 효과 are nouns, 물도 has a particle.
  const isWhole =
    split.stem.length === 1 &&
    split.stem !== '원' &&
    roleOf(word, before) === 'bare' &&
    !isListed(split.stem);
  return isWhole || !canFollow(split.stem, split.particle) ? whole : split;
}

function nounOf(word: string, before = '', after = ''): Noun | null {
  if (isAmountPart(word, after) || isTitled(word, after)) return { text: word, particle: '' };
  const named = COPULA.exec(word)?.[1];
  if (named)
    return SKIP_WORDS.includes(named) ? null : { text: named, particle: '', isTold: true, isLast: true };
  const { stem, particle } = withParticle(word, before);
  if (/^[\da-z]/i.test(word)) {
    const isSaid = /\d/.test(stem) || (stem.length > 2 && !EN_STOP.includes(stem.toLowerCase()));
    return isSaid ? { text: stem, particle } : null;
  }
  if (NUMERAL.test(word))
    return /고$/.test(before) || !nounOf(after, word) ? null : { text: word, particle: '' };
  if (!/^[가-힣·]+$/.test(word) || SKIP_WORDS.includes(word) || SKIP_WORDS.includes(stem)) return null;
  if (PREDICATE_END.test(word) || MODIFIER.test(word) || isPlainVerb(word)) return null;
  return isVerbal(word, before, after) ? null : { text: stem, particle };
}

/** Nouns that are said in one breath, such as 폐기능 검사, 3월 4일 새벽 and 영수증과 진료비 내역서. */
function phrasesIn(line: string): Noun[][] {
  const tokens = line.split(/\s+/).filter(Boolean);
  const phrases: Noun[][] = [[]];
  for (const [at, token] of tokens.entries()) {
    const [word, before, after] = [token, tokens[at - 1], tokens[at + 1]].map((each = '') => bareWord(each));
    const isAsked = /[지나까래니냐]\?/.test(token);
    const noun = isAsked ? null : nounOf(word!, before, after);
    const phrase = phrases.at(-1)!;
    // A single syllable before a particle is often half a word: 휴가, 얇은.
    const isHalf = noun?.text.length === 1 && noun.particle && phrase.length === 0 && !isListed(noun.text);
    if (noun && !isHalf) phrase.push({ ...noun, isLast: noun.isLast || CLOSED.test(token) || !after });
    if (!noun || isHalf || phrase.at(-1)!.isLast || (noun.particle && !JOINING.test(noun.particle)))
      phrases.push([]);
  }
  return phrases.filter(({ length }) => length > 0);
}

const WORTH: Readonly<Record<string, number>> = { 을: 2, 를: 2, 이: 1.5, 가: 1.5, 께서: 3, 은: 1, 는: 1 };
const saysNothing = (noun: string) =>
  VAGUE_NOUNS.has(noun) || isWeakWord(noun) || NOT_ALONE.includes(noun) || SKIP_WORDS.includes(noun);

/** How well a phrase tells alone what its line is about. Negative when it would only puzzle. */
function worthOf(phrase: readonly Noun[], text: string): number {
  const { particle, isTold, isLast, text: last } = phrase.at(-1)!;
  const isNumber = /\d/.test(text);
  const isKnown = isListed(last) || /^[a-z]/i.test(last);
  // Only a particle or a mark shows that a word is a noun.
  const isSure = particle || isLast || isNumber || (phrase.length === 1 && isKnown);
  if (!isSure || text.length < 2 || phrase.every((noun) => saysNothing(noun.text))) return -1;
  const things = phrase.filter(
    ({ text: noun }, at) => !NUMERAL.test(noun) && !NUMERAL.test(phrase[at - 1]?.text ?? ''),
  );
  return (
    (isTold ? 1.5 : (WORTH[particle] ?? (isLast ? 0.5 : 0))) +
    (isNumber ? 1.5 : 0) +
    Math.min(Math.max(things.length - 1, 0), 2) * 2 +
    (isKnown ? 1 : 0)
  );
}

function phraseOf(line: string): string | undefined {
  // Of 화환은 사양합니다 or 동의는 필요 없어요, the noun alone would say the opposite.
  if (DENIED.test(line)) return undefined;
  const found = phrasesIn(line).flatMap((phrase) => {
    const textFrom = (from: number) =>
      phrase
        .slice(from)
        .map(({ text, particle }, at, all) => (at < all.length - 1 ? text + particle : text))
        .join(' ');
    const from = phrase.findIndex((_, at) => textFrom(at).length <= CARD_WORDS_MAX);
    const worth = from < 0 ? -1 : worthOf(phrase.slice(from), textFrom(from));
    return worth < 0 ? [] : { text: textFrom(from), worth };
  });
  return found.toSorted((one, other) => other.worth - one.worth)[0]?.text;
}

const wholeOf = (text = '') => (text.trim().length <= CARD_WORDS_MAX && text.trim()) || undefined;

/** What the scene's own card names is its subject: the line may begin with something else. */
export const cardFor = (
  { text, card }: Pick<PlanScene, 'text' | 'card'>,
  template?: { id: string; label: string },
  title?: string,
): TextCard => ({
  color: cardColorOf(template?.id ?? ''),
  word: wholeOf(card?.label) ?? phraseOf(text) ?? wholeOf(title) ?? wholeOf(template?.label) ?? '',
});
