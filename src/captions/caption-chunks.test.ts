/*
 * Checks how caption text is cleaned, measured and divided into cues of one or two lines, and how
 * large a line may be. Tables of Korean sentences fix which words must stay together, at the
 * normal size and with little room. Generated text then checks rules that hold for any input, and
 * a slow exhaustive search serves as the reference for the fast one that evens out chunks. Most
 * tests share one layout and one sample text, so changing either moves many expected results.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { CaptionTextOptions } from '#shared/render/caption-types.ts';
import {
  countCaptionTextLines,
  getCaptionAspectFontBoost,
  getCaptionEventMarginV,
  getCaptionLineMeasure,
  getCaptionRenderMaxLineChars,
  getVisibleCaptionLength,
  isBadKoreanBreak,
  layoutPhraseLines,
  mergeShortCaptionRenderChunks,
  normalizeCaptionText,
  rebalanceCaptionRenderChunks,
  shouldPreferSingleLineCaption,
  splitCaptionTextIntoPhrases,
  splitCaptionTextIntoRenderChunks,
  splitPhraseIntoLines,
  wrapEditedCaptionTextForRender,
} from './caption-chunks.ts';
import { countPlainLines, lineRoom } from './caption-lines.ts';
import { breakableParts, withTiedWords } from './korean-breaks.ts';

/**
 * Without further options this layout gives a line a budget of 12, which the tables below depend
 * on.
 */
const PLAIN = 'blur-background';
/**
 * A landscape frame, where the same layout has a budget of 24.
 */
const WIDE = { playRes: { x: 1920, y: 1080 } };
/**
 * Three sentences with 14 words in all. The long script further down relies on that count.
 */
const PARK =
  '오늘은 날씨가 좋아서 가족과 함께 공원에 갔습니다. 아이들은 잔디밭에서 신나게 뛰어놀았습니다. 정말 즐거운 하루였어요.';

test('text is cleaned and measured as it will be drawn', () => {
  expect(normalizeCaptionText(' 첫  줄\r\n\r\n둘째 줄 ')).toBe('첫 줄\n둘째 줄');
  // The 13 syllables and 4 spaces come to 14.4, which fits 1 for a syllable and 0.35 for a space.
  // `toBe` wants the exact floating-point sum, so even adding the same widths in another order can
  // fail here.
  expect(getCaptionLineMeasure('우리는 아무것도 할 수 없습니다')).toBe(14.399999999999999);
  // Outer spaces don't count, and a run of spaces counts as one.
  expect(getCaptionLineMeasure(' Hello   world ')).toBe(7.3500000000000005);
  expect([getCaptionLineMeasure('😀'), getVisibleCaptionLength('😀 ')]).toEqual([1, 2]);
  // Subtitle markup is understood: the braces hold an effect and `\N` is a line break. Empty lines
  // at the end, as in the next check, add nothing.
  expect(countCaptionTextLines('{\\fad(120,120)}첫 줄\\N둘째 줄')).toBe(2);
  expect(countCaptionTextLines('첫 줄\n\n')).toBe(1);
});

test('phrases end at punctuation, but numbers, times and typed bars stay whole', () => {
  const text = '오후 11:00에 만나요. 가격은 29,900원, 3.5배! 둘|셋';
  expect(splitCaptionTextIntoPhrases(text)).toEqual([
    '오후 11:00에 만나요.',
    '가격은 29,900원,',
    '3.5배!',
    '둘|셋',
  ]);
  // A full-width question mark ends a phrase even with no space behind it, while an ellipsis
  // inside a word doesn't.
  expect(splitCaptionTextIntoPhrases('정말？그래…요 네!!')).toEqual(['정말？', '그래…요 네!!']);
});

