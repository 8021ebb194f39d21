// Tells whether a stranger surely understands a sentence that stands alone, and whether it says what its speaker means.
import { lettersOf } from '#shared/letters.ts';
import { sentencesIn } from '../script/speech.ts';
import { plainly, roomFor } from './plain-sentences.ts';
import {
  answersHimself,
  asksWhat,
  beginsTorn,
  explains,
  goesOn,
  hesitates,
  introduces,
  isCourtesy,
  isInQuote,
  isQuestion,
  meansMe,
  meansSomebody,
  points,
  sumsUp,
  tellsEvent,
} from './sentence-roles.ts';
import {
  ADVISES,
  CONDITION,
  DEED,
  isPast,
  lacksObject,
  OBLIGES,
  tellsWho,
  thingsIn,
  type Word,
  wordsOf,
} from './title-words.ts';

export interface Line {
  text: string;
  nouns: ReadonlySet<string>;
}

/** Words that count on from something that was said before, or mean the moment in which they are said. */
const REFERS =
  /(?:^|\s)(?:다른(?! 사람)|나머지\S*|각각\S*|둘\S*|둘째|역시|또한?|다시|오히려|그동안|당시\S*|아까\S*|방금|이번\S*|내년\S*|올해\S*|작년\S*|여전히|차라리|오늘\S*|지금\S*|어제|내일|지난\S*|다음(?! 날[이은보])|마지막\S*|이미|아직|이제[는도]|여러분들?[은이]|[고요조])(?=\s)/;
/** Everything has these. Of what? "용량은 넉넉하게 잡으세요" */
const OF_WHAT =
  /^(?:용량|크기|길이|무게|두께|높이|깊이|온도|도수|농도|속도|가격|비용|금액|요금|색깔?|모양|종류|개수|순서|방향|위치|이름|제목|양|간|맛)(?:[은는이가을를]|부터|도) /;
/** A verse of a book that was named before, as in "4절부터 7절까지 천천히 읽어 보세요", but not 24절기 or 8절지. */
const VERSE = /^(?:\d+[장편] )?\d+절(?![기지])/;
const refersBack = (title: string) => REFERS.test(`${title} `) || VERSE.test(title);
/** "엄마도 …" says that somebody else was named before. */
const ALSO = /^(?!아무|누구|한 )\S+도(?=\s)/;
const COMPARES = /(?:^|\s)(?:더|훨씬)(?=\s)/;
const DENIES_WORDS = /(?:것도|거|것[은이]?|건|얘기[는가]?|말[은이]?|뜻[은이]?) 아[니닙]\S*$/;
/** Of a single person: "할아버지는 열여덟 개셨어요". To a viewer, the same form gives advice. */
const HONOURS =
  /(?:[셨신]\S*|십니다|시[네더는]\S*(?: 거\S*)?|계세요|[은는이가] (?:\S+ )?\S+하세요|(?:님들이|(?:님|머니|버지)(?:[이은는가]|께서)) .*세요|(?:^|\s)(?:안|못) \S+세요)$/;
/** What the speaker is about to do, asks for or doesn't know. */
const INTENDS =
  /드(?:리니까|려요) |(?:드립니다|드려요|[아어여해려러] 주세요|[가-힣](?<!에)게요|겠[습어네다]\S*|기로 \S+|모르\S+|[것거] 같\S+)$/;
const DIGITS = '[일이삼사오육칠팔구십백천만억]';
const NATIVE =
  '한(?= \\S(?:이?[에예]|입니다))|두|세|네|몇|\\S*(?:다섯|여섯|일곱|여덟|아홉|열|스무|[른흔]|[열물른흔][한두세네])';
/** A mere count or measure: "직원이 세 명이에요", "값은 4만 원 정도 들어요". 사장 and 생명 only look like one. */
const COUNTS = new RegExp(
  `(?:\\d[\\d.,]* ?(?:${DIGITS}+ ?)?|${DIGITS}{2,}|(?:^|\\s)(?:${DIGITS}+|${NATIVE}) )(?:(?!아[니닌닙])[가-힣]{1,4}|%)` +
    '(?: 정도)?(?: ?(?:들|걸|나[오왔]|남|되|됩|됐)\\S*|이?[에예]요|입니다|이래요|이?[였었]\\S*|이?셨\\S*|이?[야죠다])$',
);
/** Reminds of what all know, to say something else. */
const REMINDS = /잖아요?$/;
/** Says what nobody doubts, unless it advises: "먼저 전화하면 좋죠". */
const AGREES = /(?<!좋|되|돼)(?:[죠지]|지요)$/;
/** Sees something in somebody who stands there, or only at that moment: "자신이 방황하고 있구만요". */
const NOTICES = /(?:구[만먼]요?|군요?|구나|네요)$/;
/** Who did it? "대중이 쉽게 받아들이도록 했다" */
const LETS = /(?:도록|게) (?:했|하였|만들었)\S*$/;
/** What is true only under a condition that the sentence before it names: "그러면 정신이 건강해집니다". */
const RESULTS = /^(?:그러면|그럼|그래야)(?:만|지)?,? /;
/** Enough for what? "자극을 주면 돼요" answers a question that the title doesn't name. */
const SUFFICES = /면 ?(?:[돼되][요죠지]?|됩니다|되잖\S+)$/;
/** Only a test, of which the next sentence tells what it shows: "동전을 홈에 넣어 보세요. 모자가 보이면 …". */
const TRIES = /[어아여해워려켜쳐져러내] ?보세요$/;
/** What is called so? "점잖게 말하면 쥐약을 먹은 꼴이라고 해요" */
const CALLS = /라고 (?:말?[해하]|합|부[르릅]|불러)\S*$/;
const HEARD = /(?:[대래]요|답니다|랍니다|다고 \S+|라고 \S+)$/;

