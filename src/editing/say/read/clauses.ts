// Divides a request into clauses, and each clause into the wish and its reason.
import { DEGREES, SECONDS, TIMES, withPlainAmounts } from './amounts.ts';
import { type Held, holdQuotes } from './held.ts';
import { EDGE, FAST, KEEP, ROTATE, SLOW, TOO_FAST, TOO_SLOW, USUAL_SPEED } from './read-clip.ts';
import { CLEAN, LOUDER, QUIETER, SILENT, TIDY, TOO_LOUD, TOO_QUIET } from './read-sound.ts';
import { BIGGER, HIDE, MOVE, SHOW, SMALLER } from './read-texts.ts';
import { TITLE_TEXT } from './read-title.ts';
import { ADDED, ANY_TARGET, LETTERS, SOUND } from './targets.ts';
import { anyOf, FUTURE, PAST, phrase, words } from './word-list.ts';
import { CUT, GRIPE, has, knowsAll, LARGEST, LOWER, RAISE, REMOVE, SMALLEST, without } from './words.ts';

export interface SayClause {
  text: string;
  /** True when the clause names what the user does not want. */
  negative: boolean;
}

const COMPLAINT = anyOf(
  TOO_LOUD,
  TOO_QUIET,
  TOO_SLOW,
  TOO_FAST,
  words`
    (너무|넘) (위|아래|밑|길), 옆으로 [되돼나], 누워, 누웠, 뒤집[혀혔], 거꾸로, 돌아[가갔]
    sideways, upside
  `,
  GRIPE,
);
const ACTION = anyOf(
  CUT,
  REMOVE,
  TIDY,
  KEEP,
  BIGGER,
  SMALLER,
  LARGEST,
  SMALLEST,
  RAISE,
  LOWER,
  LOUDER,
  QUIETER,
  SILENT,
  CLEAN,
  HIDE,
  SHOW,
  MOVE,
  FAST,
  SLOW,
  USUAL_SPEED,
  ROTATE,
  words`
    (위|아래|밑|가운데|중앙|중간|상단|하단|쪽)(으?로), \d(배|도), 배속, 뒤집, 반전, 세워, 바꿔, 바꾸, 변경
    수정, 부터 시작
    flip, mirror, cent(er|re), top, bottom, middle, title to, rename, replace, shorten, drop
  `,
);
/** Words that ask for something, whatever the request is about. */
const ASKING = words`
  (줘|주세요|줄래|주라|주[시십셨심실]|하(십시오|시(고|겠))|부탁|지 마|(?<![가-힣])해(요|라|봐)?(?![가-힣]))
  ^(please )?(change|create|export|upload|translate|save|don't|do not|undo)
`;

/** Common misspellings and short forms. 「왜케 작아」 asks nothing: it says that something is too small. */
const SPELLINGS: [RegExp, string][] = [
  [/업(?=[서써는])/g, '없'],
  [/(?<![가-힣])않(?=\s*[보들맞나읽])/g, '안'],
  [/(?<![가-힣])젤(?![가-힣])/g, '제일'],
  [/땜(?=에|시)/g, '때문'],
  [/같[애에]/g, '같아'],
  [phrase`(?<=${FUTURE}\s*)꺼(?=[야임예지]|에요|니까)`, '거'],
  [/왜\s*이래요?/g, '이상해'],
  // Removes the ~ in 「웅~ 하는 소리」, but not in 「30초~40초」.
  [/(?<=[가-힣])~+(?!\s*\d)/g, ''],
  [/(?<![가-힣])[왜왤웰](?:\s*(?:이렇게|이리|이케)|케)/g, '너무'],
];
const rightSpelt = (text: string) =>
  SPELLINGS.reduce((right, [wrong, spelling]) => right.replace(wrong, spelling), text);

/** Expects text whose quotes were replaced by placeholders. */
export const plainOf = (text: string) =>
  withPlainAmounts(rightSpelt(text.toLowerCase().replaceAll('’', "'")));

/** In 「키워 줬어」 the verb says what was done, and isn't a request. */
const DONE = words`[가-힣]+ 줬(?!으면|음)`;
/** Targets are removed before the search, because their names may contain verbs: 말 안 하는 곳, 나오는 음악. */
export const acts = (text: string) => has(without(plainOf(text), ANY_TARGET, COMPLAINT, DONE), ACTION);
const wishes = (text: string) => acts(text) || has(text, ASKING);

const STATE = words`
  (위|아래|밑)이?[야예에네라], 있어, 있네, 있다, 있는데, 있습니다, 나와, 나오네, 나옵니다, 보여, 보이네, 돼
  되네, 됩니다
`;
/** 「자막이 위에 있어」 and 「느리게 재생돼요」 describe the present state and ask for nothing. */
const IS_SO = phrase`(?<![수도면안야요][는도가]?\s*)${STATE}요?[\s.!~]*$`;