test('a line break strands no Korean word', () => {
  // The arguments are the text before and after the break. An ellipsis doesn't make this break
  // acceptable, whereas a comma does in the fourth check, because the speaker pauses there.
  expect(isBadKoreanBreak('할 수…', '없습니다')).toBe(true);
  expect(isBadKoreanBreak('먹을', '만큼은 먹었다')).toBe(true);
  expect(isBadKoreanBreak('우리는 그', '사람을')).toBe(true);
  expect(isBadKoreanBreak('우리는 그,', '사람을')).toBe(false);
  expect(isBadKoreanBreak('이루어질', '것입니다')).toBe(false);
  // Hours and minutes form one duration, so the break may not fall between them.
  expect(isBadKoreanBreak('청량리에서 1시간', '40분이면')).toBe(true);

  const coffee = '저는 아침마다, 커피를 한 잔 마십니다';
  // At 14.4 the sentence is too wide for one line of 12. The break falls where the closing three
  // words, which belong together, share the second line.
  expect(layoutPhraseLines('우리는 아무것도 할 수 없습니다', 12, 2)).toEqual([
    '우리는 아무것도',
    '할 수 없습니다',
  ]);
  expect(layoutPhraseLines(coffee, 12, 2)).toEqual(['저는 아침마다,', '커피를 한 잔 마십니다']);
  // The input is joined from the expected lines, so the test demands a break right after the short
  // first word.
  const towels = ['그다음', '마른 수건 두세 장으로'];
  expect(layoutPhraseLines(towels.join(' '), 12, 2, true)).toEqual(towels);
});

