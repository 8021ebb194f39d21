// Reads requests about the clip as a whole: trimming its ends, its speed, and turning the picture.
import { roundTo } from '#shared/numbers.ts';
import { isSaySpeed, SAY_ROTATE_ANSWERS, SAY_TRIM_SECONDS } from '#shared/say-types.ts';
import { ROTATE_TEXTS } from '../ko-say.ts';
import { amountIn, DEGREES, SECONDS, TIMES } from './amounts.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { anyOf, phrase, SUCH, verbs, words } from './word-list.ts';
import { CUT, GRIPE, GROW, has, knowsAll, LESSEN, LOWER, RAISE, READ, REMOVE, without } from './words.ts';

// ── Trims ───────────────────────────────────────────────────────────────────────────────────────────────

const BOTH_ENDS = words`
  (앞|처음|시작)(이랑|하고|과|,)? (뒤|끝|마지막), 양 쪽( 끝)?, 양 끝
  both (ends|sides), each (end|side), (start|beginning|first) and (the )?(end|last)
`;
const START = words`
  앞, 처음, 첨, 첫머리, 앞머리, 앞단, 머리 부분, 시작점, 시작(하자마자|하고|하는|할 때)?, 초반부?, 도입부?
  인트로, 오프닝, 첫, 초입
  first, start, beginning, intro, opening, front
`;
const END = words`
  뒤, 뒷, 끝(나기 전|나는|날 때)?, 마지막(?!으로), 후반부?, 엔딩, 아웃트로, 막판, 말미, 끝자락, 끄트머리, 꼬리
  마무리
  last, end, ending, final, outro, tail, back
`;
export const EDGE = anyOf(BOTH_ENDS, START, END);
const ABOUT_EDGE = words`
  (검은|까만|빈|하얀) 화면, 부분, 구간, 장면, 컷, 남는, 나오는, 비는, 의미 없는, 멍 때리는, 부터, 쪽, 맨, 제일
  가장, 각각, 씩, 짜리, 간, 분량, 있는, 인사하는, 인사, 약, 대략, 그래, (에 )?꺼
  off, out, away, very, each, part
`;
const TRIM = anyOf(CUT, REMOVE, LESSEN, verbs`버리 버려`, words`다듬, 정리, shorten, drop`);
export const KEEP = words`남겨, 남기, 남길, 남게, (?<!안 )(나오|보이)(게|도록), 살려, 살리, (?<=만) (쓸|써|쓰|사용), keep, leave, use`;
/** After an amount, these phrases mean that everything else should go: 「빼고 다 잘라」, 「남기고 뒤는 지워」. */
const THE_REST = words`
  (빼고|제외하고|말고|남기고|쓰고|두고|살리고)는? (나머지|다|전부|모두|싹|그 뒤|뒤|뒷|앞)
  (and )?(cut|remove|delete|trim) the rest
`;

export function edgeIn(text: string): 'start' | 'end' | 'both' | null {
  if (has(text, BOTH_ENDS)) return 'both';
  const [start, end] = [has(text, START), has(text, END)];
  return start === end ? null : start ? 'start' : 'end';
}

