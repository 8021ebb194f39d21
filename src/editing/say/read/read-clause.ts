// Reads one clause of a request into steps.
import type { SayStep } from '#shared/say-types.ts';
import { SECONDS } from './amounts.ts';
import { acts, complains, holdOwnText, judgesAnEdit, plainOf, statementsOf, wishOf } from './clauses.ts';
import { holdQuotes } from './held.ts';
import { DEGREE } from './idle-words.ts';
import { EDGE, MIRROR, ROTATE, readRotate, readSpeed, readTrim, SPEED_WORD } from './read-clip.ts';
import { asksForPicture, readImageAdd } from './read-image.ts';
import {
  readEffectSounds,
  readMusic,
  readNoise,
  readSource,
  readSpeechCut,
  SILENT,
  TOO_LOUD,
} from './read-sound.ts';
import { readCaption, readTitleLook } from './read-texts.ts';
import { readTitleText } from './read-title.ts';
import { isKnown, type Reading, takesAway, unknown } from './reading.ts';
import { asRequest, refusalOf } from './refusals.ts';
import {
  ADDED,
  ANY_TARGET,
  EFFECT_SOUND,
  findTargets,
  isTextTarget,
  LETTERS,
  MUSIC,
  namesOwnTarget,
  type SayTarget,
  SOUND,
  TARGET_PREFIX,
  VOICE,
} from './targets.ts';
import { anyOf, phrase, SUCH, words } from './word-list.ts';
import {
  ADD,
  CUT,
  GRIPE,
  GROW,
  has,
  knowsAll,
  LESSEN,
  LOOK,
  LOWER,
  PARTIAL,
  RAISE,
  REMOVE,
  SWITCH_OFF,
  SWITCH_ON,
} from './words.ts';

/** The readers get the clause without the names of its targets, and as it was. */
const READERS: Record<SayTarget, (rest: string, whole: string) => Reading | Reading[]> = {
  filler: (rest) => readSpeechCut(rest, 'filler-cut'),
  pause: (rest) => readSpeechCut(rest, 'pause-cut'),
  noise: readNoise,
  bgm: readMusic,
  caption: readCaption,
  title: readTitleLook,
  source: (rest, whole) => readSource(rest, has(whole, VOICE) ? 'voice' : 'all'),
  'source-music': (rest) => readSource(rest, 'music'),
};

const BOTH = words`§ (소리|크기|글씨)? (이?랑|하고|[와과,/]|및|도), 둘 다, 모두, 그리고, and, both`;
/** A clause with one of these words is about the whole clip, whatever the clause before it was about. */
const ABOUT_CLIP = anyOf(
  SPEED_WORD,
  SECONDS,
  ROTATE,
  MIRROR,
  words`화면(?! (위|아래|가운데|중앙|상단|하단)), 영상, \d\.\d+배, video, clip, screen`,
);

const EDIT = anyOf(ADD, CUT, GROW, LESSEN, LOWER, RAISE, REMOVE, SWITCH_OFF, SWITCH_ON);
const MUSIC_SOUND = words`${MUSIC}( 소리)?`;
const SPEECH = words`목소리, 말소리, 말, 소리`;
const DROWNED = words`
  ${MUSIC_SOUND} 때문에 ${SPEECH}?[이가]? (잘|거의|하나도)? 안 들[려리림립]
  ${MUSIC_SOUND} 때문에 (정신 없|시끄|산만|집중)\S*
  ${MUSIC_SOUND}[이가] ${SPEECH}[을를]? (다 )?(덮|가[려리]|묻|먹|잡아먹)\S*
`;

/**
 * Replaces phrases by simpler ones that the readers know. Those that only specify the target or a comparison are
 * removed.
 */