// In the expected text " | " separates cues and " / " separates the lines of one cue. The rows
// show what must not be torn apart: a number and its unit, the parts of a price or date, a name
// and its title, a chapter and its verse, or a helping verb and the verb before it. A change to
// one break rule easily shifts other rows, since each break also depends on how evenly the rest
// divides.
test.each([
  ['하나에 18,000원, 2개 세트는 32,000원이에요', '하나에 18,000원, | 2개 세트는 / 32,000원이에요'],
  ['정가 3만 9,000원인데 오늘만 1만 9,900원에', '정가 3만 9,000원인데 / 오늘만 1만 9,900원에'],
  ['한 달 전기료가 3만 7,000 원쯤 차이 나요', '한 달 전기료가 | 3만 7,000 원쯤 / 차이 나요'],
  ['저는 이 방법으로 한 달 만에 5킬로그램을 뺐어요', '저는 이 방법으로 / 한 달 만에 | 5킬로그램을 뺐어요'],
  [
    'StudyMate는 틀린 단어만 1일, 3일, 7일 뒤에 다시 물어봐요',
    'StudyMate는 / 틀린 단어만 | 1일, 3일, 7일 뒤에 / 다시 물어봐요',
  ],
  ['보낸 사람은 열한 살 초등학생이었어요', '보낸 사람은 / 열한 살 초등학생이었어요'],
  ['벽화 마을은 해 지기 한 시간 전이 제일 예뻐요', '벽화 마을은 / 해 지기 한 시간 전이 | 제일 예뻐요'],
  ['한 달 써 보고 솔직한 후기로 다시 올게요', '한 달 써 보고 | 솔직한 후기로 / 다시 올게요'],
  ['라면 물이 2분이면 끓고 화면 글씨도 잘 보여요', '라면 물이 2분이면 끓고 / 화면 글씨도 잘 보여요'],
  ['매일 새벽 5시에 국산 콩 20kg을 직접 갈아요', '매일 새벽 5시에 | 국산 콩 20kg을 / 직접 갈아요'],
  ['그 사탕은 아직도 할머니 창가에 놓여 있어요', '그 사탕은 아직도 | 할머니 창가에 / 놓여 있어요'],
  ['혜화역 2번 출구에서 걸어서 15분이에요', '혜화역 2번 출구에서 / 걸어서 15분이에요'],
  [
    '중고차를 살 때는 사고 이력부터 확인하셔야 합니다',
    '중고차를 살 때는 | 사고 이력부터 / 확인하셔야 합니다',
  ],
  [
    '겉은 바삭하고 속은 촉촉한 감자전을 만들어 볼게요',
    '겉은 바삭하고 | 속은 촉촉한 감자전을 / 만들어 볼게요',
  ],
  [
    '인공지능이 쓴 글인지 사람이 쓴 글인지 모르겠어요',
    '인공지능이 쓴 글인지 | 사람이 쓴 글인지 / 모르겠어요',
  ],
  [
    '허리가 아플 때 절대 하면 안 되는 운동 세 가지예요',
    '허리가 아플 때 | 절대 하면 안 되는 / 운동 세 가지예요',
  ],
  ['구청 안 가도 됩니다 집에서 3분이면 끝나요', '구청 안 가도 됩니다 / 집에서 3분이면 끝나요'],
  ['오늘 함께 읽을 말씀은 고린도전서 5장 3절입니다', '오늘 함께 읽을 말씀은 | 고린도전서 / 5장 3절입니다'],
  ['성도 여러분 로마서 8장을 펴시기 바랍니다', '성도 여러분 로마서 8장을 / 펴시기 바랍니다'],
  ['어제 만난 최은서 선생님이 알려 준 방법이에요', '어제 / 만난 최은서 선생님이 | 알려 준 방법이에요'],
  ['못 오시는 분은 박서연 님께 문자 주세요', '못 오시는 분은 / 박서연 님께 문자 주세요'],
  ['다음 순서로 오정은 집사님이 간증해 주시겠습니다', '다음 순서로 / 오정은 집사님이 | 간증해 주시겠습니다'],
  [
    '한 번에 2천 5백 원 정도 들고 무게는 150 kg 넘어요',
    '한 번에 / 2천 5백 원 정도 들고 | 무게는 150 kg 넘어요',
  ],
  ['신청은 forms.badasori.co.kr로 해 주세요', '신청은 / forms.badasori.co.kr로 | 해 주세요'],
  ['도시락과 물, 돗자리를 챙겨 주시기 바랍니다', '도시락과 물, 돗자리를 / 챙겨 주시기 바랍니다'],
  ['올가을, 한빛강이 국화 12만 송이로 물듭니다', '올가을, 한빛강이 | 국화 12만 송이로 / 물듭니다'],
  ['비가 오면 다음 주로 미뤄질 수 있어요', '비가 오면 다음 주로 / 미뤄질 수 있어요'],
  [
    '그래서 저는 전자담배를 사 드렸어요 그런데 하루를 못 가요',
    '그래서 저는 / 전자담배를 사 드렸어요 | 그런데 하루를 못 가요',
  ],
  [
    '그러니 걱정할 필요가 없어요. 아프면 자기가 아프게 놔 두세요.',
    '그러니 걱정할 / 필요가 없어요. | 아프면 자기가 / 아프게 놔 두세요.',
  ],
  ['우리 동네에는 크고 작은 책방이 세 곳 있어요', '우리 동네에는 | 크고 작은 책방이 / 세 곳 있어요'],
  ['쉬는 날엔 알림도 같이 쉬어요', '쉬는 날엔 / 알림도 같이 쉬어요'],
  ['여러분 냉장고엔 뭐가 있나요?', '여러분 냉장고엔 / 뭐가 있나요?'],
  ['450년이 지나도 페트병은 사라지지 않아요', '450년이 지나도 / 페트병은 사라지지 않아요'],
  ['아들이 쪼그려 앉아 제 구두를 닦고 있었어요', '아들이 쪼그려 앉아 / 제 구두를 닦고 있었어요'],
  ['승강기 전기료를 1층과 2층은 내지 않아요', '승강기 전기료를 / 1층과 2층은 내지 않아요'],
  ['전원을 끄고 뒷면 덮개를 아래로 당겨요', '전원을 끄고 뒷면 덮개를 / 아래로 당겨요'],
  ['12월에는 붐비니 미리 예약하시기 바랍니다', '12월에는 붐비니 / 미리 예약하시기 바랍니다'],
  ['떡볶이 국물이 엉덩이 주머니에 튀었어요', '떡볶이 국물이 / 엉덩이 주머니에 튀었어요'],
  [
    '오전 9시부터 오후 4시까지 전 세대 물이 나오지 않습니다',
    '오전 9시부터 / 오후 4시까지 | 전 세대 물이 / 나오지 않습니다',
  ],
  ['작년 8월 우리 집 전기요금이에요', '작년 8월 / 우리 집 전기요금이에요'],
  ['장소는 학교 앞 만리장성 2층입니다', '장소는 학교 앞 / 만리장성 2층입니다'],
  [
    '성수동 흙담공방 수요일 저녁반, 이제 세 자리 남았어요',
    '성수동 흙담공방 / 수요일 저녁반, | 이제 세 자리 남았어요',
  ],
  ['아빠가 운전만 한 제주 3박 4일', '아빠가 운전만 한 / 제주 3박 4일'],
  ['2만 원대 캠핑 의자 괜찮을까?', '2만 원대 / 캠핑 의자 괜찮을까?'],
  ['양념 넣고 10분만 끓이면 끝. 정말 쉽죠?', '양념 넣고 10분만 / 끓이면 끝. 정말 쉽죠?'],
  [
    '밥 위에 올리고 마지막으로 참기름을 두르면 완성이에요. 끝.',
    '밥 위에 올리고 | 마지막으로 / 참기름을 두르면 | 완성이에요. 끝.',
  ],
  ['오늘은 “헤어살롱 미우” 원장님을 만나 봤어요', '오늘은 “헤어살롱 미우” / 원장님을 만나 봤어요'],
  ['12년 만의 우승을 이끈 감독님이에요', '12년 만의 우승을 / 이끈 감독님이에요'],
  ['무릎이 약하신 분도 괜찮아요', '무릎이 / 약하신 분도 괜찮아요'],
  ['사실 이건 아무도 안 알려 주는 비밀인데요', '사실 이건 아무도 / 안 알려 주는 비밀인데요'],
  ['아침에 눈 뜨면 할 일이 없는데도 불안해요', '아침에 눈 뜨면 | 할 일이 없는데도 / 불안해요'],
  ['돌잔치에 와 주신 분들 고맙습니다', '돌잔치에 / 와 주신 분들 고맙습니다'],
  ['우리 초코를 찾아 주세요ㅠㅠ', '우리 초코를 / 찾아 주세요ㅠㅠ'],
  ['문의는 이정숙 권사님(010-1234-5678)께 해 주세요', '문의는 이정숙 권사님 | (010-1234-5678)께 / 해 주세요'],
  ['바자회는 5월 17일 주일 오후 1시에 엽니다', '바자회는 5월 17일 주일 / 오후 1시에 엽니다'],
  [
    '지하철 2호선 강남역 5번 출구에서 나오시면 바로 보여요',
    '지하철 2호선 / 강남역 5번 출구에서 | 나오시면 바로 보여요',
  ],
  [
    '저희가 준비한 올해의 마지막 선물을 꼭 받아 가세요',
    '저희가 준비한 / 올해의 마지막 선물을 | 꼭 받아 가세요',
  ],
  ['남자는 왼쪽 줄에 서고 여자는 오른쪽 줄에 서세요', '남자는 왼쪽 줄에 서고 | 여자는 / 오른쪽 줄에 서세요'],
  ['어려운 이웃을 돕자는 운동이 시작됐어요', '어려운 이웃을 / 돕자는 운동이 시작됐어요'],
  ['그냥 네가 하자는 대로 할게', '그냥 네가 / 하자는 대로 할게'],
  ['젊은 시절에 돈을 벌러 서울에 올라왔어요', '젊은 시절에 돈을 벌러 / 서울에 올라왔어요'],
  ['처음 오신 분은 컬러 복사가 무료예요', '처음 오신 분은 / 컬러 복사가 무료예요'],
  ['결혼식은 2026년 4월 11일 토요일입니다', '결혼식은 2026년 / 4월 11일 토요일입니다'],
  ['중고차는 이 3가지 안 보면 손해예요', '중고차는 이 3가지 / 안 보면 손해예요'],
  ['올해로 백 살이 된 나무 아래에서 쉬어요', '올해로 백 살이 된 나무 / 아래에서 쉬어요'],
])('%s is shown as %s', (text, cues) => {
  const shown = splitCaptionTextIntoRenderChunks(text, PLAIN).join(' | ');
  expect(shown.replaceAll('\n', ' / ')).toBe(cues);
});

