// Reads a new text for the title from the clause as it was typed, because every character of it counts.

import { canFollow } from '#shared/particles.ts';
import { TITLE_QUESTION } from '../ko-say.ts';
import { standsIn } from '../title-words.ts';
import { withPlainAmounts } from './amounts.ts';
import { type Held, QUOTED } from './held.ts';
import { isSizeWish } from './read-texts.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { ANY_TARGET } from './targets.ts';
import { anyOf, phrase, words } from './word-list.ts';
import { has, knowsAll, LOOK } from './words.ts';

const TITLE = words`(제목|타이틀)(이?요(?=[\s,]))?,?`;
/**
 * Phrases that say where the old words stand: inside the title. The lookaheads keep 「제목 중국」 whole, where the first
 * syllable belongs to a word.
 */
const WITHIN = words`에서, 의, 에\s*(있는|들어간|적힌|쓴)(?=\s), 에(?=\s), \s(중|속|안)(에서?)?(?=\s)`;
const WRITE = words`
  바꿔, 바꾸, 바꿀, 바꿨으면, 변경, 수정, 교체, 고쳐, 고치, 설정, 지어, 정해, 적어, 써, 쓰고, 달아, 넣어, 넣고
  입력, 부탁, 해, 하[고자], 할[게래], 했으면, 가자
`;
const CHANGE = phrase`\s*(좀\s*|다시\s*)?${WRITE}`;
const REMOVE = phrase`(\s+좀|\s+다)?\s*${words`빼, 뺐, 지워, 지우, 지웠, 삭제, 없애, 없앴, 제거, 날려`}`;
const AS = words`으로, (?<!그대)로, 이라고, 라고`;
/** Matches what follows something new, as in 「봄날로 바꿔줘」 and 「봄날로」. */
export const AS_NEW = phrase`${AS}(${CHANGE}|(?=[.!~\s]*$))`;
/** Nouns that users add after words of the title, as in "the word X". */
const CALLED = phrase`(이?라는\s*|\s+)(단어|말|글자|문구|부분)`;
const PLACE = phrase`((맨\s*)?(앞|뒤|끝|처음|마지막)(에\s*있는|에서|에|의)?\s+)?`;
const QUOTE = new RegExp(QUOTED);
const COLON = phrase`(${TITLE}([을를]?${CHANGE}[가-힣]*)?|title)\s*([:：→]|->)\s*`;
const ENGLISH_VERB = words`make, cut, trim, remove, turn, add, move, speed, hide, lower`;

/** Everything between the word for title and the verb is the user's own text and is not read as a request. */
export const TITLE_TEXT = anyOf(
  phrase`(?<=${TITLE}([을를은는]\s*|(에서|의)?\s+))(?!\s).+?(?=${AS_NEW})`,
  phrase`(?<=${COLON})\S.*`,
  phrase`(?<=\btitle\s+to\s+)\S.*?(?=\s+and\s+(then\s+)?${ENGLISH_VERB}|$)`,
);

const CONTENT = words`문구, 내용, 텍스트, 이름`;
/** A request that comes before the new title, as in 「제목 좀 바꿔줄래? 봄날로」. */
const ASKED_FIRST = phrase`((바꿔|고쳐|변경해|수정해)\s*(줘|주세요|줄래)|(바꾸|고치|변경하|수정하)고\s*싶\S*?)[?,]*\s+`;
/** Words between the old and the new text, as in 「사과 대신 배로」 and 「사과 빼고 배를 넣어줘」. */
const INSTEAD = words`대신에?, 말고, (빼|지우|없애)고`;
const INSTEAD_END = words`으?로(?![가-힣]), [을를]?(?=\s+(넣|써|적))`;
const FORMS = [
  phrase`${TITLE}[을를은는]?\s*(?<to>${QUOTE})\s*(이걸로|이렇게)${CHANGE}?`,
  phrase`${TITLE}[을를]?\s*(?<from>${QUOTE})\s*에서\s*(?<to>${QUOTE})\s*${AS}${CHANGE}?`,
  phrase`${TITLE}((?<within>${WITHIN})|[을를은는])?\s*(?<from>.+?)[을를]?\s*${INSTEAD}\s*(?<to>.+?)${INSTEAD_END}${CHANGE}?`,
  phrase`${TITLE}((?<within>${WITHIN})|[을를은는])?\s+${PLACE}(?!${CONTENT}[을를])(?<swap>.+?)${AS_NEW}`,
  phrase`${TITLE}(?<within>${WITHIN})?\s+${PLACE}(?<from>.+?)${REMOVE}`,
  phrase`${TITLE}(\s*${CONTENT})?([을를은는]|에(?=\s))?(\s*좀(?=\s))?\s*${ASKED_FIRST}?(?<to>.+?)\s*${AS_NEW}`,
  phrase`${TITLE}[을를은는에]?(${CHANGE}\S*(\s*싶\S*)?)?\s*[:：]?\s*(?<to>${QUOTE})${CHANGE}?`,
  phrase`(?<to>${QUOTE})\s*(${AS}|을|를|이?라는)\s*${TITLE}(을|를|으로)?${CHANGE}`,
  phrase`${COLON}(?<to>.+)`,
  phrase`${TITLE}(?<within>${WITHIN})?\s+(?<from>.+?)\s*(→|->)\s*(?<to>.+)`,
  phrase`\b(replace|change|swap)\s+(?<from>.+?)\s+(with|to|for)\s+(?<to>.+?)\s+in\s+the\s+title`,
  phrase`\btitle\s+(to\s+(say\s+|read\s+|be\s+)?|should\s+(be|say|read)\s+|say\s+)(?<to>.+?)(,?\s+please)?[.]?(?=$)`,
  phrase`\btitle(\s+it|\s+as)?\s+(?<to>${QUOTE})`,
].map(({ source }) => new RegExp(`^(?<before>.*?)${source}(?<after>.*)$`, 'is'));

