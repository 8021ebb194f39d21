/** Chooses the word for a scene without a picture: the thing that its line names. */
import { FULL_NAME } from '#captions/korean-breaks.ts';
import { CONVERB, roleOf } from '#captions/korean-words.ts';
import { isWeakWord } from '#editing/proposals/search/search-words.ts';
import { termsOf } from '#editing/script/search-terms.ts';
import { VAGUE_NOUNS } from '#editing/script/speech-words.ts';
import { cardColorOf, type TextCard } from '#shared/scratch/cards.ts';
import type { PlanScene } from '#shared/scratch/plan.ts';

const CARD_WORD_MAX = 8;
const words = (list: string) => list.split(/\s+/);

/** Particles of several syllables, in the order in which they are tried. */
const JOSA_LONG = words(
  '에서부터 으로부터 께서는 께서도 께서 에게서 한테서 이라고 에서는 에서도 에선 에겐 에는 에도 까지 부터 에서 에게 한테 으로 처럼 보다 이랑 마다 조차 라도 이나 엔',
);
const JOSA_AFTER_FINAL = '은이을과';
const JOSA_AFTER_OPEN = '는가를와';
const JOSA_ANY = '에의도만랑';
const NOUNS_ENDING_I = words(
  '고양이 아이 어린이 오이 종이 놀이 나이 길이 높이 넓이 원숭이 목걸이 귀걸이 구이 떡볶이',
);
/** Words that only point, stress or connect. */
const SKIP_WORDS =
  words(`이 그 저 이거 그거 저거 이것 그것 저것 여기 거기 저기 이번 정말 진짜 너무 아주 매우 완전 오늘 지금
  바로 그냥 다시 먼저 이제 우리 저희 나 너 제 내 또 더 꼭 모두 다 한 두 세 네 첫 그리고 하지만 그래서 근데 혹시 왜 어떻게
  무엇 뭐 누가 언제 어디 이렇게 그렇게 같이 함께 좀 많이 조금 제일 가장 여러분
  게 거 것 수 줄 데 녘 채 뿐 하나 하루 안 못 잘 덜 분들 이들`);
const PREDICATE_END = /(다|요|죠|니까|는데|지만|려고|어서|아서|해서|하고|하면|으면|었어|았어|겠어)$/;
/** Words such as 시원한, 가벼운 and 마시던, which only describe the following noun. */
const MODIFIER = /^..+(?:한|할|운|된|될|던|하는|되는|있는|없는)$/;
/** Stems that end in these consonants are verbs and adjectives: 얇고, 좋고, 가볍고. */
const STEM_FINALS = [6, 11, 15, 17, 18, 20, 27];
const isStemWithGo = (word: string) =>
  word.endsWith('고') && STEM_FINALS.includes(finalOf(word.slice(-2, -1)));
const COPULA = /^(.+?)(?:이에요|예요|입니다)$/;
const EN_STOP =
  words(`the a an this that these those is are was were be you your i we our my it its to of and or in on
  at for with how what why just so very really here now today then all one can will`);
const SEPARATORS = /[\s,.!?…·"'“”‘’()[\]{}:;~/|]+/;

const FINAL = { none: 0, rieul: 8 };
const finalOf = (syllable: string) => (syllable.charCodeAt(0) - 0xac00) % 28;

/** A particle of one syllable is only removed where it fits the sound before it, so 사과 keeps its 과. */
function stripJosa(word: string): string {
  const long = JOSA_LONG.find((josa) => word.length > josa.length && word.endsWith(josa));
  if (long) return word.slice(0, -long.length);
  if (word.length < 2 || NOUNS_ENDING_I.includes(word)) return word;
  const [stem, last] = [word.slice(0, -1), word.slice(-1)];
  const final = finalOf(stem.slice(-1));
  const isJosa =
    last === '로'
      ? final === FINAL.none || final === FINAL.rieul
      : (JOSA_ANY + (final === FINAL.none ? JOSA_AFTER_OPEN : JOSA_AFTER_FINAL)).includes(last);
  return isJosa ? stem : word;
}

function nounOf(token: string): string {
  if (/^[A-Za-z][A-Za-z-]{2,}$/.test(token)) return EN_STOP.includes(token.toLowerCase()) ? '' : token;
  if (!/^[가-힣]+$/.test(token) || SKIP_WORDS.includes(token)) return '';
  const named = COPULA.exec(token)?.[1];
  if (named) return named.length > 1 ? named : '';
  if (PREDICATE_END.test(token) || MODIFIER.test(token) || isStemWithGo(token)) return '';
  const noun = stripJosa(token);
  // A single syllable before a particle is often half an adjective, as in 얇은, so it isn't used.
  const saysNothing = SKIP_WORDS.includes(noun) || VAGUE_NOUNS.has(noun) || isWeakWord(noun);
  return saysNothing || (noun.length === 1 && noun !== token) ? '' : noun;
}

/** Whether a word is a verb or describes a noun, as its ending and its neighbours show: 맛있는, 시작해 볼까요. */
function isVerbal(token: string, before = '', after = ''): boolean {
  if (COPULA.test(token)) return false;
  const role = roleOf(token, before);
  return (
    ['clause', 'modifier', 'adverb'].includes(role) ||
    // 사지 마세요, 자르지 않아요
    (token.endsWith('지') && /^[마말않못]/.test(after)) ||
    // 다니기 시작해요, 고르기 쉬워요
    (token.endsWith('기') && /^(?:시작|힘들|쉽|쉬|어렵|어려|위해)/.test(after)) ||
    (CONVERB.test(token) && roleOf(after, token) === 'clause')
  );
}

/** Returns a word that can surely be pictured. */
const picturedIn = (line: string) =>
  termsOf(line).find(({ label, query }) => label !== query && label.length <= CARD_WORD_MAX)?.label;

function wordOf(line: string): string | undefined {
  const tokens = line.split(SEPARATORS).filter(Boolean);
  const nouns = tokens.flatMap((token, at) => {
    const [noun, next = ''] = [nounOf(token), tokens[at + 1]];
    const fits = noun && noun.length <= CARD_WORD_MAX && !isVerbal(token, tokens[at - 1], next);
    return fits ? { noun, next, hasParticle: noun !== token } : [];
  });
  const long = nouns.filter(({ noun }) => noun.length > 1);
  const [first = nouns[0]] = long;
  // A name needs the title behind it: 김정숙 권사님.
  const isName = first && !first.hasParticle && FULL_NAME.test(first.noun) && roleOf(first.noun) === 'bare';
  const title = isName && nounOf(first.next);
  if (title) return `${first.noun} ${title}`;
  const pictured = picturedIn(line);
  // A single syllable such as 집 says less than a whole name.
  if (pictured && pictured.length > 1) return pictured;
  // Only a particle shows that a word is a noun. 바쁜 and 첫째 have none.
  return long.find(({ hasParticle }) => hasParticle)?.noun ?? pictured ?? first?.noun;
}

/** A short label is shown whole, since of 암막 커튼 neither word says enough. */
function wordOfLabel(label = ''): string | undefined {
  const whole = label.trim();
  return whole && whole.length <= CARD_WORD_MAX && !/\d/.test(whole) ? whole : wordOf(whole);
}

/** What the scene's own card names is its subject: the line may begin with something else. */
export const cardFor = (
  { text, card }: Pick<PlanScene, 'text' | 'card'>,
  template?: { id: string; label: string },
): TextCard => ({
  color: cardColorOf(template?.id ?? ''),
  word: wordOfLabel(card?.label) ?? wordOf(text) ?? template?.label.trim().slice(0, CARD_WORD_MAX) ?? '',
});