// Each cue has a single line here, so text that doesn't fit goes on to another cue instead of a
// second line. Amounts still keep their unit: with 8 letters, "18만 원이" is a cue of its own.
test.each([
  [
    8,
    '한 박스에 18만 원이 넘어요. 작년엔 13만 원이었는데.',
    '한 박스에 | 18만 원이 | 넘어요. | 작년엔 | 13만 원이었는데.',
  ],
  [
    8,
    '아, 버터요. 그래서 다들 마가린 섞으라고 했어요.',
    '아, 버터요. | 그래서 | 다들 마가린 | 섞으라고 했어요.',
  ],
  [8, '제일 잘 나가는 건 소금빵이에요.', '제일 | 잘 나가는 건 | 소금빵이에요.'],
  [
    8,
    '어떤 할머니는 매주 화요일에 열 개씩 사 가세요.',
    '어떤 할머니는 | 매주 화요일에 | 열 개씩 | 사 가세요.',
  ],
  [10, '솔직히 손님 떨어질까 봐 며칠을 못 잤어요.', '솔직히 | 손님 떨어질까 봐 | 며칠을 못 잤어요.'],
  [11, '정가 39,000원 이번 주만 25,900원이에요', '정가 39,000원 | 이번 주만 | 25,900원이에요'],
  [10, '정가 49,000원 다음 주까지 29,900원입니다', '정가 49,000원 | 다음 주까지 | 29,900원입니다'],
  [10, '수강료 5만 원 이번 달만 3만 원이에요', '수강료 5만 원 | 이번 달만 | 3만 원이에요'],
])('with %i letters at a time, %s is shown as %s', (maxLineChars, text, cues) => {
  // The explicit limit takes the place of the layout's usual 12. `as const` keeps the mode as the
  // literal type that the options ask for.
  const few = { captionLineMode: 'one', maxLineChars } as const;
  expect(splitCaptionTextIntoRenderChunks(text, PLAIN, few).join(' | ')).toBe(cues);
});