/** The sentence before it was a thought or somebody's words: "이렇게 생각하면 …". */
const QUOTES =
  /^(?:이렇게 (?:생각|말|얘기|이야기|믿|[하해되될된돼])|이러[면니고시]|이런 (?:말|생각|얘기|이야기|식|마음)|이래|이[런랬]다|라고|라는|하[고지면] )/;
/** The sentence before it was only half a question: "이게 좋아요 안 좋아요". */
const OR_NOT = /^(?:안|못|없)(?: ?\S+)?[.?]?$/;
const verbEnd = (text: string) => text.replace(/[^가-힣]/g, '').slice(-3);
/** Only the first half of a question: "울기만 해야 돼요, 꿋꿋하게 살아야 돼요?" */
export const isHalfAsked = (text: string, next: string) =>
  verbEnd(text) !== '' && verbEnd(text) === verbEnd(next) && isQuestion(next) && !asksWhat(next);
const TAKES_BACK = /^(?:하지만|그러나|그렇지만|반대로|오히려|아니[,요. ]|그[게건렇]\S* 아니|그렇지 않)/;
/** Mostly goes on to another case. */
const TURNS = /^(?:그런데|근데) /;
const MOST_ADDED_CHARS = 14;
/** The speaker adds what his sentence lacked: "아이들이 그걸 느껴요, 아빠 없음에 대해서." */
export const isAdded = (text: string) =>
  text.length < MOST_ADDED_CHARS && / .*(?:에|에서|에게|한테|에 대해서?)[.?…]*$/.test(text);
const SUPPOSES = /(?:^|\s)(?:만약|만일|가령|예를)/;
const CONTRASTS = /(?:아니라|말고|보다는?) |아니[라었]/;

export interface Said {
  /** The whole sentence and the next one. */
  part: string;
  after: string;
  title: string;
  words: readonly Word[];
  nouns: ReadonlySet<string>;
}
/** Its topic stands first: "나쁜 습관은 …". */
const hasTopic = (words: readonly Word[]) =>
  words.slice(0, 3).some(({ role, isThing }) => role === 'topic' && isThing);