const ENGLISH_EDGE = words`
  (start|beginning) and (the )?end, start, beginning, front, end, back, (both|each) \w+
`;
const AMOUNT_FIRST = phrase`(?<amount>[\d.]+초)\s+((off|from|at|of)\s+)+(the\s+)?(very\s+)?(?<edge>${ENGLISH_EDGE})`;
/** A description of the part to cut, which doesn't matter when an amount follows: 「앞에 손 흔드는 거 2초 빼줘」. */
const SHOWN = phrase`(?<=${EDGE}(에|에서|쪽|부분)?)\s+[가-힣\s]{1,20}${SUCH}\s*(거|것|데|곳|부분|장면|모습|화면)?[을를에]?\s+`;
const BEFORE_CUT = phrase`(한\s*|약\s*)?[\d.]+초\s*(정도|쯤|가량|만|를)?\s*((좀|다|싹)\s*)?${TRIM}`;
/** Rewrites other phrasings of a trim, so that edge, amount and verb come in this order. */
const PHRASINGS: [RegExp, string][] = [
  [/^(?:(?:딱|그냥|걍|일단|동?영상|한|약)\s+)+/, ''],
  [phrase`${SHOWN}(?=${BEFORE_CUT})`, ' '],
  [/^([\d.]+초)만?\s*(?:남기고|두고|살리고)\s*(?=(?:그\s*)?(?:뒤|뒷))/, '앞 $1만 남기고 '],
  [/^([\d.]+초.*[줘요라]),?\s*(앞|뒤|끝|처음|마지막)(?:에서?|부분|쪽)?$/, '$2 $1'],
  [/(?:처음|시작)부터\s*([\d.]+초)(?:\s*까지)?/, '앞 $1'],
  [/^([\d.]+초(?:만|\s*정도|\s*쯤))\s*(앞|뒤|끝|처음|마지막)(?:에서?|부분|쪽)/, '$2 $1'],
  [/^(?:앞|처음|시작)(?:에서|부터)?\s*([\d.]+초)\s*까지/, '앞 $1'],
  [/^([\d.]+초)\s*(?:지점|쯤)?\s*(?:부터|에서)\s*(?:맨\s*)?(?:끝|마지막)까지\s*/, '$1 뒤로 다 '],
  [/(빼고|자르고)\s*시작(?:하게)?/, '$1'],
  [/^(?:영상\s*)?([\d.]+초)\s*까지만\s*(?=남|쓰|쓸|써|살|사용)/, '앞 $1만 '],
  [/^(?:영상\s*)?([\d.]+초)\s*까지만\s*나오게/, '앞 $1만 남게'],
  [/초\s*까지만\s*(?=남)/, '초만 '],
  [phrase`남기고\s*(?=${anyOf(CUT, REMOVE)})`, '남기고 나머지 '],
  [
    phrase`^(?<amount>[\d.]+초) ?(뒤|이후)(로|부터)?[는은]? ?(다|전부|모두|싹) ?${anyOf(CUT, REMOVE)}`,
    '앞 $<amount>만 남겨',
  ],
  [/^(?:영상\s*)?([\d.]+초)\s*(?:지점|쯤)?\s*(?:부터|에서)\s*시작(?:하게|하도록|되게)?/, '앞 $1 잘라'],
  [
    /^(?:영상\s*)?시작(?:점|지점)?[을은]?\s*([\d.]+초)\s*(?:지점|쯤|뒤|후)?\s*부터로?(?:\s*나오게)?/,
    '앞 $1 잘라',
  ],
  [AMOUNT_FIRST, '$<edge> $<amount>'],
];
const inTrimOrder = (clause: string) =>
  PHRASINGS.reduce((text, [phrasing, ordered]) => text.replace(phrasing, ordered), clause);

const MOMENT_NOUN = words`대, 지점, 쯤, 정도, 즈음`;
const LINK = words`에서부터, 부터, 에서, ~, -, 와, 과, 이랑, 랑, 하고, to, until, and`;
const STRETCH_END = words`까지, 사이, 간, 동안`;
/** A stretch of the clip: 「5초부터 8초까지」, 「5초랑 8초 사이」, 「5초부터 3초간」. */
const STRETCH = phrase`(?<from>[\d.]+)초\s*(${MOMENT_NOUN}\s*)*(?<link>${LINK})\s*(?<to>[\d.]+)초(?!로)\s*(${MOMENT_NOUN}\s*)*(?<end>${STRETCH_END})?`;
const AS_LENGTH = ['간', '동안'];
/** Links that leave open whether the second time is a moment or a length, unless a word after it tells. */
const OPEN_LINK = /[터과와랑고]$/;
const ABOUT_STRETCH = words`
  중간, 사이, 부분, 구간, 장면, 있는, 나오는, 필요
  from, between, out, part
`;