test('behind a short topic, a verse or a paragraph stays with its book', () => {
  // Only the second cue is compared. In the first two sentences it must begin with the book or the
  // law, which leaves the topic alone in the cue before.
  const rowsOf = (text: string) => splitCaptionTextIntoRenderChunks(text, PLAIN, { captionLineMode: 'one' });
  expect(rowsOf('바울은 로마서 8장 28절에서 이렇게 말합니다')[1]).toBe('로마서 8장 28절에서');
  expect(rowsOf('저희는 근로기준법 56조에 따라 수당을 드려요')[1]).toBe('근로기준법 56조에 따라');
  // With a range of verses the chapter stays behind with the book, so that both ends of the range
  // can share a cue.
  expect(rowsOf('요한복음 3장 16절부터 18절까지 읽겠습니다.')[1]).toBe('16절부터 18절까지');
});

test('what is said as one word stays together where others break the lines', () => {
  const title = '저희는 아침 여덟 시에 문을 열어요';
  // A line may break between these parts but not inside one, so the hour and its unit come back as
  // one part.
  expect(breakableParts(title)).toEqual(['저희는', '아침', '여덟 시에', '문을', '열어요']);
  expect(breakableParts('저는 삼십 년 동안 했어요')[1]).toBe('삼십 년');
  expect(breakableParts('전기요금 월 3만 9천 원')).toEqual(['전기요금', '월 3만 9천 원']);
  // The tie is a no-break space in place of the ordinary one, which stops other line breakers from
  // splitting there. The typed line break survives.
  expect(withTiedWords(`커피 두 잔\n${title}`)).toBe(
    '커피 두\u00a0잔\n저희는 아침 여덟\u00a0시에 문을 열어요',
  );
});