/** Recognises remarks about the result of an edit, such as 「빠르게 하니까 어색해」 and 「꺼도 소리가 나와」. */
export function judgesAnEdit(plain: string): boolean {
  const at = plain.replace(anyOf(ANY_TARGET, COMPLAINT), (found) => ' '.repeat(found.length)).search(ACTION);
  const [told = ''] = at < 0 ? [] : plain.slice(at).split(/줘|주세요|부탁|[,.!?](?!\d)/);
  if (has(plain, IS_SO)) return !has(plain, COMPLAINT, /줘|주세요/g);
  const verdict = told.search(COMPLAINT);
  if (verdict > 0 && /(?:면|니까|더니|서|[은는건])(?:\s|$|얼굴|너무)/.test(told.slice(0, verdict)))
    return true;
  return /^\S*(?:\s*해)?(?<=[꺼켜워여려춰해빼애라])도(?!록|\s*(?:돼|되|될|됩|좋|괜찮))/.test(told);
}

export const complains = (text: string) => has(plainOf(text), COMPLAINT);

const NOT_THAT = words`
  말고, 대신에?, 아니고, 아니라, (그대로|그냥|가만히?) (두고|놔두고|하고), (?<=[은는] )두고, 놔두고, 냅두고, 유지하고
  유지한 채로?
`;
/** The ending that joins two requests, as in 「자르고」, but not in 「광고」 or 「그리고」. */
const AND = words`
  (?<!로|광|최|참|라|다|말|그리|가지)고(?=[\s,])
  (?<=자르|짜르|키우|줄이|올리|내리|없애|지우|낮추|높이|바꾸|돌리|[하주빼넣끄켜깔])고
`;
const JOINED = words`
  ${AND}( 나서|서|요)?(?! (싶|있|계[시신셔세]|말(았|겠|고| 거| 것))), 면서(?=\s)
  (?<=[한른운인린뺀앤준]) (다음|담|뒤|후)에?(?=\s), (?<=[가-힣]{2}) 후에?(?=\s)
`;
const BECAUSE = words`
  (?<![알골])[아어여워려러해커라져혀쳐돼가와나]서, 이라, 거라, 니까, [는은한인큰린른운긴던](?<!가운)데요?, 때문에, 가지고
  길래, 거든요?, 잖아요?
`;
const SENTENCE_END = words`
  [가-힣](요|네|니다), ${PAST}[어다], [없하크작많길맣세렵럽는온된린인같]다, [가-힣](더라|대요|[함됨])
`;
const FAULT = words`
  작아, 작다, 커, 크다, 많아, 길어, 시끄러워?, 싫어, 싫다, 느려, 빨라, 들려, 안 보여, 거슬려, 가려
  (위|아래|밑)이?야, ([루답심편]|만 ?)해, 있어, 같아, 나와
`;
/** The ending of a purpose, as in 「잘 들리게」. */
const SO_THAT = words`[가-힣]시(게|도록), (들리|보이|가리|겹치|않|편하|쉽|좋|있|읽히|알아보|들어오)(게|도록)`;
/** Endings of a statement that gives the reason for the wish after it. */
const STATED = words`
  (${BECAUSE}|${SENTENCE_END}|${FAULT}|${SO_THAT})(?=[\s,.!?~ㅠㅜ])
  ((?<![알골])[아어려커]서|니까|[는은]데|때문에|[아어려여워네]요|잘 (들리|보이)게)(?![요는도])
  (?<!\d)[.!?;\n]+, [.!?;\n]+(?!\d)
  so(?= )(?! (loud|huge|tiny))
`;
const BREAK = anyOf(
  JOINED,
  STATED,
  words`줘(?![요야도라서]), 주세요, [,], (?<=\s)[+/&](?=\s), (?=그리고)`,
  /(?=\b(?:and|then|but|also|plus)\b)/g,
);
/** A new subject starts a new clause even without a conjunction: 자막 크게 제목 작게. 「음악 소리」 is one subject. */
const SUBJECT = anyOf(phrase`${ANY_TARGET}(\s*${anyOf(SOUND, LETTERS)})*`, EDGE, words`속도, [\d.]+배속`);
/** Phrases that look like two clauses but are one. */
const TOGETHER = words`
  (빼고|제외하고|남기고|쓰고|두고|초만 살리고|초만? 말고)는? (나머지|다(?![시른음듬운])|전부|모두|싹)
  남기고 (그 )?(뒤|뒷|앞), 초만? 남기고 (${CUT}|${REMOVE})
  (넣|깔)(어 ?주|아 ?주)?(고|되|는데),? (소리|볼륨|음량)?[은는를도]? (좀|조금|살짝)? (작게|줄여|낮게|낮춰|은은)
  (자막|제목|음악|소리|효과음|군말|잡음|부분|구간|곳|초|앞|(?<![가-힣])[음어]) ?하고, 시작하고, 끝나고
  (빼|자르)고 시작, 싶은데,? (어떻게|어떡|어디|방법), (찾아|잘라|만들어)서 (넣|없애|빼|버려|지워)
  뒤에 (깔린|깔리는|나오는|들리는) \S, 말과 말, (넣|깔)[어아] ?(줘|주세요|줄래)[\s,.?]*작게
  (안 하|하)고 (가만히 )?(있는|말하는), 제목.*(대신|말고).*로(?![가-힣]), 제목.*대신에? \S.{0,20}(넣|써|적)
  제목.*(빼|지우|없애)고 (?!${ANY_TARGET}|${EDGE})\S{1,20} (넣|써|적), 제목.{1,20}라는 (글자|글씨|텍스트)
  (start|beginning|first) and (the )?(end|last), and a half, and (cut|remove|delete|trim) the rest
`;
const ALSO = words`^(그리고|또|글고|아 그리고), ^[가-힣]+( [가-힣]+)?(?<!속)도(?= ), ^(and|also|plus)`;
/** An amount alone is no wish and belongs to the clause before it: 「확대해 줘, 1.5배로」. */
export const isBareAmount = (text: string) => knowsAll(plainOf(text), SECONDS, TIMES, DEGREES);
/** Matches a text that leaves its target unchanged, such as 「제목은 그대로」. */
const LEFT_ALONE = phrase`^[\s,]*${ANY_TARGET}[은는]?\s*(그대로|놔둬|냅둬|유지)(\s*(둬|두|놔|해)\S*)?[\s,.]*$`;
const NOT_NEEDED = words`필요[가는]? ?없\S*$`;
const DISLIKED = words`싫[어다]$`;
const LEADING = /^(?:[\s,.!?;~+/&]|\d{1,2}[.)]\s|(?:그리고|글고|and|then|but|also|plus)(?![a-z]))+/i;