const beginsWithRest = (words: readonly Word[]) => {
  const end = words.findIndex(({ text }) => /(?<!가운)데,?$/.test(text));
  return (
    end > 0 &&
    end < words.length - 1 &&
    words.slice(0, end + 1).every(({ role }) => role === 'bare' || role === 'clause')
  );
};
/** More than all else can be worth: a viewer can't know what is meant. */
const POINTLESS = -12;
const RULES: readonly [points: number, fits: (said: Said) => boolean][] = [
  [POINTLESS, ({ title }) => [goesOn, points, answersHimself, hesitates, isInQuote].some((is) => is(title))],
  [POINTLESS, ({ title }) => /^['‘][^'’]*$|\s['‘][^'’]*$|^[^'‘]*['’]/.test(title)],
  [POINTLESS, ({ title, nouns }) => beginsTorn(title, nouns)],
  // First says what people think: "술을 마시면 잠이 잘 온다, 맞아요."
  [POINTLESS, ({ title }) => /[가-힣]다, /.test(title)],
  [POINTLESS, ({ title }) => INTENDS.test(title)],
  [POINTLESS, ({ after }) => QUOTES.test(after) || OR_NOT.test(after)],
  [POINTLESS, ({ part, after }) => isHalfAsked(part, after)],
  [-6, ({ title, words }) => !tellsWho(title, words)],
  [-5, ({ words }) => lacksObject(words)],
  [
    -1,
    ({ title, words }) => thingsIn(words).length < 2 && !(hasTopic(words) && lettersOf(title).length >= 16),
  ],
  [-1.5, ({ title, words }) => thingsIn(words).length < 2 && lettersOf(title).length < 16],
  [-5, ({ title }) => refersBack(title) || HONOURS.test(title) || REMINDS.test(title)],
  [-4, ({ title }) => OF_WHAT.test(title)],
  // "자기 기준" is everybody's own.
  [-4, ({ title }) => meansSomebody(title.replace(/(?<!\S)자기 (?=\S)/g, ''))],
  // "아이가 우는 건 말로 못 하기 때문입니다" also tells of what it is the reason.
  [-4, ({ title, words }) => explains(title) && !words.some(({ text }) => DEED.test(text))],
  [-4, ({ title, words }) => introduces(title) && !words.some(({ role }) => role === 'topic')],
  [-3, ({ title, part }) => SUPPOSES.test(title) || SUPPOSES.test(part)],
  [-3, ({ title }) => COUNTS.test(title) || NOTICES.test(title) || LETS.test(title)],
  [-1.5, ({ title }) => AGREES.test(title)],
  [-3, ({ part, title, words }) => (RESULTS.test(part) || CALLS.test(title)) && !hasTopic(words)],
  [
    -3,
    ({ title, words }) =>
      SUFFICES.test(title) &&
      !CONTRASTS.test(title) &&
      !hasTopic(words) &&
      !/(?:면|때[는에]?) .*면 ?\S+$/.test(title),
  ],
  [-4, ({ title, after }) => TRIES.test(title) && /^(?:\S+ ){0,4}\S*[가-힣]면(?=\s)/.test(after)],
  [-3, ({ after }) => TAKES_BACK.test(after) || isAdded(after ?? '')],
  [-1.5, ({ after }) => TURNS.test(after)],
  [-2, ({ title }) => ALSO.test(title) || DENIES_WORDS.test(title)],
  [-2, ({ title }) => COMPARES.test(title) && !/보다|면 |수록/.test(title)],
  // "나의 행복" is everybody's own.
  [
    -2,
    ({ title, words }) =>
      meansMe(title.replace(/(?<!\S)(?:나의|내) (?=\S)/g, '')) ||
      tellsEvent(title) ||
      isPast(words.at(-1)!.text),
  ],
  // What he did once is clear only to those who heard the story.
  [-1.5, ({ title, words }) => meansMe(title) && isPast(words.at(-1)!.text)],
  [-1, ({ title }) => HEARD.test(title)],
  // Only an event, as long as nothing is done to anything.
  [
    -1,
    ({ words }) =>
      !words.some(
        ({ text, role }) => role === 'topic' || role === 'object' || DEED.test(text) || CONDITION.test(text),
      ),
  ],
  [-1, ({ title }) => /[는은인한]데,? /.test(title)],
  // The end of the sentence before it: "(이게 좋아요) 제일 싼데 손잡이가 있는 걸 사세요".
  [-4, ({ words }) => beginsWithRest(words)],
  [-1, ({ part }) => part.length > roomFor(part) && !CONTRASTS.test(part)],
  // One of several steps.
  [-2, ({ title }) => ADVISES.test(title) && /(?:^|\s)(?:먼저|일단|우선)(?=\s)/.test(title)],
  [2, ({ title }) => ADVISES.test(title) || (OBLIGES.test(title) && / .* /.test(title))],
  [1.5, ({ part }) => CONTRASTS.test(part)],
  [1, ({ words }) => words.some(({ text }) => CONDITION.test(text) || DEED.test(text))],
  // "사람은 바닥에 내려가야 집이 보입니다", but not "내려가야 돼요".
  [1, ({ title }) => /[가-힣](?<![래려])야 (?![돼되됩하해합한])\S+ /.test(title)],
  [1, ({ part }) => sumsUp(part)],
];

/** Fewer letters rarely tell what a scene is about. */
export const FEWEST_LETTERS = 10;
const PLAIN_SCORE = 4;
/** With `PLAIN_SCORE` nothing speaks for or against it. */
export const clearnessOf = (said: Said): number =>
  RULES.reduce((sum, [worth, fits]) => sum + (fits(said) ? worth : 0), PLAIN_SCORE) -
  Math.max(0, FEWEST_LETTERS - lettersOf(said.title).length);

/** Whether a sentence points to something outside of it, or isn't meant for a viewer. */
export const isUnclear = (title: string) =>
  [goesOn, points, answersHimself, hesitates, meansSomebody, isCourtesy, isInQuote].some((is) => is(title)) ||
  refersBack(title) ||
  ALSO.test(title);

/** Whether a stranger understands a sentence that he hears first. */
export function standsAlone({ text, nouns }: Line): boolean {
  const [first = ''] = sentencesIn(text);
  const said = plainly(first);
  return !isUnclear(said) && !beginsTorn(said, nouns) && tellsWho(said, wordsOf(said, nouns));
}