const COLOR_NAMES = words`
  투명, 네온, 형광, 골드, 실버, 레드, 블루, 옐로우?, 그린, 화이트, 블랙, 오렌지, 민트, 네이비
  (?<![가-힣])보라
`;
const LETTER_LOOKS = words`
  크기, 사이즈, 글씨, 글자, 폰트, 글꼴, (?<![전정실단신물])체, 고딕, 명조, 궁서, 디자인, 스타일, 효과
  애니메이션, 이모지, 이모티콘, [\d.]+(배|pt|px|포인트), ^[\d.]+[%자]
`;
const PLACES = words`
  (?<![가-힣])((맨 )?위|밑|옆|앞|뒤), 쪽, 아래, 가운데, 중앙, 중간, 센터, 상단, 하단, 좌측, 우측, 정렬, 세로
  가로, 방향, 거꾸, 고정, 숨김, ^[\d.]+초[앞뒤]?
`;
const LANGUAGES = words`영어, 영문, 한글, 한국어, 일본어, 일어, 중국어, 문자, 반말, 존댓말`;
/** Words that describe the wanted title instead of stating it, as in 「더 재밌는 걸로」 and 「짧은 문장으로」. */
const KINDS_OF_TEXT = words`
  걸, (?<![가-힣])(것|거|식), (다른|딴|이런|그런)(거|것|식), 뭘, 뭐, 무엇, (?<![가-힣])[새따별바], 느낌, 감성
  어그로, [컨콘]셉트?, 분위기, 말투, 타입, 수준, 정도, 형식, 형태, 모양, 버전, 위주, 이내, 이하, 표현, 단어
  멘트, 카피, 문구, 문장, 제목, 내용, 이름, 파일명, 키워드, (짧은|쉬운|다른|좋은) 말, 질문, 의문문, [질문답]형
  [한두세\d] 줄, (?<![가-힣])톤, (쇼츠|유튜브|릴스|틱톡)용, (자극|감성|매력|직관|전문|효과|인상|감각)적
  ai
`;
const FORMER_STATES = words`
  자동, 기본, 기본값, 처음, 이전, 최대, 최소, (그|제|마음|맘|원래|던|한|는) 대, 없음, 빈칸, 공백
`;
/**
 * Endings of a phrase that describes a title, its look or its place instead of quoting one. In Korean the end of a
 * phrase shows this.
 */
const VAGUE_END = phrase`${anyOf(LOOK, COLOR_NAMES, LETTER_LOOKS, PLACES, LANGUAGES, KINDS_OF_TEXT, FORMER_STATES)}$`;
const LOOK_NOUNS = words`
  색, 컬러, 폰트, 글꼴, 글씨, 글자, 서체, 크기, 사이즈, 위치, 배경, 테두리, 그림자, 정렬, 스타일, 디자인, 효과
  애니메이션, 간격, 자간, 길이, 박스
`;
const VAGUE_START = words`
  ^${LOOK_NOUNS}(깔|상|체|색)?([을를]|[은는도만]?(?![가-힣])), ^(첫|두|둘|셋|세|윗|아랫|마지막|\d)( 번)?째? 줄
  ^(좀|더|조금|다른|아무|알아서|이랑|하고|과|도|만|이|가)(?![가-힣]), 자막, (크게|작게|키우|줄이)( 하)?고
`;
const ENGLISH_LOOKS = words`
  top, bottom, middle, cent(er|re), left, right, english, korean, uppercase, lowercase, caps, default
  original, two lines, one line, better, shorter, longer, catchy, catchier
`;
const VAGUE_ENGLISH = words`
  ^(something|anything|be |have |match|more |less |all caps).*
  ^a (better|different|new|shorter|catchier|bigger|smaller|question).*, ^(the )?(${ENGLISH_LOOKS}|${LOOK})$
  (font|colou?r|size|style)$
`;
const FRAME = words`rename, update, edit, switch`;