const endsOf = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map((found) => found.index + found[0].length);
const endsWith = (text: string, pattern: RegExp) =>
  endsOf(`${text} `, pattern).includes(text.replace(/[\s,]+$/, '').length);

/**
 * Returns a test whether a place lies within a match. After a match that ends in 고, the place right behind it counts
 * too.
 */
function insideOf(text: string, pattern: RegExp): (at: number) => boolean {
  const spans = [...text.matchAll(pattern)];
  return (at) =>
    spans.some(
      ({ index, 0: span }) => index < at && at <= index + span.length - Number(!span.endsWith('고')),
    );
}

/** Splits the text into pieces. A clause may only end between two pieces. */
function piecesOf(text: string): { text: string; atSubject: boolean }[] {
  const isTogether = insideOf(text, TOGETHER);
  const isInTarget = insideOf(text, ANY_TARGET);
  const breaks = new Set([...endsOf(text, anyOf(NOT_THAT, BREAK)), text.length]);
  const subjects = [...text.matchAll(SUBJECT)]
    .filter(([found]) => /[가-힣]|bgm/i.test(found))
    .map(({ index }) => index);
  const ends = [...new Set([...breaks, ...subjects])]
    .filter((at) => at === text.length || (at > 0 && !isTogether(at) && !isInTarget(at)))
    .sort((one, other) => one - other);
  return ends.map((at, place) => ({
    text: text.slice(ends[place - 1] ?? 0, at),
    atSubject: !breaks.has(at),
  }));
}

export function holdOwnText(request: string): Held {
  const held = holdQuotes(request.normalize('NFC').replace(/[^\S\n]+/g, ' '));
  held.hold(TITLE_TEXT, (span) => !has(span, ANY_TARGET, EDGE) && !(acts(span) && has(`${span} `, JOINED)));
  return held;
}