test('a phone number is never cut, however large the letters are', () => {
  const rowsOf = (captionScale: number) =>
    splitCaptionTextIntoRenderChunks('연락처는 010-9876-5432입니다', 'blur-background', { captionScale });
  // Joining and splitting again hides whether a piece sits in a new cue or only on a new line, as
  // just the cuts matter here. At 1.5 the budget falls to 8, and the ending leaves the number
  // before the number itself is cut.
  expect([1.2, 1.5].map((scale) => rowsOf(scale).join(' ').split(/\s/))).toEqual([
    ['연락처는', '010-9876-5432입니다'],
    ['연락처는', '010-9876-5432', '입니다'],
  ]);
});

test('only a word that is longer than a line is cut, evenly, and around its number and its emoji', () => {
  // Flattens cues into lines, so that a cut inside a cue and one between cues look the same.
  const cuesOf = (text: string, captionScale = 1) =>
    splitCaptionTextIntoRenderChunks(text, PLAIN, { captionScale }).join('\n').split('\n');
  expect(cuesOf('이번에 새로 출시된 entertainment 서비스는 정말 놀랍습니다')).toContain('entertainment');
  // Twelve syllables fill the budget of 12 exactly, so the word stays whole.
  expect(cuesOf('글로벌커뮤니케이션컨설팅')).toEqual(['글로벌커뮤니케이션컨설팅']);
  // At scale 2.5 a line holds 5, just enough for the first word. The price is too long and parts
  // between its digits and its unit, not at the comma.
  expect(cuesOf('인공지능을 129,000원에', 2.5)).toEqual(['인공지능을', '129,000', '원에']);
  // Seven syllables become 4 and 3 rather than one full line and a short remainder.
  expect(cuesOf('인공지능기술을', 2)).toEqual(['인공지능', '기술을']);
  // Each family is several emoji held together by invisible joiners. Cutting by code point would
  // break it up, so the only acceptable cut lies between the two.
  expect(cuesOf('👨‍👩‍👧‍👦👨‍👩‍👧‍👦', 2.5)).toEqual(['👨‍👩‍👧‍👦', '👨‍👩‍👧‍👦']);
});

test('cues hold whole phrases where they fit, and are even', () => {
  expect(splitCaptionTextIntoRenderChunks(PARK, PLAIN)).toEqual([
    '오늘은 날씨가 좋아서',
    '가족과 함께\n공원에 갔습니다.',
    '아이들은 잔디밭에서\n신나게 뛰어놀았습니다.',
    '정말 즐거운 하루였어요.',
  ]);
  // The first sentence has 21 syllables and 6 spaces, about 23 of the 24 available, so each
  // sentence fits on one line.
  expect(splitCaptionTextIntoRenderChunks(PARK, PLAIN, WIDE)).toEqual([
    '오늘은 날씨가 좋아서 가족과 함께 공원에 갔습니다.',
    '아이들은 잔디밭에서 신나게 뛰어놀았습니다.',
    '정말 즐거운 하루였어요.',
  ]);
  // This function gives one block of at most two lines, so the text after them is absent from its
  // result. Splitting into cues keeps everything.
  expect(wrapEditedCaptionTextForRender(PARK, PLAIN)).toBe('오늘은 날씨가 좋아서\n가족과 함께 공원에');
  // Together they measure 8 + 3 + 0.35 = 11.35, which is within 12.
  expect(mergeShortCaptionRenderChunks(['가나다라마바사아', '자차카'], 12)).toEqual([
    '가나다라마바사아 자차카',
  ]);
  // Empty and blank text give no cue at all, not a cue with empty text.
  for (const empty of ['', ' \n ']) {
    expect(splitCaptionTextIntoRenderChunks(empty, PLAIN)).toEqual([]);
    expect(wrapEditedCaptionTextForRender(empty, PLAIN)).toBe('');
  }
});