/** Returns null when the clause names no stretch between two moments. */
function readStretch(clause: string): Reading[] | null {
  const found = [...clause.matchAll(STRETCH)];
  if (found.length === 0) return null;
  const named = clause.replace(STRETCH, READ);
  const keepsRest = has(named, THE_REST);
  const rest = without(named, THE_REST);
  const keeps = keepsRest || has(rest, KEEP);
  if (!knowsAll(rest, TRIM, KEEP, GRIPE, ABOUT_STRETCH) || has(rest, TRIM) !== (keepsRest || !keeps))
    return [unknown()];
  // 「3초부터 5초까지 살려줘」 doesn't ask to cut everything else, and 「까지만 잘라줘」 may mean either.
  const isOnly = /만|only|keep/.test(rest);
  if (keeps ? found.length > 1 || !(isOnly || keepsRest) : isOnly && has(rest, CUT)) return [unknown()];
  return found.map(({ groups }) => {
    const { from, link, to, end } = groups!;
    const start = Number(from);
    const isOpen = !end && OPEN_LINK.test(link!) && !/§\s*(?:구간|부분|장면)/.test(rest);
    const stop = Number(to) + (AS_LENGTH.includes(end!) ? start : 0);
    if (isOpen || stop <= start) return unknown();
    if (stop - start < SAY_TRIM_SECONDS.min) return unknown('short');
    const mode = keeps && ({ mode: 'keep' } as const);
    return start === 0
      ? reading('trim-edge', { edge: 'start', seconds: stop, ...mode })
      : reading('range-cut', { from: start, to: stop, ...mode });
  });
}

export function readTrim(typed: string): Reading[] | null {
  const stretch = readStretch(typed);
  if (stretch) return stretch;
  const clause = inTrimOrder(typed);
  if (!has(clause, TRIM, KEEP) || !has(clause, SECONDS, EDGE)) return null;
  const amounts = (clause.match(SECONDS) ?? []).map(Number.parseFloat);
  const parts = clause.split(SECONDS);
  const after = parts.pop()!;
  const edges = parts.map(edgeIn);
  const keepsRest = has(after, THE_REST);
  const keeps = keepsRest || has(clause, KEEP);
  // Recognises numbers that give a final length, a moment or a range, and no amount to cut.
  const isNoAmount =
    /[초\d]\s*(?:으?로|까지|부터|에서|마다|[~-])|초에|(?:to|at|after|before|until) \d|-\d/.test(clause);
  const isPlain = knowsAll(without(clause, THE_REST, SECONDS), EDGE, TRIM, KEEP, ABOUT_EDGE, GRIPE);
  if (amounts.length === 0 || amounts.length > 2 || edges.includes(null) || isNoAmount || !isPlain)
    return [unknown()];
  if (has(without(after, THE_REST), EDGE)) return [unknown()];

  const [edge, other] = edges as ('start' | 'end' | 'both')[];
  if (other && (other === edge || edges.includes('both') || /씩|각각/.test(after))) return [unknown()];
  // 「앞 3초는 살려줘」 doesn't ask to cut everything else.
  if (keeps && !keepsRest && !/만|keep|only/.test(clause)) return [unknown()];
  if (keeps && (other || edge === 'both')) return [unknown()];
  if (keepsRest && edgeIn(after) === edge) return [unknown()];
  if (keeps && !keepsRest && has(clause, TRIM) && !/남기[고게]|남게/.test(after)) return [unknown()];
  if (amounts.some((seconds) => seconds < SAY_TRIM_SECONDS.min)) return [unknown('short')];
  return edges.flatMap((named, place) =>
    (named === 'both' ? (['start', 'end'] as const) : [named!]).map((edge) =>
      reading('trim-edge', { edge, seconds: amounts[place]!, ...(keeps && { mode: 'keep' }) }),
    ),
  );
}

// ── Speed ───────────────────────────────────────────────────────────────────────────────────────────────

