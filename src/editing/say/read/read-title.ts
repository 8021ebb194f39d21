// A new text for the title. It is read from the clause as it was typed, since every letter of it counts.
import { TITLE_QUESTION } from '../ko-say.ts';
import { withPlainAmounts } from './amounts.ts';
import { type Held, QUOTED } from './held.ts';
import { isSizeWish } from './read-texts.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { has, knowsAll, LOOK, words } from './words.ts';

const TITLE = '(?:제목|타이틀)(?:이?요(?=[\\s,]))?,?';
/** Where in the title the old words stand. 「제목 중국」 begins with such a word itself. */
const WITHIN = String.raw`(?:에서|의|에\s*(?:있는|들어간|적힌|쓴)(?=\s)|에(?=\s)|\s(?:중|속|안)(?:에서?)?(?=\s))`;
const CHANGE = String.raw`\s*(?:좀\s*|다시\s*)?(?:바꿔|바꾸|바꿀|바꿨으면|변경|수정|교체|고쳐|고치|설정|지어|정해|적어|써|쓰고|달아|넣어|넣고|입력|부탁|해|하[고자]|할[게래]|했으면|가자)`;
const AS = '(?:으로|로|이라고|라고)';
const REMOVE = String.raw`\s*(?:좀\s*)?(?:빼|지워|지우|삭제|없애|제거)`;

/** Between the title word and the verb stands the user's own text: nothing in it is a request. */
export const TITLE_TEXT = new RegExp(
  String.raw`(?<=${TITLE}(?:[을를은는]\s*|\s+))(?!\s).+?(?=${AS}(?:${CHANGE}|[.!~\s]*$))|(?<=(?:${TITLE}|title)\s*(?:[:：→]|->)\s*)\S.*|(?<=\btitle\s+to\s+)\S.*?(?=\s+and\s+(?:then\s+)?(?:make|cut|trim|remove|turn|add|move|speed|hide|lower)\b|$)`,
  'gi',
);

const pattern = (source: string) => new RegExp(`^(?<before>.*?)${source}(?<after>.*)$`, 'is');
const FORMS = [
  pattern(String.raw`${TITLE}[을를]?\s*(?<from>${QUOTED})\s*에서\s*(?<to>${QUOTED})\s*${AS}(?:${CHANGE})?`),
  pattern(
    String.raw`${TITLE}(?:${WITHIN}|을|를|은|는)?\s*(?<from>.+?)(?:을|를)?\s*(?:대신에?|말고)\s*(?<to>.+?)(?:으로|로)(?![가-힣])(?:${CHANGE})?`,
  ),
  pattern(
    String.raw`${TITLE}${WITHIN}?\s+(?!(?:문구|내용|텍스트)[을를])(?<from>\S+?)(?:이?라는\s*(?:단어|말|글자)|\s*부분)?(?:을|를)\s+(?<to>.+?)${AS}${CHANGE}`,
  ),
  pattern(String.raw`${TITLE}(?:에서|의)\s+(?<from>\S+?)[을를]\s+(?<to>.+?)${AS}$`),
  pattern(String.raw`${TITLE}(?:에서|의)\s+(?<from>\S+)\s+(?<to>.+?)${AS}${CHANGE}`),
  pattern(
    String.raw`${TITLE}에서\s+(?<from>\S+?)(?:이?라는\s*(?:단어|말|글자)|\s+(?:단어|글자))?[을를은는만]?${REMOVE}`,
  ),
  pattern(
    String.raw`${TITLE}(?:\s*(?:문구|내용|텍스트))?(?:을|를|은|는|에(?=\s))?(?:\s*좀(?=\s))?\s*(?<to>.+?)\s*${AS}(?:${CHANGE}|(?=[.!~\s]*$))`,
  ),
  pattern(
    String.raw`${TITLE}(?:을|를|은|는|에)?(?:${CHANGE}\S*)?\s*[:：]?\s*(?<to>${QUOTED})(?:\s*(?:이걸로|이렇게))?(?:${CHANGE})?`,
  ),
  pattern(String.raw`(?<to>${QUOTED})\s*(?:${AS}|을|를|이?라는)\s*${TITLE}(?:을|를|으로)?${CHANGE}`),
  pattern(String.raw`(?:${TITLE}|title)(?:\s*(?:변경|수정))?\s*(?:[:：→]|->)\s*(?<to>.+)`),
  pattern(
    String.raw`\b(?:replace|change|swap)\s+(?<from>.+?)\s+(?:with|to|for)\s+(?<to>.+?)\s+in\s+the\s+title`,
  ),
  pattern(
    String.raw`\btitle\s+(?:to\s+(?:say\s+|read\s+|be\s+)?|should\s+(?:be|say|read)\s+|say\s+)(?<to>.+?)(?:,?\s+please)?[.]?(?=$)`,
  ),
  pattern(String.raw`\btitle(?:\s+it|\s+as)?\s+(?<to>${QUOTED})`),
];