const PLAINER: [RegExp, string][] = [
  [words`(맨 )?(위|상단)(에|쪽에?|의)? (있는|나오는|큰)? (제목|글씨|글자|문구)`, '제목'],
  [words`(아래|밑|하단)(에|쪽에?|의)? (있는|나오는)? (자막|글씨|글자)(?!.*(넣|놔|놓|배치|달아))`, '자막'],
  [words`(위|아래|밑|가운데|중앙)(쪽)?(에서|에 있는(?!데))`, ''],
  [words`(([내제]가|방금|아까) )*${ADDED} (?=${MUSIC}(?!.*${ADD}))`, ''],
  [words`(${SPEECH}|${MUSIC_SOUND})(보다|에 비해서?)`, ''],
  [words`(?<=${ANY_TARGET}) (말인데요?|있잖아요?|그[거걸])(?= )`, ''],
  [DROWNED, '음악이 너무 커'],
  [words`(소리가 )?(지+직|치+직|웅+|윙+) ?거[리려림](?!\S* (소리|거))\S*`, '잡음이 심해'],
  [words`${LETTERS}[이가]? (반대로|거울처럼) (뒤집[혀히] )?(보[여이]|나[와오]|찍[혀혔히])`, '좌우 반전'],
  [words`(피아노|기타|드럼|재즈|클래식|힙합)( 연주)?(?= (하나 )?(좀 )?(깔|틀))`, '$& 음악'],
  // 「자막 빨리 키워줘」 asks to hurry, and 「영상 빨리 돌려줘」 for speed.
  [words`(?<=^|\s)(빨리|얼른)(?=.*(자막|제목|음악|소리|초))`, ''],
  [words`(?<=(줘|주세요|줄래|주라)요? )(빨리|얼른), (빨리|얼른)(?= ${EDIT})`, ''],
  // 「무음으로 해줘」 asks for silence, and 「무음 빼줘」 and 「무음으로 된 부분 잘라줘」 to cut it out.
  [words`무음(으로| 처리| 모드)(?!.*(${CUT}|${REMOVE}))`, '음소거'],
  [words`및`, ','],
];

function readTargetSteps(plain: string): Reading[] {
  const { targets, rest } = findTargets(plain);
  if (has(rest, EFFECT_SOUND) && targets.length === 0) return [readEffectSounds(rest) ?? unknown()];
  if (targets.length === 0) return [has(plain, SILENT) ? readSource(plain, 'all') : readSpeed(plain)];
  // 「텍스트 넣어줘」 asks for a new text layer, not for captions.
  if (!namesOwnTarget(plain) && has(rest, LETTERS) && has(rest, ADD)) return [{ ...unknown(), near: 'text' }];
  const withEffects = has(rest, EFFECT_SOUND);
  const own = rest.replace(EFFECT_SOUND, '§');
  if ((targets.length > 1 || withEffects) && !has(own, BOTH)) return [unknown()];
  const steps = targets.flatMap((target) => READERS[target](own, plain));
  if (withEffects) steps.push(readEffectSounds(rest) ?? unknown());
  return steps.some(isKnown) ? steps : steps.slice(0, 1);
}

/** 「이상한 소리 없애줘」 is about some of the sound, while every step is about all of it. A clip has only one music. */
const SOME_OF = phrase`${anyOf(GRIPE, TOO_LOUD)}[가-힣]{0,2}(?<=${SUCH})\s*(?!${MUSIC})${ANY_TARGET}`;

function readPlain(plain: string): Reading[] {
  if (has(plain, ANY_TARGET)) {
    const steps = readTargetSteps(plain);
    return steps.some(takesAway) && has(plain, SOME_OF) ? [unknown()] : steps;
  }
  const trims = has(plain, SPEED_WORD) ? null : readTrim(plain);
  const turn = readRotate(plain);
  return trims ?? (turn ? [turn] : readTargetSteps(plain));
}

const ASPECT = words`소리, 볼륨, 음량, 크기, 사이즈, 글씨, 글자, 위치`;
/** Words that begin a complaint after its subject, as in 「자막 너무」 and 「자막 얼굴 가려」. */
const FAULT_BEGINS = words`
  [보읽듣]기, 위, 아래, 밑, 너무, 넘, 좀, 왜, 눈에, 잘, 안, 거의, 하나도, 조금, 약간, 사라, 많, 심, 때문, 자꾸
  계속, 진짜, 얼굴, 길, 긴, 느, 빠르, 늦, 작, 커, 크, 큰, 큼, 시끄, 거슬, 싫, 겹, 가[려리]
`;
const SUBJECT_END = phrase`^(\s*${ASPECT})*([이가은는도을를]|\s*(${DEGREE}|${FAULT_BEGINS})|\s+(is|are|\w+s)\b|[\s,.]*$)`;
/** With these words, 「줄여줘」 and 「지워줘」 ask for shorter or fewer words, not for a smaller size. */
const ABOUT_WORDING = words`
  길[어고다은], 긴, 많(?!이), 빨, 빠르, 느[려리], 늦, 틀[려린렸], 오타, 싱크, 안 맞
  long, wrong, typo, late
`;