export function splitSayClauses(request: string): SayClause[] {
  const held = holdOwnText(request);
  const found: { text: string; negative: boolean }[] = [];
  let open = '';
  let from = 0;
  for (const piece of piecesOf(held.text)) {
    open += piece.text;
    from += piece.text.length;
    const ahead = held.text.slice(from).replace(/^[\s,.!?~]+/, '');
    const negative = ahead !== '' && (endsWith(open, NOT_THAT) || has(open, LEFT_ALONE));
    // 「잘 보이게」 is a request when it stands alone, and a reason when another request follows.
    const isPurpose = endsWith(open, STATED) && /(?:게|도록)\s*$/.test(open);
    const ends = piece.atSubject
      ? has(open, SUBJECT) && acts(open) && !isPurpose && !endsWith(open, ADDED)
      : (wishes(open) && !isPurpose) || endsWith(open, JOINED) || (complains(open) && has(ahead, ALSO));
    if (!negative && (!ends || (found.length > 0 && isBareAmount(open)))) continue;
    found.push({ text: open, negative });
    open = '';
  }
  // Trailing words without a wish of their own belong to the clause before them: 「잘라줘, 앞에 3초만」.
  const last = found.at(-1);
  const isOwn = (text: string) =>
    !last ||
    last.negative ||
    (acts(text) && !isBareAmount(text)) ||
    has(text.trim(), /^(?:그리고|글고)/g) ||
    (complains(text) && has(text.replace(LEADING, ''), ALSO)) ||
    (endsWith(last.text, JOINED) && !/\d초/.test(plainOf(text)));
  if (last && has(open, LEFT_ALONE)) found.push({ text: open, negative: true });
  else if (isOwn(open)) found.push({ text: open, negative: false });
  else last!.text += open;

  return found.flatMap(({ text, negative }, place) => {
    const bare = text.replace(LEADING, '').replace(/[\s,;+/&]+$/, '');
    // Greetings, thanks and a leftover 「해줘」 ask for nothing.
    if (!negative && !acts(bare) && found.length > 1 && knowsAll(plainOf(held.bare(bare)))) return [];
    // 「인사말 필요 없어요. 빼 주세요」 makes the same request twice, so the second clause is dropped.
    if (has(found[place - 1]?.text.trimEnd() ?? '', NOT_NEEDED) && knowsAll(plainOf(bare), CUT, REMOVE))
      return [];
    return bare ? { text: held.typed(bare), negative } : [];
  });
}

/** Verbs that belong to the one before them, as in 「걸려 있어」 and 「지워 버려」. */
const HELPER = words`
  있, 없, 내(?![려리]), 버리, 주, 줘, 보(?!내), 놓, 놔, 두(?!배), 둬, 가(?!운), 오(?!른), 지(?![우워])
`;
const SUBJECT_NAMED = words`[가-힣][이가], 자막, 제목, 음악, 글씨`;
/**
 * Matches a verb form that gives the reason for a wish, such as 걸려 in 「자막이 턱에 걸려 내려줘」. Nouns such as 영어 end alike and
 * are left out.
 */
const SO = words`(?<=${SUBJECT_NAMED} .*[가-힣])(?<![영국본단])([려여워어아해]|[어나]가)(?=\s+(?!${HELPER}))`;

/** Splits a clause into its opening statement, if any, and the wish. A remark after the wish is dropped. */
export function wishOf(clause: string): { why: string; wish: string } {
  const isInTarget = insideOf(clause, ANY_TARGET);
  const ends = endsOf(
    clause,
    anyOf(STATED, words`[,], 줘(?![요야도라서])`, /(?=\b(?:because|since)\b)/g),
  ).filter((at) => !isInTarget(at));
  const remark = ends.find((at) => {
    const [said, rest] = [clause.slice(0, at), clause.slice(at)];
    return acts(said) && !wishes(rest) && complains(rest) && !/만(?![가-힣])/.test(rest);
  });
  const said = clause.slice(0, remark);
  const reasons = [...ends, ...endsOf(said, SO)].sort((one, other) => one - other);
  const at = reasons.findLast((end) => {
    const [why, wish] = [said.slice(0, end), said.slice(end)];
    const isStatement = (endsWith(why, anyOf(STATED, SO)) && !why.endsWith('찾아서')) || complains(why);
    return (
      isStatement &&
      // In 「음... 어... 빼줘」 the text before the last stop only names a target, so it is no reason.
      /\p{L}/u.test(without(why, ANY_TARGET)) &&
      (!acts(why) || /(?:게|도록)$/.test(why)) &&
      ((acts(wish) && !(/\d/.test(plainOf(wish)) && isBareAmount(wish))) ||
        /제목|타이틀|title/i.test(wish) ||
        (has(why.trimEnd(), DISLIKED) && wishes(wish)))
    );
  });
  return { why: said.slice(0, at ?? 0), wish: said.slice(at ?? 0) };
}

export function statementsOf(text: string): string[] {
  const ends = [...endsOf(`${text} `, STATED), text.length];
  return ends.map((at, place) => text.slice(ends[place - 1] ?? 0, at)).filter((part) => /\p{L}/u.test(part));
}