/** These words belong to the request in 「제목 다시 봄날로」, but to the title in 「다시 만난 세계」. */
const MAY_LEAD =
  /^(?:그냥|걍|다시|일단|우선|이제|이번엔|이번에는|그럼|그러면|차라리|아예|새로|혹시|꼭|빨리|얼른)\s+/;
const CHOICE_LETTERS = { value: 40, label: 20 };

/**
 * Without quotes, a title can't be told from a description of one: 「연한 라벤더」 and 「요즘 유행하는 밈」 can be either. So the user
 * is asked.
 */
function unquotedTitle(text: string): Reading {
  if (text.length > CHOICE_LETTERS.value) return unknown();
  const choices = [...new Set([text.replace(MAY_LEAD, ''), text])].map((value) => ({
    value,
    label: value.length > CHOICE_LETTERS.label ? `${value.slice(0, CHOICE_LETTERS.label - 1)}…` : value,
  }));
  return { ...reading('title-set', { text }), ask: { question: TITLE_QUESTION, choices } };
}

/** Removes the particle at the end. The 을 of 가을 stays, because the particle would be 를 after that syllable. */
function bareOf(text: string, particles: string): string {
  const [stem, last] = [text.slice(0, -1), text.slice(-1)];
  return stem && particles.includes(last) && canFollow(stem, last) ? stem : text;
}
const CALLED_END = new RegExp(`(?:${CALLED.source})$`);

/**
 * Splits 「영상 편집을 사진 촬영으로」 into old and new words. The old words may contain 을 themselves, so the longest ones found in
 * the title are used. Returns null when nothing shows that the text is about words of the title.
 */
function swapIn(text: string, stands: (words: string) => boolean, within: string | undefined) {
  const all = text.split(/\s+/);
  const splits = all.slice(1).map((_, at) => {
    const named = all.slice(0, at + 1).join(' ');
    const bare = bareOf(named, '을를');
    return {
      from: bare.replace(CALLED_END, ''),
      to: all.slice(at + 1).join(' '),
      isMarked: bare !== named,
    };
  });
  const marked = splits.filter(({ isMarked }) => isMarked);
  // 「제목에서 사과 배로」 names old words although they have no 를. 「제목에 사과 배로」 hardly does.
  const others = /^(?:에서|의|에\s*\S)/.test(within ?? '') ? splits : [];
  const standing = [marked, others].map((some) => some.findLast(({ from }) => stands(from))).find(Boolean);
  return standing ?? (within === undefined ? null : (marked[0] ?? others[0]));
}

/**
 * `clause` has placeholders for its quotes. `title` is the current title, if known. Returns null when the clause gives
 * no text for the title.
 */
export function readTitleText(clause: string, held: Held, title: string): Reading | null {
  const stands = (text: string) => standsIn(title, held.bare(text));
  for (const form of FORMS) {
    const groups = form.exec(clause)?.groups;
    if (!groups) continue;
    const { before = '', swap, within, after = '' } = groups;
    const { from: named, to = '' } = (swap ? swapIn(swap, stands, within) : groups) ?? {};
    if (!to && !named) continue;
    const isInTitle = named !== undefined && stands(named);
    // 「제목 이거 말고 봄날로」 gives a whole new title, and 「제목 테두리 빼줘」 gives none.
    const isAboutWords = isInTitle || within !== undefined || !('within' in groups);
    if (!to && (!isAboutWords || (!within && has(named!, ANY_TARGET)))) continue;
    const bare = isInTitle ? named : named && bareOf(named, '을를은는이가만도').replace(CALLED_END, '');
    const from = isAboutWords ? bare : undefined;
    const unquoted = (text: string) =>
      withPlainAmounts(text.replace(new RegExp(QUOTED, 'g'), '').trim().toLowerCase());
    if (from === undefined && ['로', '으로'].some((as) => isSizeWish(unquoted(to) + as))) return null;
    const isVague =
      has(unquoted(to), VAGUE_END, VAGUE_START, VAGUE_ENGLISH) ||
      // 「제목 지우고 다시 써줘」 gives no text.
      (to && `${unquoted(to)} `.replace(MAY_LEAD, '') === '') ||
      (!(isInTitle && within) && has(unquoted(from ?? ''), VAGUE_START, LOOK));
    // Text beside the quotes means that they are only an example: 「"안녕"처럼 짧은 말로」.
    const isMixed = unquoted(to) !== '' && new RegExp(QUOTED).test(to);
    if (isVague || isMixed || !knowsAll(`${before.toLowerCase()} §${after.toLowerCase()}`, FRAME))
      return unknown();
    const text = held.bare(to).trim();
    if (from !== undefined) return reading('title-replace', { from: held.bare(from).trim(), to: text });
    // Quotes or a colon show that the text is the title itself.
    return unquoted(to) === '' || /[:：→]|->/.test(clause)
      ? reading('title-set', { text })
      : unquotedTitle(text);
  }
  return null;
}