test('no text is lost, whatever was typed, and every cue fits its lines', () => {
  // Mixes words that trigger the Korean break rules, a typed bar and emoji with random strings of
  // up to 40 characters, which can be longer than a line and have to be cut inside.
  const word = fc.oneof(
    fc.constantFrom(
      '오늘은',
      '수',
      '것을',
      '그',
      '공원에',
      '갔습니다.',
      'Hello,',
      '3.5배',
      '|',
      '😀😀😀',
      '가',
    ),
    fc.string({ minLength: 1, maxLength: 40 }),
  );
  // The scale of 2.5 makes lines very short, so that cuts inside words happen often.
  const options = fc.record({
    playRes: fc.constantFrom(undefined, { x: 1920, y: 1080 }, { x: 1080, y: 1350 }),
    captionLineMode: fc.constantFrom('auto', 'one', 'two'),
    captionScale: fc.constantFrom(1, 2.5),
  });
  fc.assert(
    fc.property(fc.array(word, { maxLength: 40 }), options, (words, chosen) => {
      const text = words.join(' ');
      const cues = splitCaptionTextIntoRenderChunks(text, PLAIN, chosen);
      // Spaces are left out of the comparison because a cut replaces one with the border of a cue
      // or line. Both sides are normalized, since cleaning may change what was typed.
      const letters = (value: string) => normalizeCaptionText(value).replace(/\s+/g, '');
      expect(cues.map(letters).join('')).toBe(letters(text));
      const budget = getCaptionRenderMaxLineChars(PLAIN, chosen);
      for (const line of cues.flatMap((cue) => cue.split('\n'))) {
        // The limit is asked for each line separately, as `lineRoom` takes the line itself as well
        // as the budget.
        expect(getCaptionLineMeasure(line)).toBeLessThanOrEqual(lineRoom(line, budget));
      }
      expect(Math.max(0, ...cues.map(countPlainLines))).toBeLessThanOrEqual(2);
    }),
  );
});

test('the quick search for even chunks answers what trying every division does', () => {
  // Tries each division into exactly `count` chunks and keeps the one with the smallest sum of
  // squared distances from the average measure. It's affordable only for few words: 14 words in 6
  // chunks already allow 1,287 divisions.
  const tryAll = (words: string[], count: number, budget: number) => {
    const ideal = getCaptionLineMeasure(words.join(' ')) / count;
    const search = (from: number, left: number): { miss: number; chunks: string[] } | null => {
      // Having no chunks left is a success only when the words are used up too. Otherwise null
      // marks a dead end.
      if (left === 0) return from === words.length ? { miss: 0, chunks: [] } : null;
      let best: { miss: number; chunks: string[] } | null = null;
      for (let to = from + 1; to <= words.length; to++) {
        const chunk = words.slice(from, to).join(' ');
        // A chunk that doesn't fit in two lines ends this branch before the costly search of the
        // rest.
        const rest = splitPhraseIntoLines(chunk, budget, 2) && search(to, left - 1);
        const miss = rest && rest.miss + (getCaptionLineMeasure(chunk) - ideal) ** 2;
        // A miss of 0 is a perfect result, so it's compared with null instead of being tested for
        // truth.
        if (rest && miss !== null && miss < (best?.miss ?? Number.POSITIVE_INFINITY)) {
          best = { miss, chunks: [chunk, ...rest.chunks] };
        }
      }
      return best;
    };
    return search(0, count);
  };
  // Made-up words for which Korean reading rules don't matter, none so short that it would look lost in its line.
  const words = PARK.split(' ').map((word) => 'm'.repeat(word.length + 5));
  // Must score in the same way as the exhaustive search, or the two results couldn't be compared.
  const totalMiss = (chunks: string[]) => {
    const ideal = getCaptionLineMeasure(words.join(' ')) / chunks.length;
    return chunks.reduce((sum, chunk) => sum + (getCaptionLineMeasure(chunk) - ideal) ** 2, 0);
  };
  for (const budget of [12, 18, 24]) {
    for (const count of [3, 4, 5, 6]) {
      // Borders can be fractions, which `slice` cuts down: 14 words in 4 chunks break at 3, 7 and
      // 10. Neighbours calculate the same border, so no word is lost or doubled.
      const chunks = Array.from({ length: count }, (_, at) =>
        words.slice((at * words.length) / count, ((at + 1) * words.length) / count).join(' '),
      );
      const best = tryAll(words, count, budget);
      const found = rebalanceCaptionRenderChunks(chunks, budget, 2);
      // Scores are compared rather than chunks, because different divisions can be equally even.
      // When no division fits, the chunks must come back unchanged.
      if (best) expect(totalMiss(found)).toBeCloseTo(best.miss, 6);
      else expect(found).toEqual(chunks);
    }
  }
});