const SPEED = words`(재생 )?(속도감?|빠르기|스피드|템포), 배속, speed, playback, pace, tempo`;
/** 「너무 빨리 지나가」 is a complaint, and 「너무 빨리 해 줘」 a wish. */
const PASSES = words`지나[가간]|넘어[가간]|나[오와온]|흘러|말[하해]|재생[되돼된]`;
export const TOO_SLOW = words`
  (너무|넘|좀) 느[려리린립](?!게), (너무|넘) (느리게|천천히)(?= ${PASSES}), 느려(?![지졌]), 느리[네다], 느림
  느린(?= (것|거|듯|데|편|느낌))
  too slow
`;
export const TOO_FAST = words`
  (너무|넘|좀) (빨라|빠[르른릅](?![게기])), (너무|넘) (빠르게|빨리)(?= ${PASSES}), 빨라(?![지졌]), 빠르[네다]
  빠름, 빠른(?= (것|거|듯|데|편|느낌))
  too (fast|quick)
`;
export const FAST = words`
  빠르게, 빠른 (속도|템포), 빨리 감기, 빨리(?= (감|재생|돌|가|넘어|말))
  (?<=(더|좀|조금|배로?|영상|말|속도|템포) )빨리, 빨라지게, 빨라졌으면, 빨랐으면, 속도감 있게, 스피디하게
  faster, quicker, fast, speed( \w+){0,2} up
`;
export const SLOW = words`
  느리게, 느린 (속도|템포), 천천히, 느긋하게, 여유 ?(있|롭)게, 느려지게, 느려졌으면, 느렸으면
  ${verbs`늦추 늦춰`}, 슬로우? 모션, 슬로우, 슬로모
  slower, slow( ?mo(tion)?)?, slowly
`;
export const USUAL_SPEED = words`
  (원래|보통|정상|기본|일반|원본) (속도|빠르기|배속), 정배속, 정속, 제 속도
  (속도|배속|빠르기)[를은는도]? (다시 |좀 )?(원래대로|정상으로|기본으로|보통으로|초기화|원상 복구)
  배속[을은]? (해제|꺼|없애|풀어|빼)
  (normal|original|regular|default) speed, speed (back )?to normal, reset (the )?speed
`;
export const SPEED_WORD = anyOf(SPEED, USUAL_SPEED, TOO_SLOW, TOO_FAST, FAST, SLOW);
const ABOUT_SPEED = words`
  재생, 흘러, 진행, 되?돌려, 돌리, 돌아가, 감아, 걸어, 말하는, 말, 틀어, 가자, 넘어가, 지나가
  play, run, back, as, put
`;

export function readSpeed(typed: string): Reading {
  const clause = has(typed, SPEED)
    ? typed
        .replace(/(?<=\d)배속/, '배 속도')
        .replace(/(\d+)%/, (_, percent) => `${percent / 100}배`)
        .replace(/(?<![\d.])(\d(?:\.\d+)?)(?![\d.배초])/, '$1배')
    : typed;
  if (has(clause, USUAL_SPEED))
    return knowsAll(clause, USUAL_SPEED, TOO_SLOW, TOO_FAST, ABOUT_SPEED, /(?<![\d.])1배/g, SPEED)
      ? reading('speed', { speed: 1 })
      : unknown();
  const wish = without(clause, TOO_SLOW, TOO_FAST);
  const [more, less] = has(clause, SPEED_WORD)
    ? [anyOf(FAST, RAISE, GROW), anyOf(SLOW, LOWER, LESSEN)]
    : [FAST, SLOW];
  const fast = has(clause, TOO_SLOW) || has(wish, more);
  const slow = has(clause, TOO_FAST) || has(wish, less);
  if ((fast && slow) || !knowsAll(wish, more, less, SPEED, TIMES, ABOUT_SPEED, GRIPE)) return unknown();
  const times = amountIn(clause, TIMES);
  if (times === undefined)
    return fast || slow || /배속\s*(?:좀\s*)?(?:해|걸|으로)/.test(clause)
      ? reading('speed', { speed: slow ? 0.75 : 1.25 })
      : unknown();
  // 「영상 반으로」 is about length, and 「0.5배 빠르게」 may mean 1.5 times the speed, so both count as unclear.
  if (times < 1 && (fast || (times === 0.5 && !has(clause, SPEED_WORD)))) return unknown();
  // 「1.25배로 낮춰」 names the final speed, not a factor.
  const speed =
    times > 1 && has(wish, SLOW) && !/배속?으?로\s*늦/.test(typed) ? roundTo(1 / times, 3) : times;
  return isSaySpeed(speed) ? reading('speed', { speed }) : unknown();
}

// ── Turns ───────────────────────────────────────────────────────────────────────────────────────────────

