// From 합니다 to 해요. Where a stem could be conjugated in two ways, the formal ending stays: stiff is better than wrong.
import { FINAL, joinSyllable, splitSyllable, VOWEL } from './hangul.ts';

const ENDING = /([가-힣])(습니다|니다)(?=$|[\s.,!?…~"'”’」)\p{Extended_Pictographic}])/gu;

/** Stems with these finals change before a vowel (듣다, 덥다, 짓다, 그렇다), except the regular ones. */
const IRREGULAR_FINALS: readonly number[] = [FINAL.ㄷ, FINAL.ㅂ, FINAL.ㅅ, FINAL.ㅎ];
const REGULAR_STEMS = '받닫믿얻쏟굳돋뜯뻗입잡좁씹접뽑업집꼽웃씻벗솟빗뺏좋놓넣낳닿쌓';
const BRIGHT_VOWELS: readonly number[] = [VOWEL.ㅏ, VOWEL.ㅑ, VOWEL.ㅗ];

/** Behind these, 입니다 is the end of a verb such as 보이다 or 움직이다, and no copula. */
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
  '끼얹',
  '곁들',
];
/** The same, but only as a word of their own: 모입니다 is a verb, 규모입니다 is not. */
const VERB_WORDS = '모줄늘속녹죽절졸숙들쓰꼬조고치트끼쪼';

/** By the stem's last syllable. The second line brings back the ㄹ that the formal ending drops. */
const POLITE_FORMS: Readonly<Record<string, string>> = Object.fromEntries(
  `하해요 되돼요 주줘요 보봐요 오와요 두둬요 우워요 추춰요 꾸꿔요 누눠요 루뤄요 쓰써요 크커요 뜨떠요 끄꺼요
  아알아요 파팔아요 다달아요 여열어요 노놀아요 도돌아요 거걸어요 머멀어요 더덜어요 써썰어요 드들어요 느늘어요 푸풀어요
  내내요 대대요 개개요 매매요 배배요 래래요 세세요 레레요 네네요 애애요 빼빼요 깨깨요 펴펴요 켜켜요
  쉬쉬어요 뛰뛰어요 뀌뀌어요 피피어요 띄띄어요`
    .split(/\s+/)
    .map((row) => [row[0], row.slice(1)]),
);
/** As whole words these are the stems of 길다, 울다, 빌다, 밀다 and 살다 or 사다. */
const UNSURE_WORDS = '기우비미사';

const startsWord = (before: string) => !/[\p{L}\p{N}]$/u.test(before);

function afterConsonant(stem: string): string | null {
  const { vowel, final } = splitSyllable(stem)!;
  if (final === 0 || (IRREGULAR_FINALS.includes(final) && !REGULAR_STEMS.includes(stem))) return null;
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

function afterVowel(closed: string, before: string): string | null {
  const syllable = splitSyllable(closed)!;
  if (syllable.final !== FINAL.ㅂ) return null;
  const open = { ...syllable, final: 0 };
  const stem = joinSyllable(open);
  if (stem === '이') return copula(before);
  if (stem === '니' && before.endsWith('아')) return '니에요';
  if (stem === '시' || (UNSURE_WORDS.includes(stem) && startsWord(before))) return null;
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

/** 아니다 ends in 니다 too, but is not formal. */
export const hasFormalEnding = (text: string): boolean =>
  [...text.matchAll(ENDING)].some(
    ([, last, ending]) => ending === '습니다' || splitSyllable(last)!.final === FINAL.ㅂ,
  );