test('a pasted script of 2,000 words is cut without trying every way', () => {
  // Without full stops there is no punctuation to divide the script, so the search faces all 2,000
  // words at once. The remainder by 14 repeats the sample's words in order.
  const script = Array.from({ length: 2000 }, (_, at) => PARK.replace(/\./g, '').split(' ')[at % 14]).join(
    ' ',
  );
  // A loose lower bound, under 7 words a cue on average. What the test really guards is that the
  // call finishes in reasonable time.
  expect(splitCaptionTextIntoRenderChunks(script, PLAIN).length).toBeGreaterThan(300);
});

test('the line budget follows layout, style, scale and frame', () => {
  // Each row is a layout, its options and the expected budget. Larger letters leave less room:
  // scale 2 turns the landscape 24 into 12. Wider frames give more, from 14 at 1080 by 1350 to 22
  // at 1440 by 1080, but a frame taller than usual still gets 12. An explicit `maxLineChars` wins
  // over the 24 of the frame.
  const cases: [string, CaptionTextOptions, number][] = [
    [PLAIN, {}, 12],
    ['bottom-info', { captionStyle: 'large-bottom' }, 9],
    [PLAIN, { captionStyle: 'large-bottom', captionScale: 1.1 }, 11],
    ['square-title', { captionStyle: 'box' }, 11],
    ['top-gradient', { captionScale: 1.1 }, 9],
    [PLAIN, { captionScale: 2.5 }, 5],
    [PLAIN, { captionScale: 1.5 }, 8],
    [PLAIN, { captionScale: 1.6, captionFontPreset: 'nanum-pen' }, 10],
    [PLAIN, { ...WIDE, maxLineChars: 16 }, 16],
    [PLAIN, WIDE, 24],
    [PLAIN, { ...WIDE, captionLineMode: 'two' }, 16],
    [PLAIN, { ...WIDE, captionScale: 2 }, 12],
    [PLAIN, { playRes: { x: 1080, y: 1350 } }, 14],
    [PLAIN, { playRes: { x: 1080, y: 1080 } }, 16],
    [PLAIN, { playRes: { x: 1440, y: 1080 } }, 22],
    [PLAIN, { playRes: { x: 1080, y: 2400 } }, 12],
  ];
  for (const [layout, options, budget] of cases) {
    // The options serve as the failure message, since otherwise a failing row in this loop
    // couldn't be recognized.
    expect(getCaptionRenderMaxLineChars(layout, options), JSON.stringify(options)).toBe(budget);
  }
  expect(getCaptionAspectFontBoost(WIDE.playRes, 2)).toBe(1.25);
  expect(getCaptionAspectFontBoost({ x: 1080, y: 1920 }, 1)).toBe(1);
  expect(shouldPreferSingleLineCaption(PLAIN, WIDE)).toBe(true);
  expect(shouldPreferSingleLineCaption(PLAIN, { captionStyle: 'large-bottom' })).toBe(true);
  // The style alone doesn't decide: the same style prefers a single line in the layout just above.
  expect(shouldPreferSingleLineCaption('bottom-info', { captionStyle: 'large-bottom' })).toBe(false);
});

test('a single line at the bottom stands where the first of two would', () => {
  const style = { alignment: 2, marginV: 120, linePitch: 82 };
  // Alignment 2 measures the margin from the bottom and lets text grow upwards. A lone line is
  // therefore raised by one line pitch, 120 + 82 = 202, while two lines keep 120.
  expect([1, 2].map((lines) => getCaptionEventMarginV(style, lines))).toEqual([202, 120]);
  // Alignment 8 hangs the text from the top, where the first line is in place already and needs no
  // correction.
  expect(getCaptionEventMarginV({ ...style, alignment: 8 }, 1)).toBe(120);
});