export const ROTATE = words`
  회전(시켜|시키)?, (?<!되)${verbs`돌리 돌려`}, 로테이트, (?<![a-z])turn(?=.*(\d도|left|right|clockwise))
  rotate, rotation
`;
const FLIP = words`
  (위 아래|아래 위|상하)[를로가]? (뒤집(?!혀|혔|힌)|반전|바꿔|바뀌었?|바뀐)
  거꾸로 (뒤집(?!혀|혔|힌)|돌려|돌리|회전)
  (flip|turn|rotate)( \w+){0,2} upside[ -]down, flip( \w+){0,2} vertically
`;
const UPSIDE = words`거꾸로, 뒤집[혀혔힌히]?, 반전(시켜)?, upside[ -]down, flip(ped)?`;
export const MIRROR = words`
  (좌우|양 옆)[를을로가이]? (반전(시켜)?|대칭|반대|거꾸로|뒤집[혀혔힌히]?|바꿔|바뀌[어었]?|바뀐)
  거울( 모드|처럼), 미러링
  mirror(ed)?, flip( \w+){0,2} horizontally
`;
/** The picture can only be turned by quarters, so a request for a small turn is refused. */
const A_LITTLE = words`조금, 쪼금, 쬐금, 살짝, 약간, 살살, 다소, a (little|bit|touch|tad), slightly`;
const SIDEWAYS = words`
  옆으로, 누워, 누웠, 누운, 눕혀, 세워, 세우, 돌아[가갔간], 똑바로
  sideways, on its side, upright
`;
const LEFT = words`반 시계, 시계 반대, 왼 쪽, 왼편, 좌측, 좌로, left, (counter|anti)[ -]?clockwise, ccw`;
const RIGHT = words`시계, 오른 쪽, 오른편, 우측, 우로, right, clockwise, cw`;
const ABOUT_TURN = words`
  화면, 원본, 방향, 각도, 세로, 가로, 위 아래, 아래 위, 바[뀌뀐]었?, 찍[혔혀힌었은], (핸드|휴대)?폰, 보여
  보이, 서 ?있, 셀카, 셀피, 바로, 제대로, 잡아, 졌, 져, 됐
  screen, picture, image, footage, horizontally, over
`;

function asked(turn: keyof typeof SAY_ROTATE_ANSWERS): Reading {
  const choices = SAY_ROTATE_ANSWERS[turn].map((value) => ({ value, label: ROTATE_TEXTS.choices[value] }));
  return { intent: 'source-rotate', args: { turn }, ask: { question: ROTATE_TEXTS[turn], choices } };
}

export function readRotate(clause: string): Reading | null {
  if (
    !knowsAll(clause, FLIP, MIRROR, ROTATE, UPSIDE, SIDEWAYS, LEFT, RIGHT, DEGREES, ABOUT_TURN) ||
    /-\d/.test(clause)
  )
    return null;
  const degrees = amountIn(clause, DEGREES);
  if (degrees !== undefined && ![90, 180, 270].includes(degrees)) return null;
  const side = has(clause, LEFT) ? 'left' : has(clause, RIGHT) ? 'right' : null;
  if (has(clause, MIRROR)) return degrees || side ? null : reading('source-rotate', { turn: 'mirror' });
  const turns =
    has(clause, ROTATE, /시계\s*(?:반대\s*)?(?:방향|로)|clockwise/g) ||
    (degrees !== undefined && (side !== null || has(clause, UPSIDE)));
  if (has(clause, FLIP) || (degrees === 180 && turns)) return reading('source-rotate', { turn: 'flip' });
  if (has(clause, UPSIDE) && !degrees && !side) return asked('upside');
  // 「왼쪽으로 누워 있어, 돌려줘」 says how the picture lies now, not which way to turn it, so the user is asked.
  if (has(clause, SIDEWAYS) && (!degrees || !has(clause, ROTATE))) return asked('side');
  if (!turns || (!degrees && has(clause, A_LITTLE))) return null;
  if (side)
    return reading('source-rotate', { turn: (degrees !== 270) === (side === 'right') ? 'cw' : 'ccw' });
  // 「돌려줘」 without a mention of the picture can also mean "give it back".
  return degrees || /회전|화면|영상|세로|가로|rotate/.test(clause) ? asked('side') : null;
}