/** Returns the subject of a statement, which the wish after it refers to: 「자막이 얼굴을 가려서 내려줘」. */
function subjectOf(why: string, wish: string): string | null {
  const statement = statementsOf(why).find((part) => has(part, ANY_TARGET));
  if (!statement) {
    const edge = new RegExp(
      `^.{0,4}(?:${EDGE.source})[^\\d]{0,6}${SECONDS.source}(?!\\s*(?:에|부터|까지|뒤|후))`,
    ).exec(why.trim());
    if (edge) return why.match(SECONDS)?.length === 1 ? edge[0] : null;
    // Example: 「시작 부분이 너무 길어, 2초 잘라줘」
    const named = why.match(EDGE);
    return named?.length === 1 && has(wish, SECONDS) && !has(wish, EDGE) && !has(why, SECONDS)
      ? named[0]!
      : null;
  }
  const [found] = statement.matchAll(ANY_TARGET);
  const [before, after] = [
    statement.slice(0, found!.index),
    statement.slice(found!.index + found![0].length),
  ];
  if (has(why, PARTIAL) || !has(after, SUBJECT_END)) return null;
  const isText = isTextTarget(findTargets(found![0]).targets[0] ?? null);
  if (
    isText &&
    (!knowsAll(before, words`화면, 유튜브에서, 티비에서, can't (read|see)`) || has(why, ABOUT_WORDING))
  )
    return null;
  // Some names are only recognised beside their complaint: 「말이 안 들려」.
  const [only, ...others] = findTargets(statement).targets;
  const name = only && others.length === 0 ? TARGET_PREFIX[only] : found![0];
  return `${name}${/^\s*(?:크기|사이즈)/.test(after) && !/위|아래|자리/.test(wish) ? ' 크기' : ''}`;
}

const changeOf = ({ args }: Reading) => ('change' in args ? args.change : undefined);

/** Reads a complaint as a request. The first fault that it names is the one to correct: 「음악이 너무 커서 목소리가 안 들려요」. */
function readComplaint(plain: string): Reading[] {
  const statements = statementsOf(plain);
  const first = statements.findIndex((part) => readPlain(part).some(isKnown));
  const isRemark = (part: string, place: number) =>
    place === first ||
    (!has(part, PARTIAL) && (place < first ? !has(part, ANY_TARGET) : complains(part) || knowsAll(part)));
  return first >= 0 && statements.every(isRemark) ? readPlain(statements[first]!) : readPlain(plain);
}

/** 「앞에 조용한 데 3초 잘라줘」 is a trim by length. The silence is only the reason for it. */
function readEmptyEnd(plain: string): Reading[] | null {
  const { targets } = findTargets(plain);
  const isEmpty = targets.length === 1 && (targets[0] === 'pause' || targets[0] === 'filler');
  if (!isEmpty || !has(plain, EDGE) || !has(plain, SECONDS)) return null;
  return readTrim(plain.replace(ANY_TARGET, ' 부분 '));
}

function readWish(plain: string, carried: SayTarget | null): Reading[] {
  const emptyEnd = readEmptyEnd(plain);
  if (emptyEnd?.every(isKnown)) return emptyEnd;
  const { why, wish } = wishOf(plain);
  if (!why && !acts(wish) && complains(wish)) return readComplaint(wish);
  if (namesOwnTarget(wish)) return readPlain(wish);
  const subject = why && subjectOf(why, wish);
  if (subject && !(has(wish, ABOUT_CLIP) && has(subject, ANY_TARGET))) {
    const steps = readPlain(`${subject} ${wish}`);
    // In 「목소리가 음악에 묻혀서 줄여줘」 the user doesn't want the voice lowered, so the request counts as unclear.
    const [stated, wished] = [readComplaint(why)[0]!, steps[0]!].map(changeOf);
    const agrees = !stated || !wished || (stated === 'up') === (wished === 'up' || wished === 'max');
    const isUnsure =
      !stated &&
      findTargets(why).targets.length > 1 &&
      !isTextTarget(findTargets(subject).targets[0]!) &&
      wished;
    return agrees && !isUnsure ? steps : [unknown()];
  }
  if (has(why, ANY_TARGET) && !has(wish, ABOUT_CLIP)) return [unknown()];
  const leans = has(wish, LETTERS) ? carried === 'title' : !has(wish, SOUND, SILENT, ABOUT_CLIP);
  if (carried && leans && (!why || complains(why))) return readPlain(`${TARGET_PREFIX[carried]} ${wish}`);
  const steps = readPlain(wish);
  // The statement may hold what the wish lacks: which way the picture lies, or what is too slow before 「올려줘」.
  const whole = why ? readPlain(`${why} ${wish}`) : steps;
  return !steps.some(isKnown) || (whole[0]!.ask && steps[0]!.ask) ? whole : steps;
}

