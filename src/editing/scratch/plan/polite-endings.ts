// Changes formal endings (합니다) to polite ones (해요). Where a stem could be conjugated in two ways, the formal ending
// stays, since stiff is better than wrong.
import { FINAL, joinSyllable, splitSyllable, VOWEL } from '#shared/syllables.ts';

const ENDING = /([가-힣])(습니다|니다)(?=$|[\s.,!?…~"'”’」)\p{Extended_Pictographic}])/gu;

/** Stems with these finals change before a vowel (듣다, 덥다, 짓다, 그렇다), except the regular ones. */
const IRREGULAR_FINALS: readonly number[] = [FINAL.ㄷ, FINAL.ㅂ, FINAL.ㅅ, FINAL.ㅎ];
const REGULAR_STEMS = '받닫믿얻쏟굳돋뜯뻗입잡좁씹접뽑업집꼽웃씻벗솟빗뺏좋놓넣낳닿쌓';
/** 갖 is short for 가지다 and can't take this ending. */
const SHORTENED_STEM = '갖';
const BRIGHT_VOWELS: readonly number[] = [VOWEL.ㅏ, VOWEL.ㅑ, VOWEL.ㅗ];

/** After these syllables, 입니다 ends a verb such as 보이다 or 움직이다 and is not "to be". */
const VERB_SYLLABLES = '보놓쌓붙높끓섞묶깎닦덮먹썩볶낚꺾엮';
const VERB_STEMS = [
  '움직',
  '기울',
  '망설',
  '반짝',
  '끄덕',
  '깜빡',
  '속삭',
  '받아들',
  '끌어들',
  '빨아들',
  '벌어들',
  '불러들',
  '북적',
  '출렁',
  '끼얹',
  '곁들',
];
/** These also end a verb, but only as separate words: 모입니다 is a verb, 규모입니다 is not. */
const VERB_WORDS = '모줄늘속녹죽절졸숙들쓰꼬조고치트끼쪼';

/**
 * Polite forms by the last syllable of the stem. The second and third line restore the ㄹ that the formal ending drops.
 */
const POLITE_FORMS: Readonly<Record<string, string>> = Object.fromEntries(
  `하해요 되돼요 주줘요 보봐요 오와요 두둬요 우워요 추춰요 꾸꿔요 누눠요 루뤄요 쓰써요 크커요 뜨떠요 끄꺼요
  아알아요 파팔아요 다달아요 마말아요 빠빨아요 여열어요 노놀아요 도돌아요 머멀어요 버벌어요 더덜어요 터털어요 써썰어요
  드들어요 느늘어요 푸풀어요
  내내요 대대요 개개요 매매요 배배요 래래요 세세요 레레요 네네요 애애요 빼빼요 깨깨요 펴펴요 켜켜요
  쉬쉬어요 뛰뛰어요 뀌뀌어요 피피어요 띄띄어요`
    .split(/\s+/)
    .map((row) => [row[0], row.slice(1)]),
);
/** As separate words these may be the stems of 길다, 울다, 빌다, 밀다, 살다, 깔다 and 널다, so they are left unchanged. */
const UNSURE_WORDS = '기우비미사까너';
/** 얘깁니다 is short for 얘기입니다, and 여깁니다 may be short for 여기입니다. */
const NOUNS = /(?:얘기|이야기|여기|거기|저기|하나)$/;
/** Before 니다 these syllables mark reported speech: 좋답니다, 선물이랍니다, 하잡니다. */
const TOLD = '다라자';
/** What stands before those syllables when they belong to a verb: 답니다, 잡니다, 바랍니다, 자랍니다, 놀랍니다. */
const VERB_HEAD = /(?<![\p{L}\p{N}])[바자놀]?$/u;
/** Nouns hardly ever end in these consonants, so 을 after one of them belongs to a verb. */
const VERB_FINALS: readonly number[] = [FINAL.ㄶ, FINAL.ㅄ, FINAL.ㅆ, FINAL.ㅎ];

const startsWord = (before: string) => !/[\p{L}\p{N}]$/u.test(before);

function afterConsonant(stem: string): string | null {
  const { vowel, final } = splitSyllable(stem)!;
  if (
    final === 0 ||
    stem === SHORTENED_STEM ||
    (IRREGULAR_FINALS.includes(final) && !REGULAR_STEMS.includes(stem))
  )
    return null;
  return stem + (BRIGHT_VOWELS.includes(vowel) && final !== FINAL.ㅆ ? '아요' : '어요');
}

function copula(before: string): string | null {
  const last = before.at(-1);
  const syllable = splitSyllable(last);
  if (!last || !syllable || VERB_SYLLABLES.includes(last) || VERB_STEMS.some((stem) => before.endsWith(stem)))
    return null;
  if (VERB_WORDS.includes(last) && startsWord(before.slice(0, -1))) return null;
  return syllable.final === 0 ? '예요' : '이에요';
}

/** 모를 and 떠오를 are verbs, while 전화를 is a noun with its particle. */
const VERB_IN_REUL = /(?<![가-힣])[가-힣]를$|(?:오|다|서두|머무|저지)를$/;

/** 할 겁니다 contains 것, while 전화를 겁니다 contains the verb 걸다. After 을 it may be either: 먹을 겁니다, 말을 겁니다. */
function thingOrHang(before: string): string | null {
  const word = before.trimEnd();
  if (word.endsWith('를')) return VERB_IN_REUL.test(word) ? '거예요' : '걸어요';
  const isUnsure = word.endsWith('을');
  const final = splitSyllable(word.at(isUnsure ? -2 : -1))?.final ?? 0;
  return (isUnsure ? VERB_FINALS : [FINAL.ㄴ, FINAL.ㄹ]).includes(final) ? '거예요' : null;
}

function afterVowel(closed: string, before: string): string | null {
  const syllable = splitSyllable(closed)!;
  if (syllable.final !== FINAL.ㅂ) return null;
  const open = { ...syllable, final: 0 };
  const stem = joinSyllable(open);
  if (stem === '이') return copula(before);
  if (stem === '니' && before.endsWith('아')) return '니에요';
  if (stem === '거') return thingOrHang(before);
  if (stem === '시' || (UNSURE_WORDS.includes(stem) && startsWord(before))) return null;
  if (NOUNS.test(before + stem) || (TOLD.includes(stem) && !VERB_HEAD.test(before))) return null;
  if (POLITE_FORMS[stem]) return POLITE_FORMS[stem];
  if (open.vowel === VOWEL.ㅣ) return `${joinSyllable({ ...open, vowel: VOWEL.ㅕ })}요`;
  return open.vowel === VOWEL.ㅏ || open.vowel === VOWEL.ㅓ ? `${stem}요` : null;
}

export const toPoliteEndings = (text: string): string =>
  text.replace(
    ENDING,
    (whole, last: string, ending: string, at: number) =>
      (ending === '습니다' ? afterConsonant(last) : afterVowel(last, text.slice(0, at))) ?? whole,
  );

/** 아니다 also ends in 니다, but is not formal. */
export const hasFormalEnding = (text: string): boolean =>
  [...text.matchAll(ENDING)].some(
    ([, last, ending]) => ending === '습니다' || splitSyllable(last)!.final === FINAL.ㅂ,
  );
