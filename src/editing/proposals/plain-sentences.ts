// Says a spoken sentence as shortly and plainly as a title does.
import { OPENING_WORD, roleOf } from '#captions/korean-words.ts';
import { bareWord } from '#shared/particles.ts';
import { OPENERS } from '../script/speech-words.ts';

/** A title is read at a glance. */
const MAX_CHARS = 32;
/** Latin letters are narrower than syllables. */
const MAX_LATIN_CHARS = 45;
export const roomFor = (text: string) =>
  /^[\p{Script=Latin}\P{L}]*$/u.test(text) ? MAX_LATIN_CHARS : MAX_CHARS;
/** A title needs no speaker and no exclamation in front. */
const NEEDLESS =
  /^(?:우?와[,!]*|다만|왜냐면|막상|저는|제가|나는|어쨌든|아무튼|하여튼|그냥|혹시|아니면|거기다|그렇죠|맞아요|즉|막|탁|솔직히|[그저요]렇게|진짜로?|정말로?)$/;

/** After these clauses the rest says the same without them. A condition isn't left out: without it the rest isn't true. */
const CAN_GO = /(?:니까|때문에|지만|지마는|더라도|[는은인한던]데|[^통위대관의인비][해어아]서)[,…]?$/;
/** What somebody says or thinks is only told for what comes of it: "'검소하구나' 이렇게 생각을 바꾸면 …". */
const AFTER_QUOTE = /["'”’] (?:이렇게|하고|이러고)$/;

/** "좋은" only describes. */
const SUBJECT = '(?:[는이가]|[가-힣]{2}은)';
/** Names nobody who could have said it, as in "의사가 그 병이 암이라는 거예요". A reason before it has a subject of its own. */
const OWN_WORDS = `(?:^|(?:때문에|니까),? )(?!.*${SUBJECT} .*${SUBJECT} (?!거)).*`;

/** Ways to stress what was said. A title says it plainly. */
const STRESS: readonly [RegExp, string][] = [
  [/(?<=[가-힣])이라?[는란]? ?(?:말|얘기|이야기)이?[에예]요$/, '이에요'],
  [/(?<=[가-힣]다),? 이 ?말(?:이?[에예]요|이야|입니다|이여)$/, ''],
  [/(?<=[가-힣]다) 이[거런] ?(?:야|[예에]요|얘기[예에]요)$/, ''],
  [/(?<=[가-힣]단) ?말(?:이?[에예]요|이야|입니다|이[죠지])$/, '다'],
  [/단다$/, '다'],
  [new RegExp(`(?<=${OWN_WORDS}[가-힣]다)는 ?거(?:[예에]요|야|요|죠)$`), ''],
  [new RegExp(`(?<=${OWN_WORDS}[가-힣]이)라는 ?거(?:[예에]요|야|요|죠)$`), '다'],
];
/** Asks himself what he is about to say: "어떻게 하냐면 기둥 옆에 대세요". */
const ASKS_HIMSELF = /^.*냐(?:면|[?]?(?= (?!하면)))[,]? (?=.* )/;
/** Words that only fill a pause. */
const FILL = /(?<=\s)(?:좀|막|이제|인제|딱|뭐(?!\s.*[지까냐]))\s/g;

/** Speech recognition sometimes puts a particle apart from its noun: "사고방식 을". */
const LOOSE_PARTICLE = /(?<=[가-힣]{2}) (?=(?:을|를|은|는|의|에서|으로|에게)(?:\s|$))/g;

export const plainly = (text: string) =>
  STRESS.reduce((rest, [tail, plain]) => rest.replace(tail, plain), text.replace(/[.,…。、]+$/, ''))
    .replace(ASKS_HIMSELF, '')
    .replace(FILL, '')
    .replace(LOOSE_PARTICLE, '');

/** Somebody is addressed: "선생님, …". */
const ADDRESS = /(?:님|씨|니|들|들?아|야|^단),$/;
/** Means everybody: "자기가 신경을 쓰는 건 …". Before a verb, it tells whose deed describes the next noun: "자기가 만든 음식은 …". */
const isAnybody = (word: string, next = '') =>
  /^(?:자기|본인)[가이는은]$/.test(word) && !['modifier', 'clause', 'adverb'].includes(roleOf(next, word));
const isLeadIn = (word: string, at: number, words: readonly string[]) =>
  NEEDLESS.test(word) ||
  ADDRESS.test(word) ||
  OPENING_WORD.test(word) ||
  OPENERS.has(bareWord(word)) ||
  isAnybody(word, words[at + 1]);

const isHead = (word: string, at: number, words: readonly string[]) =>
  /^(?:건|게|것은|거는)$/.test(word) ||
  (!/[다라자냐]는$/.test(word) && roleOf(word, words[at - 1]) === 'topic');
/** Leaves out what isn't so: "감사는 (받은 것을 세는 게 아니라) 이미 있는 것을 보는 눈입니다". */
function withoutDenied(words: readonly string[]): readonly string[] {
  const denial = words.findIndex((word) => /^아니라,?$/.test(word));
  // The word before it is denied.
  const head = words.slice(0, Math.max(0, denial - 1)).findIndex(isHead);
  const rest = words.slice(denial + 1);
  // "빨리 뛰는 게 중요한 게 아니라 매일 뛰는 게 중요해요": the rest has a subject of its own.
  const isWhole = /게$/.test(words[head] ?? '') && rest.includes('게');
  return head < 0 ? [] : [...(isWhole ? [] : words.slice(0, head + 1)), ...rest];
}

/** The sentence from each of its clauses on. */
function endsOf(words: readonly string[]): string[][] {
  const topics = words.flatMap((word, at) => (roleOf(word, words[at - 1]) === 'topic' ? [at] : []));
  return words.flatMap((_, at) => {
    const before = words[at - 1] ?? '';
    if (!CAN_GO.test(before) && !AFTER_QUOTE.test(words.slice(0, at).join(' '))) return [];
    // A reason speaks of what its result speaks of: "얇은 노트북은 열이 안 빠져서 오래 돌리면 느려져요".
    const isShared = /(?:서|니까|때문에),?$/.test(before) && topics.length === 1 && topics[0]! < at;
    return [[...(isShared ? words.slice(0, topics[0]! + 1) : []), ...words.slice(at)]];
  });
}

/**
 * Shortens a sentence to a headline. What a Korean sentence says stands at its end, so whole clauses go from its
 * beginning until the rest can be read at a glance. Returns an empty text when that is impossible.
 */
export function shorten(text: string): string {
  const said = plainly(text).split(' ');
  const first = said.findIndex((word, at) => !isLeadIn(word, at, said));
  if (first < 0) return '';
  const words = said.slice(first);
  const fits = (some: readonly string[]) =>
    some.length > 0 && some.join(' ').length <= roomFor(some.join(' '));
  if (fits(words)) return words.join(' ');
  const ends = endsOf(words).filter(fits);
  const contrast = ends.find((end) => end.some((word) => word.startsWith('아니라')));
  return (contrast ?? [withoutDenied(words), ...ends].find(fits) ?? []).join(' ');
}