const LOOK_INTENTS = ['title-size', 'caption-size', 'caption-move', 'caption-show'];

/** Returns a step for requests about colour or style that came along with a size or place and can't be carried out. */
function sayNotes(steps: Reading[], clause: string, wish: string): Reading[] {
  const styled = steps.find(({ intent }) => LOOK_INTENTS.includes(intent));
  if (!styled || !has(wish, LOOK)) return [];
  const looks = [...clause.matchAll(new RegExp(`(?:${LOOK.source})(?:으?로)?`, 'gi'))];
  const text = clause.slice(
    looks[0]?.index,
    looks.length > 0 ? looks.at(-1)!.index + looks.at(-1)![0].length : undefined,
  );
  return [
    {
      intent: 'unknown',
      args: { reason: 'decor' },
      text,
      near: styled.intent === 'title-size' ? 'title' : 'caption',
    },
  ];
}

/** Returns the clause without the user's own text, for the tests that look for refusals and targets. */
export function requestPartOf(clause: string): string {
  const held = holdOwnText(clause);
  return plainOf(/제목|타이틀|title/i.test(held.text) ? held.text : held.bare(held.text));
}

/**
 * Returns why a clause is no request, or null when it is one. Only the wish is tested, since the statement before it
 * may contain a negation such as 「않」.
 */
export const clauseRefusal = (clause: string) => refusalOf(wishOf(requestPartOf(clause)).wish);

function readClause(clause: string, carried: SayTarget | null, title: string): Reading[] {
  const refusal = clauseRefusal(clause);
  if (refusal) return [unknown(refusal)];
  const quotes = holdQuotes(clause);
  const pictures =
    asksForPicture(requestPartOf(clause)) && readImageAdd(quotes.bare(wishOf(quotes.text).wish).trim());
  if (pictures) return pictures;
  const titled = readTitleText(quotes.text, quotes, title);
  // In 「제목 오타 났어 하루를 이틀로」 the statement is no part of the new title.
  const afterStatement = titled?.ask && statementsOf(quotes.text).slice(1).join('');
  const corrected = afterStatement && readTitleText(`제목 ${afterStatement.trim()}`, quotes, title);
  if (corrected && corrected.intent === 'title-replace') return [corrected];
  if (titled && isKnown(titled)) return [titled];
  const { why, wish } = wishOf(quotes.text);
  const afterWhy =
    why &&
    readTitleText(
      /제목|타이틀|title/i.test(wish) || !/^제목[이은]? /.test(why) ? wish : `제목 ${wish.trim()}`,
      quotes,
      title,
    );
  if (afterWhy && isKnown(afterWhy)) return [afterWhy];

  // Quoted text is the user's own, except when it names the fillers to remove.
  const text = quotes.text.replace(/[\uE000-\uEFFF]/g, (sign) =>
    /^(?:[음어아그저umh.~…, ]|그니까|그러니까|막|뭐|이제|약간)+$/i.test(quotes.bare(sign)) &&
    !/자막|제목/.test(quotes.text)
      ? quotes.bare(sign)
      : ' quoted ',
  );
  const plain = PLAINER.reduce(
    (rest, [pattern, plainer]) => rest.replace(pattern, plainer),
    asRequest(plainOf(text)),
  );
  // 「크게 하면」 is a condition, but 「크게 했으면」 is a wish.
  if (/(?<!으|주|시|가능하|웬만하|되도록이|그러)면[\s,.?]*$/.test(plain)) return [unknown()];
  if (judgesAnEdit(plain)) return [unknown()];
  const steps = readWish(plain, carried);
  return [...steps, ...sayNotes(steps, clause, wishOf(plain).wish)];
}

/** `carried` is the target named by an earlier clause. `title` is the clip's current title. */
export function readSayClause(clause: string, carried: SayTarget | null, title = ''): SayStep[] {
  return readClause(clause, carried, title).map((step) => ({ ...step, text: step.text ?? clause }));
}