/** Describes a title, its look or its place instead of giving one. Korean says what a phrase is at its end. */
const VAGUE_END = words(
  `(?:${LOOK.source}|걸|(?<![가-힣])(?:것|거|식|(?:맨 )?위|밑|옆|앞|뒤|톤|보라|[새따별바])|(?:다른|딴|이런|그런)(?:거|것|식)|뭘|뭐|무엇|느낌|고정|숨김|애니메이션|감성|방향|어그로|[컨콘]셉트?|표현|단어|멘트|카피|타입|수준|정도|(?:짧은|쉬운|다른|좋은) 말|(?:쇼츠|유튜브|릴스|틱톡)용|스타일|분위기|말투|문구|문장|제목|내용|버전|형식|형태|모양|디자인|쪽|아래|가운데|중앙|중간|센터|상단|하단|좌측|우측|정렬|세로|가로|[한두세\\d] 줄|크기|사이즈|글씨|글자|폰트|글꼴|(?<![전정실단신물])체|고딕|명조|궁서|` +
    String.raw`영어|영문|한글|한국어|일본어|일어|중국어|문자|반말|존댓말|질문|의문문|[질문답]형|자동|기본|기본값|처음|이전|최대|최소|(?:그|제|마음|맘|원래|던|한|는) 대|투명|네온|형광|골드|실버|레드|블루|옐로우?|그린|화이트|블랙|오렌지|민트|네이비|효과|이모지|이모티콘|이름|파일명|키워드|ai|없음|빈칸|공백|거꾸|(?:자극|감성|매력|직관|전문|효과|인상|감각)적|위주|이내|이하|[\d.]+(?:배|pt|px|포인트)|^[\d.]+(?:[%자]|초[앞뒤]?))$`,
);
const VAGUE_START = words(
  '^(?:색|컬러|폰트|글꼴|글씨|글자|서체|크기|사이즈|위치|배경|테두리|그림자|정렬|스타일|디자인|효과|애니메이션|간격|자간|길이|박스)(?:깔|상|체|색)?(?:[을를]|[은는도만]?(?![가-힣]))|' +
    String.raw`^(?:첫|두|둘|셋|세|윗|아랫|마지막|\d)(?: 번)?째? 줄|^(?:좀|더|조금|다른|아무|알아서|이랑|하고|도|만|이|가)(?![가-힣])|^(?:이랑|하고|과|도|만)(?![가-힣])|자막|(?:크게|작게|키우|줄이)(?: 하)?고`,
);
const VAGUE_ENGLISH = words(
  '',
  `^(?:something|anything|a (?:better|different|new|shorter|catchier|bigger|smaller|question)|be |have |match|more |less |all caps).*|^(?:the )?(?:top|bottom|middle|cent(?:er|re)|left|right|english|korean|uppercase|lowercase|caps|default|original|two lines|one line|better|shorter|longer|catchy|catchier|${LOOK.source})$|(?:font|colou?r|size|style)$`,
);
const FRAME = words('', 'rename|update|edit|switch');

/** Part of the request in 「제목 다시 봄날로」, and of the title in 「다시 만난 세계」. */
const MAY_LEAD =
  /^(?:그냥|걍|다시|일단|우선|이제|이번엔|이번에는|그럼|그러면|차라리|아예|새로|혹시|꼭|빨리|얼른)\s+/;
const CHOICE_LETTERS = { value: 40, label: 20 };

/** No list tells a title from its description: 「연한 라벤더」 and 「요즘 유행하는 밈」 can be either. So the user is asked. */
function unquotedTitle(text: string): Reading {
  if (text.length > CHOICE_LETTERS.value) return unknown();
  const choices = [...new Set([text.replace(MAY_LEAD, ''), text])].map((value) => ({
    value,
    label: value.length > CHOICE_LETTERS.label ? `${value.slice(0, CHOICE_LETTERS.label - 1)}…` : value,
  }));
  return { ...reading('title-set', { text }), ask: { question: TITLE_QUESTION, choices } };
}

/** `clause`: with its quotes held aside. Null when it gives no text for the title. */
export function readTitleText(clause: string, held: Held): Reading | null {
  for (const form of FORMS) {
    const { before = '', from, to = '', after = '' } = form.exec(clause)?.groups ?? {};
    if (!to && !from) continue;
    const unquoted = (text: string) =>
      withPlainAmounts(text.replace(new RegExp(QUOTED, 'g'), '').trim().toLowerCase());
    if (from === undefined && isSizeWish(`${unquoted(to)}로`)) return null;
    const isVague =
      has(unquoted(to), VAGUE_END, VAGUE_START, VAGUE_ENGLISH) ||
      has(unquoted(from ?? ''), VAGUE_START, LOOK);
    // Text outside its quotes describes it: 「"안녕"처럼 짧은 말로」.
    const isMixed = unquoted(to) !== '' && new RegExp(QUOTED).test(to);
    if (isVague || isMixed || !knowsAll(`${before.toLowerCase()} §${after.toLowerCase()}`, FRAME))
      return unknown();
    const text = held.bare(to).trim();
    if (from !== undefined) return reading('title-replace', { from: held.bare(from).trim(), to: text });
    // Quotes and a colon say that it is the text.
    return unquoted(to) === '' || /[:：→]|->/.test(clause)
      ? reading('title-set', { text })
      : unquotedTitle(text);
  }
  return null;
}
